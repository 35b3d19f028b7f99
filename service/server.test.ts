import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { callPath, decodeValue, encodeValue, proofOf, writeBatch } from '#contract/remote-call.ts';
import { publicAddress } from './base/origins.ts';
import { startTestService } from './startTestService.ts';

let service: Awaited<ReturnType<typeof startTestService>>;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.close());

test('each call of a batch has a reply of its own', async () => {
  const user = await service.signUp('ada@example.com');
  const call = (method: string, ...values: unknown[]) => ({
    manager: 'QZ_AccountManager',
    method,
    values: values.map((value) => encodeValue(value)),
  });
  const body = writeBatch([call('get2FA', user), call('update2FA', user, 'yes'), call('toString', user), call('get2FA', user)], 'test');
  const response = await fetch(service.url + callPath('QZ_AccountManager', 'get2FA'), { method: 'POST', body, headers: proofOf(user) });
  expect(decodeValue(await response.text())).toEqual([
    { id: '0', result: false },
    { id: '1', error: 'The service cannot understand this request. (isOn)' },
    { id: '2', error: 'The service has no QZ_AccountManager.toString.' },
    { id: '3', result: false },
  ]);
});

test('only the pages of the application and of the service get an answer', async () => {
  const { port, host } = new URL(service.url);
  const cases: [Record<string, string>, number][] = [
    [{ host }, 404],
    [{ host, origin: `http://${host}` }, 404],
    [{ host, origin: 'http://app.localhost' }, 404],
    [{ host, origin: 'https://example.com' }, 403],
    [{ host, origin: 'null' }, 403],
    [{ host: `rebound.example.com:${port}` }, 403],
    // What speaks TLS in front of the service passes the name on.
    [{ host: 'boards.example' }, publicAddress ? 404 : 403],
    [{ host: 'boards.example', origin: 'https://boards.example' }, publicAddress ? 404 : 403],
    [{ host: 'boards.example', origin: 'http://boards.example' }, 403],
    // Pages below its name can fill a browser's cookies for it.
    ...(publicAddress ? [[{ host: 'boards.example', cookie: 'full='.padEnd(700_000, 'a') }, 404] as [Record<string, string>, number]] : []),
    [{ host: 'boards.example', origin: 'https://embed-1.boards.example' }, 403],
  ];
  for (const [headers, status] of cases) {
    const answered = new Promise((resolve, reject) =>
      request({ host: '127.0.0.1', port, path: '/files/none', headers }, (response) => resolve(response.resume().statusCode))
        .on('error', reject)
        .end(),
    );
    expect(await answered, JSON.stringify(headers)).toBe(status);
  }
});

test('browsers keep to TLS where the service has an address for other computers', async () => {
  const { headers } = await fetch(`${service.url}about`);
  expect(headers.get('strict-transport-security')).toBe(publicAddress ? 'max-age=31536000' : null);
});

const signIn = (username: string) => ({ manager: 'QZ_Authentication', method: 'checkUser', values: [encodeValue(username), '"guess"'] });

test.each([
  { what: 'thousands of calls', calls: Array.from({ length: 40_000 }, () => signIn('')), answer: 'too large' },
  { what: 'more calls than a batch holds', calls: Array.from({ length: 101 }, () => signIn('')), answer: 'at most 100 calls' },
  { what: 'a huge name', calls: [signIn('a'.repeat(1e6))], answer: 'too large' },
  { what: 'a name longer than any address', calls: [signIn('a'.repeat(300))], answer: '(username)' },
])('without an account a post of $what is refused', async ({ calls, answer }) => {
  const response = await fetch(service.url + callPath('QZ_Authentication', 'checkUser'), { method: 'POST', body: writeBatch(calls, '') });
  expect(await response.text()).toContain(answer);
});

test('a batch that asks for much without an account holds up nobody else, and its answer has an end', async () => {
  const user = await service.signUp('cleo@example.com');
  const call = { manager: 'QZ_ImageManager', method: 'listArtwork', values: ['"default"', '"icons"'] };
  const post = (count: number) =>
    fetch(service.url + callPath(call.manager, call.method), { method: 'POST', body: writeBatch(Array(count).fill(call), '') });
  await (await post(1)).text();
  let isAnswered = false;
  const long = post(100).finally(() => {
    isAnswered = true;
  });
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  for (let time = 0; time < 3; time++) await accounts.get2FA(user);
  expect(isAnswered).toBe(false);
  const replies = decodeValue(await (await long).text()) as object[];
  expect([replies[1], replies[99]]).toMatchObject([{ result: expect.any(Array) }, { error: 'This batch asks for too much at once.' }]);
});

test('a socket that sends much before it is admitted is cut off', async () => {
  const socket = new WebSocket(`${service.url.replace('http', 'ws')}socket.io/?EIO=4&transport=websocket`).on('error', () => {});
  await once(socket, 'message');
  const heard: string[] = [];
  socket.on('message', (message) => heard.push(String(message)));
  socket.send(`40${JSON.stringify({ username: 'a'.repeat(1e6) })}`);
  await new Promise((resolve) => socket.on('close', resolve));
  expect(heard).toEqual([]);
});

test('the service ends at once, though a window no longer answers', async () => {
  const ending = await startTestService();
  const socket = new WebSocket(`${ending.url.replace('http', 'ws')}socket.io/?EIO=4&transport=websocket`).on('error', () => {});
  await once(socket, 'message');
  socket.pause();
  await ending.close();
  socket.terminate();
});

test('a call that still waits when the service ends is no fault that is reported', async () => {
  const { accounts, lifetime } = service.inside;
  const waiting = vi.spyOn(accounts, 'signIn').mockImplementation(async (username) => {
    await once(lifetime, 'abort');
    await letOthersIn();
    accounts.find(username);
    return null;
  });
  const report = vi.spyOn(console, 'error');
  const signingIn = service.manager<QZ_Authentication>('QZ_Authentication').checkUserDesktop('ada@example.com', 'correct horse', true);
  signingIn.catch(() => {});
  await expect.poll(() => waiting).toHaveBeenCalled();
  await service.restart();
  expect(report).not.toHaveBeenCalledWith(expect.stringContaining('failed'));
});

test('a reset mail leads to the service, whichever host was asked, and nobody is flooded with them', async () => {
  const { username } = await service.signUp('bert@example.com');
  const options = { method: 'POST', headers: { host: 'localhost:666' } };
  for (let time = 0; time < 6; time++) {
    const asking = request(`${service.url.replace('localhost', '127.0.0.1')}forgotPassword.jsp`, options).end(`uname=${username}`);
    (await once(asking, 'response'))[0].resume();
  }
  const outbox = join(service.data, 'outbox');
  expect(readdirSync(outbox)).toHaveLength(5);
  for (const mail of readdirSync(outbox)) expect(readFileSync(join(outbox, mail), 'utf8')).toContain(`${service.inside.url}password?key=`);
});
