import { caretSigns, spacedLetter } from './word-hunks.ts';

/** In a JSON text a line feed is written with a letter. */
const endsInWord = new RegExp(String.raw`(?<!\\)${spacedLetter}$`, 'u');
/** The browser may write a typed space as a fixed one. */
const space = '(?:&nbsp;|[ \\u00a0])';
const firstSpace = new RegExp(`^${space}`);
const lastSpace = new RegExp(`${space}$`);
const beginsWithLetter = new RegExp(`^${spacedLetter}`, 'u');
/** Where no word needs a space before it: behind another one, or at the beginning of a line. */
const endsOpen = new RegExp(String.raw`(?:^|${space}|\n|\\n|<(?:br|div|li|p|h\d)\b[^<>]*>)$`);

const withoutSpace = (text: string) => text.replace(firstSpace, '');
const beginsWithWord = (text: string) => beginsWithLetter.test(withoutSpace(text));

function aroundCaret(text: string): [before: string, behind: string] {
  const place = text.indexOf(caretSigns);
  return place < 0 ? [text, ''] : [text.slice(0, place), text.slice(place + caretSigns.length).replace(firstSpace, ' ')];
}

/**
 * Where several write at the same place, the caret of one comes to stand right beside a word of another. What is typed there is a word of its
 * own: read as a part of the other one, it would be torn apart with that as both go on. One space parts the two, until the user writes
 * elsewhere or takes it away with Delete. All texts have the `caretSigns`.
 */
export class WordGap {
  /** What stood before the caret when others last wrote, and what stands behind it now. */
  private before = '';
  private behind = '';
  /** Others have led the caret to the end of a word, or have begun one behind it. */
  private isBehindWord = false;
  private isBeforeWord = false;

  /** Whether what the user writes next may need a space beside it. */
  get isWatched(): boolean {
    return this.isBehindWord || this.isBeforeWord;
  }

  /** Others have written: `merged` now stands where `written` did. */
  follow(written: string, merged: string): void {
    const isHeld = this.holds(written);
    const [[before, behind], [newBefore, newBehind]] = [aroundCaret(written), aroundCaret(merged)];
    const wasBehindWord = endsInWord.test(before) && !(isHeld && this.isBehindWord && before === this.before);
    this.isBehindWord = !wasBehindWord && endsInWord.test(newBefore);
    // Whoever only corrects the word in or before which the caret stands has begun none there.
    const isWithinWord = endsInWord.test(newBefore) && beginsWithLetter.test(newBehind);
    const isNew = newBehind.length > behind.length && newBehind.endsWith(withoutSpace(behind)) && beginsWithWord(newBehind);
    this.isBeforeWord = (isHeld && this.isBeforeWord) || (isNew && !isWithinWord);
    [this.before, this.behind] = [newBefore, newBehind];
  }

  /** The text with one space between what the user has written and the words of others; nothing where it is right as it stands. */
  part(written: string): string | undefined {
    if (!this.holds(written)) {
      this.isBehindWord = this.isBeforeWord = false;
      return undefined;
    }
    const own = this.partBefore(aroundCaret(written)[0]);
    const parted = this.isBeforeWord ? this.partBehind(own) : own + caretSigns + this.behind;
    this.behind = aroundCaret(parted)[1];
    return parted === written ? undefined : parted;
  }

  private partBefore(before: string): string {
    if (!this.isBehindWord || before === this.before) return before;
    this.isBehindWord = false;
    const typed = before.startsWith(this.before) ? before.slice(this.before.length) : '';
    return beginsWithLetter.test(typed) ? `${this.before} ${typed}` : before;
  }

  private partBehind(before: string): string {
    const { behind } = this;
    if (beginsWithWord(behind) && endsInWord.test(before)) return `${before}${caretSigns} ${withoutSpace(behind)}`;
    if (beginsWithWord(behind) && endsOpen.test(before)) return before.replace(lastSpace, ' ') + caretSigns + withoutSpace(behind);
    return before + caretSigns + behind;
  }

  /** Whether the caret still stands before the same words, and the user has not joined their own to them with Delete. */
  private holds(written: string): boolean {
    if (!this.isWatched || !written.includes(caretSigns)) return false;
    const [before, behind] = aroundCaret(written);
    return behind === this.behind || (withoutSpace(behind) === withoutSpace(this.behind) && !endsInWord.test(before));
  }
}
