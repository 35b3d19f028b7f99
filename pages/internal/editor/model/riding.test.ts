/*
 * Checks which components go along with another one that is moved, deleted, cut, copied, grouped,
 * aligned or restacked. Most cases put a note with a comment on it on a real canvas, act through
 * the edit manager or a drag, and compare places, order or kinds. The later clipboard cases follow
 * one thread, known by its `cid`, across pages: each page has its own undo history, so a page has
 * to be viewed before its steps are replayed.
 */
import { expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import '#styles/index.css';
import { groupComponents } from '../canvas/edit/grouping.ts';
import type { QZ_Section } from '../components/sections/QZ_Section.ts';
import { palette } from '../features/palette/feature.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { fakeService } from '../testing/fake-service.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import { QZ_PagePool } from './QZ_PagePool.ts';

async function open() {
  await screen.viewport(1500, 900);
  const hand = await canvasAtHand(palette);
  // Components stack in the order in which they are put, so a test decides by its order of calls
  // what lies on what.
  const put = <Kind extends QZ_Component>(type: string, x: number, y: number, width: number, height: number) =>
    hand.add<Kind>(type, { x, y, esize: { width, height } } as never);
  return { ...hand, put };
}
const places = (...components: QZ_Component[]) => components.map(({ x, y }) => `${x} ${y}`);

test('a note takes along the comments and reactions on it, as one step, and leaves those beneath and beside it', async () => {
  const { editor, page, put, drag } = await open();
  // Lies within the note's bounds, but is put before it and so lies beneath: it must stay.
  const beneath = await put('QZ_CommentComp', 140, 140, 40, 40);
  const note = await put('QZ_Note2', 100, 100, 200, 200);
  // A comment points at its lower left corner: this one lies above the note but for that.
  const comment = await put('QZ_CommentComp', 250, 70, 40, 40);
  const reaction = await put('QZ_ReactionComp', 280, 280, 40, 40);
  // Reaches over the note's left edge at 100, but its lower left corner is at 70, 240, outside.
  const beside = await put('QZ_CommentComp', 70, 200, 40, 40);
  // The drag goes 400 to the right: the note comes from 100 to 500, the comment from 250 to 650
  // and the reaction from 280 to 680.
  await drag({ x: 200, y: 240 }, { x: 240, y: 240 }, { x: 600, y: 240 });
  expect(places(note, comment, reaction, beside, beneath)).toEqual(['500 100', '650 70', '680 280', '70 200', '140 140']);
  // What is selected beside its note moves once.
  editor.selectItems([note, comment]);
  // Goes 400 back. Were the comment moved both as selected and as carried, it would end 250 to the
  // left of the note instead of 150 to its right.
  await drag({ x: 600, y: 240 }, { x: 560, y: 240 }, { x: 200, y: 240 });
  expect([comment, reaction].map(({ x, y }) => [x - note.x, y - note.y])).toEqual([
    [150, -30],
    [180, 180],
  ]);
  // Two undos for two drags, after which the history is empty: what was carried made no steps of
  // its own.
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect([places(note, comment), page.undo.length]).toEqual([['100 100', '250 70'], 0]);
});

test('what is said about a note goes with it when it is deleted or cut, comes back with it, and is not said about a copy', async () => {
  const { editor, page, put } = await open();
  const edit = editor.editManager;
  const note = await put('QZ_Note2', 100, 100, 200, 200);
  const comment = await put('QZ_CommentComp', 250, 70, 40, 40);
  const beside = await put('QZ_CommentComp', 70, 200, 40, 40);
  editor.selectItems([note]);
  edit.deleteComponent();
  expect(page.childComponents.data).toEqual([beside]);
  QZ_ChangeManager.execUndo();
  // Both return to their old places in the stack, but the selection is the note alone, as it was
  // before.
  expect([page.childComponents.data, editor.getSelectedComponents()]).toEqual([[note, comment, beside], [note]]);
  await edit.duplicateComponent();
  expect(page.childComponents.data.slice(3).map(({ NAME }) => NAME)).toEqual(['QZ_Note2']);
  // The duplicate is what is selected now, so this cut takes it away. The next one takes the note
  // with its comment, and these are what the paste brings.
  edit.cutComponent();
  editor.selectItems([note]);
  edit.cutComponent();
  expect(page.childComponents.data).toEqual([beside]);
  await edit.pasteComponent(true);
  expect(page.childComponents.data.map(({ NAME, x, y }) => `${NAME} ${x} ${y}`)).toEqual([
    'QZ_CommentComp 70 200',
    'QZ_Note2 100 100',
    'QZ_CommentComp 250 70',
  ]);
});

test('a thread that is cut stays the same one, and comes with one paste: the first that is not undone', async () => {
  const { editor, page, put } = await open();
  const edit = editor.editManager;
  const [note, comment] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_CommentComp', 250, 70, 40, 40)];
  // The `cid` tells the thread itself from a mere copy of the comment, which would show under its
  // `NAME`.
  const shown = () => page.childComponents.data.map(({ cid, NAME }) => (cid === comment.cid ? 'same thread' : NAME));
  editor.selectItems([note]);
  edit.cutComponent();
  // The undone paste gives the thread back to the clipboard, so the second paste brings it again.
  // That one stands, and the third paste has just the note.
  for (const isUndone of [true, false]) {
    await edit.pasteComponent();
    expect(shown()).toEqual(['QZ_Note2', 'same thread']);
    if (isUndone) QZ_ChangeManager.execUndo();
  }
  await edit.pasteComponent();
  expect(shown()).toEqual(['QZ_Note2', 'same thread', 'QZ_Note2']);
  // What was cut by itself is pasted as often as one likes.
  const [reaction] = [await put('QZ_ReactionComp', 600, 600, 40, 40)];
  editor.selectItems([reaction]);
  edit.cutComponent();
  for (const _ of 'ab') await edit.pasteComponent();
  expect(shown().slice(3)).toEqual(['QZ_ReactionComp', 'QZ_ReactionComp']);
});

test('a thread stands once, also when its cut is undone after it was pasted elsewhere, and keeps what was said there', async () => {
  const { editor, page, put } = await open();
  const [note, comment] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_CommentComp', 250, 70, 40, 40)];
  // Nothing is stored for the new page, so it is marked as loaded by hand.
  const next = Object.assign(QZ_PagePool.addNewPage(), { loaded: true });
  editor.selectItems([note]);
  editor.editManager.cutComponent();
  await editor.viewPage(next);
  await editor.editManager.pasteComponent();
  // Undefined where the page does not have the thread.
  const words = (on: typeof page) => Reflect.get(on.getComponentByCID(comment.cid) ?? {}, 'commentJson');
  const said = (text: string) => ({ cid: comment.cid, comments: [{ id: text, message: text }] });
  Reflect.set(next.getComponentByCID(comment.cid) as object, 'commentJson', said('there'));
  const replayOn = async (on: typeof page, replay: 'execUndo' | 'execRedo') => {
    await editor.viewPage(on);
    QZ_ChangeManager[replay]();
    return [page, next].map((each) => [each.childComponents.size(), words(each)]);
  };
  // Undoing the cut takes the thread from the second page, with the words added there, and leaves
  // the pasted note behind.
  expect(await replayOn(page, 'execUndo')).toEqual([
    [2, said('there')],
    [1, undefined],
  ]);
  Reflect.set(page.getComponentByCID(comment.cid) as object, 'commentJson', said('here'));
  // Redoing the cut sends the thread back to where it was pasted, now with the words from the
  // first page.
  expect(await replayOn(page, 'execRedo')).toEqual([
    [0, undefined],
    [2, said('here')],
  ]);
  await replayOn(page, 'execUndo');
  // With the cut undone, the thread belongs to the first page again, so undoing the paste removes
  // just the note from the second.
  expect(await replayOn(next, 'execUndo')).toEqual([
    [2, said('here')],
    [0, undefined],
  ]);
});

test('a thread goes with its cut and its paste, in whatever order these are undone and redone', async () => {
  const { editor, page, put } = await open();
  const [note, comment] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_CommentComp', 250, 70, 40, 40)];
  const next = Object.assign(QZ_PagePool.addNewPage(), { loaded: true });
  editor.selectItems([note]);
  editor.editManager.cutComponent();
  await editor.viewPage(next);
  await editor.editManager.pasteComponent();
  const replayOn = async (on: typeof page, replay: 'execUndo' | 'execRedo') => {
    await editor.viewPage(on);
    QZ_ChangeManager[replay]();
    return [page, next].map((each) => each.childComponents.data.map(({ cid }) => (cid === comment.cid ? 'thread' : 'note')).join());
  };
  expect(await replayOn(page, 'execUndo')).toEqual(['note,thread', 'note']);
  expect(await replayOn(next, 'execUndo')).toEqual(['note,thread', '']);
  // The paste is redone while the cut is undone: the thread stands on the first page, so the note
  // comes alone.
  expect(await replayOn(next, 'execRedo')).toEqual(['note,thread', 'note']);
  expect(await replayOn(next, 'execUndo')).toEqual(['note,thread', '']);
  const said = { cid: comment.cid, comments: [{ id: 'last', message: 'last' }] };
  Reflect.set(page.getComponentByCID(comment.cid) as object, 'commentJson', said);
  // Now the cut is redone while the paste is undone, and the thread stands nowhere until the paste
  // is redone too. What was said last must survive that gap.
  expect(await replayOn(page, 'execRedo')).toEqual(['', '']);
  expect(await replayOn(next, 'execRedo')).toEqual(['', 'note,thread']);
  expect(next.getComponentByCID(comment.cid)).toHaveProperty('commentJson', said);
  expect(await replayOn(next, 'execUndo')).toEqual(['', '']);
  expect(await replayOn(page, 'execUndo')).toEqual(['note,thread', '']);
});

test('a thread that was cut comes to no second page, also when the window has to ask who has it; without an answer it is not lost', async () => {
  const { editor, page, put } = await open();
  const [note, comment] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_CommentComp', 250, 70, 40, 40)];
  const next = Object.assign(QZ_PagePool.addNewPage(), { loaded: true });
  editor.selectItems([note]);
  editor.editManager.cutComponent();
  // Without the page of the cut, this window cannot tell by itself whether the thread stands
  // there, so the paste asks the service.
  page.remove();
  await editor.viewPage(next);
  const kinds = () => next.childComponents.data.map(({ NAME }) => NAME);
  const findStandingPins = vi.fn<(...asked: unknown[]) => string[]>(() => [comment.cid]);
  fakeService({ findStandingPins });
  await editor.editManager.pasteComponent();
  // The service answers that the thread stands elsewhere, so the note comes alone.
  expect(kinds()).toEqual(['QZ_Note2']);
  expect(findStandingPins.mock.calls[0]?.slice(2)).toEqual([[page.eid], [comment.cid], null]);
  findStandingPins.mockImplementation(() => {
    throw new Error('Nobody knows');
  });
  // When the question fails, the thread is pasted: rather that than lose it.
  await editor.editManager.pasteComponent();
  expect([kinds().slice(1), next.getComponentByCID(comment.cid)?.NAME]).toEqual([['QZ_Note2', 'QZ_CommentComp'], 'QZ_CommentComp']);
});

test.each([true, false])(
  'a thread that a colleague has pasted on a page which this window lacks stays there; the service knows of the cut: %s',
  async (isKept) => {
    const { editor, page, put } = await open();
    const [note, comment] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_CommentComp', 250, 70, 40, 40)];
    // The pool knows this page but not its content, so the thread might stand there unseen.
    QZ_PagePool.addNewPage().loaded = false;
    fakeService({ findStandingPins: () => [comment.cid] });
    Object.assign(qz_main.rtc as object, { isKept: () => isKept });
    editor.selectItems([note]);
    editor.editManager.cutComponent();
    QZ_ChangeManager.execUndo();
    const steps = page.undo.length;
    // The undo brings back both at once, which is already the expected result where the cut is not
    // kept. Without the wait, the poll would pass before a late removal could show.
    await new Promise((resolve) => setTimeout(resolve, 300));
    await expect.poll(() => page.childComponents.data).toEqual(isKept ? [note] : [note, comment]);
    // Taking the thread away afterwards is no step that the user could undo.
    expect(page.undo).toHaveLength(steps);
  },
);

test('a comment joins no group, and follows its note there', async () => {
  const { editor, page, put } = await open();
  const [note, other] = [await put('QZ_Note2', 100, 100, 200, 200), await put('QZ_Note2', 400, 100, 200, 200)];
  const reaction = await put('QZ_ReactionComp', 500, 200, 40, 40);
  editor.selectItems([note, other, reaction]);
  groupComponents(editor.editManager);
  const [group] = page.groupManager.groups as [QZ_Group];
  // The reaction was selected with the two notes but gets no group. It still rides along.
  expect([other.GROUPID, reaction.GROUPID, editor.carriedComponents]).toEqual([group.GROUPID, '', [note, other, reaction]]);
  editor.performGroupEditing(group.GROUPID, true);
  const comment = await put('QZ_CommentComp', 250, 70, 40, 40);
  editor.selectItems([note]);
  expect(editor.carriedComponents).toEqual([note, comment]);
  editor.editManager.cutComponent();
  await editor.editManager.pasteComponent();
  // The other note and the reaction are left from before the cut, so the pasted two come third and
  // fourth.
  const [, , pasted, pastedComment] = page.childComponents.data;
  expect([pasted?.GROUPID, pastedComment?.GROUPID]).toEqual([group.GROUPID, '']);
  expect(editor.carriedComponents).toEqual([pasted, pastedComment]);
});

test.each(['duplicateComponent', 'copyComponent'] as const)('a section is copied without the comments in it, by %s', async (command) => {
  const { editor, page, put } = await open();
  const section = await put('QZ_Section', 0, 0, 300, 300);
  // The section, the note and the comment make three, so what follows from that index on is the
  // copies.
  const count = (await put('QZ_Note2', 50, 100, 100, 100)) && (await put('QZ_CommentComp', 100, 100, 40, 40)) && 3;
  editor.selectItems([section]);
  await editor.editManager[command]();
  if (command === 'copyComponent') await editor.editManager.pasteComponent();
  expect(page.childComponents.data.slice(count).map(({ NAME }) => NAME)).toEqual(['QZ_Section', 'QZ_Note2']);
});

test('what is put in line takes along the comments on it, alone and in a group', async () => {
  const { editor, page, put } = await open();
  const note = await put('QZ_Note2', 100, 100, 200, 200);
  const inGroup = await put('QZ_Note2', 400, 400, 200, 200);
  const other = await put('QZ_Note2', 700, 400, 200, 200);
  const comments = [await put('QZ_CommentComp', 250, 70, 40, 40), await put('QZ_CommentComp', 850, 370, 40, 40)];
  editor.selectItems([inGroup, other]);
  groupComponents(editor.editManager);
  // The comments are selected too, yet are not put in line themselves: the first would otherwise
  // come to 100 instead of staying at 250.
  editor.selectItems([note, ...page.groupManager.groups, ...comments]);
  editor.editManager.align('left');
  // The group moves as one from 400 to 100. Its second note thus goes from 700 to 400, and the
  // comment on that from 850 to 550.
  expect(places(note, inGroup, other, ...comments)).toEqual(['100 100', '100 400', '400 400', '250 70', '550 370']);
});

test('a swimlane takes along the notes on it with their comments, and lies beneath them when it comes to the front', async () => {
  const { editor, page, put } = await open();
  const lanes = await put('QZ_Swimlane_ID', 100, 100, 600, 300);
  const note = await put('QZ_Note2', 200, 120, 80, 80);
  const comment = await put('QZ_CommentComp', 260, 85, 40, 40);
  // Spans 660 to 760 and so sticks out over the lanes' right edge at 700: it is not carried.
  const half = await put('QZ_Note2', 660, 120, 100, 100);
  expect(lanes.SECTION).toBeUndefined();
  editor.selectItems([lanes]);
  expect(editor.carriedComponents).toEqual([lanes, note, comment]);
  editor.editManager.sendFront();
  // The three come to the front in their old order, so the lanes do not cover what lies on them.
  expect(page.childComponents.data).toEqual([half, lanes, note, comment]);
});

test('a section that stacks what lies in it makes no step of a comment', async () => {
  const { put } = await open();
  const section = await put<QZ_Section>('QZ_Section', 0, 0, 300, 600);
  const [one, other] = [await put('QZ_Note2', 30, 80, 100, 100), await put('QZ_Note2', 30, 300, 100, 100)];
  const comment = await put('QZ_CommentComp', 100, 330, 40, 40);
  QZ_ChangeManager.edit([section], () => {
    section.stackType = 'vertical';
  });
  // The second note comes to lie one height of 100 and the stack's distance below the first. The
  // comment keeps its offset of 70 and 30 from its note and takes no place in the stack.
  expect([other.y - one.y, comment.y - other.y, comment.x - other.x]).toEqual([100 + section.stackDistance, 30, 70]);
});
