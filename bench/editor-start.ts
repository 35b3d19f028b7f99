import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { pageXML } from '../tests/harness/open-project.ts';
import type { Benchmark } from './benchmark.ts';
import { startProgram } from './support/start-program.ts';

const { page, service, profile, end } = await startProgram();
const user = await service.signUp('ada@example.com');
const editorAddress = await createProject();
const staticFile = join(profile, 'static.html');
await writeFile(staticFile, '<!doctype html><h1>Quazel</h1>');
await page.addInitScript(notePaint);

/** From opening a project with one empty page to its first painted frame, against the same Chromium opening a static page. */
export default {
  limit: 5.45,
  pairs: 15,
  ours: async () => open(`${editorAddress}&publicid=${await newKey()}`),
  bare: () => open(pathToFileURL(staticFile).href),
  tearDown: end,
} satisfies Benchmark;

/** Each side follows the other, which has another origin: like a new window, it begins in a process of its own. */
async function open(address: string): Promise<number> {
  await page.goto(address, { waitUntil: 'commit' });
  return page.evaluate(() => Reflect.get(globalThis, 'painted'));
}

/** Runs in the page before all else. The page keeps the time itself, so that our way of asking does not count. */
function notePaint(): void {
  const painted = new Promise((resolve, reject) => {
    const check = () => {
      const editor = globalThis.qz_main?.editorController;
      if (editor?.loadingProblem) reject(new Error(editor.loadingProblem));
      else if (editor ? editor.pageloaded : document.querySelector('body > h1')) setTimeout(() => resolve(performance.now()));
      else requestAnimationFrame(check);
    };
    requestAnimationFrame(check);
  });
  Object.assign(globalThis, { painted });
}

async function createProject(): Promise<string> {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const id = crypto.randomUUID();
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(user, { id, title: 'Empty', projectType: 'uidrawing', drawingType: 'wireframe', data });
  await projects.savePage(user, { eid: 'first', name: 'First', projectid: id, data: pageXML([]) });
  await page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });
  return new URL(`/editor.html?project=${id}&company=${user.company}`, page.url()).href;
}

/** A key opens one window. */
async function newKey(): Promise<string> {
  const key = crypto.randomUUID();
  await service.manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(user, key, crypto.randomUUID());
  return key;
}
