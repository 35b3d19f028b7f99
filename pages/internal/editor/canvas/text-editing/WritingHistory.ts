import { mergeWords } from '#common/utils/merge-words.ts';
import { withoutCaret } from '#common/utils/word-hunks.ts';

interface Step {
  readonly before: string;
  readonly after: string;
}

/** Letters without such a pause between them are taken back together, in milliseconds. */
const pause = 700;

/** The undo history of a text that is being written. It holds only the user's own changes: what others have written since stays. */
export class WritingHistory {
  private undone: Step[] = [];
  private readonly steps: Step[] = [];
  private last = 0;

  constructor(private text: string) {}

  note(text: string): void {
    const isGoingOn = performance.now() - this.last < pause;
    const before = (isGoingOn ? this.steps.pop()?.before : undefined) ?? this.text;
    this.steps.push({ before, after: text });
    this.undone = [];
    this.last = performance.now();
    this.text = text;
  }

  /** A co-editor has written: the next step begins from this text. */
  follow(text: string): void {
    this.text = text;
    this.last = 0;
  }

  /** The present text without the last step; nothing when there is none. */
  undo(present: string): string | undefined {
    const step = this.steps.pop();
    if (!step) return undefined;
    this.undone.push(step);
    return this.show(mergeWords(step.after, step.before, present));
  }

  redo(present: string): string | undefined {
    const step = this.undone.pop();
    if (!step) return undefined;
    this.steps.push(step);
    return this.show(mergeWords(step.before, step.after, present));
  }

  /** The text has the signs of the caret. In a step they would be letters, beside which words are torn. */
  private show(text: string): string {
    this.follow(withoutCaret(text));
    return text;
  }
}
