import { expect, onTestFinished, test } from 'vitest';
import type { PowerUp } from '#editor/powerups/base/PowerUp.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

const kinds = [
  'Kanban',
  'Swimlane',
  'Calendar',
  'GanttChart',
  'Timeline',
  'TreeDiagram',
  'Wireframe',
  'Spreadsheet',
  'Maps',
  'MapRegions',
  'StrategyMap',
  'CustomerJourney',
  'Document',
  'BoardTable',
  'DataSimulator',
  'MindMap',
  'KnowledgeGraph',
  'StoryBoard',
  'VideoMaker',
];

/** `QZ_ROUNDS=80` is the long form; `QZ_SEED` gives other edits. */
const rounds = Number(process.env.QZ_ROUNDS ?? 4);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

test('whatever three people do to power-ups at once, through outages, all windows and the saved board end alike', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(
    kinds.map((kind) => `QZ_${kind}_ID`),
    { seed: firstSeed },
  );
  await owner.evaluate(async () => {
    const editor = hands.main.editorController;
    const spreadsheet = editor.getComponentByCId('QZ_Spreadsheet_ID') as QZ_Spreadsheet_ID;
    // Each row has words from the start: what three people write here in a few rounds may all have been deleted again.
    const rows = Array.from({ length: spreadsheet.document?.rows ?? 0 }, (_, row) => [
      [`A${row + 1}`, `Row ${row}`],
      [`${'BCDEFG'[row % 6]}${row + 1}`, `Row ${row}: first`],
    ]);
    spreadsheet.change('setcells', { values: Object.fromEntries(rows.flat()) });
    await editor.saveProject();
  });
  await windows.openForEditors(['grace', 'lin'], firstSeed);
  let words = 0;
  for (let round = 0; round < rounds; round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(40, 'power-ups')));
    if (round % 2) await windows.pages[round % 3]?.evaluate(() => hands.loseConnection(200));
    else await windows.pages[1]?.evaluate(() => hands.main.editorController.saveProject());
    await Promise.all(using);
    await expect.poll(() => windows.differences(unfitPowerUps), { message: `round ${round}` }).toEqual([]);
    const { strays, count } = await owner.evaluate(rowsOfWords);
    expect(strays).toEqual([]);
    words += count;
  }
  expect(words).toBeGreaterThan(0);
  await owner.evaluate(() => hands.main.editorController.saveProject());
  await expect.poll(() => windows.unsaved()).toEqual([]);
});

/** How much is written in the sheet, and what does not stand in the row that it was written into, whose name is its beginning. */
const rowsOfWords = () => {
  const { data = {} } = (hands.main.editorController.getComponentByCId('QZ_Spreadsheet_ID') as QZ_Spreadsheet_ID).document ?? {};
  const words = Object.entries(data).filter(([id, text]) => text !== '' && !/^A\d+$/.test(id));
  const strays = words.filter(([id, text]) => !String(text).startsWith(`${data[id.replace(/^\D+/, 'A')]}: `));
  return { strays, count: words.length };
};

/** The power-ups that cannot be read, and those that are too high or too low for what they hold. */
const unfitPowerUps = () =>
  (hands.main.editorController.page?.childComponents.data ?? [])
    .filter((component): component is PowerUp => 'neededSize' in component)
    .filter((powerUp) => !powerUp.document || Math.abs((powerUp.neededSize?.height ?? powerUp.height) - powerUp.height) >= 5)
    .map(({ cid }) => cid);
