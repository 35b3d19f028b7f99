/*
 * Walks a design project from its tools and expects no field to lose its text.
 */
import { expect, test } from 'vitest';
import { fromTools, walkEditor } from './walk-editor.ts';

test('what is typed anywhere in the panels of a design project is there again, however one leaves', async () => {
  expect(await walkEditor('wireframe', fromTools)).toEqual([]);
});
