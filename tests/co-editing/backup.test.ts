import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

const stage = await Stage.share();

test('after the way back from a backup a window that was away shows what the others do, and offers what that lacks', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2']);
  const wire = await Wire.to(windows.url);
  onTestFinished(() => wire.close());
  const user = JSON.stringify(await windows.addMember('grace@example.com', 'Editor'));
  const grace = await stage.openWindow({ service: wire.url, user, seed: '2', drawingType: 'mindcove' });
  await grace.evaluate(({ id, company }) => hands.open(id, company), windows.project);
  windows.pages.push(grace);
  const write = (text: string) => hands.main.editorController.getComponentByCId('QZ_Note2')?.e2xml.addPropSingle('text', text);

  const goBack = await windows.backUp();
  await grace.evaluate(write, 'Written after the backup');
  await windows.quiet();
  wire.cut();
  await goBack();
  // These are more edits than were lost.
  for (let time = 0; time < 5; time++) await ada.evaluate(write, `Others go on ${time}`);
  await expect.poll(() => ada.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
  wire.mend();

  await expect.poll(() => grace.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written after the backup')]);
  expect(await windows.differences(() => [])).toEqual([]);
  expect(await grace.evaluate(() => hands.apart.board())).toContain('Others go on 4');
});
