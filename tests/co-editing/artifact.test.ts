import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

test('three people use one artifact, undo and lose messages, and it ends with the same state in all windows and in what is stored', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  await windows.openWith(['QZ_Artifact_ID']);
  await windows.openForEditors(['grace', 'lin']);
  for (let round = 0; round < Number(process.env.QZ_ROUNDS ?? 5); round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(60, 'artifact')));
    await windows.pages[round % 3]?.evaluate(() => hands.loseConnection(200));
    await Promise.all(using);
    for (const page of windows.pages) await page.evaluate(() => hands.endArtifact());
    await windows.quiet();
    const ends = await Promise.all(windows.pages.map((page) => page.evaluate(() => hands.artifactState())));
    const { stored = '', text = '' } = ends[0] ?? {};
    expect(stored.length).toBeGreaterThan(20);
    expect(ends, `round ${round}`).toEqual(ends.map(() => ({ shown: stored, stored, text })));
  }
});
