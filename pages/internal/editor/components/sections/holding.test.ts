/*
 * Checks on a live canvas how sections hold what lies in them: it moves, is cut, stacked, copied
 * and deleted with them. Every test begins with the scene of open(), acts through the pointer, the
 * edit manager or QZ_ChangeManager, and reads back coordinates, stacking order or the style of the
 * elements. What is drawn lags behind the model, so tests wait for nextFrame before they read an
 * element. Several end with an undo, to prove that a consequence belongs to the step of its cause.
 */
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { groupComponents } from '../../canvas/edit/grouping.ts';
import { palette } from '../../features/palette/feature.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import type { QZ_Section } from './QZ_Section.ts';

/** Two sections side by side, whose headings are 44 high, and a box in the first. */
async function open() {
  await screen.viewport(1500, 900);
  const hand = await canvasAtHand(palette);
  const put = <Kind extends QZ_Component>(type: string, x: number, y: number, width: number, height: number) =>
    hand.add<Kind>(type, { x, y, esize: { width, height } } as never);
  // Each put goes on top of those before, so the order of these calls is the stacking order: left
  // 0, right 1, box 2. Between the sections there is a gap from 300 to 320.
  const left = await put<QZ_Section>('QZ_Section', 0, 0, 300, 300);
  const right = await put<QZ_Section>('QZ_Section', 320, 0, 300, 300);
  const box = await put('QZ_Rectangle2', 50, 100, 100, 60);
  return { ...hand, put, left, right, box };
}
const placeOf = ({ x, y }: QZ_Component) => [x, y];

test('what lies in a section moves along in one step, nested and locked things too, and what lies beneath stays', async () => {
  const { editor, page, put, drag, sent, left, right, box } = await open();
  const inner = await put('QZ_Section', 20, 170, 200, 120);
  const [deep, beneath] = [await put('QZ_Rectangle2', 40, 230, 30, 30), await put('QZ_Rectangle2', 200, 60, 30, 30)];
  // By its place it would lie in the section, but at level 0 it is beneath it, and a section holds
  // only what is above.
  page.place(beneath, 0);
  deep.transformLock = true;
  await drag({ x: 40, y: 20 }, { x: 40, y: 100 }, { x: 40, y: 220 });
  // The pointer holds the heading and goes from 20 to 220, so all that is held gains 200: the box
  // goes from 100 to 300, and deep from 230 to 430 in spite of its lock.
  expect([left, box, inner, deep, beneath, right].map(({ y }) => y)).toEqual([200, 300, 370, 430, 60, 0]);
  expect(sent.at(-1)).toMatchObject({ type: 'moveGroup', gid: '' });
  QZ_ChangeManager.execUndo();
  expect([left.y, deep.y, page.undo.length]).toEqual([0, 230, 0]);
  expect(editor.getSelectedComponents()).toEqual([left]);
});

test('while a section is dragged its children show where they are, and Escape puts all back', async () => {
  const { page, send, box } = await open();
  await nextFrame();
  const top = () => Math.round(box.element.getBoundingClientRect().top);
  const before = top();
  send('pointerdown', { x: 40, y: 20 }, { buttons: 1 });
  send('pointermove', { x: 40, y: 220 }, { buttons: 1 });
  await nextFrame();
  // The button is still down here, so this is the preview and not a finished move.
  expect(top()).toBe(before + 200);
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await nextFrame();
  expect([top(), box.element.parentElement === page.element]).toEqual([before, true]);
});

test('a drag between the children selects them; the chip renames', async () => {
  const { editor, drag, doubleClick, left, box } = await open();
  // Begins at y 70, below the heading that ends at 44, and beside the box. A drag from there draws
  // a selection and leaves the section where it is.
  await drag({ x: 20, y: 70 }, { x: 200, y: 200 });
  expect([editor.selectedItems.map(({ GROUPID }) => GROUPID), editor.selectedItems[0] === box, left.x]).toEqual([[''], true, 0]);
  await doubleClick({ x: 40, y: 20 });
  await userEvent.fill(screen.getByRole('textbox', { name: 'Text', exact: true }), 'Plan');
  editor.stopEditingText();
  expect(left.text).toBe('Plan');
});

// The left section shows 0 to 300 across and 44 to 300 down. At x 240 the box ends at 340, so 40
// are cut on the right; at 280 the right section has 60 of its 100 and cuts the 40 before 320. At
// 260 each has only 40, less than half, so nothing is cut. Negative insets are room to spare.
test.each([
  [{ x: 50 }, ''],
  [{ x: 240 }, 'inset(-56px 40px -140px -240px)'],
  [{ x: 280 }, 'inset(-56px -240px -140px 40px)'],
  // What is mostly in neither lies over both.
  [{ x: 260 }, ''],
  [{ y: 24 }, 'inset(20px -150px -216px -50px)'],
  [{ y: 400 }, ''],
  [{ y: 240, angle: 90 }, 'polygon(-176px 130px, -176px -170px, 80px -170px, 80px 130px)'],
])('at %j a child is cut to "%s", while it is dragged', async (values, clip) => {
  const { box } = await open();
  await nextFrame();
  // A preview stays open until endPreview, so the clip is read as it is during a drag.
  QZ_ChangeManager.preview([box], () => Object.assign(box, values));
  await nextFrame();
  expect(box.element.style.clipPath).toBe(clip);
  QZ_ChangeManager.endPreview();
});

test('a line and a stroke of the pen show whole where they lead out of a frame', async () => {
  const { put } = await open();
  // Both reach from 150 to 350 and so lie mostly in the left section, where a box would be cut at
  // 300.
  const marks = [await put('QZ_Draw', 150, 100, 200, 60), await put('QZ_Line2', 150, 100, 200, 60)];
  await nextFrame();
  expect(marks.map(({ element }) => element.style.clipPath)).toEqual(['', '']);
});

test('a group is cut as one, and whole again when its frame has gone elsewhere or away', async () => {
  const { editor, page, put, left, box } = await open();
  const far = await put('QZ_Rectangle2', 50, 400, 40, 40);
  // Together the two reach from 100 to 440, and 200 of these 340 show in the frame, so the group
  // is held. The far one alone lies wholly outside; its bottom inset of 140 exceeds its height of
  // 40 and hides it.
  editor.selectItems([box, far]);
  groupComponents(editor.editManager);
  // Each change builds on the one before, so the rows can't be reordered.
  for (const [change, clip] of [
    [() => {}, 'inset(-356px -210px 140px -50px)'],
    [() => left.moveBy(-400, 0), ''],
    [() => left.moveBy(400, 0), 'inset(-356px -210px 140px -50px)'],
    [() => page.removeComponent(left.eid), ''],
  ] as const) {
    change();
    await nextFrame();
    expect(far.element.style.clipPath).toBe(clip);
  }
});

test('children stack, nested ones too, in the step of the edit; the frame grows, and a gap closes', async () => {
  const { editor, put, left, box } = await open();
  // Assigned outside an edit, so nothing is laid out yet; deep stays at 150, 220 until the edit of
  // the outer section.
  const inner = Object.assign(await put<QZ_Section>('QZ_Section', 60, 170, 200, 120), { stackType: 'horizontal' });
  const deep = await put('QZ_Rectangle2', 150, 220, 30, 70);
  QZ_ChangeManager.edit([left], () => Object.assign(left, { stackType: 'vertical', stackDistance: 30 }));
  // The box starts at 44 + 20 = 64, and inner follows at 64 + 60 + 30 = 154. Deep lies at 154 + 44
  // + 20 = 218 and ends at 288, so inner ends at 308 and the outer section at 328.
  expect([...[box, inner, deep].flatMap(placeOf), left.height]).toEqual([20, 64, 20, 154, 40, 218, 328]);
  editor.editManager.deleteComponent([box]);
  expect([inner.y, deep.y]).toEqual([64, 128]);
  QZ_ChangeManager.execUndo();
  // Two undos take back the deletion and the stacking. Had the layout made steps of its own, two
  // would not be enough.
  QZ_ChangeManager.execUndo();
  expect([...[box, deep].flatMap(placeOf), left.height]).toEqual([50, 100, 150, 220, 300]);
});

test('a note that is dragged onto others lies on top of them, in the same step', async () => {
  const { page, put, drag } = await open();
  const [one, two, three] = [
    await put('QZ_Note2', 700, 50, 100, 100),
    await put('QZ_Note2', 850, 50, 100, 100),
    await put('QZ_Note2', 700, 400, 100, 100),
  ];
  const above = () => page.childComponents.data.slice(-3);
  await drag({ x: 750, y: 100 }, { x: 770, y: 110 }, { x: 860, y: 130 });
  // The first note rises just above the second, which it now covers, and not above the third,
  // which it doesn't touch.
  expect(above()).toEqual([two, one, three]);
  QZ_ChangeManager.execUndo();
  expect([above(), one.x]).toEqual([[one, two, three], 700]);
});

test('children are copied, raised, aligned and deleted with their section', async () => {
  const { editor, page, left, right, box } = await open();
  const edit = editor.editManager;
  const levels = () => [left, right, box].map((each) => page.childComponents.getItemIndex(each));
  right.y = -50;
  editor.selectItems([left, right]);
  edit.align('top');
  // The section goes up from 0 to -50 to meet the other, and its box from 100 to 50 with it.
  expect(box.y).toBe(50);
  editor.selectItems([left]);
  edit.sendFront();
  // The section comes to lie above the other one, yet still beneath its own box; otherwise it
  // would no longer hold it.
  expect(levels()).toEqual([1, 0, 2]);
  edit.copyComponent();
  edit.deleteComponent();
  expect(levels()).toEqual([-1, 0, -1]);
  await edit.pasteComponent(true);
  expect(page.childComponents.data.map(({ NAME }) => NAME)).toEqual(['QZ_Section', 'QZ_Section', 'QZ_Rectangle2']);
});

test('a new section goes beneath what it holds, and shapes cascade into the selected one', async () => {
  const { editor, left, right } = await open();
  const around = await editor.invokeComponent('QZ_Section', 'new', -20, -80, { values: { width: 700 } });
  expect((around as QZ_Section).children.map(({ eid }) => eid)).toEqual([left.eid, right.eid]);
  editor.selectItems([right]);
  const list = await editor.use('componentList');
  const xs = Array.from({ length: 7 }, () => list?.getShapeFramePlacement(100, 100)?.x);
  // The middle is 320 + (300 - 100) / 2 = 420. Each call goes 20 further; 520 is held back to 515,
  // which leaves 5 to the right edge, and then the round begins again at 420.
  expect(xs).toEqual([440, 460, 480, 500, 515, 420, 440]);
  expect(list?.getShapeFramePlacement(400, 400)).toEqual({ x: 325, y: 44 });
});

test('what is locked and only reaches into a section is neither moved nor deleted with it', async () => {
  const { editor, put, drag, left, box } = await open();
  const edge = Object.assign(await put('QZ_Rectangle2', -80, 200, 100, 60), { transformLock: true });
  await drag({ x: 40, y: 20 }, { x: 40, y: 33 }, { x: 40, y: 50.4 });
  // The locked box has only 20 of its 100 in the section, so it isn't held. The way of 30.4 ends
  // on the whole number 30.
  expect([left.y, box.y, edge.y]).toEqual([30, 130, 200]);
  await drag({ x: 40, y: 50 }, { x: 40, y: 40 }, { x: 40, y: 29.6 });
  expect([left.y, box.y]).toEqual([10, 110]);
  editor.editManager.deleteComponent();
  expect([left, box, edge].map(({ onPage }) => onPage !== null)).toEqual([false, false, true]);
});

test('what is moved into a section from beneath comes to lie in it, in the same step; what was sent behind it stays there', async () => {
  const { page, left, right, box } = await open();
  const move = (dx: number) => QZ_ChangeManager.edit([box], () => box.moveBy(dx, 0));
  page.place(box, 0);
  move(10);
  // It lay within the section before the move too, just beneath it. Moving about inside doesn't
  // raise it; only coming in from elsewhere does.
  expect(left.children).toHaveLength(0);
  move(320);
  expect(right.children.map(({ eid }) => eid)).toEqual([box.eid]);
  QZ_ChangeManager.execUndo();
  expect([box.x, page.childComponents.getItemIndex(box)]).toEqual([60, 0]);
});

test('a frame that is copied, moved or enlarged over notes shows them, but takes none out of another frame', async () => {
  const { editor, page, put, left, right, box } = await open();
  const note = await put('QZ_Note2', 900, 100, 100, 100);
  const far = await put('QZ_Note2', 1150, 100, 100, 100);
  const holders = () => [note, far, box].map((each) => page.frames?.ownerOf(each)?.eid);
  editor.selectItems([right]);
  await editor.editManager.duplicateComponent();
  const [copy] = editor.getSelectedComponents() as [QZ_Section];
  QZ_ChangeManager.edit([copy], () => copy.moveBy(0, 400));
  expect(holders()).toEqual([undefined, undefined, left.eid]);
  // As one that was copied before sections went beneath notes.
  page.place(copy, page.childComponents.size() - 1);
  QZ_ChangeManager.edit([copy], () => copy.moveBy(850 - copy.x, -400));
  expect(holders()).toEqual([copy.eid, undefined, left.eid]);
  QZ_ChangeManager.edit([copy], () => copy.resizeTo({ width: 500, height: 300 }));
  // The copy now reaches from 850 to 1350 and so takes in the far note at 1150, which it only
  // touched before.
  expect(holders()).toEqual([copy.eid, copy.eid, left.eid]);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.edit([copy], () => copy.moveBy(10 - copy.x, 0));
  // The copy now lies over the left section, but the box stays with the frame that already held
  // it.
  expect(holders()).toEqual([undefined, undefined, left.eid]);
});

test('a copy in place lies on the original with all it holds, and a copied section beneath the notes that lie there', async () => {
  const { editor, page, put, left, box } = await open();
  const note = await put('QZ_Note2', 700, 100, 100, 100);
  editor.selectItems([left]);
  editor.editManager.copyComponent();
  await editor.editManager.pasteComponent(true);
  const [copy] = editor.getSelectedComponents() as [QZ_Section];
  // The copy holds a copy of the box, while the box itself remains with the original, though both
  // frames cover the same place.
  expect([copy.children.length, copy.children.includes(box), left.children.includes(box)]).toEqual([1, false, true]);
  await editor.editManager.pasteComponent(false, undefined, { x: 750, y: 150 });
  const [over] = editor.getSelectedComponents() as [QZ_Section];
  expect(page.frames?.ownerOf(note)).toBe(over);
});
