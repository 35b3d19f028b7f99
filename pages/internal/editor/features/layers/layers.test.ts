/*
 * Checks the layers panel on a canvas in the browser: labels, moves by key, the shared selection,
 * renaming and hiding. Every test starts from four new rectangles, with b and c in the group g,
 * which reads "d (c b) a" from the top. Results are compared in the page, in the rows and in what
 * was sent.
 */
import '#styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { getCompText, type Layer, layersOf } from '../../components/base/layers.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { layersPanel } from './feature.ts';

let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
let shapes: Record<string, QZ_Component>;
const row = (name: string) => screen.getByRole('treeitem', { name, exact: true });
/**
 * Writes a group as its members in brackets, without its name. It reads the page and not the rows,
 * so it need not wait for the tree to be drawn.
 */
const outline = (items = layersOf(canvas.page)): string =>
  items.map(({ label, children }: Layer) => (children ? `(${outline(children)})` : label)).join(' ');

beforeEach(async () => {
  await screen.viewport(1280, 800);
  canvas = await canvasAtHand(layersPanel);
  shapes = {};
  // Made first, because b and c are added with its id.
  canvas.page.groupManager.ensureGroup('g');
  // Added one after another, as the order decides the stacking: a comes first and lies lowest.
  for (const text of 'abcd') shapes[text] = await canvas.add('QZ_Rectangle2', { text, GROUPID: 'bc'.includes(text) ? 'g' : '' } as never);
  canvas.editor.openNavBarContent('qzNavLayersBtn');
  await expect.element(row('a')).toBeVisible();
});

// Twenty characters stay whole, with tags not counted, and 21 are cut to 18 and three dots. A name
// that was given is not cut, even at 40.
test.each([
  ['QZ_Text', { text: '<b>Twenty</b> characters ok' }, 'Twenty characters ok'],
  ['QZ_Text', { text: 'One more than twenty!' }, 'One more than twen...'],
  ['QZ_Text', { text: 'x', compname: 'n'.repeat(40) }, 'n'.repeat(40)],
  ['QZ_Button2', { text: '<br>' }, 'Button'],
  ['QZ_ArrowPath', { labelCollection: '[{"cid":"1","text":"Yes"}]' }, 'Yes'],
  ['QZ_Rectangle2', { NAME: 'QZ_ImageComp', icon: true, imageID: 'icons/arrow-right.svg' }, 'Arrow Right'],
  ['QZ_Rectangle2', { NAME: 'QZ_ImageComp', shape: true, imageID: 'shapes/star_qzdynamic.svg' }, 'Star'],
])('a %s with %o is called %s', async (kind, values, label) => {
  expect(getCompText(await canvas.add(kind, values as never))).toBe(label);
});

// Right moves an item into the group next to it, and Left takes it out, to just below the group.
// In the last case b is in its group already, so nothing changes.
test.each([
  ['a', 'ArrowRight', 'd (c b a)'],
  ['c', 'ArrowLeft', 'd (b) c a'],
  ['a', 'ArrowUp', 'd a (c b)'],
  ['Group', 'ArrowUp', '(c b) d a'],
  ['d', 'ArrowDown', '(c b) d a'],
  ['b', 'ArrowRight', 'd (c b) a'],
])('%s moved by %s gives %s, and one undo takes it back', async (name, key, expected) => {
  await row(name).click();
  await userEvent.keyboard(`{Alt>}{${key}}{/Alt}`);
  expect(outline()).toBe(expected);
  QZ_ChangeManager.execUndo();
  expect(outline()).toBe('d (c b) a');
});

test('tree and canvas select the same, and only siblings together', async () => {
  await row('a').click();
  await row('b').click({ modifiers: ['ControlOrMeta'] });
  // The member b was picked last, so a drops out and the group opens.
  expect([canvas.editor.selectedItems, canvas.editor.currentGroupEdit]).toEqual([[shapes.b], 'g']);
  canvas.editor.closeGroupEditing([shapes.d as QZ_Component]);
  await expect.element(row('d')).toHaveAttribute('aria-selected', 'true');
});

test('a name is stored and sent, and so is its undo', async () => {
  await row('a').dblClick();
  await userEvent.keyboard('Header{Enter}');
  await expect.element(row('Header')).toBeVisible();
  expect(canvas.page.formXML()).toContain('Header');
  QZ_ChangeManager.execUndo();
  await expect.element(row('a')).toBeVisible();
  // The undo sends an empty name, because a had none before.
  expect(canvas.sent).toMatchObject([{ propName: 'compname', propValue: 'Header' }, { propValue: '' }]);
});

test('show all is one step, and nothing where nothing is hidden', async () => {
  const showAll = () => screen.getByRole('button', { name: 'Show all' }).click();
  await showAll();
  expect([canvas.sent, canvas.page.undo]).toEqual([[], []]);
  for (const name of ['a', 'Group']) {
    await row(name).hover();
    await row(name).getByRole('button', { name: 'Hide' }).click();
  }
  // Only the group was hidden, and b goes with it.
  await vi.waitUntil(() => shapes.a?.element.hidden && shapes.b?.element.hidden, 30_000);
  await showAll();
  // Two steps for hiding and a single one for showing both again.
  expect([canvas.page.undo.length, canvas.sent.at(-1)?.type, shapes.a?.isShown, shapes.b?.isShown]).toEqual([
    3,
    'showAllLayers',
    true,
    true,
  ]);
});
