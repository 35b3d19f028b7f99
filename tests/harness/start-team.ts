import { type ChildProcess, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import type { Page } from 'playwright';
import { expect, inject, onTestFinished } from 'vitest';
import { findBrowser } from '../../scripts/browser.mjs';
import { connectBrowser } from './connect-browser.ts';
import { patience, soon } from './patience.ts';
import { type Application, type ApplicationOptions, startApplication } from './start-application.ts';
import { type Computer, startNetwork } from './start-network.ts';

export const host = 'boards.example.test';
const otherHost = `other.${host}`;
const packed = join(import.meta.dirname, '../../scripts/server');

/** A service for a team on a server of its own, as the guide sets one up, and computers of people who reach it by its name alone. */
export async function startTeam<Name extends string>(names: readonly Name[], settings: Record<string, string> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-team-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  const { server, ...computers } = await startNetwork(host, ['server', ...names]);
  const data = join(folder, 'data');

  // No authority of the world certifies names of a test.
  const own = `{\n\tadmin off\n\tskip_install_trust\n\tlocal_certs\n\tstorage file_system ${folder}/caddy`;
  const sites = `https://${otherHost} {\n\treverse_proxy 127.0.0.1:8701\n}\n`;
  await writeFile(join(folder, 'Caddyfile'), (await readFile(join(packed, 'Caddyfile'), 'utf8')).replace(/^\{$/m, own) + sites);
  await cp(join(packed, 'caddy'), join(folder, 'quazel'), { recursive: true });
  const log = { text: '' };
  const follow = (child: ChildProcess) => {
    for (const output of [child.stdout, child.stderr]) output?.on('data', (text) => (log.text += text));
    return child;
  };
  // People sign up there as they do in use, and guesses cost it as much.
  const usual = { QZ_TRUSTED_MAIL_DOMAINS: '', QZ_QUICK_PASSWORDS: '' };
  const env = { QZ_ADDRESS: `https://${host}`, QZ_DATA: data, QZ_AI: 'off', ...usual, ...settings };
  let service: ChildProcess;
  const program = join(inject('build'), 'node', 'service.js');
  const start = () => {
    service = follow(server.run(process.execPath, [program], { env }));
  };
  start();
  follow(server.run('caddy', ['run', '--config', join(folder, 'Caddyfile'), '--adapter', 'caddyfile'], { env: { HOME: folder } }));
  const authority = join(folder, 'caddy', 'pki', 'authorities', 'local', 'root.crt');
  await soon(() => expect([existsSync(authority), log.text]).toEqual([true, expect.stringContaining('runs at')]));

  /** What a person on a computer trusts is the authority of this network. */
  const homeOf = async ({ name }: Computer) => {
    const home = join(folder, name);
    const store = join(home, '.pki', 'nssdb');
    if (existsSync(store)) return home;
    await mkdir(store, { recursive: true });
    execFileSync('certutil', ['-d', `sql:${store}`, '-N', '--empty-password']);
    execFileSync('certutil', ['-d', `sql:${store}`, '-A', '-t', 'C,,', '-n', 'test', '-i', authority]);
    return home;
  };

  const computerOf = (name: Name) => (computers as unknown as Record<Name, Computer>)[name];
  return {
    server,
    computers: computers as unknown as Record<Name, Computer>,
    data,
    log,
    /** The newest mail; the service has no mail server. */
    async lastMail(): Promise<string> {
      const outbox = join(data, 'outbox');
      return readFile(join(outbox, (await readdir(outbox)).sort().at(-1) ?? ''), 'utf8');
    },
    async killService(): Promise<void> {
      const ended = once(service, 'exit');
      service.kill('SIGKILL');
      await ended;
    },
    startService: start,
    /** Another service on the same server, which has nothing to do; answers its address. */
    async startOther(): Promise<string> {
      const own = { QZ_ADDRESS: `https://${otherHost}`, QZ_DATA: join(folder, 'other'), QZ_SERVICE_PORT: '8701' };
      const { stderr } = server.run(process.execPath, [program], { env: { ...env, ...own } });
      await once(stderr as Readable, 'data');
      return `https://${otherHost}/`;
    },
    /** The process of the service. */
    processId: () => String(service.pid),
    /** The memory that the service takes, in MB. */
    async memory(): Promise<number> {
      const [, size] = /VmRSS:\s+(\d+)/.exec(await readFile(`/proc/${service.pid}/status`, 'utf8')) ?? [];
      return Number(size) / 1024;
    },
    async startApplication(name: Name, { settings, ...options }: ApplicationOptions = {}): Promise<Application> {
      const computer = computerOf(name);
      const own = { QZ_LOCAL_ONLY: '', HOME: await homeOf(computer), NODE_EXTRA_CA_CERTS: authority, ...settings };
      return startApplication({ ...options, computer, settings: own });
    },
    /** Answers status and text of what somebody asks there, much of it at once, who has nothing but the address. With fields it is posted. */
    async ask(
      name: Name,
      requests: readonly (readonly [path: string, fields: Record<string, string> | null])[],
    ): Promise<[number, string][]> {
      const script = `(async () => {
        const answers = [];
        const requests = JSON.parse(await require('stream/consumers').text(process.stdin)).entries();
        const askAll = async () => {
          for (const [index, [path, fields]] of requests) {
            const post = fields && { method: 'POST', body: new URLSearchParams(fields) };
            const response = await fetch('https://${host}/' + path, { redirect: 'manual', ...post });
            answers[index] = [response.status, await response.text()];
          }
        };
        await Promise.all(Array.from({ length: 12 }, askAll));
        process.stdout.write(JSON.stringify(answers));
      })()`;
      const child = computerOf(name).run(process.execPath, ['-e', script], { env: { NODE_EXTRA_CA_CERTS: authority } });
      child.stdin?.end(JSON.stringify(requests));
      return JSON.parse(await text(child.stdout as Readable));
    },
    /** What a program of this folder says that somebody runs there. */
    run(name: Name, program: string, ...options: string[]): Promise<string> {
      const env = { NODE_EXTRA_CA_CERTS: authority };
      const child = computerOf(name).run(process.execPath, [join(import.meta.dirname, program), ...options], { env });
      return text(follow(child).stdout as Readable);
    },
    /** The browser of a person there, which knows nothing of the application. */
    async openBrowser(name: Name): Promise<Page> {
      const computer = computerOf(name);
      const home = await homeOf(computer);
      const profile = join(home, 'browser');
      const options = [
        `--user-data-dir=${profile}`,
        '--headless=new',
        '--no-sandbox',
        '--remote-debugging-port=0',
        '--password-store=basic',
      ];
      computer.run(findBrowser() ?? 'chromium', [...options, '--no-first-run', 'about:blank'], { env: { HOME: home }, stdio: 'ignore' });
      const port = await soon(async () => {
        const [found] = /^\d+(?=\n)/.exec(await readFile(join(profile, 'DevToolsActivePort'), 'utf8')) ?? [];
        return found ?? Promise.reject(new Error('The browser has not started'));
      });
      const browser = await connectBrowser(await computer.reach(Number(port)));
      const [context] = browser.contexts();
      context?.setDefaultTimeout(patience);
      return (await context?.newPage()) as Page;
    },
  };
}
