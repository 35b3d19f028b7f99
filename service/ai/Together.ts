/** What is being made right now that others who want the same wait for. */
export class Together {
  private readonly making = new Map<string, Promise<unknown>>();

  /** Answers what `make` does, or what somebody else is having made; `found` hears of that. Where they give up or fail, the next has it made. */
  async make<Result>(key: string, make: () => Promise<Result>, signal: AbortSignal, found: () => void): Promise<Result> {
    for (let known = this.making.get(key); known; known = this.making.get(key)) {
      const end = await outcome(known as Promise<Result>, signal);
      signal.throwIfAborted();
      if (!end) continue;
      found();
      return end.result;
    }
    const making = make().finally(() => this.making.delete(key));
    this.making.set(key, making);
    return making;
  }
}

/** Nothing where it fails, or once nobody waits for it any more. */
function outcome<Result>(work: Promise<Result>, signal: AbortSignal): Promise<{ readonly result: Result } | undefined> {
  return new Promise((resolve) => {
    signal.addEventListener('abort', () => resolve(undefined), { once: true });
    work.then(
      (result) => resolve({ result }),
      () => resolve(undefined),
    );
  });
}
