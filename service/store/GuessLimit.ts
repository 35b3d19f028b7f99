import { askerNetwork } from '../base/asker.ts';
import { Refusal } from '../Refusal.ts';

/** The door is closed to whoever asks, for a while. */
export class TooManyAttempts extends Refusal {
  constructor() {
    super('Too many attempts. Please try again in a few minutes.');
  }
}

/**
 * Ten wrong guesses close a door to the guest who made them, for ten minutes. A hundred within an hour close it to all strangers,
 * but never to a guest who was right before: nobody keeps the others out by guessing. Where strangers come from other computers, they
 * close it only to their own network; from everywhere together they close nothing, but `isTried` tells of it.
 */
export class GuessLimit {
  readonly #ofGuests = new Guesses(10, 10);
  readonly #ofAll = new Guesses(100, 60);
  readonly #fromEverywhere = new Guesses(100, 60);
  readonly #known = new Set<string>();

  /** Whether the guest was right there before. */
  knows(door: string, guest: string | undefined): boolean {
    return guest !== undefined && this.#known.has(JSON.stringify([door, guest]));
  }

  /** Whether so many were wrong at this door, wherever they came from, that the next one who is right may only have been lucky. */
  isTried(door: string): boolean {
    return this.#fromEverywhere.areTooMany(door);
  }

  /**
   * Runs one guess at `door`, and tells it whether the guest was right there before. It counts as wrong until it has answered something,
   * so that parallel guesses count too.
   */
  async guess<Answer>(
    door: string,
    guest: string | undefined,
    guess: (isKnown: boolean) => Answer | null | Promise<Answer | null>,
  ): Promise<Answer | null> {
    const name = JSON.stringify([door, guest]);
    const everybody = JSON.stringify([door, askerNetwork()]);
    const isKnown = this.knows(door, guest);
    if ((!isKnown && this.#ofAll.areTooMany(everybody)) || (guest !== undefined && this.#ofGuests.areTooMany(name)))
      throw new TooManyAttempts();
    const isTried = this.isTried(door);
    this.#ofAll.count(everybody, 1);
    this.#fromEverywhere.count(door, 1);
    this.#ofGuests.count(name, 1);
    try {
      const answer = await guess(isKnown);
      if (!answer) return null;
      this.#ofGuests.forget(name);
      // Whoever was lucky does not count as known from then on.
      if (guest !== undefined && !isTried) this.#known.add(name);
      this.#ofAll.count(everybody, -1);
      this.#fromEverywhere.count(door, -1);
      return answer;
    } catch (error) {
      // Nobody has heard it.
      this.#ofAll.count(everybody, -1);
      this.#fromEverywhere.count(door, -1);
      this.#ofGuests.count(name, -1);
      throw error;
    }
  }
}

class Guesses {
  readonly #wrong = new Map<string, { count: number; until: number }>();

  constructor(
    readonly most: number,
    readonly minutes: number,
  ) {}

  areTooMany(key: string): boolean {
    // The map has them in the order of their last guess.
    for (const [old, { until }] of this.#wrong) {
      if (until >= Date.now()) break;
      this.#wrong.delete(old);
    }
    return (this.#wrong.get(key)?.count ?? 0) >= this.most;
  }

  count(key: string, change: 1 | -1): void {
    const count = (this.#wrong.get(key)?.count ?? 0) + change;
    this.forget(key);
    if (count > 0) this.#wrong.set(key, { count, until: Date.now() + this.minutes * 60_000 });
  }

  forget(key: string): void {
    this.#wrong.delete(key);
  }
}
