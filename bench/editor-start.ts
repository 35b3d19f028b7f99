import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { pageXML } from '../tests/harness/open-project.ts';
import type { Benchmark } from './benchmark.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const { page, profile, user, projects, addressOf, end } = await startSignedIn();
const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
await projects.create(user, { id: 'empty', title: 'Empty', projectType: 'uidrawing', drawingType: 'wireframe', data });
await projects.savePage(user, { eid: 'first', name: 'First', projectid: 'empty', data: pageXML([]) });
const staticFile = join(profile, 'static.html');
await writeFile(staticFile, '<!doctype html><h1>Quazel</h1>');
await page.addInitScript(notePaint);

/** Measures from opening a project with one empty page to its first painted frame, against the same Chromium opening a static page. */
export default {
  limit: 4.6,
  pairs: 15,
  ours: async () => open(await addressOf('editor', 'empty')),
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
      if (editor?.loadingProblem) reject(editor.loadingProblem);
      else if (editor ? editor.pageloaded : document.querySelector('body > h1')) setTimeout(() => resolve(performance.now()));
      else requestAnimationFrame(check);
    };
    requestAnimationFrame(check);
  });
  Object.assign(globalThis, { painted });
}
