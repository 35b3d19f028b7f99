import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

/** Runs a built program in this very process: a second one would cost a moment at each start. @param {string} program */
export async function launch(program) {
  if (process.env.npm_lifecycle_event) endWithParent();
  await import(pathToFileURL(join(await setUp(), 'node', program)).href);
}

/** npm passes a signal on only to the shell that it runs a script in, and that one ends alone. */
function endWithParent() {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 500).unref();
}
