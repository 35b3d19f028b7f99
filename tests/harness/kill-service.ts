import { setTimeout as wait } from 'node:timers/promises';
import { soon } from './patience.ts';
import { processesOf } from './processes.ts';
import type { Application } from './start-application.ts';

/** Kills the service at some moment once it stands. One that cannot stay up for a second would not be started again. */
export async function killService(app: Application): Promise<void> {
  const url = await app.serviceUrl();
  await soon(() => fetch(url));
  await wait(1000 + Math.random() * 500);
  const { service } = await processesOf(app.profileFolder);
  if (!service) throw new Error('The service does not run');
  process.kill(service, 'SIGKILL');
}
