/*
 * Checks in a browser when a table or mind map shows strokes instead of words, and that its size
 * does not suffer from it. Each test starts with `open`, which puts one on a page and returns two
 * helpers with it: `leave` has the component drawn anew at a small scale, and `look` tells which
 * of the two drawings is there now.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { type Box, holds } from '#common/utils/geometry.ts';
import { tableForm, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { mindMapForm } from '#contract/powerups/mind-map.ts';
import { toggleLetters } from '../../canvas/edit/styling.ts';
import { editLetters } from '../../components/base/edit-letters.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openPowerUp, storedPowerUp } from '../../testing/open-power-up.ts';
import type { PowerUp } from './PowerUp.ts';

const words = 'What the pilot team said of it, and what follows';
const table = tableForm.write(
  tableFromGrid([
    ['What', 'Amount', 'State'],
    ...Array.from({ length: 20 }, (_, row) => [`${words} ${row}`, `${row}`, row % 2 ? 'Open' : 'Done']),
  ]),
);
const topic = (id: string, ...children: object[]): object => ({ id, topic: `${words} ${id}`, children });
const map = mindMapForm.write({ nodeData: topic('a', topic('b', topic('c')), topic('d')), arrows: [], summaries: [] });

type Kind = PowerUp & { fontSize: number };

async function open(type: string, property: string, data: string, others = '') {
  const opened = await openPowerUp<Kind>(others + storedPowerUp(type, property, data));
  const { editor, powerUp } = opened;
  // Takes the component out of the drawn area and back, so that it is drawn afresh at the new
  // scale. The zoom is 1 at first because at 0.1 a distance of 30000 would shrink to 3000 pixels.
  const leave = async (scale = 0.1) => {
    editor.zoomTo(1);
    editor.canvas.holder.scrollTo({ top: 0, left: 0, behavior: 'instant' });
    powerUp.y = 30_000;
    await expect.poll(() => powerUp.isDrawn).toBe(false);
    editor.zoomTo(scale);
    // The drawn area has to catch up with the new scale before the component returns.
    await expect.poll(() => holds(editor.page?.drawnArea as Box, editor.areaAround(499))).toBe(true);
    powerUp.y = 60;
    await expect.poll(() => powerUp.isDrawn).toBe(true);
  };
  // Empty while neither drawing is there, so a poll goes on waiting.
  const look = () =>
    powerUp.element.querySelector('svg.look-afar') ? 'strokes' : powerUp.element.querySelector('td, .map-topic') ? 'words' : '';
  return { ...opened, leave, look };
}

test.each([
  ['QZ_BoardTable_ID', 'tableData', table],
  ['QZ_MindMap_ID', 'mindmapData', map],
])(
  'where nobody can read a %s, strokes stand for its words and it keeps its size, until somebody comes near or works in it',
  async (...kind) => {
    const { editor, powerUp, leave, look } = await open(...kind);
    const { esize } = powerUp;
    expect(look()).toBe('words');
    await leave();
    expect([look(), powerUp.esize]).toEqual(['strokes', esize]);
    const [box, drawn] = [powerUp.element, powerUp.element.querySelector('svg.look-afar')].map((each) => each?.getBoundingClientRect());
    expect([drawn?.width, drawn?.height].map((length) => Math.round(length ?? 0))).toEqual(
      [box?.width, box?.height].map((length) => Math.round(length ?? 0)),
    );
    // The least step shows hardly less of the page.
    await leave(0.19);
    // The limit itself counts as near: 0.19 is below 0.2, but 0.2 is not.
    editor.zoomTo(0.2);
    await expect.poll(look).toBe('words');
    await leave();
    powerUp.openEditor();
    // Read without a poll, as entering has to draw the words at once.
    expect(look()).toBe('words');
  },
);

// At scale 0.1 the limit is 0.2 * 14 = 2.8 pixels: 14 gives 1.4 and strokes, 90 gives 9 and words.
// Sizes come as numbers or as strings with a unit.
test.each([
  ['14px', 'strokes'],
  [90, 'words'],
  ['5em', 'words'],
])('a mind map with a topic in letters of %s has %s from afar', async (fontSize, shown) => {
  const nodeData = topic('a', { ...topic('b'), style: { fontSize, color: '#ff0000' } });
  const data = mindMapForm.write({ nodeData, arrows: [], summaries: [] } as never);
  const { leave, look } = await open('QZ_MindMap_ID', 'mindmapData', data);
  await leave();
  expect(look()).toBe(shown);
});

test('a table gets its size after the other things whose letters are changed with it, as a part of the same step, and looks from afar as before', async () => {
  const text = (_: unknown, index: number) =>
    `<component type="QZ_Text" eid="t${index}" cid="t${index}" x="900" y="${index * 40}" w="90" h="30"><settings></settings></component>`;
  const { editor, powerUp, leave, look } = await open('QZ_BoardTable_ID', 'tableData', table, Array.from({ length: 30 }, text).join(''));
  const all = editor.page?.childComponents.data as QZ_Component[];
  const steps = editor.page?.undo.length ?? 0;
  const enlarge = () =>
    void editLetters(all, (component) => {
      Object.assign(component, { fontSize: 24 });
      growToText(component, 'fontSize');
    });
  for (const scale of [1, 0.1]) {
    if (scale < 1) await leave();
    const { height } = powerUp;
    enlarge();
    // Nothing has grown yet: the new height arrives later, which the poll below waits for.
    expect(powerUp.height).toBe(height);
    await expect.poll(() => [powerUp.height > height * 1.3, all.some(({ lacksRoom }) => lacksRoom)]).toEqual([true, false]);
    // The late height adds no step of its own. The undo below takes the step back, so the same
    // count holds in the second round.
    expect(editor.page?.undo.length).toBe(steps + 1);
    await expect.poll(look).toBe(scale < 1 ? 'strokes' : 'words');
    QZ_ChangeManager.execUndo();
    expect(powerUp.height).toBe(height);
    // Leaves time for a late measurement, which could otherwise change the height again after the
    // undo unnoticed.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect([powerUp.height, powerUp.fontSize]).toEqual([height, 14]);
  }
  editor.selectItems(all);
  toggleLetters(editor, 'fontWeight');
  expect(Reflect.get(powerUp, 'fontWeight')).toBe('bold');
});
