import { clamp } from '#contract/clamp.ts';

/** Workers that do the same in turns, each one thing at a time. */
export class Workers<Order, Result> {
  private readonly workers: Worker[];
  private readonly results: Promise<Result>[] = [];

  /** There are as many as half of the machine can run, and no more than `most`. */
  constructor(open: () => Worker, most = 4) {
    this.workers = Array.from({ length: clamp(Math.floor(navigator.hardwareConcurrency / 2), 1, most) }, open);
  }

  /** Resolves when the next of them has nothing to do. Rejects when that has failed. */
  async whenFree(): Promise<void> {
    await this.results.at(-this.workers.length);
  }

  /** Whoever gives one more than there are waits for `whenFree()` first. */
  run(order: Order, transfer: Transferable[]): Promise<Result> {
    const worker = this.workers[this.results.length % this.workers.length] as Worker;
    const result = new Promise<Result>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Result>) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message));
      worker.postMessage(order, transfer);
    });
    // Who has asked hears of a failure, perhaps only once all have been given.
    result.catch(() => {});
    this.results.push(result);
    return result;
  }

  end(): void {
    for (const worker of this.workers) worker.terminate();
  }
}
