/*
 * Runs the server of the agents on a free port and speaks to it over HTTP, as a program on this
 * machine would. The shell is a stub without windows, so the statuses show who is let in and how
 * often, not what is drawn. The last test needs no server: it feeds rows of a connection table to
 * the function that finds the owner of a connection.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { Socket } from 'node:net';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { findTestPort } from '#service/findTestPort.ts';
import type { Shell } from '../shell/shell.ts';
import { isOwnProgram, ownerOf } from './is-own-program.ts';
import { startAgents } from './start-agents.ts';

test('programs of this machine are let in, but no web page; after thirty calls in a minute an agent hears when to come again', async () => {
  const port = await findTestPort();
  const server = startAgents({ windows: [], bridge: { share() {} } } as unknown as Shell, port);
  onTestFinished(() => void server.close());
  // The server is returned before it listens. Nothing is awaited between the two lines, so the
  // event cannot be missed.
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
  // A notification has no id and gets no answer, just 202. It does not count towards the thirty
  // calls that follow.
  expect((await post({ jsonrpc: '2.0', method: 'notifications/initialized' })).status).toBe(202);
  // The thirty pass with 200 although no window is open, so the limit counts calls and not
  // drawings.
  for (let made = 0; made < 30; made++) expect((await post(chart)).status).toBe(200);
  const refused = await post(chart);
  expect([refused.status, Number(refused.headers.get('retry-after'))]).toEqual([429, expect.any(Number)]);
  // A ping is still answered after the limit is reached.
  expect(await (await post(message('ping'))).json()).toEqual({ jsonrpc: '2.0', id: 1, result: {} });
});

// Starting a child process under another uid takes root, so the test is skipped elsewhere.
test.runIf(process.platform === 'linux' && process.getuid?.() === 0)('programs of other users of this machine stay out', async () => {
  const port = await findTestPort();
  const server = startAgents({ windows: [], bridge: { share() {} } } as unknown as Shell, port);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const asking = `fetch('http://127.0.0.1:${port}/lattico').then(({ status }) => console.log(status))`;
  // Both children send the same GET. The server's own user gets past the check of the owner and
  // hears 405 for the method, the other user hears 403. The working directory is "/" because the
  // other user may not be able to enter the current one.
  const statusFor = async (uid: number) => (await promisify(execFile)('node', ['-e', asking], { uid, cwd: '/' })).stdout.trim();
  expect([await statusFor(0), await statusFor(65534)]).toEqual(['405', '403']);
});

test('a connection that its program has left behind belongs to nobody', async () => {
  const [from, to] = ['0100007F:C001', '0100007F:0BB9'];
  const row = (local: string, remote: string, uid: number, inode: number) =>
    `   0: ${local} ${remote} 01 00000000:00000000 00:00000000 00000000 ${uid} 0 ${inode} 1 0 20 4 30 10 -1`;
  const mapped = '0000000000000000FFFF0000';
  // The first row is the server's end, with the addresses the other way round, and must not be
  // taken for the caller. The second is the caller's end, but its inode is 0: its uid of 0 would
  // otherwise pass for root.
  const [answering, left] = [row(to, from, 1000, 7), row(from, to, 0, 0)];
  expect(ownerOf([answering, left].join('\n'), from, to)).toBeUndefined();
  // The same two ends count in their longer form too, and this row has an inode, so its uid 1001
  // is the answer.
  expect(ownerOf([answering, left, row(mapped + from, mapped + to, 1001, 8)].join('\n'), from, to)).toBe(1001);
  if (process.platform === 'linux') expect(await isOwnProgram(new Socket())).toBe(false);
});
