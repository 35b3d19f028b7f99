/** The most messages in a second, on average; a window that comes back from an outage sends much at once. */
const rate = 500;
const burst = 10_000;

/** How much one connection may send. */
export class MessageLimit {
  private left = burst;
  private last = performance.now();

  allows(): boolean {
    const now = performance.now();
    this.left = Math.min(burst, this.left + ((now - this.last) / 1000) * rate) - 1;
    this.last = now;
    return this.left >= 0;
  }
}
