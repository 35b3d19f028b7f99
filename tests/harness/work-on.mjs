import { readFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

// A member at work: node work-on.mjs SECONDS SERVICE ADDRESS PROOF BATCH OTHER tells how many milliseconds her calls took, and in between as
// many questions to another service on the same server, from which nobody else wants anything. SERVICE is the process that answers the calls.
const [seconds, service, address = '', proof = '', body = '', other = ''] = process.argv.slice(2);
const headers = { Authorization: proof, 'Content-Type': 'application/x-www-form-urlencoded' };

/** For how many milliseconds the thread that answers everybody has had work and no processor. */
const readDelay = async () => Number((await readFile(`/proc/${service}/task/${service}/schedstat`, 'utf8')).split(' ')[1]) / 1e6;

/** @param {string} url @param {string} expected @param {RequestInit} [post] */
const ask = async (url, expected, post) => {
  const start = performance.now();
  const answer = await (await fetch(url, post)).text();
  if (!answer.includes(expected)) throw new Error(answer);
  return Math.round(performance.now() - start);
};
const call = async () => {
  const delay = await readDelay();
  const time = await ask(address, '"result"', { method: 'POST', headers, body });
  // A busy machine has that thread wait, and the more so, the more it has to do. That is no work of strangers.
  return Math.max(0, Math.round(time - (await readDelay()) + delay));
};
const compare = () => ask(other, '"version"');

// The first ones also open the lines.
await Promise.all([call(), compare()]);
/** @type {{ calls: number[], others: number[] }} */
const times = { calls: [], others: [] };
for (const end = Date.now() + Number(seconds) * 1000; Date.now() < end; await pause(20)) {
  times.calls.push(await call());
  await pause(20);
  times.others.push(await compare());
}
console.log(JSON.stringify(times));
