/*
 * Lets random edits loose on AI frames, first by the owner alone, who then undoes all of them,
 * then by two people at once for some rounds, after each of which the boards must agree.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=80` is the long form; `QZ_SEED` gives other edits. */
const rounds = Number(process.env.QZ_ROUNDS ?? 3);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

test('whatever the AI answers and two people do to its frames, both boards are equal; one alone can undo all of it', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.open(firstSeed);
  const board = () => owner.evaluate(() => hands.main.editorController.page?.formXML());
  // Taken before the first edit, as the text that undoing must lead back to, character for
  // character.
  const before = await board();
  await owner.evaluate(() => hands.actOften(30, 'frames'));
  await owner.evaluate(() => hands.undoAll());
  expect(await board()).toBe(before);

  // Grace joins only now, so the undo above met nobody else's edits.
  await windows.openForEditors(['grace'], firstSeed);
  for (let round = 0; round < rounds; round++) {
    await Promise.all(windows.pages.map((page) => page.evaluate(() => hands.actOften(30, 'frames'))));
    await expect.poll(() => windows.differences(() => []), { message: `round ${round}` }).toEqual([]);
  }
});
