/*
 * Signs up two users, one with many stored workspaces and projects and one with few, and times how
 * soon the dashboard shows its first cards for each. Both share one browser page, so each run
 * first switches the login and then loads the dashboard anew.
 */
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { startProgram } from './support/start-program.ts';

const { page, service, end } = await startProgram();
const [many, few] = [await signUp('many@example.com', amount(300, 3), amount(5000, 20)), await signUp('few@example.com', 1, 10)];

/** The dashboard of 300 workspaces and 5,000 projects, against one of a workspace and ten projects. */
export default {
  limit: 1.3,
  pairs: 41,
  ours: () => open(many),
  bare: () => open(few),
  tearDown: end,
} satisfies Benchmark;

/** Answers the time until the last project of the first view is there. */
async function open(user: UserRecord): Promise<number> {
  await page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });
  await page.goto(new URL('/dashboard.html', page.url()).href);
  // The clock of performance.now() starts with the navigation, so no start time is needed. The
  // expression stays false until ten cards are there, then becomes the time itself, which ends the
  // wait.
  const shown = await page.waitForFunction(() => document.querySelectorAll('.qz-card').length >= 10 && performance.now());
  return Number(await shown.jsonValue());
}

async function signUp(username: string, spaceCount: number, projectCount: number): Promise<UserRecord> {
  const user = await service.signUp(username);
  await service.manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(user, 'old');
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const ids = Array.from({ length: spaceCount }, () => crypto.randomUUID());
  for (const [index, id] of ids.entries()) await spaces.create(user.company, { id, title: `Space ${index}` }, user);
  for (let index = 0; index < projectCount; index++) {
    // Deals the projects out in turn: of 5,000 over 300 workspaces the first 200 get 17 each and
    // the others 16. With a spaceCount of 0 there would be no id to take.
    const spaceId = ids[index % spaceCount] as string;
    const project = { id: crypto.randomUUID(), title: `Project ${index}`, projectType: 'uidrawing', drawingType: 'wireframe', spaceId };
    await projects.create(user, project);
  }
  return user;
}
