/*
 * Checks how writes to components turn into undo steps on the page and into messages for
 * co-editors. The tests write through `QZ_ChangeManager.edit`, or through a component's `e2xml`
 * directly, and then compare the lengths of the two stacks, the recorded calls of `changeSync` and
 * the values left on the components. The page and the mock are reached through the global
 * `qz_main`, so they have to be in place there before anything is written. Changes of co-editors
 * are played by `applyChange`, or by writes and removals that leave no step.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { QZ_Ellipse2 } from '../components/shapes/QZ_Ellipse2.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { writesOf } from '../room/writes.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { QZ_Page } from './QZ_Page.ts';
import { writeCopied } from './saved/copy-offset.ts';
import { applyChange } from './sharing/apply-change.ts';
import { storedIn } from './sharing/copied-items.ts';

let page: QZ_Page;
let rectangles: QZ_Rectangle2[];
/**
 * One mock serves the whole file, so its calls have to be cleared before each test.
 */
const changeSync = vi.fn();

beforeEach(() => {
  page = Object.assign(new QZ_Page(), { eid: 'page' });
  rectangles = ['a', 'b', 'c'].map((id) => Object.assign(new QZ_Rectangle2(), { eid: id, cid: `${id}-cid` }));
  for (const rectangle of rectangles) page.addComponent(rectangle);
  // Comes after the rectangles are added, so that nothing recorded during the setup or the test
  // before is counted.
  changeSync.mockClear();
  // A new object each time also drops the modes that a test has set, such as `VIEWER` or
  // `UPDATESYMBOLMODE`.
  Object.assign(globalThis, { qz_main: { editorController: { page }, rtc: { changeSync } } });
});

/**
 * The undo stack comes first: [1, 0] is one step to undo and none to redo.
 */
const stacks = () => [page.undo.length, page.redo.length];

test('all assignments of an edit are one step, and co-editors get its final values', () => {
  QZ_ChangeManager.edit(rectangles, (rectangle) => {
    // Overwritten within the same edit, so 500 must reach neither the co-editors nor the redo
    // step.
    rectangle.fontSize = 500;
    rectangle.fontSize = 20;
    rectangle.x = 5;
    rectangle.y = 7;
  });
  expect(stacks()).toEqual([1, 0]);
  // Four assignments give two messages for each rectangle: `fontSize` with its last value, and `x`
  // and `y` together as one `ecoordinates`.
  expect(changeSync.mock.calls.filter(([change]) => change.eid === 'b')).toEqual([
    [{ type: 'propSingle', eid: 'b', cid: 'b-cid', propName: 'fontSize', propValue: 20, action: null }, page],
    [{ type: 'propObject', eid: 'b', cid: 'b-cid', propName: 'ecoordinates', propValue: { x: 5, y: 7 }, action: null }, page],
  ]);
  // One undo takes back all three rectangles, to the 14, 0 and 0 that they had before the edit.
  QZ_ChangeManager.execUndo();
  expect(rectangles.map(({ fontSize, x, y }) => [fontSize, x, y])).toEqual(Array(3).fill([14, 0, 0]));
  QZ_ChangeManager.execRedo();
  expect(rectangles.map(({ fontSize, x, y }) => [fontSize, x, y])).toEqual(Array(3).fill([20, 5, 7]));
  expect(stacks()).toEqual([1, 0]);
});

// With neither argument given, a write is both recorded and sent. With 'default' it leaves no
// entry, and `share` alone decides whether it is sent. The numbers are for one write.
test.each([
  { undo: undefined, share: undefined, entries: 1, messages: 1 },
  { undo: 'default', share: false, entries: 0, messages: 0 },
  { undo: 'default', share: true, entries: 0, messages: 1 },
] as const)('a write with undo $undo and share $share leaves $entries entries and sends $messages changes', (row) => {
  const [first] = rectangles as [QZ_Rectangle2];
  first.e2xml.addPropSingle('text', 'new', row.undo, row.share);
  first.e2xml.addPropArray('fillColors', ['#000000', '#111111'], 'String', row.undo, row.share);
  first.e2xml.addPropObject('esize', { width: 1, height: 2 }, row.undo, row.share);
  // Outside an edit each of the three writes counts for itself: the last row gives 0 entries and 3
  // messages.
  expect([page.undo.length, changeSync.mock.calls.length]).toEqual([3 * row.entries, 3 * row.messages]);
  expect([first.text, first.fillColors, first.width]).toEqual(['new', ['#000000', '#111111'], 1]);
});

// The rows hold functions because the rectangles exist only once `beforeEach` has run, after this
// table is built. The plain assignments in the last row happen outside an edit and add nothing to
// the counts themselves.
test.each([
  { what: 'a generated component', prepare: () => Object.assign(rectangles[0] as QZ_Rectangle2, { GENONLY: true }) },
  { what: 'a component that is not on the page', prepare: () => new QZ_Rectangle2() },
  { what: 'an unchanged value', prepare: () => Object.assign(rectangles[0] as QZ_Rectangle2, { text: 'new', fillColors: ['#1', '#2'] }) },
])('$what leaves no entry and sends nothing', ({ prepare }) => {
  const component = prepare();
  component.e2xml.addPropSingle('text', 'new');
  // This is another array than the one in the last row, so "unchanged" has to be judged by content
  // and not by identity.
  component.e2xml.addPropArray('fillColors', ['#1', '#2']);
  expect([page.undo.length, changeSync.mock.calls.length]).toEqual([0, 0]);
});

test("a co-editor's change is taken over silently", async () => {
  const property = { eid: 'a', cid: 'a-cid', action: null };
  void applyChange(page, { type: 'propSingle', ...property, propName: 'text', propValue: 'theirs' });
  void applyChange(page, { type: 'propObject', ...property, propName: 'esize', propValue: { width: 7, height: 8 } });
  // No component has these ids: the change has to be dropped without an error. Only this call is
  // awaited, so the two before it must have taken effect by the time it ends.
  await applyChange(page, { type: 'propSingle', ...property, cid: 'gone', eid: 'gone', propName: 'text', propValue: 'lost' });
  expect([rectangles[0]?.text, rectangles[0]?.width, ...stacks(), changeSync.mock.calls.length]).toEqual(['theirs', 7, 0, 0, 0]);
});

test('an edit that fails half-way can still be undone', () => {
  const fail = () =>
    QZ_ChangeManager.edit(rectangles, (rectangle) => {
      rectangle.text = 'new';
      // By now a and b are written and c is not. The error still reaches the caller, yet what was
      // written has to be kept as a step.
      if (rectangle.eid === 'b') throw new Error('broken');
    });
  expect(fail).toThrow('broken');
  QZ_ChangeManager.execUndo();
  expect(rectangles.map(({ text }) => text)).toEqual(['', '', '']);
});

test('undoing skips a component that a co-editor has deleted', () => {
  QZ_ChangeManager.edit(rectangles, (rectangle) => {
    rectangle.text = 'new';
  });
  // Removed outside an edit, so this adds no step of its own. The test still holds the object,
  // which is how it can see that undoing leaves its text at 'new'.
  page.removeComponent('a');
  QZ_ChangeManager.execUndo();
  expect(rectangles.map(({ text }) => text)).toEqual(['new', '', '']);
  QZ_ChangeManager.execRedo();
  expect(rectangles.map(({ text }) => text)).toEqual(['new', 'new', 'new']);
});

test('undoing passes over an edit of which a co-editor has left nothing', () => {
  const [first, second] = rectangles as [QZ_Rectangle2, QZ_Rectangle2];
  first.e2xml.addPropSingle('text', 'first');
  second.e2xml.addPropSingle('text', 'second');
  // The newest step now concerns only a component that is gone.
  page.removeComponent('b');
  QZ_ChangeManager.execUndo();
  // A single undo passes over the step of b and takes back the one of a. The step passed over does
  // not go to the redo stack, which holds 1 and not 2.
  expect([first.text, ...stacks()]).toEqual(['', 0, 1]);
});

test('undoing words that a co-editor has replaced leaves the step before them alone, until it is meant', () => {
  const [first] = rectangles as [QZ_Rectangle2];
  first.e2xml.addPropSingle('fontSize', 20);
  first.e2xml.addPropSingle('text', 'mine');
  // `setProperty` writes without a step, as a co-editor's change does.
  first.e2xml.setProperty('text', 'Theirs.');
  QZ_ChangeManager.execUndo();
  // Unlike a step whose component is gone, this one uses up the undo although it changes nothing.
  // Otherwise the user would lose the font size without having meant to.
  expect([first.text, first.fontSize]).toEqual(['Theirs.', 20]);
  QZ_ChangeManager.execUndo();
  expect([first.text, first.fontSize]).toEqual(['Theirs.', 14]);
});

test('a stack holds 101 entries, and an edit after an undo empties the redo stack', () => {
  const [first] = rectangles as [QZ_Rectangle2];
  // Each size differs from the one before, so all 103 writes are recorded and the two oldest fall
  // out. Of the 101 left, one undo moves one over, which gives 100 and 1.
  for (let size = 1; size <= 103; size++) first.e2xml.addPropSingle('fontSize', size);
  QZ_ChangeManager.execUndo();
  expect(stacks()).toEqual([100, 1]);
  first.e2xml.addPropSingle('text', 'new');
  expect(stacks()).toEqual([101, 0]);
});

test.each([{ VIEWER: true }, { SPECMODE: true }, { compMode: 'QZ_Rectangle2' }])('nothing is undone while %o', (mode) => {
  rectangles[0]?.e2xml.addPropSingle('text', 'new');
  // Set only after the write, so that there is a step that could be undone. It has to stay on the
  // stack.
  Object.assign(globalThis, { qz_main: { editorController: { page, ...mode } } });
  expect(QZ_ChangeManager.execUndo()).toBeUndefined();
  expect(stacks()).toEqual([1, 0]);
});

test('what is done while symbols are updated leaves no entry', () => {
  Object.assign(globalThis, { qz_main: { editorController: { page, UPDATESYMBOLMODE: true } } });
  rectangles[0]?.e2xml.addPropSingle('text', 'new');
  expect([...stacks(), page.changed]).toEqual([0, 0, false]);
});

test('previews record and send nothing, and the edit that ends them undoes to the values before the first', () => {
  // Adding to `x`, rather than setting it, shows whether a preview starts from the original value
  // or from the preview before it.
  const move = (x: number) => (rectangle: QZ_Rectangle2) => {
    rectangle.x += x;
  };
  for (const x of [1, 2, 3]) QZ_ChangeManager.preview(rectangles, move(x));
  // Each preview starts anew from 0, so `x` is 3 and not 1 + 2 + 3 = 6.
  expect([rectangles[0]?.x, ...stacks(), changeSync.mock.calls.length]).toEqual([3, 0, 0, 0]);
  QZ_ChangeManager.edit(rectangles, move(4));
  // The edit too starts from 0 and gives 4. Its three messages are one for each rectangle.
  expect([rectangles[0]?.x, ...stacks(), changeSync.mock.calls.length]).toEqual([4, 1, 0, 3]);
  QZ_ChangeManager.execUndo();
  expect(rectangles[0]?.x).toBe(0);
  QZ_ChangeManager.preview(rectangles, move(5));
  // Ending without an edit puts back the values from before the preview.
  QZ_ChangeManager.endPreview();
  expect(rectangles[0]?.x).toBe(0);
});

test('the moves of thousands reach co-editors in a few records, and one that was made in the same step comes with its place', async () => {
  for (let index = 0; index < 3000; index++) page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: `e${index}`, cid: `c${index}` }));
  // The other window's page has the same ids but lacks `made`, which can only come to it through
  // the messages.
  const copy = Object.assign(new QZ_Page(), { eid: 'page' });
  for (const { eid, cid } of page.childComponents) copy.addComponent(Object.assign(new QZ_Rectangle2(), { eid, cid }));
  const made = Object.assign(new QZ_Rectangle2(), { eid: 'new', cid: 'new' });
  QZ_ChangeManager.edit([...page.childComponents, made], (component) => {
    // Added inside the edit and moved right after, so its message has to carry the place 5, 7 and
    // not 0, 0.
    if (component === made) page.addComponent(made);
    component.moveBy(5, 7);
  });
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execRedo();
  const sent = changeSync.mock.calls.map(([change]) => change);
  // This covers the edit, the undo and the redo, each over 3004 components.
  expect(sent.length).toBeLessThan(12);
  // Applied one after another, in the order they were sent. The clone keeps the two pages from
  // sharing objects, as two windows would not.
  for (const change of sent) await applyChange(copy, structuredClone(change));
  expect(copy.childComponents.data.map(({ cid, x, y }) => [cid, x, y])).toEqual(
    page.childComponents.data.map(({ cid, x, y }) => [cid, x, y]),
  );
  expect(copy.getComponentByCID('c2999')?.y).toBe(7);
});

test('hundreds that come at once are told of as they were then, whatever happens before that is written', () => {
  const added = Array.from({ length: 300 }, (_, index) => Object.assign(new QZ_Rectangle2(), { eid: `e${index}`, cid: `c${index}` }));
  QZ_ChangeManager.edit(added, (rectangle) => page.addComponent(rectangle));
  const [change] = changeSync.mock.calls.flatMap(([change]) => (change.type === 'undoChange' ? change : []));
  // An edit of others is compared with it before it is written.
  const text = vi.spyOn(change, 'components', 'get');
  expect(writesOf({ cmd: 'changesync', pageid: 'page', changeobj: change })).toEqual(new Set(added.map(({ cid }) => cid)));
  expect(text).not.toHaveBeenCalled();
  // Taken before the changes below, as the state that the message has to tell of.
  const texts = added.map((rectangle) => writeCopied(rectangle));
  const [measured, deleted, moved] = added as [QZ_Rectangle2, QZ_Rectangle2, QZ_Rectangle2];
  measured.e2xml.setProperty('fontSize', 50);
  page.removeComponent(deleted.eid);
  // Even a change to a component that has already left the page must not show in the message.
  deleted.fontSize = 60;
  QZ_ChangeManager.edit([moved], (rectangle) => rectangle.moveBy(5, 7));
  // The test reads the getter only here, after a measurement, a deletion and a move, and still
  // expects the earlier texts.
  expect(storedIn(JSON.parse(change.components))).toEqual(texts);
});

test('windows of other versions are told to load a kind before its first component comes', () => {
  const add = (component: QZ_Component) => {
    // Clears the mock so that each call answers only the messages of its own component.
    changeSync.mockClear();
    QZ_ChangeManager.edit([component], () => page.addComponent(component));
    return changeSync.mock.calls.map(([{ type, scripts }]) => scripts ?? type);
  };
  // The calls run from left to right and depend on it: the first ellipse is preceded by a message
  // with its script, the second no longer is.
  expect([add(new QZ_Rectangle2()), add(new QZ_Ellipse2()), add(new QZ_Ellipse2())]).toEqual([
    ['undoChange'],
    [['QZ_Ellipse2?v=5'], 'undoChange'],
    ['undoChange'],
  ]);
});
