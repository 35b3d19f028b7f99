/** A limit on how much may happen in a span of time, which begins anew with the first that comes after it. */
export class Budget {
  private since = Number.NEGATIVE_INFINITY;
  private count = 0;

  constructor(
    private readonly most: number,
    /** In milliseconds. */
    private readonly time: number,
  ) {}

  /** What is refused counts, too. */
  allows(amount = 1): boolean {
    const now = performance.now();
    if (now - this.since >= this.time) {
      this.since = now;
      this.count = 0;
    }
    this.count += amount;
    return this.count <= this.most;
  }
}
