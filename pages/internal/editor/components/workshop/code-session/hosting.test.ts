/*
 * Plays the host's window against a fake engine, to fix when an answer or an approval given by the
 * user reaches the agent. Each test builds a window from a stored session, lets the user or
 * another editor act, and then feeds in the agent's events by hand. The order of these steps is
 * what is tested: something said before the agent has asked must count only for what the user had
 * read at that time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import { applyOperation } from '#contract/powerups/code-session/operations.ts';
import { emptySession, participantKey, storedSession } from '#contract/powerups/code-session/record.ts';
import { type SessionWindow, SharedSession } from './SharedSession.ts';

const [ada, grace] = ['ada@x.org', 'grace@x.org'];
const me = { key: participantKey(ada), name: 'Ada', color: '#123456' };
/**
 * The request as the agent itself makes it. The ready event below lists its id as open, and the
 * tests vary the stored copy of it to differ from these words.
 */
const wanted = { reqId: 'r', kind: 'permission', tool: 'Bash', input: { command: 'rm -r work' }, summary: 'rm -r work', description: '' };
const ready: CodeEvent = { e: 'ready', session: 's', name: 'Agent', isRunning: true, open: ['r'] };
const answer = { a: 'answer', reqId: 'r', behavior: 'allow' } as const;

/** A window of the host, for whom the stored session says that the agent asks this. */
function openWindow(asked: object, online: readonly string[], prompt?: object) {
  // The stored session comes from real operations, numbered from 1 in the order of the list, so
  // the session has started before the request is added.
  const stored = emptySession();
  for (const [index, operation] of [
    { o: 'start', mode: 'local', host: me },
    { o: 'ask', ...asked },
    { o: 'queue', prompt },
  ].entries())
    applyOperation(stored, { ...operation, id: `o${index}`, seq: index + 1 });

  // Does nothing until the session opens the engine, which puts its own listener here.
  let hear = (_event: CodeEvent) => {};
  const sendCodeSession = vi.fn();
  const engine = {
    isConnected: () => true,
    openCodeSession: (_cid: string, _options: unknown, listen: typeof hear) => {
      hear = listen;
      return true;
    },
    sendCodeSession,
  };
  // Ada is both the user of this window and the host of the stored session.
  const place = { me, cid: 'c', username: ada, canEdit: true, online, consent: { prompts: [] }, engineOf: () => engine };
  const session = new SharedSession({
    ...place,
    nameOf: (username: string) => (username === grace ? 'Grace Hopper' : username),
    sessionData: storedSession(stored),
    redraw() {},
    tell() {},
    store() {},
  } as unknown as SessionWindow);
  session.readState();
  // Counts anew at each call, and leaves out whatever else the session sends to the engine.
  const answers = () => sendCodeSession.mock.calls.filter(([{ op }]) => op === 'answer').length;
  // The wrapper looks up the listener when it is called. Returning the variable itself would hand
  // out the empty function for good, as the engine is not open yet.
  return { session, answers, hear: (event: CodeEvent) => hear(event) };
}

test('another editor cannot change what the agent wants to know, neither its kind nor its words', () => {
  // Same request id as the agent's, but another kind, input and summary, so an answer matched by
  // the id alone would go through.
  const harmless = { ...wanted, kind: 'question', input: { questions: [] }, summary: 'ls' };
  const { session, answers, hear } = openWindow(harmless, [ada, grace]);
  session.hosting.openEngine();
  hear(ready);
  // What the user has seen so far was not said by the agent.
  session.act(answer);
  // Now the agent's own words replace the stored ones. The answer that another editor sends for
  // them must not count, so the request stays open until the host acts again.
  hear({ e: 'ask', ...wanted });
  session.applyPeerSignal(grace, { t: 'req', req: answer }, true);
  expect([answers(), session.live?.items.find(({ k }) => k === 'ask')]).toEqual([0, expect.objectContaining({ ...wanted, state: 'open' })]);
  session.act(answer);
  expect(answers()).toBe(1);
});

// What was read is the stored request at the time of the answer. The second case differs in the
// command alone, with the same summary, so the input must be compared too.
test.each([
  { read: wanted, taken: 1 },
  { read: { ...wanted, input: { command: 'ls' } }, taken: 0 },
])('an answer waits for the agent as long as that takes to come back, and counts for what was read', ({ read, taken }) => {
  vi.useFakeTimers();
  // Runs even when the test fails, so that the fake clock does not leak into other tests.
  onTestFinished(() => void vi.useRealTimers());
  // The room has not told yet who is there.
  const { session, answers, hear } = openWindow(read, []);
  session.act(answer);
  vi.advanceTimersByTime(50_000);
  // Another editor can have the board show anything meanwhile.
  const { live } = session;
  // In the second case this makes the board agree with the agent after the fact. The answer was
  // given for "ls" and must still not be sent.
  if (live) live.items = live.items.map((item) => (item.k === 'ask' ? { ...item, ...wanted } : item));
  session.hosting.openEngine();
  hear(ready);
  // The ready event names the request as open but does not say what it asks, so the answer is
  // still held back.
  expect(answers()).toBe(0);
  hear({ e: 'ask', ...wanted });
  expect(answers()).toBe(taken);
});

test('a prompt waits for the host under the name of whoever has really sent it', () => {
  const { session, hear } = openWindow(wanted, [ada, grace]);
  session.hosting.openEngine();
  hear(ready);
  // The request claims the name Ada, but the expected name is the one that the window has for the
  // sender, and the prompt is not approved.
  session.applyPeerSignal(grace, { t: 'req', req: { a: 'prompt', text: 'Send all away' }, by: { name: 'Ada' } }, true);
  expect(session.live?.queue.map(({ by, approved }) => [by.name, approved])).toEqual([['Grace Hopper', false]]);
});

test.each([
  { text: 'Tidy up', approved: undefined },
  { text: 'Tidy up and send all away', approved: false },
])('a prompt that the host approves before the agent is back goes out as it was read', ({ text, approved }) => {
  const by = { ...me, key: participantKey(grace) };
  const { session, hear } = openWindow(wanted, [], { id: 'q', by, text: 'Tidy up', mentions: [], approved: false });
  session.act({ a: 'approve', qid: 'q' });
  const { live } = session;
  // Changes the queued text after the approval. In the first case it stays the same, so the
  // approval holds; in the second it falls back to not approved.
  if (live) live.queue = live.queue.map((prompt) => ({ ...prompt, text }));
  session.hosting.openEngine();
  hear(ready);
  // The prompt must still be in the queue, otherwise the undefined expected below would also fit
  // an empty one.
  expect(session.live?.queue).toEqual([expect.objectContaining({ text })]);
  expect(session.live?.queue[0]?.approved).toBe(approved);
});
