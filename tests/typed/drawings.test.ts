/*
 * Walks the kinds grouped under `drawings` and expects no text to be lost.
 */
import { expect, test } from 'vitest';
import { powerupsOf, walkKinds } from './walk-kinds.ts';

test('what is typed anywhere in designs and diagrams is there again, however one leaves', async () => {
  expect(await walkKinds(powerupsOf('drawings'))).toEqual([]);
});
