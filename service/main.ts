import { readSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ServiceStart } from '#contract/service-start.ts';
import { usualProfile } from '#contract/usual-profile.ts';
import { endWhenStuck } from './end-when-stuck.ts';
import { takeGivenSockets } from './given-sockets.ts';

/** The build puts the pages beside this program's folder. */
const pages = join(dirname(fileURLToPath(import.meta.url)), '../pages');
const profile = resolve(process.env.QZ_PROFILE || usualProfile(process.platform, process.env, homedir()));
const { QZ_SERVICE_PORT, QZ_DATA = join(profile, 'service') } = process.env;

/** Whether a program of ours has started the service: it reads the address as JSON, and the service ends when its input closes. */
const isChild = process.argv.includes('--child');

/** Standard output carries one line for the program that started the service; people read the other channel. */
const report = (sentence: string) => console.error(sentence);

/** The program that started the service passes a notice on to its user. */
function answer(start: ServiceStart): void {
  if (isChild) console.log(JSON.stringify(start));
  else if (start.notice) report(start.notice);
}

/** Blocks until the program that started the service leaves it the processor; false when that has ended instead. */
function mayGoOn(): boolean {
  try {
    return readSync(0, Buffer.alloc(1)) > 0;
  } catch {
    // Windows says by an error that a pipe has ended.
    return false;
  }
}

try {
  const sockets = await takeGivenSockets();
  if (sockets) {
    answer({ url: `http://localhost:${QZ_SERVICE_PORT}/`, isStarting: true });
    if (!mayGoOn()) process.exit();
  }
  // Half a second's work, for which the application need not wait.
  const { startService } = await import('./server.ts');
  // What meets damage would go on meeting it: the next start mends.
  const onDamage = () => process.exit(1);
  const running = await startService({ data: QZ_DATA, port: Number(QZ_SERVICE_PORT ?? 8700), sockets, pages, report, onDamage });
  // What fails while nobody waits for it, as on a full disk, does not end the service for everybody.
  process.on('unhandledRejection', (error) => report(`Something has failed: ${Object(error).stack ?? error}`));
  // On a server systemd starts it anew; in the application nobody else waits.
  if (process.env.QZ_ADDRESS) endWhenStuck(60);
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
  // Who mends it needs the line.
  report(error.stack ?? error.message);
  return `The service cannot start. ${error.message}`;
}
