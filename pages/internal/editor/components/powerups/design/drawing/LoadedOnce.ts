/** Something large that drawings need, fetched when the first of them asks. Those who ask meanwhile wait for the same. */
export class LoadedOnce<Value> {
  value: Value | undefined;
  private isAsked = false;
  private waiting: (() => void)[] = [];

  constructor(private readonly fetch: () => Promise<Value>) {}

  /** Calls back when it is there. After a failure the next who asks has it fetched again. */
  load(callback: () => void): void {
    this.waiting.push(callback);
    if (this.value) this.set(this.value);
    if (this.isAsked) return;
    this.isAsked = true;
    this.fetch().then(
      (value) => this.set(value),
      () => {
        this.isAsked = false;
      },
    );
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
