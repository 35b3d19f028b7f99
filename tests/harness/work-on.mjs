import { setTimeout as pause } from 'node:timers/promises';

// A member at work: node work-on.mjs SECONDS ADDRESS PROOF BATCH OTHER tells how many milliseconds her calls took, and in between as many
// questions to another service on the same server, from which nobody else wants anything.
const [seconds, address = '', proof = '', body = '', other = ''] = process.argv.slice(2);
const headers = { Authorization: proof, 'Content-Type': 'application/x-www-form-urlencoded' };

/** @param {string} url @param {string} expected @param {RequestInit} [post] */
const ask = async (url, expected, post) => {
  const start = performance.now();
  const answer = await (await fetch(url, post)).text();
  if (!answer.includes(expected)) throw new Error(answer);
  return Math.round(performance.now() - start);
};
const call = () => ask(address, '"result"', { method: 'POST', headers, body });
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
