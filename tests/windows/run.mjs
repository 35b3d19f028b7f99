// "node run.mjs NODE PROGRAM FILE…" runs the program with Node for Windows in place of the given one, and ends as it does.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, openSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findBrowser } from '../../scripts/browser.mjs';
import { windowsNode } from '../../scripts/test-tools.mjs';

/** The one that shows the windows. @type {import('node:child_process').ChildProcess | undefined} */
let browser;

/** Starts the real browser for one of browser.c, which sends its options and then the commands of the application. */
const server = createServer({ allowHalfOpen: true }, (socket) => {
  /** @type {string[]} */
  const options = [];
  /** @type {import('node:stream').Writable | undefined} */
  let commands;
  let text = '';
  socket.setEncoding('utf8');
  socket.on('error', () => {});
  socket.on('end', () => commands?.end());
  socket.on('data', (part) => {
    const lines = (text + part).split('\0');
    text = lines.pop() ?? '';
    for (const line of lines.map(withPathsOfLinux)) {
      if (commands) commands.write(`${line}\0`);
      else if (line) options.push(line);
      else commands = startBrowser(options, socket);
    }
  });
});

/** Both see the same files, Windows as those of its drive Z. @param {string} line */
const withPathsOfLinux = (line) =>
  line.replace(/(--user-data-dir=|"downloadPath":")Z:([^"]*)/, (_, name, path) => name + path.replace(/\\+/g, '/'));

/** @param {string[]} options @param {import('node:net').Socket} socket @returns {import('node:stream').Writable} */
function startBrowser(options, socket) {
  // Windows has no root, for whom Chromium refuses to sandbox itself.
  const child = spawn(findBrowser() ?? '', ['--no-sandbox', ...options], { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
  browser ??= child;
  const [, , , commands, answers] = /** @type {any[]} */ (child.stdio);
  for (const pipe of [commands, answers]) pipe.on('error', () => {});
  answers.pipe(socket, { end: false });
  child.once('exit', (code) => (code === 0 ? socket.end() : socket.resetAndDestroy()));
  return commands;
}

await once(server.listen(0, '127.0.0.1'), 'listening');
const { port } = /** @type {import('node:net').AddressInfo} */ (server.address());
const folder = mkdtempSync(join(tmpdir(), 'quazel-output-'));
// Node for Windows cannot write to the pipes of Linux.
const output = openSync(join(folder, 'output'), 'w');
const program = spawn('wine', ['C:\\console.exe', windowsNode, ...process.argv.slice(3)], {
  stdio: ['ignore', output, output],
  env: { ...process.env, REAL_BROWSER_PORT: String(port) },
});
// The program ends with its last window, so the browser is ended.
process.on('SIGTERM', () => (browser ?? program).kill());
program.once('exit', (code) => {
  process.stdout.write(readFileSync(join(folder, 'output')));
  rmSync(folder, { recursive: true });
  process.exitCode = code ?? 1;
  server.close();
});
