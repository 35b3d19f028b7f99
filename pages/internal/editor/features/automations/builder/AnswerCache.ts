import { problemText } from '#common/problems.ts';

export interface Answer<Value> {
  readonly isLoading: boolean;
  readonly value?: Value;
  readonly error?: string;
}

/** How long a search waits for the next letter, in milliseconds. */
const pause = 250;

/** A cache of the service's answers: each question is asked once. */
export class AnswerCache<Value> {
  private readonly answers = new Map<string, Answer<Value>>();
  /** The one search that waits for more letters. */
  private waiting: { readonly key: string; readonly timer: ReturnType<typeof setTimeout> } | undefined;

  constructor(private readonly changed: () => void) {}

  /** Asks where nobody has. What is still being typed waits, and gives way to the next search. */
  get(key: string, ask: () => Promise<Value>, isTyped = false): Answer<Value> {
    const known = this.answers.get(key);
    if (known) return known;
    if (this.waiting) {
      clearTimeout(this.waiting.timer);
      this.answers.delete(this.waiting.key);
      this.waiting = undefined;
    }
    const loading = { isLoading: true };
    this.answers.set(key, loading);
    const begin = async () => {
      this.waiting = undefined;
      const answer = await ask().then(
        (value) => ({ isLoading: false, value }),
        (error) => ({ isLoading: false, error: problemText(error) }),
      );
      if (this.answers.get(key) !== loading) return;
      this.answers.set(key, answer);
      this.changed();
    };
    if (isTyped) this.waiting = { key, timer: setTimeout(begin, pause) };
    else void begin();
    return loading;
  }

  /** What is known by now. */
  peek(key: string): Value | undefined {
    return this.answers.get(key)?.value;
  }

  /** The next one who needs it asks again. */
  forgetFailures(): void {
    for (const [key, { error }] of this.answers) if (error !== undefined) this.answers.delete(key);
  }

  clear(): void {
    if (this.waiting) clearTimeout(this.waiting.timer);
    this.waiting = undefined;
    this.answers.clear();
  }
}
