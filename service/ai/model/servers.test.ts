import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { contextOf } from './servers.ts';

/** What each server answers to a path, as its makers describe it. */
const servers: readonly (readonly [name: string, answers: Readonly<Record<string, unknown>>, context: number | undefined])[] = [
  ['llama.cpp', { '/v1/models': { data: [{ id: 'm', meta: { n_ctx: 8192 } }] } }, 8192],
  ['vLLM', { '/v1/models': { data: [{ id: 'm', max_model_len: 32768 }] } }, 32768],
  ['LM Studio', { '/v1/models': { data: [{ id: 'm' }] }, '/api/v0/models': { data: [{ id: 'm', loaded_context_length: 16384 }] } }, 16384],
  ['a hosted one', { '/v1/models': { data: [{ id: 'm' }] } }, undefined],
];

test.each(servers)('%s tells how much its model holds, if it does', async (_name, answers, context) => {
  const server = createServer(({ url = '' }, response) => {
    response.statusCode = url in answers ? 200 : 404;
    response.end(url in answers ? JSON.stringify(answers[url]) : 'not found');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  expect(await contextOf({ address, models: ['m'] }, 'm', AbortSignal.timeout(60_000))).toBe(context);
});
