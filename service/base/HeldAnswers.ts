import type { Writable } from 'node:stream';

/** What a request takes while there is no answer yet, in bytes, as are all sizes here. */
const least = 2 ** 14;

interface Holder {
  size: number;
  readonly answers: Map<Writable, number>;
}

/**
 * What is on its way, from somebody or to them: it takes memory until it has arrived. Where that is too much for one, or for all together,
 * the largest answer of whoever holds most is cut off.
 */
export class HeldAnswers {
  readonly #holders = new Map<string, Holder>();
  #size = 0;

  constructor(
    private readonly mostOfOne: number,
    private readonly mostOfAll: number,
  ) {}

  /** Counts the size of an answer from now on, until it has left. */
  hold(name: string, answer: Writable, size: number): void {
    if (answer.destroyed) return;
    const holder = this.#holders.get(name) ?? { size: 0, answers: new Map() };
    this.#holders.set(name, holder);
    if (!holder.answers.has(answer)) answer.once('close', () => this.#release(name, answer));
    this.#resize(holder, answer, least + size);
    // One alone may be as large as it is.
    while (holder.size > this.mostOfOne && holder.answers.size > 1) this.#cut(name, holder);
    while (this.#size > this.mostOfAll) this.#cut(...this.#greediest());
  }

  #greediest(): [string, Holder] {
    return [...this.#holders].reduce((one, other) => (other[1].size > one[1].size ? other : one));
  }

  #cut(name: string, { answers }: Holder): void {
    const [largest] = [...answers].reduce((one, other) => (other[1] > one[1] ? other : one));
    this.#release(name, largest);
    largest.destroy();
  }

  #release(name: string, answer: Writable): void {
    const holder = this.#holders.get(name);
    if (!holder?.answers.has(answer)) return;
    this.#resize(holder, answer, 0);
    holder.answers.delete(answer);
    if (holder.answers.size === 0) this.#holders.delete(name);
  }

  #resize(holder: Holder, answer: Writable, size: number): void {
    const change = size - (holder.answers.get(answer) ?? 0);
    holder.answers.set(answer, size);
    holder.size += change;
    this.#size += change;
  }
}
