import { type ChildProcess, execFileSync, type SpawnOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { TestRunner } from 'vitest';
import { findProgram } from '../../scripts/browser.mjs';

/** Two lines as one. */
function join(one: Socket, other: Socket): void {
  one.on('error', () => other.destroy()).on('close', () => other.destroy());
  other.on('error', () => one.destroy()).on('close', () => one.destroy());
  one.pipe(other).pipe(one);
}

const prefix = 'qz-test-';
/** Most servers and offices have these beside the old ones; a system without them goes without. */
const hasNewAddresses = existsSync('/proc/net/if_inet6');
const newAddress = (index: number) => `fd77::${10 + index}`;
const ip = (...words: string[]) => execFileSync('ip', words, { stdio: 'pipe' });

/** Why no test can have a network of its own here; undefined where it can. */
export const whyNoNetwork: string | undefined = findReason();

function findReason(): string | undefined {
  const missing = ['ip', 'nft', 'dnsmasq', 'caddy', 'certutil'].filter((program) => !findProgram([program]));
  if (missing.length > 0) return `there is no ${missing.join(', ')}`;
  if (process.getuid?.() !== 0) return 'only root can make network namespaces';
  const name = `${prefix}${process.pid}-try`;
  try {
    ip('netns', 'add', name);
    ip('netns', 'exec', name, 'sh', '-c', 'nft add table ip nat && echo 1 > /proc/sys/net/ipv4/ip_forward');
    ip('netns', 'del', name);
    return undefined;
  } catch {
    removeSpace(name);
    return 'this system allows no network namespaces';
  }
}

/** One computer of such a network. What runs on it reaches the others, and nothing else. */
export class Computer {
  /** What makes a program run there. */
  readonly start: readonly string[];
  private readonly running = new Set<ChildProcess>();
  private readonly files = new Set<string>();

  constructor(
    readonly name: string,
    private readonly space: string,
    /** The network space in which the computer's cable ends, at a link of its name. */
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

  /**
   * Makes a port of this computer reachable from the one that runs the test, and returns the port there: sockets in files know no networks.
   */
  async reach(port: number): Promise<number> {
    const file = this.fileFor(port);
    await this.relay(file, port);
    const server = createServer((one) => join(one, connect(file))).listen(0, '127.0.0.1');
    await once(server, 'listening');
    server.unref();
    return (server.address() as AddressInfo).port;
  }

  /** A port of the computer that runs the test as its own port of the same number. */
  async bring(port: number): Promise<void> {
    const file = this.fileFor(port);
    const server = createServer((one) => join(one, connect(port, '127.0.0.1'))).listen(file);
    await once(server, 'listening');
    server.unref();
    await this.relay(port, file);
  }

  /** What comes in there goes on to the other. */
  private async relay(from: string | number, to: string | number): Promise<void> {
    const script = `const { connect, createServer } = require('net');
      const join = ${join};
      const [from, to] = process.argv.slice(1).map((end) => (/^\\d+$/.test(end) ? { port: Number(end), host: '127.0.0.1' } : { path: end }));
      createServer((one) => join(one, connect(to))).listen(from, () => console.log('ready'))`;
    const child = this.run(process.execPath, ['-e', script, String(from), String(to)]);
    if (child.stdout) await once(child.stdout, 'data');
  }

  private fileFor(port: number): string {
    const file = `${tmpdir()}/${this.space}-${port}`;
    rmSync(file, { force: true });
    this.files.add(file);
    return file;
  }

  /** Blocks meetings, as some firewalls do. */
  blockMeetings(): void {
    ip('-n', this.space, 'rule', 'add', 'ipproto', 'udp', 'dport', '40000-40999', 'blackhole');
  }

  /** From now on nothing arrives: what the computer sends seems to go out, and nobody ever refuses it. */
  hush(): void {
    const chain = 'add table inet hush; add chain inet hush in { type filter hook input priority 0; }';
    ip('netns', 'exec', this.space, 'nft', `${chain}; add rule inet hush in iifname eth0 drop`);
  }

  /** What comes arrives again. */
  hear(): void {
    ip('netns', 'exec', this.space, 'nft', 'delete table inet hush');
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
    for (const file of this.files) rmSync(file, { force: true });
  }
}

/**
 * Computers with a network of their own, which ends with the test; the first is the server, found by all as `host` and every name below it.
 * The last has a router in front, as at home, which shows its own address in place of the computer's. Nothing leaves them, and the network
 * of this machine stays as it is.
 */
export async function startNetwork<Name extends string>(host: string, names: readonly Name[]): Promise<Record<Name, Computer>> {
  removeLeftOvers();
  const spaceOf = (name: string) => `${prefix}${process.pid}-${name}`;
  const [wires, router] = [spaceOf('wires'), spaceOf('router')];
  const isAtHome = (index: number) => index === names.length - 1;
  const computers = names.map((name, index) =>
    isAtHome(index)
      ? new Computer(name, spaceOf(name), router, '192.168.77.2')
      : new Computer(name, spaceOf(name), wires, `10.77.0.${10 + index}`),
  );
  const [server] = computers as [Computer];
  TestRunner.getCurrentTest()?.context.onTestFinished(async () => {
    for (const computer of computers) await computer.end();
    for (const name of ['wires', 'router', ...names]) removeSpace(spaceOf(name));
  });
  const plugIn = (space: string, port: string, into: string, link: string, address: string) => {
    ip('-n', into, 'link', 'add', link, 'type', 'veth', 'peer', 'name', port, 'netns', space);
    ip('-n', into, 'link', 'set', link, 'up');
    ip('-n', space, 'address', 'add', `${address}/24`, 'dev', port);
    ip('-n', space, 'link', 'set', port, 'up');
  };
  for (const space of [wires, router]) ip('netns', 'add', space);
  ip('-n', wires, 'link', 'add', 'bridge', 'type', 'bridge');
  ip('-n', wires, 'link', 'set', 'bridge', 'up');
  plugIn(router, 'outside', wires, 'router', '10.77.0.9');
  ip('-n', wires, 'link', 'set', 'router', 'master', 'bridge');
  for (const [index, { name, address }] of computers.entries()) {
    const space = spaceOf(name);
    // What runs there reads these in place of those of this machine.
    mkdirSync(`/etc/netns/${space}`, { recursive: true });
    writeFileSync(`/etc/netns/${space}/resolv.conf`, `nameserver ${server.address}\n`);
    writeFileSync(`/etc/netns/${space}/hosts`, '127.0.0.1 localhost\n::1 localhost\n');
    ip('netns', 'add', space);
    // An address that settles only after seconds makes browsers drop what they are loading.
    if (hasNewAddresses) ip('netns', 'exec', space, 'sh', '-c', 'echo 0 > /proc/sys/net/ipv6/conf/default/accept_dad');
    ip('-n', space, 'link', 'set', 'lo', 'up');
    plugIn(space, 'eth0', isAtHome(index) ? router : wires, name, address);
    if (isAtHome(index)) continue;
    ip('-n', wires, 'link', 'set', name, 'master', 'bridge');
    if (!hasNewAddresses) continue;
    ip('-n', space, 'address', 'add', `${newAddress(index)}/64`, 'dev', 'eth0');
    // A browser that finds no way out asks for no such addresses.
    if (index > 0) ip('-n', space, '-6', 'route', 'add', 'default', 'via', newAddress(0));
  }
  const { name } = computers.at(-1) as Computer;
  ip('-n', router, 'address', 'add', '192.168.77.1/24', 'dev', name);
  ip('-n', spaceOf(name), 'route', 'add', 'default', 'via', '192.168.77.1');
  const inRouter = (...words: string[]) => ip('netns', 'exec', router, ...words);
  inRouter('sh', '-c', 'echo 1 > /proc/sys/net/ipv4/ip_forward');
  inRouter(
    'nft',
    'add table ip nat; add chain ip nat out { type nat hook postrouting priority 100; }; add rule ip nat out oifname outside masquerade',
  );
  const answers = [
    '--no-resolv',
    '--no-hosts',
    '--bind-interfaces',
    `--listen-address=${server.address}`,
    `--address=/${host}/${server.address}`,
    ...(hasNewAddresses ? [`--address=/${host}/${newAddress(0)}`] : []),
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

/** Removes the network spaces of tests that were killed. */
function removeLeftOvers(): void {
  const spaces = String(ip('netns', 'list')).match(new RegExp(`${prefix}\\d+-\\S+`, 'g')) ?? [];
  const running = new Set(readdirSync('/proc'));
  for (const space of spaces) if (!running.has(/\d+/.exec(space)?.[0] ?? '')) removeSpace(space);
}
