import { readSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ServiceStart } from '#contract/service-start.ts';

/** The build puts the pages beside this program's folder. */
const pages = join(dirname(fileURLToPath(import.meta.url)), '../pages');
const profile = resolve(process.env.QZ_PROFILE || join(homedir(), '.local', 'share', 'quazel'));
const { QZ_SERVICE_PORT, QZ_SERVICE_SOCKETS, QZ_SERVICE_QUEUE, QZ_DATA = join(profile, 'service') } = process.env;

/** Whoever says so when it starts the service reads its address as JSON, and the service ends when its input closes. */
const isChild = process.argv.includes('--child');

/** Standard output carries one line for the program that started the service; people read the other channel. */
const report = (sentence: string) => console.error(sentence);

/** The program that started the service passes a notice on to its user. */
function answer(start: ServiceStart): void {
  if (isChild) console.log(JSON.stringify(start));
  else if (start.notice) report(start.notice);
}

const readDescriptors = (text = '') => text.split(' ').filter(Boolean).map(Number);

/** From now on the system lets everybody wait who asks at these sockets, as others hold them too. Answers their port. */
function openQueue(sockets: readonly number[]): number {
  const servers = sockets.map((fd) => createServer().listen({ fd }));
  const ports = servers.map((server) => (server.address() as AddressInfo).port);
  for (const server of servers) server.close();
  return ports[0] ?? 0;
}

/** Blocks until the program that started the service leaves it the processor; false when that has ended instead. */
const mayGoOn = () => readSync(0, Buffer.alloc(1)) > 0;

try {
  const queue = readDescriptors(QZ_SERVICE_QUEUE);
  if (queue.length > 0) {
    answer({ url: `http://localhost:${openQueue(queue)}/`, isStarting: true });
    if (!mayGoOn()) process.exit();
  }
  // Half a second's work, for which the application need not wait.
  const { startService } = await import('./server.ts');
  const sockets = QZ_SERVICE_SOCKETS ? readDescriptors(QZ_SERVICE_SOCKETS) : undefined;
  // What meets damage would go on meeting it: the next start mends.
  const onDamage = () => process.exit(1);
  const running = await startService({ data: QZ_DATA, port: Number(QZ_SERVICE_PORT ?? 8700), sockets, pages, report, onDamage });
  const end = () => running.close().then(() => process.exit());
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, end);
  answer({ url: running.url, notice: running.service.database.damage });
  if (isChild) process.stdin.once('end', end).resume();
  else console.log(`The Quazel service runs at ${running.url} and keeps its data in ${QZ_DATA}.`);
} catch (error) {
  answer({ notice: await explain(error as NodeJS.ErrnoException) });
  process.exitCode = 1;
}

async function explain(error: NodeJS.ErrnoException): Promise<string> {
  const { isDiskFull } = await import('./Refusal.ts');
  if (error.code === 'EADDRINUSE') return `Port ${QZ_SERVICE_PORT ?? 8700} is taken: set QZ_SERVICE_PORT to another one, or to 0 for any.`;
  if (isDiskFull(error)) return 'The service cannot start: the disk is full. Make room on it, and start anew.';
  return `The service cannot start. ${error.message}`;
}
