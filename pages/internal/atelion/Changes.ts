/** The changes that are made while the service answers older questions: such an answer would undo them on screen. */
export class Changes {
  private count = 0;
  private readonly saving = new Set<Promise<unknown>>();

  /** Waits for the service to save a change that shows already. */
  async save<Answer>(call: Promise<Answer>): Promise<Answer> {
    this.note();
    this.saving.add(call);
    try {
      return await call;
    } finally {
      this.saving.delete(call);
    }
  }

  /** Notes a change that the service has already. */
  note(): void {
    this.count++;
  }

  /** Asks again when something has changed before the answer came; amid changes without end, the fifth answer has to do. */
  async fetch<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    for (let tries = 1; ; tries++) {
      while (this.saving.size > 0) await Promise.allSettled(this.saving);
      const { count } = this;
      const answer = await ask();
      if (count === this.count || tries === 5) return answer;
    }
  }
}
