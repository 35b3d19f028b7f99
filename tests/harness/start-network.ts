import { type ChildProcess, execFileSync, type SpawnOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { TestRunner } from 'vitest';
import { findProgram } from '../../scripts/browser.mjs';

const prefix = 'qz-test-';
const ip = (...words: string[]) => execFileSync('ip', words, { stdio: 'pipe' });

/** Why no test can have a network of its own here; undefined where it can. */
export const whyNoNetwork: string | undefined = findReason();

function findReason(): string | undefined {
  const missing = ['ip', 'dnsmasq', 'caddy', 'certutil'].filter((program) => !findProgram([program]));
  if (missing.length > 0) return `there is no ${missing.join(', ')}`;
  if (process.getuid?.() !== 0) return 'only root can make network namespaces';
  const name = `${prefix}${process.pid}-try`;
  try {
    ip('netns', 'add', name);
    ip('netns', 'del', name);
    return undefined;
  } catch {
    return 'this system allows no network namespaces';
  }
}

/** One computer of such a network. What runs on it reaches the others, and nothing else. */
export class Computer {
  /** What makes a program run there. */
  readonly start: readonly string[];
  private readonly running = new Set<ChildProcess>();

  constructor(
    readonly name: string,
    private readonly space: string,
    private readonly wires: string,
    readonly address: string,
  ) {
    this.start = ['ip', 'netns', 'exec', space];
  }

  run(program: string, options: readonly string[] = [], { env, ...rest }: SpawnOptions = {}): ChildProcess {
    const [command = '', ...words] = this.start;
    const child = spawn(command, [...words, program, ...options], { stdio: 'pipe', ...rest, env: { ...process.env, ...env } });
    this.running.add(child.once('exit', () => this.running.delete(child)));
    return child;
  }

  /** Its port of this number as one of the computer that runs the test: sockets in files know no networks. */
  async reach(port: number): Promise<number> {
    const file = join(tmpdir(), `${this.space}-${port}`);
    const relay = `require('net').createServer((one) => {
      const other = require('net').connect(${port}, '127.0.0.1');
      one.on('error', () => other.destroy()).on('close', () => other.destroy());
      other.on('error', () => one.destroy()).on('close', () => one.destroy());
      one.pipe(other).pipe(one);
    }).listen(process.argv[1], () => console.log('ready'))`;
    rmSync(file, { force: true });
    const child = this.run(process.execPath, ['-e', relay, file]);
    if (child.stdout) await once(child.stdout, 'data');
    const server = createServer((one) => {
      const other = connect(file);
      one.on('error', () => other.destroy()).on('close', () => other.destroy());
      other.on('error', () => one.destroy()).on('close', () => one.destroy());
      one.pipe(other).pipe(one);
    }).listen(0, '127.0.0.1');
    await once(server, 'listening');
    server.unref();
    child.once('exit', () => {
      server.close();
      rmSync(file, { force: true });
    });
    return (server.address() as AddressInfo).port;
  }

  /** Pulls its cable out. */
  cut(): void {
    ip('-n', this.wires, 'link', 'set', this.name, 'down');
  }

  plug(): void {
    ip('-n', this.wires, 'link', 'set', this.name, 'up');
  }

  async end(): Promise<void> {
    const ended = [...this.running].map((child) => once(child, 'exit'));
    for (const child of this.running) child.kill('SIGKILL');
    await Promise.all(ended);
  }
}

/**
 * Computers with a network of their own, which ends with the test; the first is the server, found by all as `host` and every name below it.
 * Nothing leaves them, and the network of this machine stays as it is.
 */
export async function startNetwork<Name extends string>(host: string, names: readonly Name[]): Promise<Record<Name, Computer>> {
  removeLeftOvers();
  const spaceOf = (name: string) => `${prefix}${process.pid}-${name}`;
  const wires = spaceOf('wires');
  const computers = names.map((name, index) => new Computer(name, spaceOf(name), wires, `10.77.0.${10 + index}`));
  const [server] = computers as [Computer];
  TestRunner.getCurrentTest()?.context.onTestFinished(async () => {
    for (const computer of computers) await computer.end();
    for (const name of ['wires', ...names]) removeSpace(spaceOf(name));
  });
  ip('netns', 'add', wires);
  ip('-n', wires, 'link', 'add', 'bridge', 'type', 'bridge');
  ip('-n', wires, 'link', 'set', 'bridge', 'up');
  for (const { name, address } of computers) {
    const space = spaceOf(name);
    // What runs there reads these in place of those of this machine.
    mkdirSync(`/etc/netns/${space}`, { recursive: true });
    writeFileSync(`/etc/netns/${space}/resolv.conf`, `nameserver ${server.address}\n`);
    writeFileSync(`/etc/netns/${space}/hosts`, '127.0.0.1 localhost\n::1 localhost\n');
    ip('netns', 'add', space);
    ip('-n', wires, 'link', 'add', name, 'type', 'veth', 'peer', 'name', 'eth0', 'netns', space);
    ip('-n', wires, 'link', 'set', name, 'master', 'bridge', 'up');
    ip('-n', space, 'link', 'set', 'lo', 'up');
    ip('-n', space, 'address', 'add', `${address}/24`, 'dev', 'eth0');
    ip('-n', space, 'link', 'set', 'eth0', 'up');
  }
  const answers = [
    '--no-resolv',
    '--no-hosts',
    '--bind-interfaces',
    `--listen-address=${server.address}`,
    `--address=/${host}/${server.address}`,
  ];
  server.run('dnsmasq', ['--keep-in-foreground', ...answers, '--user=root', '--pid-file=', '--conf-file=/dev/null']);
  return Object.fromEntries(computers.map((computer) => [computer.name, computer])) as Record<Name, Computer>;
}

function removeSpace(space: string): void {
  try {
    ip('netns', 'del', space);
  } catch {
    // A start that has failed may not have made it.
  }
  rmSync(`/etc/netns/${space}`, { recursive: true, force: true });
}

/** Of tests that were killed. */
function removeLeftOvers(): void {
  const spaces = String(ip('netns', 'list')).match(new RegExp(`${prefix}\\d+-\\S+`, 'g')) ?? [];
  const running = new Set(readdirSync('/proc'));
  for (const space of spaces) if (!running.has(/\d+/.exec(space)?.[0] ?? '')) removeSpace(space);
}
