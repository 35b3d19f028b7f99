/*
 * Runs a real TextChatController in a browser page, with the methods that reach the room replaced
 * by spies. Most tests feed it what the service would send, through `receiveMessage` or
 * `receiveHistory`, or post from the box, then read the unread label, the page and the recorded
 * calls. The functions for wording are tested directly, without a canvas.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { TextChatController } from './TextChatController.ts';
import { dateLabel, messageOf, plainTextMessage } from './wording.ts';

/**
 * The user is Ada, so messages by Grace count as incoming. The `deliver` spy returns undefined
 * unless told otherwise, which the chat takes for a message that has arrived.
 */
async function openChat() {
  const { editor } = await canvasAtHand();
  await page.viewport(1400, 800);
  Object.assign(QZ_UserSession.getUser(), { username: 'ada@example.com', firstName: 'Ada' });
  const rtc = {
    sendChatMsg: vi.fn(),
    deliver: vi.fn(),
    showNotification: vi.fn(),
    events: new EventTarget(),
    memberCollection: { data: [] },
  };
  Object.assign(qz_main.rtc ?? {}, rtc);
  const chat = new TextChatController(editor);
  onTestFinished(() => void vi.restoreAllMocks());
  return { editor, chat, rtc };
}

/**
 * Within a range, each higher id is a millisecond later, all of them in the last three seconds.
 * That order matters, as `receiveHistory` compares dates to decide what to keep.
 */
const said = (id: number, more = {}) => ({
  id: String(id),
  message: `Message ${id}`,
  creator: 'grace@example.com',
  creatorFirstName: 'Grace',
  createDate: new Date(Date.now() - 3000 + id).toISOString(),
  ...more,
});
/**
 * The end is left out: `range(50, 100)` gives the ids 50 to 99.
 */
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => said(from + index));
const toast = () => document.getElementById('qzTeamChatToast')?.textContent;

test.each([
  [' <b>a</b> = `b` ', '&lt;b&gt;a&lt;/b&gt; &#x3D; &#x60;b&#x60;'],
  ['(see www.a.org/x_(y)).', '(see <a href="http://www.a.org/x_(y)" class="">www.a.org/x_(y)</a>).'],
  ['"https://a.org/?a&b"', '&quot;<a href="https://a.org/?a&amp;b" class="">https://a.org/?a&amp;b</a>&quot;'],
  ['e.g. 1.5 by ada@www.a.org', 'e.g. 1.5 by ada@www.a.org'],
])('%s is sent as %s', (typed, message) => expect(messageOf(typed)).toBe(message));

test('days are named, and a notice has one short line', () => {
  const ago = (days: number) => new Date(new Date().setDate(new Date().getDate() - days));
  expect([dateLabel(ago(0), ago(0)), dateLabel(ago(0), ago(1)), dateLabel(ago(1)), dateLabel(null)]).toEqual([
    '',
    'Today',
    'Yesterday',
    '',
  ]);
  expect(dateLabel(new Date(2020, 2, 5))).toContain('2020');
  // The tag goes and the line break with its space becomes one space, leaving 202 characters. The
  // cut keeps 140, "a " and 138 times "b", and the dots come on top.
  expect(plainTextMessage(`<b>a</b>\n ${'b'.repeat(200)}`)).toBe(`a ${'b'.repeat(138)}...`);
});

test('a closed chat counts and tells, in the background also on the desktop, and with do-not-disturb only counts', async () => {
  const { chat, rtc } = await openChat();
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  chat.receiveMessage(said(0, { creator: 'ada@example.com' }));
  chat.receiveMessage(said(1));
  expect([chat.unreadLabel, toast(), rtc.showNotification.mock.calls.length]).toEqual(['1', expect.stringContaining('Message 1'), 1]);
  chat.toggleSnoozeModeHandler();
  // Ids 2 to 100 are 99 messages, which with the first make 100 unread, one more than the label
  // spells out. The toast has gone and the notifications stay at one.
  for (const message of range(2, 101)) chat.receiveMessage(message);
  expect([chat.unreadLabel, toast(), rtc.showNotification.mock.calls.length]).toEqual(['99+', undefined, 1]);
  chat.receiveMessage(said(101, { mentions: ['ada@example.com'], message: '<img src=x onerror="throw 1"><a href="javascript:1">Hi</a>' }));
  expect(chat.unreadLabel).toBe('@');
  chat.openTextChatHandler();
  // Two headers for 102 messages: one for Ada's, one for the unbroken run of Grace's. The image
  // and the script link leave no element in the body.
  expect([chat.unreadLabel, chat.list.querySelectorAll('header').length, chat.list.querySelector('.chat-body :is(img, a)')]).toEqual([
    '',
    2,
    null,
  ]);
});

test('older messages come without a jump, the place outlasts closing, and an outage leaves no gap', async () => {
  const { chat, rtc } = await openChat();
  chat.openTextChatHandler();
  chat.receiveMessage(said(99));
  chat.receiveHistory({ messages: range(50, 100), cursor: '50', hasOlder: true });
  // Two scrolls near the top make one request, since `loadOlder` waits 8 seconds before it asks
  // again unless an answer comes.
  for (const top of [30, 10]) {
    chat.list.scrollTop = top;
    await nextFrame();
  }
  expect(rtc.sendChatMsg.mock.calls.map(([, body]) => body)).toEqual([{}, { before: '50' }]);
  const place = () => page.getByText('Message 52').element().getBoundingClientRect().top;
  const before = place();
  chat.receiveHistory({ before: '50', messages: range(0, 50), cursor: '0', hasOlder: false });
  await nextFrame();
  chat.closeTextChatHandler();
  await nextFrame();
  // This page overlaps what is known, so only 100 and 101 are added, and they count as unread
  // because the chat is closed. Ids 0 to 51 stay although the page lacks them.
  chat.receiveHistory({ messages: range(52, 102), cursor: '52', hasOlder: true });
  expect(chat.unreadLabel).toBe('2');
  chat.openTextChatHandler();
  expect(place()).toBeCloseTo(before, 0);
  expect(chat.textChatCollection.map(({ id }) => id)).toEqual(range(0, 102).map(({ id }) => id));
});

test.each([
  { x: 185, pos: '185,100' },
  { x: 186, pos: '' },
])('a spot at $x of a page of 200 outlasts an incoming message as "$pos"', async ({ x, pos }) => {
  const { editor, chat, rtc } = await openChat();
  Object.assign(editor.projectObj ?? {}, { sizeType: 'custom', origWidth: 200, origHeight: 200 });
  editor.resizePage();
  editor.zoomTo(2);
  chat.openTextChatHandler();
  await nextFrame();
  editor.canvas.area.scrollIntoView({ block: 'start', inline: 'start' });
  await nextFrame();
  const { left, top } = editor.canvas.area.getBoundingClientRect();
  // At zoom 2 a page unit is two pixels, so 200 pixels down is y = 100. The two rows sit on either
  // side of the last x that is accepted.
  const there = { clientX: left + 2 * x, clientY: top + 200, bubbles: true };
  document.getElementById('qzVideoTextChatAnnotateBtn')?.dispatchEvent(new PointerEvent('pointerdown'));
  for (const type of ['pointermove', 'pointerup'])
    (document.querySelector('.editor-shield') ?? document).dispatchEvent(new PointerEvent(type, there));
  // An incoming message also calls `hideAnnotationPointer`, with true, and this must not lose the
  // spot that waits to be sent.
  chat.receiveMessage(said(1));
  chat.box.text = 'Here';
  await chat.postChatHandler();
  expect(rtc.deliver).toHaveBeenCalledWith('textmsg', expect.objectContaining({ pos, isAnnotate: pos !== '', annotatePageId: 'page' }));
});

test('a message that is not taken says so, and goes out when the window is back', async () => {
  const { chat, rtc } = await openChat();
  chat.openTextChatHandler();
  rtc.deliver.mockResolvedValueOnce('There is no connection.');
  chat.box.text = 'Hello';
  await chat.postChatHandler();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not sent');
  chat.catchUp();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  // The second try carries the same id and date, so it is the same message again and not a new
  // one.
  expect(rtc.deliver.mock.calls[1]).toEqual(rtc.deliver.mock.calls[0]);
});

// A comma may follow the name, but a letter before the @ makes it part of a mail address. The
// context is null as nothing is selected or pointed at.
test.each([
  ['@veka, which screen is this?', { reqid: expect.any(String), context: null }],
  ['Ask ada@veka.org', undefined],
])('what is said on a page in “%s” asks the assistant where she is called', async (words, veka) => {
  const { chat, rtc } = await openChat();
  chat.box.text = words;
  await chat.postChatHandler();
  expect(rtc.deliver.mock.calls[0]?.[1].veka).toEqual(veka && expect.objectContaining(veka));
});

test('typing is reported at most every 2.5 seconds, and shown for 4', async () => {
  const { chat, rtc } = await openChat();
  const { typists } = chat;
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The steps fall at 1 to 5 seconds. Reports go out at 1 and 4, as 2 and 3 come too soon after
  // the first and 5 too soon after the second. A, heard at 1, is dropped at 5, while B and C
  // remain; the empty creators add nobody.
  const texts = ['A', 'B', 'C', '', ''].map((creator) => {
    vi.advanceTimersByTime(1000);
    typists.sendTypingState(true);
    typists.receiveTypingState({ creator, typing: true });
    return typists.text;
  });
  expect(texts).toEqual([
    'A is typing...',
    'A and B are typing...',
    'Several people are typing...',
    'Several people are typing...',
    'B and C are typing...',
  ]);
  expect(rtc.sendChatMsg).toHaveBeenCalledTimes(2);
});
