/** Answers only the last of several questions that overlap, however late the others come. */
export class LastQuestion {
  private turn = 0;

  /** Answers what went wrong as an error, and nothing when something else was asked meanwhile. The pause is in milliseconds. */
  async ask<Answer>(question: () => Answer | Promise<Answer>, pause = 0): Promise<Answer | Error | undefined> {
    const turn = ++this.turn;
    if (pause > 0) await new Promise((resolve) => setTimeout(resolve, pause));
    if (turn !== this.turn) return undefined;
    const answer = await (async () => question())().catch((error: Error) => error);
    return turn === this.turn ? answer : undefined;
  }

  /** Nobody waits for an answer any more. */
  drop(): void {
    this.turn++;
  }
}
