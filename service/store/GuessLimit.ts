import { Refusal } from '../Refusal.ts';

export const tooManyAttempts = 'Too many attempts. Please try again in a few minutes.';

/** Ten wrong guesses close a door for ten minutes. */
export class GuessLimit {
  readonly #wrong = new Map<string, { count: number; until: number }>();

  /** Runs one guess at `door`. It counts as wrong until it has answered something, so that parallel guesses count too. */
  async guess<Answer>(door: string, guess: () => Answer | null | Promise<Answer | null>): Promise<Answer | null> {
    // Doors stand in the order of their last guess.
    for (const [key, { until }] of this.#wrong) {
      if (until >= Date.now()) break;
      this.#wrong.delete(key);
    }
    const wrong = this.#wrong.get(door) ?? { count: 0, until: 0 };
    if (wrong.count >= 10) throw new Refusal(tooManyAttempts);
    this.#wrong.delete(door);
    this.#wrong.set(door, { count: wrong.count + 1, until: Date.now() + 10 * 60_000 });
    const answer = await guess();
    if (answer) this.#wrong.delete(door);
    return answer;
  }
}
