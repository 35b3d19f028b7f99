const mostInAnHour = 20;

/** How many mails each user has sent by way of power-ups: a page could go on unseen. */
export class SentMails {
  readonly #times = new Map<string, number[]>();

  /** Counts one more, where there may be one. */
  mayMore(username: string): boolean {
    const since = Date.now() - 3_600_000;
    const recent = (this.#times.get(username) ?? []).filter((time) => time > since);
    if (recent.length >= mostInAnHour) return false;
    this.#times.set(username, [...recent, Date.now()]);
    return true;
  }
}
