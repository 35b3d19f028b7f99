/*
 * Checks how components and templates get onto a page: where they land, which group they join and
 * how many undo steps they make. Direct creation is tested first, then templates given as library
 * XML, then templates that a faked service delivers late. The late ones matter most, because the
 * user may write, undo or save while the answer is still on its way.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { palette } from '../../features/palette/feature.ts';
import { outerBox } from '../../model/box-around.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

test('a new component lies where it was asked for, and is one step', async () => {
  const { editor } = await openTestEditor({});
  const component = await editor.createComponent('QZ_Rectangle2', 30, 40);
  expect([component?.x, component?.y, editor.page?.childComponents.size(), editor.page?.undo.length]).toEqual([30, 40, 1, 1]);
  QZ_ChangeManager.execUndo();
  expect(editor.page?.childComponents.size()).toBe(0);
  // An unknown type gives null instead of throwing.
  expect(await editor.createComponent('QZ_Nothing', 0, 0)).toBeNull();
});

test.each([
  { from: 'the user', undo: true, group: 'edited' },
  { from: 'a co-editor', undo: 'changesync', group: '' },
] as const)('while a group is edited, a component of $from joins the group "$group"', async ({ undo, group }) => {
  const { editor } = await openTestEditor({});
  editor.currentGroupEdit = 'edited';
  const component = Object.assign(new QZ_Rectangle2(), { eid: 'a', cid: 'a' });
  if (editor.page) editor.addComponent(component, editor.page, undo);
  expect(component.GROUPID).toBe(group);
});

// On the custom page y drops to 40, half of the height of 80, while x stays at 100. The sizeless
// page keeps 100 for both, whatever its stored size.
test.each([
  { sizeType: 'custom', size: [600, 80], place: { x: 100, y: 40 } },
  { sizeType: 'sizeless', size: [600, 80], place: { x: 100, y: 100 } },
])('on a $sizeType page of $size the first place is $place', async ({ sizeType, size: [origWidth, origHeight], place }) => {
  const { editor } = await openTestEditor({});
  Object.assign(editor.projectObj as object, { sizeType, origWidth, origHeight });
  expect(editor.getInitialPlacement()).toEqual(place);
});

test('of three components at one place the first stays', async () => {
  const { editor } = await openTestEditor({});
  const made = [];
  for (let count = 0; count < 3; count++) made.push(await editor.createComponent('QZ_Rectangle2', 5, 5));
  editor.ddeup();
  expect(editor.page?.childComponents.data).toEqual([made[0]]);
});

// Asked for at x 200, a template 300 wide would end at 500 on a page of 375, so it moves back to
// 375 - 300 = 75. One as wide as the page starts at 0. Vertically 100 + 120 fits into 812, so y
// stays.
test.each([
  { what: 'fits', width: 300, at: [75, 100] },
  { what: 'is as large as the page', width: 375, at: [0, 100] },
])('a template that $what lies within a phone page, as one named group and one step', async ({ width, at }) => {
  const { editor, page } = await canvasAtHand(palette);
  Object.assign(editor.projectObj as object, { sizeType: 'custom', origWidth: 375, origHeight: 812 });
  await editor.createComponent('QZ_Rectangle2', 0, 0);
  // The stored x of 900 lies beyond the page, so the expected places cannot come from the
  // template's own coordinates. Pieces at 0 and 70, each 50 high, make a box of 120.
  const piece = (id: string, y: number) =>
    `<component type="QZ_Rectangle2" cid="${id}" eid="${id}" x="900" y="${y}" w="${width}" h="50"></component>`;
  const data = `<library version="1.0">${piece('a', 0)}${piece('b', 70)}</library>`;
  await editor.addDBComponent2Page(null, { id: 't', name: 'Login', data } as never, 200, 100);
  const boxes = () => editor.selectedItems.map((item) => ({ name: (item as QZ_Group).groupname, ...outerBox(item) }));
  expect(boxes()).toEqual([{ name: 'Login', x: at[0], y: at[1], width, height: 120 }]);
  // Without a position the editor chooses one, so the test asks just that the box stays within the
  // page.
  await editor.addDBComponent2Page(null, { id: 't', name: 'Login', data } as never);
  expect(boxes().map(({ x, y }) => x >= 0 && x + width <= 375 && y >= 0 && y + 120 <= 812)).toEqual([true]);
  // Two undos for two templates: the rectangle made before them must be left, and no empty group.
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect([page.childComponents.size(), page.groupManager.groups]).toEqual([1, []]);
});

const piece = '<component type="QZ_Rectangle2" cid="a" eid="a" x="0" y="0" w="50" h="50"></component>';

test('whoever begins to write while a template is on its way goes on writing', async () => {
  const { editor, page, add } = await canvasAtHand(palette);
  const text = await add('QZ_Text');
  fakeService({
    loadDBComponent() {
      // Runs inside the faked request, so the writing begins after the template was asked for and
      // before it arrives.
      editor.selectItems([text]);
      editor.editText();
      return { id: 't', name: 'Login', data: `<library version="1.0">${piece}</library>` };
    },
  });
  await editor.loadDBComponent('t');
  expect([page.childComponents.size(), editor.textEditor?.component === text]).toEqual([2, true]);
});

// `expected` holds the components on the page, the undo steps and the redo steps. In the first
// case the early undo takes back the template and leaves the rectangle: 1, 1, 1. In the last the
// template comes after 3300 ms, the key is no longer applied, and both stay: 2, 2, 0.
test.each([
  { _: 'is undone by a key that is pressed before it has come', piece, expected: [1, 1, 1] },
  { _: 'that cannot come leaves the step before it', piece: 'torn', expected: [1, 1, 0] },
  { _: 'for which keys wait no longer leaves that, too: it could not be redone any more', piece, takes: 3300, expected: [2, 2, 0] },
])('a template $_', async ({ piece, takes = 0, expected }) => {
  const { editor, page } = await canvasAtHand(palette);
  await editor.createComponent('QZ_Rectangle2', 100, 100);
  let answer = () => {};
  const answering = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const data = piece === 'torn' ? piece : `<library version="1.0">${piece}</library>`;
  fakeService({ loadDBComponent: () => answering.then(() => ({ id: 't', name: 'Login', data })) });
  // Left pending on purpose, because the undo key has to be pressed while the template is still
  // loading.
  const coming = editor.loadDBComponent('t');
  await userEvent.keyboard('{Control>}z{/Control}');
  setTimeout(answer, takes);
  await coming;
  // Leaves time for an undo that was waiting for the template to take effect before anything is
  // counted.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([page.childComponents.size(), page.undo.length, page.redo.length]).toEqual(expected);
});

test('what builds on the saved project has what was on its way to a page', async () => {
  const { editor, pages } = await openTestEditor({ a: '' });
  fakeService({
    async loadDBComponent() {
      await new Promise((resolve) => setTimeout(resolve, 50));
      return { id: 't', name: 'Login', data: `<library version="1.0">${piece}</library>` };
    },
  });
  // The answer takes 50 ms and nobody awaits it here, so the page holds the rectangle only if
  // `saveFirst` waits for the load.
  void editor.loadDBComponent('t');
  await editor.saveFirst();
  expect(pages.a).toContain('QZ_Rectangle2');
});
