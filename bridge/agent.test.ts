/*
 * Checks two sides of a chat turn that an Agent takes: whether the model is offered a tool named
 * "ask", and whether earlier talk reaches it again. Each test gets a scripted model that records
 * its requests, and a temporary folder that is handed to the Agents. What counts is mostly read
 * from the model's latest request.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { wishes } from '#contract/ai/hands.ts';
import { startTestModel } from '#service/ai/model/startTestModel.ts';
import { Agent } from './Agent.ts';
import type { Board } from './Board.ts';

async function start() {
  const model = await startTestModel(() => 'Yes.');
  vi.stubEnv('QZ_AI', model.url);
  const talks = await mkdtemp(join(tmpdir(), 'quazel-talks-'));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    model.close();
    await rm(talks, { recursive: true });
  });
  const send = vi.fn();
  const board = { secret: 's', send, call: async () => ({ ok: true, components: [] }) } as unknown as Board;
  return { model, talks, board, send };
}

test.each([
  ['who asks for something larger may be asked in a form', {}, true],
  ['whoever writes at length has said what there is to say', { question: 'a'.repeat(1001) }, false],
  ['whoever has applied a skill is asked nothing', { instructions: 'Be short.' }, false],
])('of a model of the user: %s', async (_case, more, isThere) => {
  const { model, talks, board, send } = await start();
  // The row's fields are spread last, so a question of 1001 characters replaces the short one.
  const query = { reqid: '1', sessionid: 's', question: 'Plan our party', can: [...wishes], ...more };
  await new Agent(undefined, talks).take(board, { t: 'chat', id: 'a', text: query.question, query });
  // The turn must end well first, or a missing tool could merely mean that it went wrong.
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ t: 'chat-end', ok: true }));
  expect(JSON.stringify(model.asked.at(-1)?.tools).includes('"ask"')).toBe(isThere);
});

test('what a board has said is known after a restart, until it is reset', async () => {
  const { model, talks, board } = await start();
  const hear = async (question: string) => {
    // A new Agent for each question plays the restart: only the folder is handed on.
    await new Agent(undefined, talks).take(board, { t: 'chat', id: 'a', text: question, query: { reqid: '1', sessionid: 's', question } });
    return JSON.stringify(model.asked.at(-1)?.messages);
  };
  await hear('Our colour is green');
  expect(await hear('Which colour is ours?')).toContain('Our colour is green');
  await new Agent(undefined, talks).take(board, { t: 'forget', session: 's' });
  // The question avoids the word itself, so finding it would mean that old talk was sent.
  expect(await hear('Which colour is it?')).not.toContain('green');
});
