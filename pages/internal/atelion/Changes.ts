/** The changes that the user makes while the service answers older questions: such an answer would undo them on screen. */
export class Changes {
  private started = 0;
  private running = 0;

  async save<Answer>(call: Promise<Answer>): Promise<Answer> {
    this.started++;
    this.running++;
    try {
      return await call;
    } finally {
      this.running--;
    }
  }

  /** Call it before asking the service; what it returns tells afterwards whether the answer is still true. */
  watch(): () => boolean {
    const { started, running } = this;
    return () => running === 0 && started === this.started;
  }
}
