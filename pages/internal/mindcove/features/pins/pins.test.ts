/*
 * Tests the pins in a browser, with real keys and clicks on a board from `openTestBoard`. Many
 * tests begin with `drop`, which loads the controller, places a pin and leaves its dialog open, so
 * typing goes straight into the message field. The tests for Reviewers open the board in that
 * role, and where commenting is to be allowed they attach a `RoomController` marked as numbered.
 * Microphone, network and service are replaced where a test needs it, and the spies are taken back
 * when it finishes. What happens later is polled; what must hold at once is expected directly.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as browser, userEvent } from 'vitest/browser';
import { openDevices } from '#common/media/devices.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { lossesNow } from '#common/unfinished.ts';
import { shownNotice } from '#common/widgets/notice.ts';
import type { PinEntry } from '#contract/records/PinEntry.ts';
import { QZ_CommentComp } from '#editor/components/pins/QZ_CommentComp.ts';
import type { QZ_ReactionComp } from '#editor/components/pins/QZ_ReactionComp.ts';
import { keyGroups } from '#editor/features/keys/key-list.ts';
import { markedOn } from '#editor/model/riding.ts';
import { needsAssets } from '#editor/model/saved/copy-document.ts';
import { mergeTexts } from '#editor/model/sharing/merge.ts';
import { RoomController } from '#editor/room/RoomController.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { pressInDialog } from '#editor/testing/press.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import { seedMediaWave } from './MediaPlayer.ts';
import type { PinController } from './PinController.ts';
import { formatTimeAgo } from './wording.ts';

// The user of all these tests. Entries made by `comment` come from somebody else unless a test
// overrides the name, and the company turns up as the `clientid` of what is posted.
Object.assign(QZ_UserSession.getUser(), { username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron', company: 'team' });

/**
 * The message equals the id unless `more` says otherwise, so a test can find an entry by its text.
 */
const comment = (id: string, more = {}) =>
  ({ id, message: id, username: 'grace@example.com', createDate: '2024-03-05T12:00:00Z', ...more }) as PinEntry;
/**
 * A pin without a board, for what can be worked out from its entries alone. The fixed cid is part
 * of the key under which the time of reading is stored.
 */
const pinWith = (...comments: unknown[]) => Object.assign(new QZ_CommentComp(), { cid: 'pin', commentJson: JSON.stringify({ comments }) });

/**
 * The size of the window is set before the board opens, so that the layout is the same in each
 * test. The pin returned is the one whose dialog the drop has opened.
 */
async function drop<Kind>(type: string) {
  await browser.viewport(1200, 800);
  const board = await openTestBoard();
  const pins = (await board.editor.use('pinController')) as PinController;
  await pins.dropPin(type, board.editor.viewCenter);
  return { ...board, pins, pin: pins.currentComp as Kind };
}

// The null in front shows that an empty entry is passed over. Of four words three are kept, a
// single word of 25 letters is cut to 20, and an entry without a message falls back to the kind of
// pin.
test.each([
  [' one two ', 'one two'],
  ['one two three four', 'one two three...'],
  ['x'.repeat(25), `${'x'.repeat(20)}...`],
  [undefined, 'Comment'],
])('the label of "%s" is "%s"', (message, label) => expect(pinWith(null, comment('a', { message })).getCommentLabel()).toBe(label));

// The comment dates from March 2024, so having looked in January 2025 makes it read. A date that
// cannot be parsed, on the comment or in the storage, counts as read rather than marking the pin
// for good.
test.each([
  { seen: null, more: {}, isUnread: true },
  { seen: null, more: { username: 'ada@example.com' }, isUnread: false },
  { seen: null, more: { createDate: 'never' }, isUnread: false },
  { seen: String(Date.parse('2025-01-01')), more: {}, isUnread: false },
  { seen: 'broken', more: {}, isUnread: false },
])('seen at $seen, a comment with $more is unread: $isUnread', ({ seen, more, isUnread }) => {
  localStorage.clear();
  // A null stands for somebody who has not opened the pin yet, so the key is left out.
  if (seen) localStorage.setItem('qzPinSeen_pin', seen);
  expect(pinWith(comment('a', more)).hasUnread()).toBe(isUnread);
});

// Names are compared without regard to case. A user without a name owns the entries without one,
// and not those of the name used before.
test.each([
  { username: 'ADA@example.com', own: ['mine'] },
  { username: '', own: ['nameless'] },
])('the entries of "$username" are $own', ({ username, own }) => {
  const user = QZ_UserSession.getUser();
  const { username: before } = user;
  // The session user is one shared object, so its name is put back for the tests that follow.
  onTestFinished(() => void Object.assign(user, { username: before }));
  Object.assign(user, { username });
  const pin = pinWith(comment('mine', { username: before }), comment('nameless', { username: '' }), comment('hers'));
  expect(pin.ownEntries.map(({ id }) => id)).toEqual(own);
});

test('ages and waves', () => {
  // Each age sits at an edge: 1439 minutes is one short of a day and still gives 23h, 8639 is one
  // short of six days and gives 5d, and 8640 turns into a date.
  const ages = [0.98, 59, 1439, 8639, 8640].map((minutes) => formatTimeAgo(new Date(Date.now() - minutes * 60_000)));
  expect(ages).toEqual(['now', '59m', '23h', '5d', expect.stringMatching(/^\d+ \w{3} \d{4}$/)]);
  // The wave follows from the seed alone, so the numbers can be written down here, for an empty
  // seed too.
  expect([seedMediaWave('', 4), seedMediaWave('abc', 4)].map(String)).toEqual(['18,27,20,15', '17,19,21,25']);
});

test('two first comments that are written at once both stay', () => {
  const [own, other] = ['own', 'other'].map((id) => JSON.stringify({ comments: [comment(id)] })) as [string, string];
  // Both sides start from an empty object and each adds a list of its own. Merged as plain values
  // one list would replace the other; `mergedSets` has them joined.
  expect(JSON.parse(mergeTexts('{}', own, other, pinWith().mergedSets)).comments).toHaveLength(2);
});

test('a thread and who resolved it are saved, and are no steps to undo', async () => {
  const { page, pin } = await drop<QZ_CommentComp>('QZ_CommentComp');
  await userEvent.keyboard('Too <b>small</b>{Enter}');
  await browser.getByRole('button', { name: 'Resolve' }).click();
  await browser.getByRole('button', { name: 'Reopen' }).click();
  // The one step is the placing of the pin. Posting, resolving and reopening have added none.
  expect(page.undo).toHaveLength(1);
  const again = await openTestBoard(pin.e2xml.formXML());
  const loaded = again.page.getComponentByCID(pin.cid) as QZ_CommentComp;
  // Reopening clears `resolved` but leaves the name of the person who resolved it.
  expect(loaded.e2xml.settings.properties).toMatchObject({
    commentCount: 1,
    resolved: false,
    resolvedByName: 'Ada',
    creator: 'ada@example.com',
  });
  // The typed tags come back as the same characters, so the message is kept as text and not as
  // markup.
  expect(JSON.parse(loaded.commentJson)).toMatchObject({ cid: pin.cid, comments: [{ message: 'Too <b>small</b>', clientid: 'team' }] });
});

test('where a comment is pasted, the service is asked for what it knows of that; an empty pin needs nothing', async () => {
  const { editor, pin } = await drop<QZ_CommentComp>('QZ_CommentComp');
  const copy = () => {
    editor.selectItems([pin]);
    editor.editManager.copyComponent();
    return needsAssets(editor.editManager.copied);
  };
  // Copied first while the pin is empty, then again with an entry; the same pin gives both
  // answers.
  const before = copy();
  pin.setEntries([comment('a')]);
  expect([before, copy()]).toEqual([false, true]);
});

test('in a project file, each recording is looked for once, however often the view changes', async () => {
  const { editor, pin } = await drop<QZ_CommentComp>('QZ_AudioCommentComp');
  pin.commentJson = JSON.stringify({ comments: [comment('spoken', { duration: 2 })] });
  // `viewChanged` looks for recordings in this mode alone.
  Object.assign(qz_main, { FILEMODE: true, fileProjDir: '/plan' });
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(''));
  onTestFinished(() => asked.mockRestore());
  // Counts just the requests that name the entry, since the board may fetch other things through
  // the same spy.
  const count = () => asked.mock.calls.filter(([address]) => String(address).includes('spoken')).length;
  editor.tellView();
  await expect.poll(count).toBe(1);
  editor.tellView();
  // That nothing more is fetched cannot be polled for, so a fixed time has to pass before the
  // second count.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(count()).toBe(1);
});

test('a thread is resolved also while its last comment is still being saved, and the user leaves meanwhile', async () => {
  const { editor, pin } = await drop<QZ_CommentComp>('QZ_CommentComp');
  let finishSaving = (_isSaved: boolean) => {};
  // Saving stays pending until the test calls `finishSaving`, which gives it time to resolve the
  // thread and leave in between.
  editor.saveProject = () =>
    new Promise((resolve) => {
      finishSaving = resolve;
    });
  await userEvent.keyboard('Done?{Enter}');
  await browser.getByRole('button', { name: 'Resolve' }).click();
  // The click is remembered but not carried out while the comment is on its way.
  expect(pin.resolved).toBe(false);
  await userEvent.keyboard('{Escape}');
  finishSaving(true);
  await expect.poll(() => pin.resolved).toBe(true);
});

test('a comment that was begun stays with its pin, also when another one is placed; a pin without a word goes', async () => {
  const { editor, page, pin, pins } = await drop<QZ_CommentComp>('QZ_CommentComp');
  await userEvent.keyboard('Half{Escape}');
  await expect.element(browser.getByRole('dialog')).not.toBeInTheDocument();
  expect(pins.pins).toEqual([pin]);
  await pins.dropPin('QZ_CommentComp', editor.viewCenter);
  // Drafts are kept by pin, so the new one starts empty although `Half` is still waiting on the
  // first.
  expect(pins.dialog?.box.text).toBe('');
  await userEvent.keyboard('{Escape}');
  // The second pin had no word in it and went with its dialog; the first stays for its draft.
  expect(pins.pins).toEqual([pin]);
  pins.showCommentDialog(pin);
  expect(pins.dialog?.box.text).toBe('Half');
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Escape}');
  // With its text deleted the first pin goes too, and the step that placed it leaves the undo
  // list.
  expect([pins.pins, page.undo]).toEqual([[], []]);
  await pins.dropPin('QZ_CommentComp', editor.viewCenter);
  await userEvent.keyboard('Whole{Enter}{Escape}');
  await expect.poll(() => pins.pins.map(({ entries }) => entries.length)).toEqual([1]);
});

test.each<[string, (editor: BoardController) => void]>([
  ['a menu of the tools opens', (editor) => editor.makeWayForTool()],
  ['play mode begins', (editor) => editor.enterPlayMode()],
  ['the menu of the board opens', () => document.querySelector<HTMLElement>('button.board-title')?.click()],
])('what one writes on a pin is put aside when %s', async (_, act) => {
  const { editor, pins, pin } = await drop<QZ_CommentComp>('QZ_CommentComp');
  await userEvent.keyboard('Half');
  act(editor);
  // Expected without waiting: the dialog has to be gone, and the draft kept, by the time `act`
  // returns.
  expect([pins.dialog, pins.pins]).toEqual([null, [pin]]);
  // Needed by the case that enters play mode, since the pin is opened again below.
  editor.exitPlayMode();
  pins.showCommentDialog(pin);
  expect(pins.dialog?.box.text).toBe('Half');
});

test('a Reviewer pins a comment with a click that comes before the code, and writes on while the page is fetched anew', async () => {
  await browser.viewport(1200, 800);
  const { editor, page } = await openTestBoard('', '', 'Reviewer');
  // `hasWitness` asks for a numbered room.
  qz_main.rtc = Object.assign(new RoomController(editor), { isNumbered: true });
  Object.assign(editor.projectObj ?? {}, { readonly: false });
  editor.redraw();
  await browser.getByRole('button', { name: 'Comment (C)' }).click();
  await userEvent.click(editor.canvas.holder, { position: { x: 500, y: 300 } });
  // Typed without waiting for the dialog, whose code may still be loading. `aimPin` hands the drop
  // to `keysWaitFor`, so these letters have to arrive in the field all the same.
  await userEvent.keyboard('Half');
  const written = () => qz_main.pinController?.dialog?.box.text;
  await expect.poll(written).toBe('Half');
  await expect.poll(shownNotice).toBe('');
  // The page gets new objects here, while the dialog stays open and the next keys continue the
  // same text.
  await editor.viewPage(page, true, true);
  await userEvent.keyboard(' a word');
  await expect.poll(written).toBe('Half a word');
  expect(page.childComponents.size()).toBe(1);
  // The next click is for the board, also where the dialog has been.
  document.querySelector<HTMLElement>('[aria-label="Comment (C)"]')?.click();
  // Aiming again closes the dialog at once, but the pin stays because it has words in it.
  expect([document.querySelector('.pin-dialog'), page.childComponents.size()]).toEqual([null, 1]);

  await editor.viewPage(page, true, true);
  await expect.poll(() => qz_main.pinController?.pins).toHaveLength(1);
  const [pin] = qz_main.pinController?.pins ?? [];
  await pin?.openEditor(editor);
  expect(written()).toBe('Half a word');
  await userEvent.keyboard('{Escape}');
  page.removeComponent(pin?.eid ?? '');
  // Clearing the map leaves the storage alone, unlike `dropOwnPin`, which would write it anew.
  // This is how a later window starts: no pins in memory, and their places still stored.
  qz_main.pinController?.ownPins.clear();
  await qz_main.pinController?.restoreOwnPins();
  expect(qz_main.pinController?.pins).toMatchObject([{ cid: pin?.cid, x: pin?.x, y: pin?.y }]);
  await qz_main.pinController?.pins[0]?.openEditor(editor);
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Escape}');
  expect(page.childComponents.size()).toBe(0);
});

test('by keys, a Reviewer, who can select nothing, pins a comment on the note that they mean', async () => {
  await browser.viewport(1200, 800);
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 400, 0), '', 'Reviewer');
  qz_main.rtc = Object.assign(new RoomController(editor), { isNumbered: true });
  Object.assign(editor.projectObj ?? {}, { readonly: false });
  editor.redraw();
  // Waits until the redraw has brought the tool, so that the key `c` is not pressed too early.
  await expect.element(browser.getByRole('button', { name: 'Comment (C)' })).toBeVisible();
  const listed = Object.values(await keyGroups(editor)).flatMap((keys) => keys.map(({ label }) => label));
  const ofEditors = ['Add Component', 'Add Template', 'Draw mode', 'Edit mode'];
  // The listed keys follow the rights too: of these labels, a Reviewer is shown the one for
  // commenting and none for editing.
  expect(listed.filter((label) => label === 'Comment' || ofEditors.includes(label))).toEqual(['Comment']);
  // Nothing is selected at first, so the first arrow goes to note `a`, the second to `b`, and
  // Enter drops the pin there.
  await userEvent.keyboard('c{Alt>}{ArrowRight}{ArrowRight}{/Alt}{Enter}');
  await expect.poll(() => qz_main.pinController?.pins).toHaveLength(1);
  expect(markedOn(page).get(qz_main.pinController?.pins[0] as never)).toMatchObject({ eid: 'b' });
});

test('who only looks goes to the comments of others by keys, and comes back', async () => {
  const said = JSON.stringify({ cid: 'pin', comments: [comment('Too slow')] }).replaceAll('"', '&quot;');
  const settings = `<settings><property name="commentJson" type="String">${said}</property></settings>`;
  // No room is attached here, so this Reviewer can read the thread and not add to it.
  await openTestBoard(
    `<component type="QZ_CommentComp" eid="pin" cid="pin" x="0" y="0" w="40" h="40">${settings}</component>`,
    '',
    'Reviewer',
  );
  const stop = browser.getByRole('button', { name: 'Too slow, Comment' });
  await expect.element(stop).toBeInTheDocument();
  (stop.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(browser.getByRole('dialog', { name: 'Comment' })).toHaveTextContent('Too slow');
  await userEvent.keyboard('{Escape}');
  // Closing gives the focus back to the pin, so that the next key continues from there.
  await expect.element(stop).toHaveFocus();
});

// The user is a Reviewer in both cases; where the board is locked as well, the lock is the reason
// given.
test.each([
  [false, 'You are a Reviewer here'],
  [true, 'This board is locked'],
])('who double-clicks a note that they may not write in hears why; locked: %s', async (readonly, why) => {
  await browser.viewport(1200, 800);
  const { editor } = await openTestBoard(storedNote('a', 0, 0), '', 'Reviewer');
  qz_main.rtc = Object.assign(new RoomController(editor), { isNumbered: true });
  Object.assign(editor.projectObj ?? {}, { readonly });
  await userEvent.dblClick(editor.getComponentById('a')?.element as HTMLElement);
  await expect.poll(shownNotice).toContain(why);
});

test('what somebody writes on a pin that others delete is offered', async () => {
  const { page, pin, pins } = await drop<QZ_CommentComp>('QZ_CommentComp');
  await userEvent.keyboard('Too small, and the colour');
  // Removed through the page and not through the dialog, as a change that comes from somebody else
  // would be.
  page.removeComponent(pin.eid);
  await expect.poll(shownNotice).toContain('Somebody else has deleted what you were writing in.');
  expect(pins.dialog).toBeNull();
});

test('a comment that the service does not vouch for is marked, and the dialog goes with its pin', async () => {
  const { editor, pin } = await drop<QZ_CommentComp>('QZ_CommentComp');
  // The service names the entries that it does not vouch for, and the mark must appear on that row
  // alone.
  fakeService({ findForgedEntries: () => ['forged'] });
  qz_main.PUBLIC = true;
  pin.setEntries([comment('real'), comment('forged')]);
  await expect
    .poll(() => [...document.querySelectorAll('.pin-entry')].map((row) => row.textContent.includes('Unconfirmed')))
    .toEqual([false, true]);
  editor.page?.removeComponent(pin.eid);
  await expect.element(browser.getByRole('dialog')).not.toBeInTheDocument();
});

test('each of a team reacts once, and another picture asks before it resets the count', async () => {
  const { pins, pin } = await drop<QZ_ReactionComp>('QZ_ReactionComp');
  // The colleague has the same `clientid` as the user, so the count of two shows that people are
  // counted and not teams.
  pin.setEntries([comment('colleague', { clientid: 'team' })]);
  // The user's reaction is added, taken back by the second press and added again by the third.
  for (const count of [2, 1, 2]) {
    await pins.addReactionHandler(pin);
    expect(pin.reactionCount).toBe(count);
  }
  for (const [answer, count] of [
    ['Cancel', 2],
    ['Continue', 0],
  ] as const) {
    // The change waits for the answer to its question, so the button has to be pressed while it is
    // still pending; awaiting one after the other would hang.
    await Promise.all([pins.changeReaction(pin, '/svg/default/star.svg'), pressInDialog(answer)]);
    expect([pin.reactionCount, pin.entries.length]).toEqual([count, count]);
  }
});

test('a microphone that is granted after the closing is released, and a refusal is told', async () => {
  // A real stream, so that `active` shows whether its tracks have been stopped.
  const { stream } = new AudioContext().createMediaStreamDestination();
  const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValueOnce(stream);
  onTestFinished(() => ask.mockRestore());
  await expect(openDevices({ audio: true }, AbortSignal.abort())).rejects.toThrow();
  expect(stream.active).toBe(false);
  // A voice pin opens no device before Record is clicked, so this single refusal is met by that
  // click.
  ask.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  await drop('QZ_AudioCommentComp');
  await browser.getByRole('button', { name: 'Record' }).click();
  await expect.element(browser.getByRole('alert')).toHaveTextContent('Quazel may not use the microphone.');
});

function giveMicrophone(): void {
  const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  // Each request gets a stream of its own, since the tracks of an earlier one may have been
  // stopped.
  ask.mockImplementation(async () => {
    const sound = new AudioContext();
    const microphone = sound.createMediaStreamDestination();
    // It has nothing to record while nobody plays into it.
    const tone = new OscillatorNode(sound);
    tone.connect(microphone);
    tone.start();
    return microphone.stream;
  });
  onTestFinished(() => ask.mockRestore());
}

test('a recording that is stopped before it has begun is none', async () => {
  giveMicrophone();
  const { pins } = await drop('QZ_AudioCommentComp');
  const { start } = MediaRecorder.prototype;
  const started = vi.spyOn(MediaRecorder.prototype, 'start').mockImplementation(function (this: MediaRecorder) {
    start.call(this);
    // Runs after `record` has stored the recorder but before the start event, so `stop` meets the
    // step `starting`.
    queueMicrotask(() => pins.dialog?.recorder?.stop());
  });
  onTestFinished(() => started.mockRestore());
  await browser.getByRole('button', { name: 'Record' }).click();
  await expect.poll(() => started.mock.calls.length).toBe(1);
  // Without `exact`, the name would also match `Record again`, which is what a take would show.
  await expect.element(browser.getByRole('button', { name: 'Record', exact: true })).toBeVisible();
  expect(lossesNow()).toEqual([]);
});

test('what somebody has recorded goes only when they say so', async () => {
  giveMicrophone();
  const { pins } = await drop('QZ_AudioCommentComp');
  await browser.getByRole('button', { name: 'Record' }).click();
  await expect.element(browser.getByRole('button', { name: 'Stop' })).toBeVisible();
  // Stop is already shown while the devices are starting, when there is nothing to lose yet, so
  // the step itself is awaited.
  await expect.poll(() => pins.dialog?.recorder?.step).toBe('recording');
  const question = browser.getByRole('alertdialog', { name: 'Your recording is not posted. Discard it?' });
  for (const [answer, left] of [
    ['Cancel', 1],
    ['Discard', 0],
  ] as const) {
    await userEvent.keyboard('{Escape}');
    await question.getByRole('button', { name: answer }).click();
    await expect.poll(() => pins.pins.length).toBe(left);
    // After Cancel the dialog and the recording are still there, and the next Escape asks again.
    // Discard closes the dialog, removes the pin and leaves nothing unfinished.
    expect([pins.dialog === null, lossesNow()]).toEqual([left === 0, left ? ['Your recording is not posted.'] : []]);
  }
});
