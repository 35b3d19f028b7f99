import { mergeWords } from '#common/utils/merge-words.ts';
import { caretSigns, withoutCaret } from '#common/utils/word-hunks.ts';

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
    // A space that stood there already has changed nothing.
    if (text === this.text) return;
    const isGoingOn = performance.now() - this.last < pause;
    const before = (isGoingOn ? this.steps.pop()?.before : undefined) ?? this.text;
    this.steps.push({ before, after: text });
    this.undone = [];
    this.last = performance.now();
    this.text = text;
  }

  /** A co-editor has written, or a step was taken back: the next one begins from this text. */
  follow(text: string): void {
    this.text = text;
    this.last = 0;
  }

  /**
   * The present text without the last step; nothing when there is none. Where `isBesideOthers`, the space behind the caret may have come with
   * the user's own word.
   */
  undo(present: string, isBesideOthers: boolean): string | undefined {
    const step = this.steps.pop();
    if (!step) return undefined;
    this.undone.push(step);
    return replayed(step.after, step.before, present, isBesideOthers);
  }

  redo(present: string, isBesideOthers: boolean): string | undefined {
    const step = this.undone.pop();
    if (!step) return undefined;
    this.steps.push(step);
    return replayed(step.before, step.after, present, isBesideOthers);
  }
}

/** The caret of `present` stays before what follows it, wherever that is as it was. The browser may write a space there as a fixed one. */
function replayed(from: string, to: string, present: string, isBesideOthers: boolean): string {
  const text = mergeWords(from, to, withoutCaret(present));
  const [, behind] = present.split(caretSigns);
  const rest = behind === undefined || isBesideOthers ? [] : [behind, behind.replace(/^&nbsp;/, ' '), behind.replace(/^ /, '&nbsp;')];
  const found = rest.find((each) => text.endsWith(each));
  return found === undefined ? mergeWords(from, to, present) : text.slice(0, text.length - found.length) + caretSigns + found;
}
