import type { ServerResponse } from 'node:http';

/** In bytes, as are all sizes here. */
const most = { ofNetwork: 32 * 2 ** 20, ofAll: 256 * 2 ** 20 };
/** What a request takes while there is no answer yet. */
const least = 2 ** 14;

interface Network {
  size: number;
  readonly answers: Map<ServerResponse, number>;
}

/**
 * What is on its way to strangers: it takes memory until they have read it. Where that is too much for a network, or for all together, the
 * largest answer of whoever holds most is cut off.
 */
export class HeldAnswers {
  readonly #networks = new Map<string, Network>();
  #size = 0;

  /** Counts the size of an answer from now on, until it has left. */
  hold(name: string, answer: ServerResponse, size: number): void {
    if (answer.destroyed) return;
    const network = this.#networks.get(name) ?? { size: 0, answers: new Map() };
    this.#networks.set(name, network);
    if (!network.answers.has(answer)) answer.once('close', () => this.#release(name, answer));
    this.#resize(network, answer, least + size);
    // One alone may be as large as it is.
    while (network.size > most.ofNetwork && network.answers.size > 1) this.#cut(name, network);
    while (this.#size > most.ofAll) this.#cut(...this.#greediest());
  }

  #greediest(): [string, Network] {
    return [...this.#networks].reduce((one, other) => (other[1].size > one[1].size ? other : one));
  }

  #cut(name: string, { answers }: Network): void {
    const [largest] = [...answers].reduce((one, other) => (other[1] > one[1] ? other : one));
    this.#release(name, largest);
    largest.destroy();
  }

  #release(name: string, answer: ServerResponse): void {
    const network = this.#networks.get(name);
    if (!network?.answers.has(answer)) return;
    this.#resize(network, answer, 0);
    network.answers.delete(answer);
    if (network.answers.size === 0) this.#networks.delete(name);
  }

  #resize(network: Network, answer: ServerResponse, size: number): void {
    const change = size - (network.answers.get(answer) ?? 0);
    network.answers.set(answer, size);
    network.size += change;
    this.#size += change;
  }
}
