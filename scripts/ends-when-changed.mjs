// Loaded before each program that `dev.mjs` starts: the service ends once its sources are built anew, and the application starts it again.
import { watch } from 'node:fs';
import { isMainThread } from 'node:worker_threads';

const mark = process.env.QZ_CHANGED;
if (mark && isMainThread && process.argv[1]?.endsWith('service.js')) watch(mark, () => process.emit('SIGTERM')).unref();
