/*
 * Drives the widgets of the workshop in a browser page by keys, clicks and pasted text, then
 * compares their stored JSON, the undo steps and what the page shows. Before each test the panels
 * are opened and `me` is signed in. `make` puts a widget on the page, and `arrives` feeds it a
 * change as a co-editor would send it, often in the middle of typing or between an edit and its
 * undo. Much of what is checked is therefore that one person's undo or half-written words leave
 * the work of others alone. The table at the end checks plain helper functions without any widget.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { renewIds } from '../../model/saved/new-ids.ts';
import { applyChange } from '../../model/sharing/apply-change.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import { changeSync, control, editor, openPanels, select, shown, toolbar } from '../../testing/panels-at-hand.ts';
import { darkenColor, isLightColor } from './base/accent.ts';
import { getVariantRows, pickWeight, shownVariantRows } from './cards/font-variants.ts';
import { normalizeFileID } from './cards/QZ_DownloadFile_ID.ts';
import type { QZ_FontPreview_ID } from './cards/QZ_FontPreview_ID.ts';
import type { QZ_CheckList_ID } from './lists/QZ_CheckList_ID.ts';
import { getMediaThumbnail } from './voting/media.ts';
import type { QZ_AllHandsMeeting_ID } from './voting/QZ_AllHandsMeeting_ID.ts';
import type { QZ_Poll_ID } from './voting/QZ_Poll_ID.ts';
import type { QZ_SpinningWheel_ID } from './voting/QZ_SpinningWheel_ID.ts';
import { getTimeAgo, type QZ_UpvoteIdeas_ID } from './voting/QZ_UpvoteIdeas_ID.ts';
import { targetAngle } from './voting/wheel.ts';

/**
 * Overwrites the user object of the session in place, so a test can sign in as somebody else over
 * the default of `beforeEach`.
 */
const signIn = (username: string) => Object.assign(QZ_UserSession.getUser(), { username, firstName: username, lastName: '' });
/**
 * `values` is spread last, so a test may replace the default `y`. Kinds without the ending, such
 * as `Rectangle2`, are made through `select` directly.
 */
const make = async <C>(kind: string, values: object = {}) => (await select(`${kind}_ID`, { y: 120, ...values }))[0] as C;
const button = (name: string) => page.getByRole('button', { name, exact: true });
const said = (text: string) => expect.element(page.getByText(text).first()).toBeInTheDocument();
const { execUndo, execRedo } = QZ_ChangeManager;

/** What arrives from somebody else's window; its whole text is worthless. */
const arrives = ({ eid, cid }: QZ_Component, propName: string, act: object) =>
  applyChange(shown, { type: 'propSingle', eid, cid, propName, propValue: 'forged', isFollowed: true, act: act as never });
/**
 * Names only the voter and the key, never a count. The key is the index of an option in a poll and
 * the id of an idea on a board.
 */
const voteOf = (by: string, key: string) => ({ type: 'vote', by, key });

// Saving is replaced by a mock, and the room gets a new event target and an empty member list, so
// that members pushed by one test don't turn up in the next.
beforeEach(async () => {
  await openPanels();
  editor.saveProject = vi.fn();
  Object.assign(qz_main.rtc ?? {}, { events: new EventTarget(), memberCollection: { data: [] } });
  signIn('me');
});

// The tags in the option must survive as plain text, both in the stored JSON and in the name of
// its vote button. Tab after `Coffee` leads on to the second option, which becomes `Juice`.
test('the owner writes a poll and starts it; a vote moves, and is no undo step', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { ownerUserId: 'me' });
  await page.getByLabelText('Add an option').fill('<b>Tea</b>');
  await userEvent.keyboard('{Enter}');
  await page.getByText('Option 1').dblClick();
  await userEvent.keyboard('Coffee{Tab}Juice{Enter}');
  await expect.poll(() => poll.pollDataJson).toBe('{"options":["Coffee","Juice","Option 3","<b>Tea</b>"]}');
  await page.getByRole('group', { name: 'Poll' }).getByRole('button', { name: 'Start poll' }).click();
  // Counted after the start, so that only votes lie between this reading and the comparison below.
  const steps = shown.undo.length;
  await button('Vote for <b>Tea</b>').click();
  await said('100%');
  await button('Change vote').click();
  await button('Vote for Coffee').click();
  expect([JSON.parse(poll.votesJson), shown.undo.length]).toEqual([{ 0: ['me'] }, steps]);
  // Although a vote is no undo step, it still has to be sent to the others.
  expect(changeSync.mock.lastCall?.[0]).toMatchObject({ type: 'propSingle', propName: 'votesJson', propValue: poll.votesJson });
});

// Both helpers poll, because status text and focus may change only after a redraw. The label is
// read before the text, as the delete buttons are known by their label.
test('who votes and deletes by keys hears what that did, and goes on from there', async () => {
  const heard = () => expect.poll(() => document.querySelector('.qz-unseen[role=status]')?.textContent);
  const focused = () => expect.poll(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
  const poll = await make<QZ_Poll_ID>('Poll', { ownerUserId: 'me', startPoll: true });
  await expect.element(button('Vote for Option 1')).toBeVisible();
  poll.openEditor();
  // One Tab from where `openEditor` puts the focus reaches the second option. Voting takes the
  // pressed button away, so the focus has to be handed on to `Change vote`.
  await userEvent.keyboard('{Tab}{Enter}');
  await heard().toBe('Voted for Option 2, votes: Option 2 1');
  await focused().toBe('Change vote');
  const ideas = ['Tests', 'Tea'].map((text) => ({ id: text, text }));
  await make<QZ_UpvoteIdeas_ID>('UpvoteIdeas', { ideasJson: JSON.stringify({ ideas }) });
  await page.getByLabelText('Add an idea').fill('Cake');
  await userEvent.keyboard('{Enter}');
  await heard().toBe('Added Cake');
  await userEvent.keyboard('{Tab}{Tab}{Tab}');
  await focused().toBe('Delete idea');
  await userEvent.keyboard(' ');
  await heard().toBe('Deleted Cake');
  // The same label as before, but on another idea: the button of `Cake` went away together with
  // it.
  await focused().toBe('Delete idea');
});

test('who spins the wheel by keys goes on in its results', async () => {
  await make<QZ_SpinningWheel_ID>('SpinningWheel');
  (await button('Spin').element()).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Spin')).not.toBeInTheDocument();
  // A focused button that is removed normally leaves the focus on the body, which lies in no
  // widget; then `closest` would find nothing and the poll would fail.
  await expect.poll(() => document.activeElement?.closest('.qzWFCompCls')?.id).toBeTruthy();
});

// The words are joined by the key under test, as in `Which cake?{Tab}Apple{Tab}Pear`. A new poll
// has three options, so `Fig` shows that the key also leads from the last one to a fourth.
test.each(['Tab', 'Enter'])('%s leads from the question of a poll through its options to a new one', async (key) => {
  const poll = await make<QZ_Poll_ID>('Poll', { ownerUserId: 'me' });
  poll.beginWriting();
  await userEvent.keyboard(`${['Which cake?', 'Apple', 'Pear', 'Plum', 'Fig'].join(`{${key}}`)}{Enter}`);
  await expect.poll(() => [poll.text, poll.pollDataJson]).toEqual(['Which cake?', '{"options":["Apple","Pear","Plum","Fig"]}']);
});

// The bullets have to be stripped, and two items may cost only one undo step. An event made by
// hand brings its own data, so the system clipboard isn't touched.
test('a list that is pasted into a checklist becomes its items, in one step', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList');
  const steps = editor.page?.undo.length ?? 0;
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '• Bread\n• Milk');
  const field = list.element.querySelector('textarea') as Element;
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  for (const item of ['Bread', 'Milk']) await expect.element(page.getByText(item, { exact: true })).toBeVisible();
  expect(editor.page?.undo).toHaveLength(steps + 1);
});

test('whoever rewrites a task that somebody else deletes has their words', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList', { checklistObjJson: '{"items":[{"item":"Bread"},{"item":"Milk"}]}' });
  await page.getByText('Milk', { exact: true }).dblClick();
  // A random part makes the words unique, so that the search among the kept ones can't hit
  // something left there earlier.
  const words = `Milk for ${crypto.randomUUID()}`;
  await userEvent.keyboard(words);
  // A task act with only `from` deletes, one with only `to` inserts, and one with both changes or
  // moves the task.
  await arrives(list, 'checklistObjJson', { type: 'task', from: { index: 1, item: 'Milk' } });
  await expect.poll(async () => (await keptHere()).some((kept) => kept.words === words)).toBe(true);
  expect(list.tasks.map(({ item }) => item)).toEqual(['Bread']);
});

// `Eggs` pushes `Milk` from index 1 to 2, and the next act renames it there to `Fresh Milk`. What
// was typed, ` and tea`, is merged behind the foreign text, and typing goes on in the same field:
// `Fresh Milk and tea for two`.
test('whoever rewrites a task goes on in it, whatever others write in it and add above', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList', { checklistObjJson: '{"items":[{"item":"Bread"},{"item":"Milk"}]}' });
  await page.getByText('Milk', { exact: true }).dblClick();
  await userEvent.keyboard('{End} and tea');
  await arrives(list, 'checklistObjJson', { type: 'task', to: { index: 0, item: 'Eggs' } });
  await arrives(list, 'checklistObjJson', { type: 'task', from: { index: 2, item: 'Milk' }, to: { item: 'Fresh Milk' } });
  // Gives the widget time to redraw in the middle of the typing; a field that lost its focus or
  // caret here would miss the rest.
  await nextFrame();
  await userEvent.keyboard(' for two{Enter}');
  await expect.poll(() => list.tasks.map(({ item }) => item)).toEqual(['Eggs', 'Bread', 'Fresh Milk and tea for two']);
});

// Two options called `Soup` make sure that rows aren't told apart by their text alone. When `Rice`
// goes, `Fish` moves from index 3 to 2, and the second half of `Pizza` has to arrive there. Later
// `Pizza` itself is deleted while it's being rewritten, so the words are kept and neither `Soup`
// changes.
test('words for an option of a poll find it, whichever others go meanwhile; those of one that is gone are kept', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { pollDataJson: '{"options":["Rice","Soup","Soup","Fish"]}' });
  const others = (...options: string[]) => arrives(poll, 'pollDataJson', { type: 'list', text: JSON.stringify({ options }) });
  await page.getByText('Fish', { exact: true }).dblClick();
  await userEvent.keyboard('Piz');
  await others('Soup', 'Soup', 'Fish');
  await expect.poll(() => poll.options).toHaveLength(3);
  await userEvent.keyboard('za{Enter}');
  await expect.poll(() => poll.options).toEqual(['Soup', 'Soup', 'Pizza']);
  await page.getByText('Pizza', { exact: true }).dblClick();
  const words = `Stew ${crypto.randomUUID()}`;
  await userEvent.keyboard(words);
  await others('Soup', 'Soup');
  await expect.poll(async () => (await keptHere()).some((kept) => kept.words === words)).toBe(true);
  expect(poll.options).toEqual(['Soup', 'Soup']);
});

test('what lies beneath a list makes room for its rows, and one undo takes back both', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList', { x: 0 });
  // Starts 10 below the list, so two more rows are enough to run into it.
  const [beneath] = (await select('Rectangle2', { x: 0, y: list.y + list.height + 10 })) as [QZ_Component];
  const [top, height] = [beneath.y, list.height];
  const field = list.element.querySelector('textarea') as HTMLTextAreaElement;
  field.focus();
  await userEvent.keyboard('Bread{Enter}Milk{Enter}');
  await expect.poll(() => list.height).toBeGreaterThan(height + 30);
  expect(beneath.y).toBeGreaterThanOrEqual(list.y + list.height);
  // One undo for each row. If the shift of the rectangle were a step of its own, two undos would
  // not bring it back to `top`.
  for (const _ of ['Milk', 'Bread']) execUndo();
  expect(beneath.y).toBe(top);
});

// `Music` has a vote from `you`, so the first undo may not remove it. That undo is used up without
// effect: it neither moves the rectangle nor reaches back to `Cake`. Only the second one removes
// `Cake`, which leaves `Tea` and `Music`.
test('an undo leaves an idea that others want with its room, and takes back nothing before it', async () => {
  const ideas = await make<QZ_UpvoteIdeas_ID>('UpvoteIdeas', { x: 0 });
  const [beneath] = (await select('Rectangle2', { x: 0, y: ideas.y + ideas.height + 10 })) as [QZ_Component];
  for (const text of ['Tea', 'Cake', 'Music']) ideas.addIdea(text);
  await arrives(ideas, 'votesJson', voteOf('you', ideas.ideas[2]?.id ?? ''));
  ideas.writtenByOthers++;
  const top = beneath.y;
  execUndo();
  await nextFrame();
  expect([ideas.ideas.length, beneath.y]).toEqual([3, top]);
  execUndo();
  expect(ideas.ideas.map(({ text }) => text)).toEqual(['Tea', 'Music']);
});

// The first Enter must leave the title; as a line break it would end up in `text`, and `Bread`
// would never become a row.
test('Enter after the title of a list goes on to its first row', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList');
  editor.editText();
  await userEvent.keyboard('To do{Enter}Bread{Enter}Milk{Enter}');
  await expect.poll(() => page.getByText('Milk').elements().length).toBe(1);
  expect(Reflect.get(list, 'text')).toBe('To do');
});

test('what somebody else writes in an option in the moment before Enter stays', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { ownerUserId: 'me' });
  await page.getByText('Option 1').dblClick();
  await userEvent.keyboard('Option 1 or tea');
  poll.pollDataJson = '{"options":["My Option 1","Option 2"]}';
  // Dispatched in the same run of code as the change above, so no frame can pass between them;
  // typing through `userEvent` would wait and give the widget time to redraw. `Option 1` was the
  // common start, so `My ` from one side and ` or tea` from the other are both kept.
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  await expect.poll(() => poll.pollDataJson).toContain('"My Option 1 or tea"');
});

// The second row doesn't start its poll and yet hears that it has ended, so the end is judged
// before the start.
test.each([
  ['', { startPoll: true }, 'Please login to vote'],
  ['me', { pollEnded: true }, 'This poll has ended'],
  ['me', {}, 'Polling has not started yet'],
])('"%s" cannot vote in a poll with %o', async (user, values, notice) => {
  signIn(user);
  const poll = await make<QZ_Poll_ID>('Poll', values);
  // Called directly, as the method itself has to refuse, whatever buttons the widget shows in that
  // state.
  poll.castVote(0);
  await said(notice);
  expect(poll.votesJson).toBe('');
});

// Removing option 1 drops its votes and moves those of option 2 down to key 1. When `x` then votes
// for key 1, this means the former option 2. The undo therefore gives option 1 back only `b`, and
// `x` stays with the later choice, now at key 2 again. The redo drops `b` once more, and a move
// carries the votes along to the new index.
test('votes follow their option through its removal, undo and redo, also those that came meanwhile', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { votesJson: '{"0":["a"],"1":["b","x"],"2":["c","d"]}' });
  poll.removeOption(1);
  expect(poll.votesJson).toBe('{"0":["a"],"1":["c","d"]}');
  await arrives(poll, 'votesJson', voteOf('x', '1'));
  execUndo();
  expect([poll.options.length, poll.votesJson]).toEqual([3, '{"0":["a"],"1":["b"],"2":["c","d","x"]}']);
  execRedo();
  expect(poll.votesJson).toBe('{"0":["a"],"1":["c","d","x"]}');
  poll.moveOption(1, 0);
  expect([poll.options[0], poll.votesJson]).toEqual(['Option 3', '{"0":["c","d","x"],"1":["a"]}']);
});

// The first attempt fails because one of the two selected polls belongs to `you`, although the
// other is owned by `me`. The reset also clears `pollEnded`. After it `b` votes for option 2, so
// the undo restores `a` but not the old vote of `b`, and the redo removes just `a`.
test('only the owner of all selected polls resets them, and neither undo nor redo of that costs a newer vote', async () => {
  const values = { votesJson: '{"0":["a","b"]}', startPoll: true, pollEnded: true };
  const [poll, foreign] = (await select(
    'Poll_ID',
    { ...values, ownerUserId: 'me' },
    { ownerUserId: 'you' },
  )) as QZ_Component[] as QZ_Poll_ID[];
  await control('Reset votes', toolbar).click();
  await said('Only the poll owner can reset votes');
  Object.assign(foreign ?? {}, { ownerUserId: 'me' });
  await control('Reset votes', toolbar).click();
  await button('Reset').click();
  await expect.poll(() => [poll?.votesJson, poll?.pollEnded]).toEqual(['{}', false]);
  await arrives(poll as QZ_Poll_ID, 'votesJson', voteOf('b', '2'));
  execUndo();
  expect([poll?.votesJson, poll?.pollEnded]).toEqual(['{"0":["a"],"2":["b"]}', true]);
  execRedo();
  expect(poll?.votesJson).toBe('{"2":["b"]}');
});

test('the undo of its placing takes a copy with its votes away, but not one that others have voted in', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { votesJson: '{"0":["a"]}' });
  shown.removeComponent(poll.eid);
  // Placed again inside an edit, so that the placing is an undo step that brings a poll which
  // already has votes.
  QZ_ChangeManager.edit([poll], () => shown.addComponent(poll));
  execUndo();
  expect(poll.onPage).toBeFalsy();
  execRedo();
  // The vote of `a` came with the copy and doesn't hold it; the one of `b` came after the placing,
  // so the next undo has to leave the poll on the page.
  await arrives(poll, 'votesJson', voteOf('b', '1'));
  execUndo();
  expect(poll.onPage).toBe(shown);
});

// The expectation reads `eid` after the renewal, so `ownerCid` has to name the new id and not the
// one of the source.
test('a copy belongs to whoever made it', async () => {
  const poll = await make<QZ_Poll_ID>('Poll', { ownerUserId: 'you', ownerCid: 'source' });
  await nextFrame();
  expect(poll.isOwner()).toBe(false);
  renewIds(poll, new Map());
  expect([poll.ownerUserId, poll.ownerCid]).toEqual(['me', poll.eid]);
});

// A vote act is sent to a shape without votes and to a show of hands, whose keys are `up` and
// `down` and not `sideways`. The whole XML is compared, so neither the act nor the text `forged`
// may leave a trace.
test('an act changes nothing but the text that it is meant for', async () => {
  const [note] = await select('Rectangle2', {});
  const hands = await make<QZ_AllHandsMeeting_ID>('AllHandsMeeting');
  const before = [note, hands].map(({ e2xml }) => e2xml.formXML());
  for (const name of ['text', 'votesJson', 'handsJson'])
    for (const each of [note, hands]) await arrives(each, name, voteOf('x', 'sideways'));
  expect([note, hands].map(({ e2xml }) => e2xml.formXML())).toEqual(before);
});

// Without votes the newest idea comes first, and one without `createdAt` comes last. With votes
// the count decides: `Old` has two, `Mine` one and `New` none. The undo would take back `Mine`,
// but `you` voted for it, so all three stay.
test('ideas are sorted by votes; an undo leaves one that others want, and brings a removed one back with its votes', async () => {
  const ideas = [
    { id: 'old', text: 'Old' },
    { id: 'new', text: 'New', createdAt: 5 },
  ];
  const board = await make<QZ_UpvoteIdeas_ID>('UpvoteIdeas', { ideasJson: JSON.stringify({ ideas }) });
  const order = () => board.getSortedIdeas().map(({ text }) => text);
  board.addIdea('Mine');
  expect(order()).toEqual(['Mine', 'New', 'Old']);
  await button('Upvote Old').click();
  await arrives(board, 'votesJson', voteOf('you', 'old'));
  await arrives(board, 'votesJson', voteOf('you', board.ideas[2]?.id ?? ''));
  await said('3 votes · 2 members');
  execUndo();
  expect(order()).toEqual(['Old', 'Mine', 'New']);
  board.removeIdea('old');
  // `me` had voted only for `Old`, so without it just `you` counts as a member.
  expect(board.getMemberCount()).toBe(1);
  execUndo();
  // A second upvote by the same user withdraws the first. That only `you` is left proves that the
  // undo had brought back both votes.
  board.upvoteIdea('old');
  expect(board.tally.get('old')).toEqual(['you']);
});

// `showSubmitter` is on in every row, so only the kind of window decides. An export shows the name
// when `toldMembers` is there, even as an empty list.
test.each([
  { who: 'a window of the project', window: {}, sees: true },
  { who: 'an export for its members', window: { RENDER: true, toldMembers: [] }, sees: true },
  { who: 'the picture of a page, which visitors see too', window: { RENDER: true }, sees: false },
  { who: 'a visitor', window: { PUBLIC: true }, sees: false },
])('$who says whose idea it is: $sees', async ({ window, sees }) => {
  Object.assign(qz_main, window);
  const idea = { id: 'a', text: 'Cake', votes: [], createdAt: 1, submitterId: 'grace@example.com', submitterName: 'Grace' };
  const ideas = await make<QZ_UpvoteIdeas_ID>('UpvoteIdeas', { ideasJson: JSON.stringify({ ideas: [idea] }), showSubmitter: true });
  // Waits until the idea is drawn; otherwise a missing `Grace` could just mean that nothing has
  // been shown yet.
  await said('Cake');
  expect(ideas.element.textContent?.includes('Grace')).toBe(sees);
});

// Eight hands are stored, and `me` ends up among them after changing from down to up. Nine hands
// make five faces and `+4`. Reopening has to empty both sides, not only the one with hands.
test('a show of hands lists five faces and counts the rest; reopening clears it', async () => {
  const handsJson = JSON.stringify({ up: [...'abcdefgh'] });
  const hands = await make<QZ_AllHandsMeeting_ID>('AllHandsMeeting', { handsJson, startPoll: true });
  await button('Hand down').click();
  await button('Hand up').click();
  await expect.poll(() => hands.element.querySelector('.widget-faces')?.textContent.trim()).toBe('ABCDE+4');
  await control('End Show of Hands', toolbar).click();
  await button('End').click();
  await control('Reopen (Allow Voting Again)', toolbar).click();
  await expect.poll(() => hands.handsJson).toBe('{"up":[],"down":[]}');
});

test('the wheel stops on the option that it records, and turns as far the second time', async () => {
  const wheel = await make<QZ_SpinningWheel_ID>('SpinningWheel', { allowMultipleSpins: true });
  // Only `setTimeout` is faked, so the 7 seconds of a spin pass at once while frames and promises
  // go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const _ of [1, 2, 3]) {
    const spin = wheel.spinWheel();
    // The spin is already under way but not awaited; its keyframes tell how far the disc turns,
    // which has to be over three rounds each time, also when it starts from an earlier stop.
    const turning = wheel.element.querySelector('.wheel-disc')?.getAnimations().at(-1)?.effect as KeyframeEffect;
    const [from = 0, to = 0] = turning.getKeyframes().map(({ rotate }) => Number.parseFloat(String(rotate)));
    await vi.advanceTimersByTimeAsync(7000);
    await spin;
    expect(to - from).toBeGreaterThan(3 * 360);
    // Works back from the angle to the option under the pointer, with six options of 60 degrees.
    // For option 2, `targetAngle` at chance 0.5 gives 1740, which is 300 within a round; 450 - 300
    // = 150, and 150 / 60 rounds down to 2.
    expect(wheel.getUserLastSpinOption()).toBe(Math.floor(((450 - wheel.currentRotation) % 360) / 60));
  }
  vi.useRealTimers();
  // Three spins leave one entry, as the newest spin of a user replaces the one before.
  expect(Object.values(JSON.parse(wheel.spinsJson)).flat()).toEqual([{ userId: 'me', userName: 'me', timestamp: expect.any(Number) }]);
  await button('Show participants (1)').click();
  await expect.element(page.getByText('me', { exact: true })).toBeVisible();
});

// With `b` go its colour and its spin, and the spin of `c` moves from key 2 to 1. The second
// deletion is refused, since two options are left.
test('the menu of the wheel keeps spins and colours with their options, and two options', async () => {
  const wheelDataJson = '{"options":["a","b","c"],"colors":["#111111","#222222","#333333"]}';
  const wheel = await make<QZ_SpinningWheel_ID>('SpinningWheel', { wheelDataJson, spinsJson: '{"1":["x"],"2":["y"]}' });
  await control('Options', toolbar).click();
  await button('Delete option 2').click();
  await button('Delete option 1').click();
  await said('Wheel must have at least 2 options');
  expect([wheel.wheelDataJson, wheel.spinsJson]).toEqual(['{"options":["a","c"],"colors":["#111111","#333333"]}', '{"1":["y"]}']);
});

/**
 * The event doesn't bubble, so only listeners on the focused field itself receive it. The browser
 * inserts nothing for such an event; what changes comes from the handler, and at once, so tests
 * may compare without waiting.
 */
function pasteText(text: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
}

// A new wheel has six options, so naming starts at the last. Enter after `Cem` adds `New Option`,
// and Enter on that untouched row does nothing. The pasted names then replace this row instead of
// following it, and their numbering is stripped.
test('one names the options of a wheel one after the other, and pastes more behind them', async () => {
  const wheel = await make<QZ_SpinningWheel_ID>('SpinningWheel');
  await control('Options', toolbar).click();
  await page.getByRole('textbox', { name: 'Option 6' }).click();
  await userEvent.keyboard('{Control>}a{/Control}Ada{Enter}Ben{Enter}Cem{Enter}{Enter}');
  expect(wheel.options.slice(5)).toEqual(['Ada', 'Ben', 'Cem', 'New Option']);
  pasteText('1. Dee\n2. Eva\n3. Finn');
  expect(wheel.options.slice(5)).toEqual(['Ada', 'Ben', 'Cem', 'Dee', 'Eva', 'Finn']);
});

// The field belongs to `b` at index 1 when the list changes. With one above it the text goes to
// index 2, with one less to index 0. In the last case `c` has moved to index 1, so writing by
// position would overwrite it; the list has to stay as the others left it.
test.each([
  { others: 'add one above it', options: ['new', 'a', 'b', 'c'], after: ['new', 'a', 'Bea', 'c'] },
  { others: 'delete one above it', options: ['b', 'c'], after: ['Bea', 'c'] },
  { others: 'delete it', options: ['a', 'c', 'd'], after: ['a', 'c', 'd'] },
])('what one types for an option of a wheel stays with that when others $others', async ({ options, after }) => {
  const wheel = await make<QZ_SpinningWheel_ID>('SpinningWheel', { wheelDataJson: '{"options":["a","b","c"]}' });
  await control('Options', toolbar).click();
  await page.getByRole('textbox', { name: 'Option 2' }).click();
  await userEvent.keyboard('{Control>}a{/Control}Be');
  await arrives(wheel, 'wheelDataJson', { type: 'list', text: JSON.stringify({ options }) });
  await nextFrame();
  await userEvent.keyboard('a{Enter}');
  expect(wheel.options).toEqual(after);
});

// Nobody has named an option yet, so all the defaults and the added row give way to the pasted
// names.
test('names that are pasted into a new wheel take the place of the options that it began with', async () => {
  const wheel = await make<QZ_SpinningWheel_ID>('SpinningWheel');
  await control('Options', toolbar).click();
  await button('Add option').click();
  pasteText('Dee\nEva\nFinn');
  expect(wheel.options).toEqual(['Dee', 'Eva', 'Finn']);
});

// What `text` has beyond `among` is the refused option: first `Juice`, then `Milk`. The second
// widget has the same `cid` and the stored values, as after loading the page anew. It has to bring
// back `Juice` too, although its own refusal counts that as present already, and to keep `Water`,
// which neither refusal knows.
test('options that are refused one by one come back, also when the page is fetched anew meanwhile', async () => {
  const listOf = (...options: string[]) => JSON.stringify({ options });
  const values = { cid: 'wheel', wheelDataJson: listOf('Tea', 'Coffee', 'Water') };
  const refused = (text: string, among: string) => ({ type: 'list', text, among }) as never;
  const before = await make<QZ_SpinningWheel_ID>('SpinningWheel', values);
  before.doAgain(refused(listOf('Tea', 'Coffee', 'Juice'), listOf('Tea', 'Coffee')), true);
  const after = await make<QZ_SpinningWheel_ID>('SpinningWheel', values);
  after.doAgain(refused(listOf('Tea', 'Coffee', 'Juice', 'Milk'), listOf('Tea', 'Coffee', 'Juice')), false);
  expect(after.options).toEqual(['Tea', 'Coffee', 'Water', 'Juice', 'Milk']);
});

// The other person moves the two-line task to the top and ticks it. The first undo still finds
// `a`, now at index 1, and unticks only that. The second takes back the adding of the two-line
// task, with its height.
test('a checklist grows with its tasks, and an undo takes back only the own tick', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList');
  await page.getByLabelText('Add a task').click();
  await userEvent.keyboard('a{Enter}');
  const { height } = list;
  await userEvent.keyboard('b{Shift>}{Enter}{/Shift}c{Enter}');
  expect(list.height - height).toBeGreaterThan(44);
  await page.getByRole('checkbox', { name: 'a', exact: true }).click();
  await arrives(list, 'checklistObjJson', { type: 'task', from: { index: 1, item: 'b\nc' }, to: { index: 0, checked: true } });
  execUndo();
  expect(list.checklistObjJson).toBe('{"items":[{"item":"b\\nc","checked":true},{"item":"a","checked":false}]}');
  execUndo();
  expect([list.tasks.length, list.height]).toEqual([1, height]);
});

test('a height that a co-editor sent before they had the last row is put right', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList');
  for (const item of ['a', 'b', 'c']) list.addTodoItem({ item, checked: false });
  const { cid, eid, esize, height } = list;
  // Lets the list settle first, so that the smaller height arrives as a later change from outside
  // and has to be corrected from the rows.
  await nextFrame();
  const propValue = { ...esize, height: height - 40 };
  await applyChange(shown, { type: 'propObject', eid, cid, propName: 'esize', propValue, isFollowed: true });
  await expect.poll(() => list.height).toBe(height);
});

// The text `no` is not JSON, so it leaves no undo step; the one step counted at the end comes from
// the second answer, with title and task together.
test('an answer of the AI replaces title and tasks in one step; one that is none changes nothing', async () => {
  const list = await make<QZ_CheckList_ID>('CheckList');
  list.sendGenText({ data: { generatedtodo: 'no' } }, true);
  list.sendGenText({ data: { generatedtodo: '{"title":"Trip","data":[{"item":"Pack","checked":false}]}' } }, true);
  expect([list.text, list.tasks.length, shown.undo.length]).toEqual(['Trip', 1, 1]);
});

test.each([
  { state: 'that runs', values: { startPoll: true }, isAsked: true },
  { state: 'with votes', values: { votesJson: '{"0":["a"]}' }, isAsked: true },
  { state: 'that is being written', values: {}, isAsked: false },
])('the AI replaces a poll $state at once or after a question', async ({ values, isAsked }) => {
  // Stands in for the request, so nothing is generated and the calls can be counted.
  const generateAIComp = vi.fn(async () => {});
  Object.assign(qz_main.rtc ?? {}, { generateAIComp });
  await make<QZ_Poll_ID>('Poll', { ownerUserId: 'me', text: 'Which colour?', ...values });
  await control('AI', toolbar).click();
  await page.getByRole('menuitem', { name: 'Modify current Poll' }).click();
  await userEvent.keyboard('More colours{Enter}');
  if (isAsked) {
    await said('Warning: Existing Data Will Be Reset');
    // Checked before `Continue` is pressed, to show that the question really holds the request
    // back.
    expect(generateAIComp).not.toHaveBeenCalled();
    await button('Continue').click();
  }
  await expect.poll(() => generateAIComp.mock.calls.length).toBe(1);
});

// The card knows no member at first and falls back to general words. My own entry says offline,
// yet two count as online, since this window is here. My row is called `Me` instead of `Ada`, and
// the search finds it by that name, ignoring case and outer spaces.
test('the members follow the room', async () => {
  const list = await make<QZ_Component>('MemberList');
  const card = await make<QZ_Component>('MemberItem', { memberUserId: 'you', x: 380 });
  expect(card.element.textContent).toMatch(/Member\s+Member · Offline/);
  const members = [
    { userid: 'me', name: 'Ada', online: false },
    { userid: 'you', name: 'Grace', online: true },
    { userid: 'x', name: 'Lin', online: false },
  ];
  qz_main.rtc?.memberCollection.data.push(...(members as never[]));
  // Pushing into the array tells nobody; the widgets read the members again upon this event.
  qz_main.rtc?.events.dispatchEvent(new Event('presence'));
  await said('2 online out of 3 members');
  expect(card.element.textContent).toMatch(/Grace\s+Owner · Online/);
  await page.getByLabelText('Search members').fill(' ME ');
  // Only visible names count, as rows that don't match may remain in the document while hidden.
  await expect
    .poll(() => [...list.element.querySelectorAll('li b')].filter((name) => name.checkVisibility()).map((name) => name.textContent))
    .toEqual(['Me']);
});

// The first swatch shows its code, so both end without it, also the second, which had none before.
// Two toggles make two undo steps, however many swatches are selected.
test('a toggle gives all swatches the opposite of the first, in one step', async () => {
  const swatches = await select('ColorCode_ID', { showHexCode: true, fillAlpha: 0.4 }, { showHexCode: false });
  await control('Hex code', toolbar).click();
  await control('Background', toolbar).click();
  expect(swatches).toMatchObject(Array(2).fill({ showHexCode: false, fillAlpha: 0 }));
  expect(shown.undo).toHaveLength(2);
});

test('a font card keeps its saved size until what it shows changes, and then its width', async () => {
  const card = await make<QZ_FontPreview_ID>('FontPreview', { esize: { width: 500, height: 90 } });
  // Waits for the font, since its loading must not resize a card with a saved size either.
  await expect.poll(() => card.embedLoaded).toBe(true);
  expect(card.height).toBe(90);
  card.edit(() => Object.assign(card, { text: 'Other' }));
  // A new text makes the height follow the content while the saved width of 500 stays; only
  // another type of preview sets the width anew.
  expect([card.width, card.height > 200]).toEqual([500, true]);
  card.edit(() => card.setPreviewType('sizes'));
  expect(card.width).toBeLessThan(300);
});

const rows = getVariantRows(['italic', 'regular', '700', '300']);
/**
 * A fixed present of 1e12 milliseconds keeps the results independent of the clock.
 */
const minutesAgo = (minutes: number) => getTimeAgo(1e12 - minutes * 60_000, 1e12);

// Each row pairs a result with what is expected. An unknown weight shows all four rows. Taking
// away the only chosen weight gives `undefined`. Ages are cut down and not rounded: 59 days are
// `1mo`, 60 are `2mo`, and a time in the future is `now`. `#c9c9c9` is the first grey that counts
// as light. Darkening `cc` by 30 percent gives 204 * 0.7 = 142.8, cut to 142 or `8e`. The last
// option of four at chance 0 stops 36 degrees before its middle, 0.4 of 90. Only one doubled
// `.pdf` is removed.
test.each([
  [rows.map(({ key }) => key), ['300', '400', '400italic', '700']],
  [shownVariantRows(rows, '900').length, 4],
  [
    [pickWeight(rows, '', '700'), pickWeight(rows, '300,400,400italic', '700'), pickWeight(rows, '700', '700')],
    ['300,400,400italic', '', undefined],
  ],
  [[-5, 0.9, 59, 60, 1439, 1440, 59 * 1440, 60 * 1440].map(minutesAgo), ['now', 'now', '59m', '1h', '23h', '1d', '1mo', '2mo']],
  [['#fff', '#c8c8c8', '#c9c9c9', '#ff'].map(isLightColor), [true, false, true, false]],
  [darkenColor('#ffcc00', 30), '#b28e00'],
  [
    [targetAngle(0, 4, 0.5), targetAngle(3, 4, 0)],
    [1845, 1575 - 36],
  ],
  [['a.PDF.pdf', 'a.pdf.pdf.pdf', 'a.tar.gz'].map(normalizeFileID), ['a.PDF', 'a.pdf.pdf', 'a.tar.gz']],
  [['/images/clip.webm', '/images/a.svg'].map(getMediaThumbnail), ['/images/thumbnails/clip', '/images/a.svg']],
])('%j is %j', (found, expected) => expect(found).toEqual(expected));
