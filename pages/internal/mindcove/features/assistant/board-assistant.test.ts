/*
 * Opens a board in the browser, drives its assistant the way a user, a co-editor or another part
 * of the window would, and checks what is sent, shown and kept. The helper openAssistant puts a
 * fake connection on the shared qz_main, which records calls instead of making them. A test reads
 * the question that went out and then plays the service by handing news with the same reqid to
 * receive, which lets the turn go on or end. Much of this happens asynchronously, so checks are
 * wrapped in soon, while tests about delays switch to fake timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { applyChange } from '#editor/model/sharing/apply-change.ts';
import { soon } from '#editor/testing/soon.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import type { ChatHandlers } from '../own-agent/AgentBridgeController.ts';
import type { BoardAssistant } from './BoardAssistant.ts';

// Two of the tests turn fake timers on and leave them on; without this, the real waiting in the
// tests after them would stall.
afterEach(() => void vi.useRealTimers());

/**
 * Fields that are not listed read as never, which fits anywhere, so tests can check question or
 * instructions without a cast.
 */
type Query = Record<string, never> & {
  reqid: string;
  selected?: { cid: string }[];
  reference?: { words: string };
  component?: { componentCid: string };
};

/** A board whose window has a room that keeps what is sent. */
async function openAssistant(components = storedNote('a', 5000, 5000) + storedNote('b', 5300, 5000), role: Role = 'Owner') {
  const opened = await openTestBoard(components, '', role);
  const asked: { calltype: string; data: { query?: Query } }[] = [];
  const sendChatMsg = vi.fn();
  const rtc = {
    // Only records the call and resolves with undefined, so an answer comes only when a test calls
    // receive.
    halvoroCall: async (data: object, calltype: string) => void asked.push({ calltype, data }),
    joinAll: async (data: object) => data,
    memberCollection: { data: [] },
    events: new EventTarget(),
    sendChatMsg,
  };
  // Has to be in place before the assistant is asked for below, so that it meets this connection
  // from the start.
  Object.assign(qz_main, { rtc });
  const assistant = (await opened.editor.use('hvoController')) as unknown as BoardAssistant;
  // Rejects until a question has gone out, which keeps soon trying. Once there is one, it gives
  // the latest at once, even if a newer one is still on its way.
  const question = () =>
    soon(() => asked.findLast(({ calltype }) => calltype === 'getresponse')?.data.query ?? Promise.reject(new Error('Not asked')));
  const field = () => document.querySelector<HTMLTextAreaElement>('#qzHalvoroInput');
  return { ...opened, assistant, asked, question, field, sendChatMsg };
}

test('a message from elsewhere leaves what one is writing, and drops the scope; a typed one keeps it', async () => {
  const { assistant, editor, question, field } = await openAssistant();
  assistant.setComponentScope(editor.getComponentByCId('a'));
  await userEvent.keyboard('What is this?{Enter}');
  const first = await question();
  expect([first.selected?.map(({ cid }) => cid), field()?.value]).toEqual([['a'], '']);
  expect(assistant.getScopedComponent()?.cid).toBe('a');
  // Ends the turn. While it is open, the message further down would wait in the composer instead
  // of going out.
  assistant.receive({ cmd: 'halvoro', reqid: first.reqid, data: { answer: 'A note.' } });
  await userEvent.keyboard('Half a thou');
  assistant.openAndSendMessage('Search this board: b');
  // The words are checked inside the retry because question() alone would already be content with
  // the first question.
  await soon(async () => expect((await question()).question).toBe('Search this board: b'));
  expect([field()?.value, assistant.getScopedComponent(), (await question()).selected]).toEqual(['Half a thou', null, undefined]);
});

test('a skill that reads wireframes asks for nothing on a board, and nothing is made of the words', async () => {
  const { assistant, question } = await openAssistant();
  // The prompt of the skill has to arrive as the instructions of the question, while its wireframe
  // output must not turn into a makes field.
  const skill = { id: 'a', name: 'Friendly words', systemPrompt: 'Name cold words.', placeholderText: '', outputType: 'wireframe' };
  assistant.applySkill({ ...skill, skillType: 'read' });
  expect(document.body.textContent).not.toContain('Read Wireframe');
  assistant.openAndSendMessage('Our greeting');
  expect(await question()).toMatchObject({ instructions: 'Name cold words.' });
  expect(await question()).not.toHaveProperty('makes');
});

test('the chip of a pinned component follows what a co-editor does to it', async () => {
  const { assistant, editor, page } = await openAssistant();
  assistant.setComponentScope(editor.getComponentByCId('a'));
  const chip = () => document.querySelector('#qzVekaScopeRow .qz-clip')?.textContent;
  // Changes the model of the page directly, as a change from a co-editor would, without going
  // through the assistant.
  await applyChange(page, { type: 'propSingle', eid: 'a', cid: 'a', propName: 'text', propValue: 'Prices' });
  await soon(() => expect(chip()).toBe('Scope: Note: Prices'));
  await applyChange(page, { type: 'removeComponents', cids: ['a'] });
  // With the component gone the row has no label left, so the lookup yields undefined.
  await soon(() => expect(chip()).toBeUndefined());
});

test('what is asked from elsewhere while Veka answers waits in the composer; a file that nobody can read spoils one question only', async () => {
  const { assistant, asked, question, field } = await openAssistant();
  assistant.openAndSendMessage('First');
  const { reqid } = await question();
  for (const words of ['Second', 'Third']) assistant.openAndSendMessage(words);
  // The second message went into the empty composer and the third did not replace it; neither was
  // sent, so the first is still the only call.
  expect([field()?.value, asked.length]).toEqual(['Second', 1]);
  assistant.receive({ cmd: 'halvoro', reqid, data: { answer: 'Yes.' } });
  // Reading this file always fails, so the question that carries it can never go out.
  assistant.attach({ icon: 'photo', name: 'a.pdf', fields: () => Promise.reject(new DOMException('', 'AbortError')) });
  assistant.askQuestion2X('What is this?');
  await soon(() => expect([assistant.attachment, assistant.conversation.isBusy]).toEqual([null, false]));
});

test('a question that was stopped before it went out changes nothing of the next one', async () => {
  const { assistant, editor, page, question } = await openAssistant();
  let send = (_fields: Record<string, unknown>) => {};
  const fields = vi.fn(
    () =>
      new Promise<Record<string, unknown>>((resolve) => {
        // Hands the resolve function to the test, which can thus hold the first question back
        // until the next one is out.
        send = resolve;
      }),
  );
  assistant.attach({ icon: 'photo', name: 'slow.png', fields });
  assistant.askQuestion2X('What is this?');
  // Stopping must hit the question while its file is being read, so the test waits until the
  // reading has begun.
  await soon(() => expect(fields).toHaveBeenCalled());
  assistant.conversation.stop();
  editor.selectItems(page.childComponents.data.slice(0, 1));
  assistant.openAndSendMessage('Make this shorter');
  await question();
  // Remembers what the second question was about, to compare after the file of the first one
  // arrives late.
  const { asked, askedLook } = assistant;
  send({ style: { colors: ['red'] } });
  // One turn of the timer queue lets the promise callbacks that follow the late file run first;
  // otherwise the check could pass too early.
  await new Promise((resolve) => setTimeout(resolve));
  expect([asked.map(({ cid }) => cid), assistant.asked, assistant.askedLook]).toEqual([['a'], asked, askedLook]);
  // The question was never sent, and what another part of the window asks is not about it.
  expect([assistant.attachment?.name, fields.mock.calls.length]).toEqual(['slow.png', 1]);
});

test('a frame that is selected alone is meant, with what lies on it', async () => {
  const frame = '<component type="QZ_DiagramFrame" eid="f" cid="f" x="4900" y="4900" w="700" h="500"></component>';
  const { assistant, editor, page, question } = await openAssistant(frame + storedNote('a', 5000, 5000));
  editor.selectItems(page.childComponents.data.filter(({ cid }) => cid === 'f'));
  // As from its toolbar, where no quick questions come back.
  assistant.openAndSendMessage('Shorter', { isSettled: true });
  // Only the frame is selected, but it spans 4900 to 5600 across and 4900 to 5400 down, so the
  // note at 5000, 5000 lies on it and is sent too.
  const { component, selected, skipIntake } = await question();
  expect([component?.componentCid, selected?.map(({ cid }) => cid), skipIntake]).toEqual(['f', ['f', 'a'], true]);
});

test('who may only look at the board has the button too', async () => {
  // Passing undefined keeps the two default notes, so only the role differs.
  const { editor, assistant } = await openAssistant(undefined, 'Reviewer');
  editor.redraw();
  const launcher = () => document.querySelector<HTMLElement>('#qzBoardToolbar #qzVekaLauncher');
  await soon(() => (launcher() ?? expect.fail('No button')).click());
  await soon(() => expect([assistant.isOpen, document.activeElement?.id]).toEqual([true, 'qzHalvoroInput']));
});

test('a hidden dock comes back with the first words, without the focus, and stays away when it is closed again', async () => {
  const { assistant, editor, question } = await openAssistant();
  assistant.openAndSendMessage('Hello');
  const { reqid } = await question();
  assistant.hideChat();
  expect([editor.dockAgent, assistant.isWorkingUnseen]).toEqual([null, true]);
  // Puts the focus outside the dock, so that the check below would notice if the returning dock
  // took it.
  document.getElementById('qzclipboard')?.focus();
  assistant.receive({ cmd: 'halvoro', reqid, text: 'Hi' });
  expect([editor.dockAgent === (assistant as never), document.activeElement?.id]).toEqual([true, 'qzclipboard']);
  assistant.hideChat();
  // Belongs to the same turn whose first words already brought the dock back once, so closing it a
  // second time has to hold.
  assistant.receive({ cmd: 'halvoro', reqid, data: { answer: 'Hi.' } });
  expect(editor.dockAgent).toBeNull();
});

test.each([
  ['by our service over its connection', true, ['notifycomplete'], []],
  ['by one that only relays over its hook', false, [], [['notify_ai_complete', 'ada@example.com']]],
])('who looks elsewhere is told of an answer %s', async (_, isNumbered, calls, hooks) => {
  const { assistant, asked, question } = await openAssistant();
  // Decides which way the notice takes: true expects a call over the connection, false a post to
  // the hook.
  Object.assign(qz_main.rtc ?? {}, { isNumbered });
  Object.assign(QZ_UserSession.getUser(), { username: 'ada@example.com' });
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const posted = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  assistant.openAndSendMessage('Hi');
  const { reqid } = await question();
  // Faked only after the question is out, since soon waits in real time, and before the answer, so
  // that a delay it starts falls within the 2000 ms below.
  vi.useFakeTimers();
  assistant.receive({ cmd: 'halvoro', reqid, data: { answer: 'Hello.' } });
  vi.advanceTimersByTime(2000);
  const told = posted.mock.calls.filter(([address]) => String(address).endsWith('/call/hooks/slack'));
  const bodies = told.map(([, options]) => JSON.parse(String(options?.body)));
  // Restored before the checks, so that a failing one leaves no mocked focus or fetch to the next
  // test.
  vi.restoreAllMocks();
  // The first call is the question itself and is left out of the comparison.
  expect(asked.map(({ calltype }) => calltype).slice(1)).toEqual(calls);
  expect(bodies.map(({ action, userid }) => [action, userid])).toEqual(hooks);
});

test('the team chat takes the dock and gives it back; a scope goes with that', async () => {
  const { assistant, editor } = await openAssistant();
  assistant.setComponentScope(editor.getComponentByCId('a'));
  (await editor.use('textChatController'))?.openTextChatHandler();
  const dock = () => document.querySelector('#qzVekaChatContainer');
  await soon(() => expect(dock()?.className).toContain('qzVekaTeamChatActive'));
  expect(assistant.getScopedComponent()).toBeNull();
  assistant.openChat();
  await soon(() => expect(dock()?.className).not.toContain('qzVekaTeamChatActive'));
  expect(document.activeElement?.id).toBe('qzHalvoroInput');
  const dot = () => document.querySelector('#qzVekaHeaderUnreadDot');
  expect(dot()).toBeNull();
  const news = { id: '1', message: 'Hi', creator: 'grace@example.com', creatorFirstName: 'Grace', createDate: new Date().toISOString() };
  // Arrives while the assistant holds the dock, so the message is unread and the dot has to
  // appear.
  qz_main.textChatController?.receiveMessage(news);
  await soon(() => expect(dot()).not.toBeNull());
});

test('in a narrow window an open panel gives way to the conversation, and lies over the board from then on', async () => {
  const { assistant, editor } = await openAssistant();
  vi.spyOn(window, 'innerWidth', 'get').mockReturnValue(1000);
  dispatchEvent(new Event('resize'));
  editor.openNavBarContent('qzNavCommentsBtn');
  expect(editor.isSideFloating).toBe(false);
  assistant.openChat();
  expect([editor.sidebarShow, editor.isSideFloating]).toEqual([false, true]);
  vi.restoreAllMocks();
  // The real width is back by now; the event makes the window's listeners take it up again for
  // later tests.
  dispatchEvent(new Event('resize'));
});

test('what is placed for a request of the team chat is reported once, and a request that places nothing takes nothing of the next', async () => {
  const { assistant, sendChatMsg } = await openAssistant();
  vi.useFakeTimers();
  const { handoff } = assistant;
  const reports = () =>
    sendChatMsg.mock.calls.map(([, { handoff, components }]) => [handoff, components.map(({ cid }: { cid: string }) => cid)]);
  handoff.begin('one');
  handoff.end('one');
  vi.advanceTimersByTime(1);
  // Placed between the two requests, so it must count for neither: the report of the first stays
  // empty.
  assistant._noteSessionCid('a');
  handoff.begin('two');
  // One cid is not on the board and one comes twice, so four notes come down to a and b in the
  // report.
  for (const cid of ['a', 'gone', 'b', 'a']) assistant._noteSessionCid(cid);
  vi.advanceTimersByTime(9000);
  handoff.end('two');
  // The report comes 4000 ms after the end of the request, however long that took: the 9000 ms
  // before do not count, and at 3999 ms only the first report is there.
  vi.advanceTimersByTime(3999);
  expect(reports()).toEqual([['one', []]]);
  vi.advanceTimersByTime(1);
  expect(reports().at(-1)).toEqual(['two', ['a', 'b']]);
  // What was found for somebody in the team chat is shown there.
  await assistant.followHandoff({ handoff: 'three', state: 'start' });
  // Nothing is placed here; the component is reported because a function returned it in its
  // result.
  const found = { name: 'show', result: { components: [{ cid: 'b' }] } };
  await assistant.followHandoff({ handoff: 'three', state: 'end', functions: [found] });
  vi.advanceTimersByTime(4000);
  expect(reports().at(-1)).toEqual(['three', ['b']]);
});

test('the user’s own agent can be stopped however far it is: its words stay, and it hears nothing of a turn that was cancelled before', async () => {
  const { assistant, asked } = await openAssistant();
  // Returning true means that the agent takes the turn; a later call returns false once to refuse
  // it.
  const [sendChat, cancelChat] = [vi.fn((_words: string, _handlers: ChatHandlers) => true), vi.fn()];
  const agent = { isConnected: () => true, getAgentInfo: () => null, sendChat, cancelChat };
  let [isAsked, goOn] = [false, () => {}];
  const offeredModels = () =>
    new Promise((resolve) => {
      // Keeps OwnTurns.send waiting for the models until goOn is called, which opens the gap in
      // which a turn can be stopped before the agent hears of it.
      [isAsked, goOn] = [true, () => resolve({ imagemodeltype: [] })];
    });
  Object.assign(qz_main, { agentBridgeController: agent, rtc: { ...qz_main.rtc, offeredModels } });
  Object.assign(qz_main.editorController ?? {}, { agentBridgeController: agent });
  assistant.openAndSendMessage('Look at my code');
  await soon(() => expect(isAsked).toBe(true));
  // Stopping clears the turn that is waited for, so once the models arrive, send finds another
  // value than its reqid and returns without calling the agent.
  assistant.conversation.halt();
  goOn();
  await new Promise((resolve) => setTimeout(resolve));
  expect(sendChat).not.toHaveBeenCalled();

  assistant.openAndSendMessage('Look again');
  await soon(() => {
    // Called on each try, because goOn belongs to the new turn only after that has asked for the
    // models; resolving the old promise again does nothing.
    goOn();
    expect(sendChat).toHaveBeenCalledOnce();
  });
  sendChat.mock.calls[0]?.[1].onDelta?.('I begin with the tests.');
  const stop = () => assistant.card.querySelector<HTMLElement>('.qz-composer [aria-label="Stop"]');
  await soon(() => expect(stop()).not.toBeNull());
  stop()?.click();
  expect([cancelChat.mock.calls.length, assistant.conversation.isBusy]).toEqual([1, false]);
  expect(assistant.conversation.chatCollection.at(-1)?.message).toBe('I begin with the tests.');

  // The agent answers somebody else, so the service has this turn, and is told of its end.
  sendChat.mockReturnValueOnce(false);
  assistant.openAndSendMessage('Look once more');
  await soon(() => {
    goOn();
    expect(asked.at(-1)?.calltype).toBe('getresponse');
  });
  assistant.conversation.halt();
  // The count stays at 1 from the stop before: the agent was not answering this turn, so the
  // cancellation goes to the service instead.
  expect([asked.at(-1)?.calltype, cancelChat.mock.calls.length]).toEqual(['cancelrequest', 1]);
});
