import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import type { QZ_AtelionManager } from '../contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '../contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '../contract/records/UserRecord.ts';
import { connectTestClient } from '../service/connectTestClient.ts';
import type { Benchmark } from './benchmark.ts';

const profile = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
const settings = { QZ_PROFILE: profile, QZ_HEADLESS: '1', QZ_LOCAL_ONLY: '1', QZ_DEBUGGING_PORT: '0' };
const program = spawn(process.execPath, [join(process.env.QZ_BUILD as string, 'node', 'boot.js')], {
  env: { ...process.env, ...settings },
  stdio: 'ignore',
});
process.once('exit', () => program.kill());
const page = await findPage();
const service = connectTestClient(await page.evaluate(() => Reflect.get(globalThis, 'shared').service.url));
const [many, few] = [await signUp('many@example.com', 300, 5000), await signUp('few@example.com', 1, 10)];

/** The dashboard of 300 workspaces and 5,000 projects, against one of a workspace and ten projects. */
export default {
  limit: 1.3,
  ours: () => open(many),
  bare: () => open(few),
  async tearDown() {
    const ended = once(program, 'exit');
    program.kill();
    await ended;
    await rm(profile, { recursive: true, maxRetries: 5 });
  },
} satisfies Benchmark;

/** Until the last project of the first view is there. */
async function open(user: UserRecord): Promise<number> {
  await page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });
  await page.goto(new URL('/dashboard.html', page.url()).href);
  const shown = await page.waitForFunction(() => document.querySelectorAll('.qz-card').length >= 10 && performance.now());
  return Number(await shown.jsonValue());
}

async function signUp(username: string, spaceCount: number, projectCount: number): Promise<UserRecord> {
  const user = await service.signUp(username);
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const ids = Array.from({ length: spaceCount }, () => crypto.randomUUID());
  for (const [index, id] of ids.entries()) await spaces.create(user.company, { id, title: `Space ${index}` }, user);
  for (let index = 0; index < projectCount; index++) {
    const spaceId = ids[index % spaceCount] as string;
    const project = { id: crypto.randomUUID(), title: `Project ${index}`, projectType: 'uidrawing', drawingType: 'wireframe', spaceId };
    await projects.create(user, project);
  }
  return user;
}

async function findPage() {
  for (;;) {
    const [port] = (await readFile(join(profile, 'browser', 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n');
    const connection = port ? await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true }) : undefined;
    const page = connection?.contexts().flatMap((context) => context.pages())[0];
    if (page) {
      await page.waitForURL('**/signin.html*');
      return page;
    }
    await connection?.close();
    await wait(50);
  }
}
