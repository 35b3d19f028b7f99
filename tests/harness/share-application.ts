import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { afterAll, onTestFinished } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { type Application, type ApplicationOptions, launchApplication } from './start-application.ts';

/** Those that wait for the next test, with the options that they were started with. */
const waiting: { key: string; app: Application }[] = [];

const endWaiting = () => Promise.all(waiting.splice(0).map(({ app }) => app.end()));
afterAll(endWaiting);

/**
 * `startApplication()` for tests to which the start does not matter: the next one of the file goes on with the same application. It finds
 * another new user, and nothing that the last has opened or kept.
 */
export async function shareApplication({ signedIn, ...options }: ApplicationOptions = {}): Promise<Application> {
  const key = JSON.stringify(options);
  const index = waiting.findIndex((each) => each.key === key);
  const [kept] = index < 0 ? [] : waiting.splice(index, 1);
  // Those with other options are rarely wanted again.
  if (!kept) await endWaiting();
  const app = kept?.app ?? (await launchApplication(options));
  onTestFinished(async ({ task }) => {
    const isLeft = task.result?.state !== 'fail' && (await Promise.race([leave(app), wait(30_000, false, { ref: false })]));
    if (isLeft) waiting.push({ key, app });
    else await app.end();
  });
  await app.connect();
  if (signedIn) await app.signInNewUser();
  else await app.page('signin');
  return app;
}

const password = 'correct horse';

/** False when it does not answer. */
async function leave(app: Application): Promise<boolean> {
  try {
    const [first, ...others] = app.pages as [Page, ...Page[]];
    await Promise.all(others.map((page) => page.close()));
    // No page may hold its window open.
    await first.evaluate(() => Object.assign(BeforeUnloadEvent.prototype, { preventDefault() {} }));
    await first.goto('http://app.localhost/signin.html');
    await first.evaluate(() => sessionStorage.clear());
    // With the accounts go their workspaces and projects, whose names the next test uses too.
    const { manager } = await app.service();
    for (const { username } of app.newUsers.splice(0)) {
      const user = await manager<QZ_Authentication>('QZ_Authentication').checkUser(username, password);
      if (user) await manager<QZ_AccountManager>('QZ_AccountManager').deleteAccount(user, password);
    }
    // What the pages have kept goes too.
    await app.ask(first, 'forgetLogin');
    const forgotten = once(app.process, 'message');
    app.process.send('forget');
    await forgotten;
    // Sizes, routes and listeners end with the connection.
    await first.context().browser()?.close();
    await rm(join(app.profileFolder, 'downloads'), { recursive: true, force: true });
    app.output = '';
    app.user = undefined;
    return true;
  } catch {
    return false;
  }
}
