import { Budget } from './Budget.ts';

/** How much an application may ask of the AI: at a time, and in each minute. */
const TOOL_MAX_INFLIGHT = 3;
const TOOL_MAX_PER_MIN = 20;
const minute = 60_000;
/** How long an answer in words may take, in milliseconds. */
export const patienceForAI = 90_000;

/** A failure whose message is the code that the application reads. */
export class Failure extends Error {}

/** What an application may spend of the user's: one that runs wild spends nothing more. */
export class Allowance {
  private asked = 0;
  private readonly answers = new Budget(TOOL_MAX_PER_MIN, minute);
  /** The answers to an application that is gone are for nobody. */
  private run = 0;

  forget(): void {
    this.run++;
    this.asked = 0;
  }

  /** The words that an application asks, no longer than they may be. */
  wordsOf(prompt: unknown): string {
    const words = String(prompt ?? '').slice(0, 4000);
    if (!words.trim()) throw new Failure('empty-prompt');
    return words;
  }

  async spend<Result>(time: number, work: () => Promise<Result>): Promise<Result> {
    if (this.asked >= TOOL_MAX_INFLIGHT) throw new Failure('busy');
    if (!this.answers.allows()) throw new Failure('rate-limited');
    const { run } = this;
    this.asked++;
    try {
      return await withDeadline(time, work());
    } finally {
      if (run === this.run) this.asked--;
    }
  }
}

export function withDeadline<Result>(time: number, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Failure('timeout')), time);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
