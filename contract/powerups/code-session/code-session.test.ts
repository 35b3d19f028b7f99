/*
 * Replays short lists of operations on an empty session and checks the state they lead to. One
 * test follows the details that storing drops until a session still in memory gives them back;
 * another follows a change of host through the queue and the items. The last two hand malformed
 * values straight to the reader, which refuses them or fills in defaults.
 */
import { expect, test } from 'vitest';
import { applyOperation } from './operations.ts';
import {
  decodeSession,
  emptySession,
  keepDetails,
  participantKey,
  readSession,
  type Session,
  type SessionItem,
  storedSession,
} from './record.ts';

const ada = { key: participantKey('ada@x.org'), name: 'Ada', color: '#123456' };
const grace = { key: participantKey('grace@x.org'), name: 'Grace', color: '#654321' };

/**
 * Numbers the operations from one, so the seventh has seq 7 and id "o7", which the takeover test
 * relies on.
 */
function after(...operations: readonly (readonly [string, object])[]): Session {
  const session = emptySession();
  for (const [index, [o, fields]] of operations.entries()) applyOperation(session, { ...fields, o, id: `o${index + 1}`, seq: index + 1 });
  return session;
}

/**
 * The summary repeats the command, so leaving out the input alone would still store it.
 */
const bash = { item: 't', toolId: 'x', name: 'Bash', input: { command: 'cat keys' }, output: 'secret', summary: 'cat keys', ok: true };
const ask = (kind: string, input: object) => ({ reqId: kind, kind, tool: 'Edit', input, summary: 'a.ts', description: '' });
const questions = { questions: [{ question: 'Why?'.repeat(1000), options: [] }] };

test('the board keeps the steps, and neither commands, code nor what they have answered', () => {
  const live = after(
    ['start', { mode: 'local', host: ada }],
    ['tool', bash],
    ['ask', ask('permission', { path: 'a.ts', new_string: '"x"\n'.repeat(1000) })],
    ['ask', ask('question', questions)],
  );
  const stored = decodeSession(storedSession(live));
  const [tool, permission, question] = stored?.items ?? [];
  expect(tool).toEqual({ id: 't', k: 'tool', toolId: 'x', name: 'Bash', summary: '', ok: true });
  const { input } = permission as Extract<SessionItem, { k: 'ask' }>;
  // Each four letters of the code become seven as JSON, so the encoded length counts. The cut
  // shrinks by tenths from 1468 letters to 778, and the whole input ends at 1392.
  expect([input?.path, JSON.stringify(input).length <= 1500, JSON.stringify(input).length > 1300]).toEqual(['a.ts', true, true]);
  expect(question).toMatchObject({ input: questions });
  // A permission stores its input only while it is open.
  applyOperation(live, { o: 'answered', id: 'a', seq: 5, reqId: 'permission', state: 'allowed' });
  expect(decodeSession(storedSession(live))?.items[1]).not.toHaveProperty('input');
  // A window that was there still knows it.
  const next = decodeSession(storedSession(live)) as Session;
  // Items are matched by id, and an empty summary counts as lacking.
  keepDetails(live, next);
  expect(next.items[0]).toMatchObject({ input: bash.input, output: 'secret', summary: 'cat keys' });
  // Windows that know the same store the same.
  expect(storedSession(next)).toBe(storedSession(live));
});

test('whoever takes over has allowed nothing yet, and nobody waits for the earlier agent', () => {
  const prompt = (id: string, by: object, approved?: boolean) => ({
    prompt: { id, by, text: id, mentions: [], ...(approved === false && { approved }) },
  });
  const session = after(
    ['start', { mode: 'local', host: ada }],
    ['sent', { qid: 'none', by: ada, text: 'Go', at: 1 }],
    ['text', { item: 'm', add: 'On' }],
    ['ask', ask('permission', {})],
    ['queue', prompt('hers', ada)],
    ['queue', prompt('mine', grace, false)],
    ['host', { host: grace }],
  );
  expect(session).toMatchObject({ status: 'idle', host: grace, taken: { seq: 7, id: 'o7' } });
  // The flags swap: a missing one means approved, and only the new host's own prompts get that.
  expect(session.queue.map(({ id, approved }) => [id, approved])).toEqual([
    ['hers', false],
    ['mine', undefined],
  ]);
  expect(session.items.map((item) => ('state' in item ? item.state : 'live' in item ? item.live : item.k))).toEqual([
    'prompt',
    false,
    'stale',
  ]);
});

test.each([
  ['nothing', undefined],
  ['no items', { seq: 4 }],
  ['a text', 'items'],
])('%s is no session', (_, value) => expect(readSession(value)).toBeUndefined());

test('what another window has sent can always be drawn', () => {
  // Only the first item survives: the others have an unknown kind, are no record, or lack an id.
  const items = [{ id: 'a', k: 'prompt', by: { color: 'red;position:fixed' }, text: 5 }, { id: 'b', k: 'new kind' }, null, { k: 'sys' }];
  expect(readSession({ items, seq: 'x', queue: 'y', host: [] })).toEqual({
    ...emptySession(),
    items: [{ id: 'a', k: 'prompt', by: { key: '', name: '', color: '#1c7ce2' }, text: '' }],
  });
});
