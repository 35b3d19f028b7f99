interface Use {
  readonly time: number;
  readonly amount: number;
}

/** What each may use within some time: mails, or bytes. A new start forgets it. */
export class Allowance {
  readonly #used = new Map<string, Use[]>();

  constructor(
    readonly most: number,
    readonly minutes: number,
  ) {}

  /** Counts it for this user, unless that would be too much. */
  take(username: string, amount = 1): boolean {
    const since = Date.now() - this.minutes * 60_000;
    // The map has them in the order of their last use.
    for (const [name, uses] of this.#used) {
      if ((uses.at(-1)?.time ?? 0) > since) break;
      this.#used.delete(name);
    }
    const name = username.toLowerCase();
    const recent = (this.#used.get(name) ?? []).filter(({ time }) => time > since);
    if (recent.reduce((sum, use) => sum + use.amount, amount) > this.most) return false;
    const last = recent.at(-1);
    // Of many small uses, one after another, a few sums are kept.
    const isNew = !last || Date.now() - last.time > this.minutes * 1000;
    if (isNew) recent.push({ time: Date.now(), amount });
    else recent.splice(-1, 1, { time: last.time, amount: last.amount + amount });
    this.#used.delete(name);
    this.#used.set(name, recent);
    return true;
  }

  /** An account with another address has used what it had used. */
  rename(username: string, newUsername: string): void {
    const uses = this.#used.get(username.toLowerCase());
    if (!uses) return;
    this.#used.delete(username.toLowerCase());
    this.#used.set(newUsername.toLowerCase(), uses);
  }
}
