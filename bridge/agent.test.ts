import { expect, onTestFinished, test, vi } from 'vitest';
import { wishes } from '#contract/ai/hands.ts';
import { startTestModel } from '#service/ai/model/startTestModel.ts';
import { Agent } from './Agent.ts';
import type { Board } from './Board.ts';

test.each([
  ['who asks for something larger may be asked in a form', {}, true],
  ['whoever writes at length has said what there is to say', { question: 'a'.repeat(1001) }, false],
  ['whoever has applied a skill is asked nothing', { instructions: 'Be short.' }, false],
])('of a model of the user: %s', async (_case, more, isThere) => {
  const model = await startTestModel(() => 'Yes.');
  vi.stubEnv('QZ_AI', model.url);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    model.close();
  });
  const send = vi.fn();
  const board = { secret: 's', send, call: async () => ({ ok: true, components: [] }) } as unknown as Board;
  const query = { reqid: '1', sessionid: 's', question: 'Plan our party', can: [...wishes], ...more };
  await new Agent(undefined).take(board, { t: 'chat', id: 'a', text: query.question, query });
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ t: 'chat-end', ok: true }));
  expect(JSON.stringify(model.asked.at(-1)?.tools).includes('"ask"')).toBe(isThere);
});
