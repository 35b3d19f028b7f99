import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

test('of what three people generate, reset and undo at once, only records that somebody took back are missing', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(['QZ_AIPromptBox_ID']);
  await windows.openForEditors(['grace', 'lin']);
  for (let round = 0; round < Number(process.env.QZ_ROUNDS ?? 4); round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(30, 'prompt-box')));
    await windows.pages[round % 3]?.evaluate(() => hands.loseConnection(200));
    await Promise.all(using);
    await expect.poll(() => windows.differences(() => []), { message: `round ${round}` }).toEqual([]);
    const known = await Promise.all(
      windows.pages.map((page) => page.evaluate(() => ({ made: [...hands.records.made], gone: [...hands.records.gone] }))),
    );
    const text = await owner.evaluate(() =>
      String(hands.main.editorController.page?.getComponentByCID('QZ_AIPromptBox_ID')?.e2xml.settings.properties.historyJson),
    );
    const history: { id: string }[] = JSON.parse(text);
    const [there, gone] = [new Set(history.map(({ id }) => id)), new Set(known.flatMap(({ gone }) => gone))];
    expect(there.size).toBe(history.length);
    expect(known.flatMap(({ made }) => made).filter((id) => !there.has(id) && !gone.has(id))).toEqual([]);
  }
});
