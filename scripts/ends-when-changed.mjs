// Loaded before each program that `dev.mjs` starts: the service ends once its sources are built anew, and the application starts it again.
import { watch, writeFileSync } from 'node:fs';
import { isMainThread } from 'node:worker_threads';

const mark = process.env.QZ_CHANGED;
/** In milliseconds. One that ends sooner counts as broken, and is not started again. */
const shortestLife = 2000;

if (mark && isMainThread && process.argv[1]?.endsWith('service.js')) {
  writeFileSync(`${mark}-service`, String(process.pid));
  watch(mark, () => setTimeout(() => process.emit('SIGTERM'), shortestLife - performance.now())).unref();
}
