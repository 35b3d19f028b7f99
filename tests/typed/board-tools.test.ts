/*
 * Walks a board from its tools and expects no field to lose its text.
 */
import { expect, test } from 'vitest';
import { fromTools, walkEditor } from './walk-editor.ts';

test('what is typed anywhere that one reaches from the tools of a board is there again, however one leaves', async () => {
  expect(await walkEditor('mindcove', fromTools)).toEqual([]);
});
