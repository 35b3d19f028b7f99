import { expect, onTestFinished, test } from 'vitest';
import { startTestServer } from '../../startTestServer.ts';
import { findContextLength, listModels } from './servers.ts';

/** What each server answers to a path, as its makers describe it. */
const servers: readonly (readonly [name: string, answers: Readonly<Record<string, unknown>>, context: number | undefined])[] = [
  ['llama.cpp', { '/v1/models': { data: [{ id: 'm', meta: { n_ctx: 8192 } }] } }, 8192],
  ['vLLM', { '/v1/models': { data: [{ id: 'm', max_model_len: 32768 }] } }, 32768],
  ['LM Studio', { '/v1/models': { data: [{ id: 'm' }] }, '/api/v0/models': { data: [{ id: 'm', loaded_context_length: 16384 }] } }, 16384],
  ['a hosted one', { '/v1/models': { data: [{ id: 'm' }] } }, undefined],
];

test.each(servers)('%s tells how much its model holds, if it does', async (_name, answers, context) => {
  const server = await startTestServer(({ url = '' }, response) => {
    response.statusCode = url in answers ? 200 : 404;
    response.end(url in answers ? JSON.stringify(answers[url]) : 'not found');
  });
  onTestFinished(server.close);
  expect(await findContextLength({ address: `${server.url}/v1`, models: ['m'] }, 'm', AbortSignal.timeout(60_000))).toBe(context);
});

test('a server that ends a connection just as it is asked there has not gone', async () => {
  const known = new WeakSet();
  const server = await startTestServer(({ socket }, response) => {
    if (known.has(socket)) return void socket.destroy();
    known.add(socket);
    response.end('{"data":[{"id":"m"}]}');
  });
  onTestFinished(server.close);
  for (let time = 0; time < 3; time++) expect(await listModels(server.url, AbortSignal.timeout(60_000))).toEqual(['m']);
});
