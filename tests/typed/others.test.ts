/*
 * Covers the power-up groups that neither named turn lists, expecting nothing lost.
 */
import { expect, test } from 'vitest';
import { powerupsOf, walkKinds } from './walk-kinds.ts';

test('what is typed anywhere in any other power-up is there again, however one leaves', async () => {
  expect(await walkKinds(powerupsOf('others'))).toEqual([]);
});
