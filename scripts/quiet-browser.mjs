#!/usr/bin/env node
import { spawn } from 'node:child_process';
import { Socket } from 'node:net';
import { findBrowser } from './browser.mjs';

/**
 * The browser of tests. Playwright has a browser tell it of every request and every message of a socket, which it needs only where it answers
 * some itself. Telling of them takes an eighth of the processor time of the tests in pages, and as much where several windows edit together.
 */
const browser = spawn(findBrowser() ?? 'chromium', process.argv.slice(2), { stdio: ['ignore', 'inherit', 'inherit', 'pipe', 'pipe'] });
browser.on('exit', (code) => process.exit(code ?? 1));
const [toBrowser, fromBrowser] = /** @type {Socket[]} */ (browser.stdio.slice(3));
fromBrowser?.pipe(new Socket({ fd: 4 }));

let rest = Buffer.alloc(0);
new Socket({ fd: 3 }).on('data', (data) => {
  const messages = Buffer.concat([rest, data]);
  const end = messages.lastIndexOf(0) + 1;
  rest = messages.subarray(end);
  toBrowser?.write(messages.toString('utf8', 0, end).split('\0').flatMap(withoutRequests).join('\0'));
});

/** @param {string} message */
function withoutRequests(message) {
  if (message.includes('"method":"Network.enable"')) return message.replace('Network.enable', 'Network.disable');
  if (!message.includes('"method":"Fetch.enable"')) return message;
  const { sessionId } = JSON.parse(message);
  // Playwright takes the answer to 0 for an event that nobody awaits.
  return [JSON.stringify({ id: 0, method: 'Network.enable', sessionId }), message];
}
