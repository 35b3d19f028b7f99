import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { readdir, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, inject, onTestFinished } from 'vitest';
import { shellCookieName } from '#app/shell/guard.ts';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { openSqlite } from '#service/store/sqlite.ts';
import { type Application, type ApplicationOptions, launchApplication } from './start-application.ts';

/** The applications that wait for the next test, with the options that they were started with. The first is ended first. */
const waiting: { readonly key: string; readonly app: Application }[] = [];

/** How many wait at the most. All take memory. */
const most = 4;

/**
 * `startApplication()` for tests to which the start does not matter: the next one goes on with the same application, also in another file.
 * It finds another new user, and nothing that the last has opened or kept.
 */
export async function shareApplication({
  signedIn,
  serviceUrl: team,
  settings,
  ...options
}: ApplicationOptions = {}): Promise<Application> {
  // One that works with the service of another goes on to that of the next.
  const key = JSON.stringify({ isTeams: team !== undefined, ...settings, ...options });
  const known = take(key);
  const app = known ?? (await launchApplication({ ...options, ...(settings && { settings }), ...(team && { team }) }));
  onTestFinished(async ({ task }) => {
    const isLeft = task.result?.state !== 'fail' && (await Promise.race([leave(app), wait(30_000, false, { ref: false })]));
    if (!isLeft) return app.end();
    if (waiting.length === most) await waiting.shift()?.app.end();
    // Settings that were asked for once may never be again: that one is the next to go.
    waiting.splice(known ? waiting.length : 0, 0, { key, app });
    // Whoever is still waiting after the last test ends with the run.
    const { process, profileFolder } = app;
    await writeFile(join(inject('applications'), basename(profileFolder)), JSON.stringify({ id: process.pid, profileFolder }));
  });
  await app.connect();
  if (known && team) expect(await app.ask(await app.page('signin'), 'useService', team)).toBe('');
  if (signedIn) await app.signInNewUser();
  else await app.page('signin');
  return app;
}

function take(key: string): Application | undefined {
  const place = waiting.findLastIndex((each) => each.key === key);
  return place < 0 ? undefined : waiting.splice(place, 1)[0]?.app;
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
    freeNames(join(app.profileFolder, 'service', 'service.db'));
    // What the pages have kept goes too.
    await app.ask(first, 'forgetLogin');
    const forgotten = once(app.process, 'message');
    app.process.send('forget');
    await forgotten;
    await first.context().clearCookies({ name: new RegExp(`^(?!${shellCookieName}$)`) });
    await app.disconnect();
    for (const path of await filesOfTests(app.profileFolder)) await rm(path, { recursive: true, force: true });
    app.output = '';
    app.user = undefined;
    return true;
  } catch {
    return false;
  }
}

/** Nobody else makes a project or a workspace under a former id. */
function freeNames(file: string): void {
  if (!existsSync(file)) return;
  const sqlite = openSqlite(file);
  sqlite.exec('DELETE FROM formerIds');
  sqlite.close();
}

/** What pages have kept in files, what tests have put beside the application's own folders and texts, and the mails that their users got. */
async function filesOfTests(profileFolder: string): Promise<string[]> {
  const outbox = join(profileFolder, 'service', 'outbox');
  const given = (await readdir(profileFolder)).filter((name) => name === 'downloads' || name === 'drafts' || /\.(?!json$)\w+$/.test(name));
  const mails = await readdir(outbox).catch(() => []);
  return [...given.map((name) => join(profileFolder, name)), ...mails.map((name) => join(outbox, name))];
}
