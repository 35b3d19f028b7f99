import { setTimeout as pause } from 'node:timers/promises';
import type { Service } from '../Service.ts';
import { publicAddress } from './origins.ts';

/** In milliseconds: longer than what differs takes. */
const whole = 1000;

/** Answers after the same time whatever the work has found, as strangers must not learn from it who has an account. */
export async function inEqualTime<Result>({ database }: Service, work: () => Result | Promise<Result>): Promise<Result> {
  if (!publicAddress) return work();
  const rest = pause(whole);
  try {
    const result = await work();
    await database.persist();
    return result;
  } finally {
    await rest;
  }
}
