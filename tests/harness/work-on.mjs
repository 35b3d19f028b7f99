import { setTimeout as pause } from 'node:timers/promises';

// A member at work: node work-on.mjs SECONDS ADDRESS PROOF BATCH tells how many milliseconds each call took.
const [seconds, address = '', proof = '', body = ''] = process.argv.slice(2);
const headers = { Authorization: proof, 'Content-Type': 'application/x-www-form-urlencoded' };
const call = async () => {
  const start = performance.now();
  const answer = await (await fetch(address, { method: 'POST', headers, body })).text();
  if (!answer.includes('"result"')) throw new Error(answer);
  return Math.round(performance.now() - start);
};

// The first one also opens the line.
await call();
const times = [];
for (const end = Date.now() + Number(seconds) * 1000; Date.now() < end; await pause(40)) times.push(await call());
console.log(JSON.stringify(times));
