/*
 * Checks that one use of a control changes two selected components alike. Each row gives a kind,
 * its starting properties, the action and the properties expected afterwards. The test selects,
 * acts, compares what is stored and then undoes.
 */
import { beforeEach, expect, test } from 'vitest';
import '#styles/index.css';
import '../../window/editor.css';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { changeSync, control, openPanels, panel, press, select, stored, toolbar, type } from '../../testing/panels-at-hand.ts';

beforeEach(openPanels);

/**
 * Returns a function instead of clicking, since the table of cases is built before `beforeEach`
 * has opened the panels.
 */
const click = (name: string) => () => panel.getByText(name, { exact: true }).click();
const inToolbar = (label: string) => () => control(label, toolbar).click();
/**
 * The length is hypot(30, 40) = 50, so the upright line ends at y 210 + 50 = 260.
 */
const slanted = { ecoordinates: { startX: 110, startY: 210, endX: 140, endY: 250 } };
const [drawnSize, resized] = [{ originalEsize: { width: 120, height: 80 } }, { esize: { width: 300, height: 100 } }];

test.each([
  ['Arrow3a', {}, type('Arrow width', '0'), { arrowWidth: 0 }],
  ['Arrowa', slanted, inToolbar('Make vertical'), { ecoordinates: { startX: 110, startY: 210, endX: 110, endY: 260 } }],
  ['CurvedArrow', {}, click('Bends down'), { curveType: 'down' }],
  ['LineDisc', {}, type('Line width', '4'), { lineWidth: 4 }],
  ['VerticalBracket_html', {}, click('Points right'), { directionType: 'right' }],
  ['ChatBubble', {}, press('Faces right'), { face: 'right' }],
  ['Callout', {}, press('Pink, #FFAFAF'), { fillColors: ['#FFAFAF', '#FFE976'] }],
  ['Draw', {}, inToolbar('Own colour'), { colorEnabled: true }],
  ['Draw', { ...drawnSize, ...resized }, inToolbar('Revert to original size'), { esize: drawnSize.originalEsize }],
])('a control of %s %j changes all that are selected in one step, which co-editors hear of', async (kind, start, use, expected) => {
  // Both components begin with the same properties, so one expected object serves for the two.
  const components = await select(kind, start, start);
  const before = components.map(stored);
  await use();
  expect(components.map(stored)).toMatchObject([expected, expected]);
  expect(changeSync).toHaveBeenCalled();
  // A single undo has to bring both back, which fails if each component was changed in a step of
  // its own.
  QZ_ChangeManager.execUndo();
  expect(components.map(stored)).toEqual(before);
});
