import { runInNewContext } from 'node:vm';
import { Refusal } from '../Refusal.ts';

/** An ordinary page takes a few milliseconds. */
const ordinary = 250;
/** The largest ones take a few seconds, on a slow machine. */
export const ofLargePages = 10_000;

/**
 * Runs a regular expression, or other work, with a time limit in milliseconds. What others wrote can make an expression take hours, in which the service
 * answers nobody. The work is cut off anywhere, so it must change nothing.
 */
export function inTime<Result>(work: () => Result, patience = ordinary): Result {
  try {
    return runInNewContext('work()', { work }, { timeout: patience });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
    throw new TooTangled();
  }
}

/** Reading it has taken too long, or more memory than there is. */
export class TooTangled extends Refusal {
  constructor() {
    super('This text is too tangled to be read.');
  }
}
