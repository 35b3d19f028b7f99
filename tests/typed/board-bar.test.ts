/*
 * Walks a board from its bar and expects no field to lose its text.
 */
import { expect, test } from 'vitest';
import { fromBar, walkEditor } from './walk-editor.ts';

test('what is typed anywhere that one reaches from the bar of a board is there again, however one leaves', async () => {
  expect(await walkEditor('mindcove', fromBar)).toEqual([]);
});
