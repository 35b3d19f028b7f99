/*
 * Walks both widget catalogues on a board and expects an empty list of losses.
 */
import { expect, test } from 'vitest';
import { walkKinds, widgets } from './walk-kinds.ts';

test('what is typed anywhere in polls, prompt boxes, web blocks and the like is there again, however one leaves', async () => {
  expect(await walkKinds(widgets)).toEqual([]);
});
