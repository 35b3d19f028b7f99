/*
 * Tests the cursor controller against a real test editor in the browser. Mostly a stub stands in
 * for the room: outgoing changes collect in `sent`, and `receive` feeds in changes as if from
 * another session. The tests cover throttled sending, hiding by page and time, lost access,
 * finding and summoning users, and the minimap. Fake time is switched on only after the editor has
 * opened.
 */
import '../../components/base/kinds.ts';
import '../../window/editor.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import { RoomController } from '../../room/RoomController.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { FocusController } from '../focus/FocusController.ts';
import { MinimapController } from '../minimap/MinimapController.ts';
import { CursorController } from './CursorController.ts';

async function openCursors() {
  const opened = await openTestEditor({ first: '', second: '' });
  const sent: Record<string, unknown>[] = [];
  // `changeSync` keeps the change and drops the page argument, so the tests see just what would go
  // out.
  const rtc = { isShared: true, sessionID: 'own', events: new EventTarget(), changeSync: (change: never) => sent.push(change) };
  Object.assign(qz_main, { rtc: { ...rtc, followPage() {} } });
  const cursors = new CursorController(opened.editor);
  qz_main.cursorController = cursors;
  const receive = (changeobj: object, pageid = 'first') =>
    cursors.receive(
      { sessionID: 'other', pageid, changeobj: { firstName: 'Grace', ...changeobj } } as never,
      'other#--__--#grace@example.com/project',
    );
  // A cursor that was never drawn has no element, and `undefined === false` also counts as not
  // shown.
  return { ...opened, cursors, sent, receive, isShown: () => document.getElementById('qzCursor_other')?.hidden === false };
}

function useFakeTime(): void {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
}

test('of a burst the first and the last place go out, and nothing after leaving', async () => {
  const { cursors, sent } = await openCursors();
  useFakeTime();
  // The place at 10 goes out at once, because nothing was sent before. 20 starts the timer and 30
  // merely updates the last point, so the timer sends 30.
  for (const clientX of [10, 20, 30]) cursors.moveTo({ clientX, clientY: 0 });
  vi.advanceTimersByTime(cursors.sendInterval);
  // This move arms the timer again. `leave` must cancel it, or a third `showCursor` would follow
  // the `hideCursor`.
  cursors.moveTo({ clientX: 40, clientY: 0 });
  cursors.leave();
  vi.advanceTimersByTime(1000);
  expect(sent.map(({ type }) => type)).toEqual(['showCursor', 'showCursor', 'hideCursor']);
  // The two places sent are 30 and 10, hence a difference of 20 page units.
  expect(Number(sent[1]?.left) - Number(sent[0]?.left)).toBeCloseTo(20);
});

test('a cursor shows only on its page and while it moves, but a line of chat holds it', async () => {
  const { cursors, receive, isShown } = await openCursors();
  useFakeTime();
  const place = { left: 5, top: 5 };
  // Each step builds on the state that the one before it left. The `hideCursor` after 'Hello'
  // changes nothing yet, since the line holds the cursor; the 20 seconds then cover the 4300 ms of
  // the line and the idle time after it.
  const steps: [() => unknown, boolean][] = [
    [() => receive({ type: 'showCursor', ...place }), true],
    [() => receive({ type: 'showCursor', ...place }, 'second'), false],
    [() => receive({ type: 'chatCursor', text: 'Hello', ...place }), true],
    [() => receive({ type: 'hideCursor' }), true],
    [() => vi.advanceTimersByTime(20_000), false],
    [() => receive({ type: 'showCursor', ...place }), true],
    [() => cursors.toggleCursors(), false],
    [() => receive({ type: 'showCursor', ...place }), false],
  ];
  const shown = steps.map(([step]) => {
    step();
    return isShown();
  });
  expect(shown).toEqual(steps.map(([, expected]) => expected));
});

test('whoever loses the right to the board sees the pointers of the others no more', async () => {
  const { editor } = await openTestEditor({ first: '' });
  const room = new RoomController(editor);
  // The room must be in place before the controller is built, because the constructor subscribes
  // to its `presence` event.
  qz_main.rtc = room;
  const cursors = new CursorController(editor);
  const sessions = ['other#--__--#grace@example.com/project'];
  room.showPresence({ members: [{ id: 'g', userid: 'grace@example.com', name: 'Grace', type: 'Editor' }], sessions });
  cursors.showCursor({ sessionID: 'other', left: 5, top: 5, firstName: 'Grace', clientid: 'hers' });
  const isShown = () => document.getElementById('qzCursor_other')?.hidden === false;
  expect(isShown()).toBe(true);
  room.loseAccess('You have no access to this project.');
  // The member stays in the list but is marked offline, while the cursor goes.
  expect([isShown(), room.memberCollection.data]).toEqual([false, [expect.objectContaining({ uname: 'Grace', online: false })]]);
});

test('only the first answer to the newest request moves the window, also to another page', async () => {
  const { editor, cursors, sent, receive } = await openCursors();
  const answer = (reqid: unknown, s: number) =>
    receive({ type: 'locatedCursor', to: 'own', reqid, view: { pageId: 'second', cx: 400, cy: 300, s } }, 'second');
  cursors.goToUser({ clientid: 'hers' });
  await new Promise((resolve) => setTimeout(resolve, 2));
  cursors.goToUser({ clientid: 'hers' });
  // The real pointer may lie over the canvas, and send its place in between.
  const [older, newer] = sent.filter(({ type }) => type === 'locateCursor');
  // The answers differ in scale to tell them apart: 0.5 answers the outdated request, 2 is the one
  // to use, and 3 repeats a request already answered. They come from page 'second' while 'first'
  // is open, which `receive` must let through.
  answer(older?.reqid, 0.5);
  answer(newer?.reqid, 2);
  answer(newer?.reqid, 3);
  // The reply handler is not awaited by `receive`, so the view is polled.
  await expect
    .poll(() => cursors.currentView())
    .toEqual({ pageId: 'second', cx: expect.closeTo(400, 0), cy: expect.closeTo(300, 0), s: 2 });
  expect(editor.page?.eid).toBe('second');
});

test('a summon waits for who is editing, and offers the way back', async () => {
  const { editor, cursors } = await openCursors();
  const before = cursors.currentView();
  // While a component is being edited, the summon only shows a chip and leaves the view as it was.
  editor.editingComponent = true;
  cursors.summonedTo({ name: 'Grace', cx: 500, cy: 400, s: 2 });
  expect([cursors.shownChip?.action, cursors.currentView()]).toEqual(['Go to view', before]);
  await cursors.shownChip?.run();
  expect([cursors.shownChip?.action, editor.SCALE]).toEqual(['Go back', 2]);
  cursors.shownChip?.run();
  await expect.poll(() => cursors.currentView()).toEqual(before);
});

test('who was summoned out of focus mode goes back to the view behind it', async () => {
  const { editor, cursors } = await openCursors();
  const section = await editor.newComponent('QZ_Section');
  if (!section) throw new Error('No section.');
  editor.page?.addComponent(section);
  section.moveBy(300, 200);
  const before = cursors.currentView();
  qz_main.focusController = new FocusController(editor);
  qz_main.focusController.enter(section);
  // Focus mode changes the real scale, yet `currentView` still reports the view behind it; that is
  // the view to return to.
  expect(editor.SCALE).not.toBe(before?.s);
  expect(cursors.currentView()).toEqual(before);
  await cursors.moveForSummon({ name: 'Grace', cx: 500, cy: 400, s: 2 });
  expect([editor.focusMode, cursors.currentView()?.s]).toEqual([false, 2]);
  cursors.shownChip?.run();
  await expect.poll(() => cursors.currentView()).toEqual(before);
});

test('a view on another page does not take a suggestion away', async () => {
  const { editor, cursors } = await openCursors();
  editor.setSuggestMode();
  // The refusal shows twice: `goToView` resolves to false, and the first page stays open.
  expect([await cursors.goToView({ pageId: 'second', cx: 0, cy: 0, s: 1 }), editor.page?.eid]).toEqual([false, 'first']);
});

test('the minimap keeps a name inside its edge, and a press on it moves the canvas there', async () => {
  const { editor, cursors, receive } = await openCursors();
  editor.zoomTo(3);
  const minimap = new MinimapController(editor);
  qz_main.minimapController = minimap;
  const map = document.body.appendChild(minimap.plotMap());
  // The name at 880 would run over the map's right edge and flips; the one at 100 has room.
  const flips = [100, 880].map((left) => {
    receive({ type: 'showCursor', left, top: 50 });
    return minimap.cursorMarkers.get('other')?.classList.contains('is-flipped');
  });
  expect(flips).toEqual([false, true]);
  await browser.elementLocator(map).click({ position: { x: 200, y: 74 } });
  // The press at 200 lies 84 map pixels right of where page x 450 is drawn, and dividing by
  // `scaleFactor` turns that into page units. A precision of -1 allows a difference of under 5
  // units.
  expect(cursors.currentView()).toMatchObject({ cx: expect.closeTo(450 + 84 / minimap.scaleFactor, -1), cy: expect.closeTo(300, -1) });
});
