import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { findTestPort } from '#service/findTestPort.ts';
import type { Shell } from '../shell/shell.ts';
import { startAgents } from './start-agents.ts';

test('programs of this machine are let in, but no web page; after thirty calls in a minute an agent hears when to come again', async () => {
  const port = await findTestPort();
  const server = startAgents({ windows: [], bridge: { share() {} } } as unknown as Shell, port);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const post = (body: unknown, headers = {}) =>
    fetch(`http://localhost:${port}/lattico`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json, text/event-stream', ...headers },
      body: JSON.stringify(body),
    });
  const message = (method: string, params = {}) => ({ jsonrpc: '2.0', id: 1, method, params });
  const chart = message('tools/call', { name: 'render_chart', arguments: { chartData: 'Legends,May\\nOslo,3' } });
  expect((await post(message('ping'), { origin: 'https://example.com' })).status).toBe(403);
  expect((await post({ jsonrpc: '2.0', method: 'notifications/initialized' })).status).toBe(202);
  for (let made = 0; made < 30; made++) expect((await post(chart)).status).toBe(200);
  const refused = await post(chart);
  expect([refused.status, Number(refused.headers.get('retry-after'))]).toEqual([429, expect.any(Number)]);
  expect(await (await post(message('ping'))).json()).toEqual({ jsonrpc: '2.0', id: 1, result: {} });
});
