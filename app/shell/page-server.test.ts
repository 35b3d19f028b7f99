/*
 * Runs a real PageServer on a loopback port and speaks to it with plain HTTP requests, WebSockets
 * and raw sockets, so that each test sets by hand the headers a browser would send. The setup
 * writes two pages into a temporary folder, joins a bridge to the server and notes the port, which
 * the helpers at the end read. The tests share this server and folder, so a file or served folder
 * that one adds is still there for the next. The developer test alone starts a second PageServer,
 * in front of a small server of sources.
 */
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, get, type OutgoingHttpHeaders } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { SignedInUser } from '#contract/main/login.ts';
import { PageBridge } from './bridge.ts';
import { PageServer } from './page-server.ts';

let folder: string;
let server: PageServer;
let port: number;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quazel-pages-'));
  await writeFile(join(folder, 'page.html'), '<head></head>');
  // The server finds a page that asks ahead by the literal text `<script async `, so `async` has
  // to stay the first attribute.
  await writeFile(join(folder, 'asks-ahead.html'), '<head><script async type="module" src="/asked-ahead.js"></script></head>');
  const bridge = new PageBridge(
    async (_window, operation) => `${operation} is done`,
    (key) => (key === 'known' ? 'first' : undefined),
  );
  server = new PageServer(folder);
  bridge.findUser = () => ({ username: 'ada', password: 'credential' }) as SignedInUser;
  bridge.attachTo(server);
  await server.listen();
  port = server.port;
});

afterAll(async () => {
  server.close();
  await rm(folder, { recursive: true });
});

/**
 * A function, because the secret exists only after `beforeAll`, while the table below is built as
 * the file loads.
 */
const ours = () => ({ host: 'app.localhost', cookie: `shell=${server.secret}`, origin: 'http://app.localhost' });

/**
 * Each entry is spread over the valid headers of `ours()`, so what it leaves out stays right and
 * the refusal can only come from what it names.
 */
const strangers: { who: string; headers: OutgoingHttpHeaders }[] = [
  { who: 'another program', headers: { cookie: '' } },
  { who: 'a program that guesses', headers: { cookie: 'shell=guess' } },
  { who: 'a rebound name', headers: { host: 'rebound.example' } },
  { who: 'the port itself', headers: { host: '127.0.0.1' } },
  { who: 'another origin', headers: { origin: 'http://localhost:8080', 'sec-fetch-site': 'cross-site' } },
  { who: 'a sandboxed frame', headers: { origin: 'null', 'sec-fetch-site': 'cross-site' } },
];

test.each(strangers)('$who gets neither a page nor the bridge', async ({ headers }) => {
  // The page exists, so 403 shows that the headers were judged before any file was looked up.
  expect(await load('/page.html', { ...ours(), ...headers })).toBe(403);
  expect(await speak({ ...ours(), ...headers })).toBe('refused');
});

test('our own page gets both', async () => {
  expect(await load('/page.html', ours())).toBe(200);
  expect(await speak(ours())).toBe('openWindow is done');
});

test.each([
  { path: '/asks-ahead.html', dest: 'document', isTold: true },
  { path: '/asks-ahead.html', dest: 'iframe', isTold: false },
  { path: '/asks-ahead.html', dest: 'empty', isTold: false },
  { path: '/page.html', dest: 'document', isTold: false },
])('$path that is asked for as "$dest" is told who is signed in: $isTold', async ({ path, dest, isTold }) => {
  // Reads the body, which `load` throws away for the status.
  const page = await new Promise<string>((resolve, reject) => {
    const headers = { ...ours(), 'sec-fetch-dest': dest };
    get({ host: '127.0.0.1', port, path, headers }, (response) => text(response).then(resolve, reject)).on('error', reject);
  });
  // Each page carries the `main-process` element; only the user inside it depends on the
  // destination and the early script.
  expect([page.includes('main-process'), page.includes('"password":"credential"')]).toEqual([true, isTold]);
});

test('a developer gets the pages from their sources, with all that a page is told', async () => {
  const sources = createServer(({ url, headers }, response) => {
    // If `passOn` let `if-none-match` through, this empty 304 would come back and the check for
    // `/main.ts` below would fail.
    if (headers['if-none-match']) return response.writeHead(304).end();
    response.writeHead(200, { 'content-type': url === '/page.html' ? 'text/html' : 'text/javascript', 'cache-control': 'no-cache' });
    // Echoes the cookie, so a secret that was passed on to the sources would show up in the text.
    response.end(url === '/page.html' ? '<head></head>' : `// ${url} for ${headers.cookie ?? 'nobody in particular'}`);
  });
  await once(sources.listen(0, '127.0.0.1'), 'listening');
  const developed = new PageServer(folder, `http://127.0.0.1:${(sources.address() as AddressInfo).port}`);
  await developed.listen();
  const read = async (path: string, headers: OutgoingHttpHeaders) => {
    const [response] = await once(get({ host: '127.0.0.1', port: developed.port, path, headers }), 'response');
    return text(response);
  };
  // This server has drawn a secret of its own, so `ours()` would be refused here.
  const own = { host: 'app.localhost', cookie: `shell=${developed.secret}` };
  expect(await read('/page.html', own)).toMatch(/^<head><script id="main-process"/);
  expect(await read('/main.ts?t=1', own)).toBe('// /main.ts?t=1 for nobody in particular');
  expect(await read('/main.ts', { ...own, 'if-none-match': '"before"' })).toContain('/main.ts');
  // A refusal has no body, hence the empty text.
  expect(await read('/main.ts', { ...own, cookie: 'shell=guess' })).toBe('');
  developed.close();
  sources.close();
  // The agent of `passOn` keeps its connections alive, so they are ended here explicitly.
  sources.closeAllConnections();
});

test('a further window gets its page once it is prepared', async () => {
  const { pathname, search } = new URL(server.gateAddress('second', 'page.html'));
  // Not awaited: the gate holds its answer back until `openGate` is called.
  const answer = load(pathname + search, ours());
  // The gate was asked first, yet the plain page wins with 200; a gate that did not wait could win
  // with 302.
  expect(await Promise.race([answer, load('/page.html', ours())])).toBe(200);
  server.openGate('second');
  expect(await answer).toBe(302);
});

test('a program that hangs up, or asks for nonsense, does not end the application', async () => {
  const failed = vi.fn();
  process.once('uncaughtException', failed);
  // `//` is no valid URL even with a base, and `/%` cannot be decoded, so parsing either one
  // throws.
  for (const path of ['//', '/shell/bridge', '/%']) {
    const socket = connect(port, '127.0.0.1');
    await once(socket, 'connect');
    // Resets the connection as soon as the request is written, so that the server may find the
    // socket gone while it answers.
    socket.write(`GET ${path} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`, () => socket.resetAndDestroy());
    await once(socket, 'close');
  }
  expect(await load('/page.html', ours())).toBe(200);
  expect(failed).not.toHaveBeenCalled();
  // `once` removes the listener only when it fires, which here it must not.
  process.off('uncaughtException', failed);
});

// URL parsing turns the first two into `/secret`, which does not exist. `/..%2fsecret` passes
// through it and becomes `/../secret` only on decoding, so there the check in `fileOf` has to
// refuse it.
test.each(['/../secret', '/%2e%2e/secret', '/..%2fsecret', '/missing.html'])('%s is not found', async (path) => {
  expect(await load(path, ours())).toBe(404);
});

test('a script that came in a project file is not served as one', async () => {
  await writeFile(join(folder, 'planted.js'), '');
  // It is the pages' own folder, but the address begins with `/folders/`, and that decides the
  // type.
  const path = `${server.serveFolder(folder)}planted.js`;
  const [response] = await once(get({ host: '127.0.0.1', port, path, headers: ours() }), 'response');
  expect(response.resume().headers).toMatchObject({ 'content-type': 'text/plain', 'x-content-type-options': 'nosniff' });
});

const load = (path: string, headers: OutgoingHttpHeaders) =>
  new Promise((resolve, reject) => {
    // `resume` discards the body, as an unread one would hold up the connection.
    get({ host: '127.0.0.1', port, path, headers }, (response) => resolve(response.resume().statusCode)).on('error', reject);
  });

/**
 * Resolves with the value of the answer to call 1, or with `refused` when the handshake fails;
 * other messages are passed over.
 */
const speak = (headers: OutgoingHttpHeaders) =>
  new Promise((resolve) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/shell/bridge?key=known`, { headers: headers as Record<string, string> });
    socket.on('open', () => socket.send(JSON.stringify({ call: 1, operation: 'openWindow', given: [] })));
    socket.on('message', (text) => {
      const message = JSON.parse(String(text));
      if (message.answer === 1) resolve(message.value);
      if (message.answer === 1) socket.close();
    });
    socket.on('error', () => resolve('refused'));
  });
