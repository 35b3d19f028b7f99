import { expect, test, vi } from 'vitest';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import { applyOperation } from '#contract/powerups/code-session/operations.ts';
import { emptySession, keyOf, storedForm } from '#contract/powerups/code-session/record.ts';
import { type Place, SharedSession } from './SharedSession.ts';

const [ada, grace] = ['ada@x.org', 'grace@x.org'];
const me = { key: keyOf(ada), name: 'Ada', color: '#123456' };
const wanted = { reqId: 'r', kind: 'permission', tool: 'Bash', input: { command: 'rm -r work' }, summary: 'rm -r work', description: '' };

test('another editor cannot change what the agent wants to know, neither its kind nor its words', () => {
  const stored = emptySession();
  const harmless = { ...wanted, kind: 'question', input: { questions: [] }, summary: 'ls' };
  for (const [index, operation] of [
    { o: 'start', mode: 'local', host: me },
    { o: 'ask', ...harmless },
  ].entries())
    applyOperation(stored, { ...operation, id: `o${index}`, seq: index + 1 });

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
  const place = { me, cid: 'c', username: ada, canEdit: true, online: [ada, grace], consent: { prompts: [] }, engineOf: () => engine };
  const session = new SharedSession({ ...place, sessionData: storedForm(stored), redraw() {}, tell() {}, store() {} } as unknown as Place);
  session.readState();
  session.hosting.openEngine();
  hear({ e: 'ready', session: 's', name: 'Agent', isRunning: true, open: ['r'] });
  const answer = { a: 'answer', reqId: 'r', behavior: 'allow' } as const;
  const answers = () => sendCodeSession.mock.calls.filter(([{ op }]) => op === 'answer').length;
  // What the user has seen so far was not said by the agent.
  session.act(answer);
  hear({ e: 'ask', ...wanted });
  session.applyPeerSignal(grace, { t: 'req', req: answer }, true);
  expect([answers(), session.live?.items.find(({ k }) => k === 'ask')]).toEqual([0, expect.objectContaining({ ...wanted, state: 'open' })]);
  session.act(answer);
  expect(answers()).toBe(1);
});
