import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findLastBuild, holdBuild } from './builds.mjs';
import { setUp } from './setup.mjs';

/**
 * Runs a built program in this very process: a second one would cost a moment at each start.
 * @param {string} program
 * @param {string} [module] what the program needs first and what does nothing by itself: it loads while the sources are compared
 */
export async function launch(program, module) {
  endWithParent();
  const build = setUp();
  const lastBuild = module && findLastBuild();
  // The program itself tells what is wrong.
  if (lastBuild) load(lastBuild, module).catch(() => {});
  const folder = await build;
  holdBuild(folder);
  await load(folder, program);
}

/** @param {string} build @param {string} program */
const load = (build, program) => import(pathToFileURL(join(build, 'node', program)).href);

/** npm passes a signal on only to the shell that it runs a script in, and that one ends alone. */
export function endWithParent() {
  if (!process.env.npm_lifecycle_event) return;
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 500).unref();
}
