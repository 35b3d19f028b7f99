/** Something large that drawings need, fetched when the first of them asks. Those who ask meanwhile wait for the same. */
export class LoadedOnce<Value> {
  value: Value | undefined;
  private request: Promise<void> | undefined;
  private waiting: (() => void)[] = [];

  constructor(private readonly fetch: () => Promise<Value>) {}

  /** Calls back when it is there. After a failure the next who asks has it fetched again. */
  load(callback: () => void): void {
    this.waiting.push(callback);
    if (this.value) this.set(this.value);
    this.get().catch(() => {});
  }

  /** Rejects when it cannot be had. */
  get(): Promise<void> {
    this.request ??= this.fetch().then(
      (value) => this.set(value),
      (error) => {
        this.request = undefined;
        throw error;
      },
    );
    return this.request;
  }

  set(value: Value): void {
    this.value = value;
    for (const callback of this.waiting.splice(0)) {
      try {
        callback();
      } catch (error) {
        reportError(error);
      }
    }
  }
}
