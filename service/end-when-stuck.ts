import { Worker } from 'node:worker_threads';

/**
 * Ends the program once its main thread has done nothing for so many seconds. That hears no signal either, and whoever runs the service
 * starts it anew. The seconds are those of a thread beside it, so a computer that sleeps, or has much to do, counts none.
 */
export function endWhenStuck(seconds: number): void {
  const beats = new Int32Array(new SharedArrayBuffer(4));
  setInterval(() => Atomics.add(beats, 0, 1), 500).unref();
  new Worker(watch, { eval: true, workerData: { beats, seconds }, resourceLimits: { maxOldGenerationSizeMb: 16 } }).unref();
}

const watch = `
const { writeSync } = require('node:fs');
const { workerData: { beats, seconds } } = require('node:worker_threads');
let [last, still] = [-1, 0];
setInterval(() => {
  const now = Atomics.load(beats, 0);
  still = now === last ? still + 1 : 0;
  last = now;
  if (still < seconds) return;
  writeSync(2, 'The service has answered nobody for ' + seconds + ' seconds, and ends.\\n');
  process.kill(process.pid, 'SIGKILL');
}, 1000);`;
