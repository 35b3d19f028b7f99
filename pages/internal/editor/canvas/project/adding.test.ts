import { expect, test } from 'vitest';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

test('a new component lies where it was asked for, and is one step', async () => {
  const { editor } = await openTestEditor({});
  const component = await editor.createComponent('QZ_Rectangle2', 30, 40);
  expect([component?.x, component?.y, editor.page?.childComponents.size(), editor.page?.undo.length]).toEqual([30, 40, 1, 1]);
  QZ_ChangeManager.execUndo();
  expect(editor.page?.childComponents.size()).toBe(0);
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
