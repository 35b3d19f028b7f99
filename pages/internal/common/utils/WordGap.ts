import { caretSigns, spacedLetter } from './word-hunks.ts';

/** In a JSON text a line feed is written with a letter. */
const endsInWord = new RegExp(String.raw`(?<!\\)${spacedLetter}$`, 'u');
/** The browser may write a typed space as a fixed one. */
const space = '(?:&nbsp;|[ \\u00a0])';
const firstSpace = new RegExp(`^${space}`);
const lastSpace = new RegExp(`${space}$`);
const beginsWithWord = new RegExp(`^${space}?${spacedLetter}`, 'u');
const firstWord = new RegExp(`^(?:${spacedLetter})*`, 'u');
/** Where no word needs a space before it: behind another one, or at the beginning of a line. */
const endsOpen = new RegExp(String.raw`(?:^|${space}|\n|\\n|<(?:br|div|li|p|h\d)\b[^<>]*>)$`);

const withoutSpace = (text: string) => text.replace(firstSpace, '');

/** Whether a word still stands at the beginning of a text, however far its writer is with it. */
function beginAlike(text: string, other: string): boolean {
  const [word = '', now = ''] = [text, other].map((each) => firstWord.exec(withoutSpace(each))?.[0]);
  return word !== '' && (now.startsWith(word) || word.startsWith(now));
}

function aroundCaret(text: string): [before: string, behind: string] {
  const place = text.indexOf(caretSigns);
  return place < 0 ? [text, ''] : [text.slice(0, place), text.slice(place + caretSigns.length)];
}

/**
 * Where several write at the same place, the caret of one comes to stand right beside a word of another. What is typed there is a word of its
 * own: read as a part of the other one, it would be torn apart with that as both go on. One space parts the two, until the caret stands
 * elsewhere. All texts have the `caretSigns`.
 */
export class WordGap {
  /** What stood before the caret when others last wrote. */
  private before = '';
  /** What stands behind it, without the space that parts that from the user's own words. */
  private behind = '';
  /** Others have led the caret to the end of a word, or before one. */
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
    this.isBeforeWord = (isHeld && this.isBeforeWord) || (beginsWithWord.test(newBehind) && !beginAlike(behind, newBehind));
    [this.before, this.behind] = [newBefore, withoutSpace(newBehind)];
  }

  /** The text with one space between what the user has written and the words of others; nothing where it is right as it stands. */
  part(written: string): string | undefined {
    if (!this.holds(written)) {
      this.isBehindWord = this.isBeforeWord = false;
      return undefined;
    }
    const [before, behind] = aroundCaret(written);
    const own = this.partBefore(before);
    const parted = this.isBeforeWord ? this.partBehind(own, behind) : own + caretSigns + behind;
    return parted === written ? undefined : parted;
  }

  private partBefore(before: string): string {
    if (!this.isBehindWord || before === this.before) return before;
    this.isBehindWord = false;
    const typed = before.startsWith(this.before) ? before.slice(this.before.length) : '';
    return beginsWithWord.test(typed) && !firstSpace.test(typed) ? `${this.before} ${typed}` : before;
  }

  private partBehind(before: string, behind: string): string {
    const isWord = beginsWithWord.test(this.behind);
    if (isWord && endsInWord.test(before)) return `${before}${caretSigns} ${this.behind}`;
    if (!endsOpen.test(before)) return before + caretSigns + behind;
    return (isWord ? before.replace(lastSpace, ' ') : before) + caretSigns + this.behind;
  }

  /** Whether the caret still stands before the same words. */
  private holds(written: string): boolean {
    return this.isWatched && written.includes(caretSigns) && withoutSpace(aroundCaret(written)[1]) === this.behind;
  }
}
