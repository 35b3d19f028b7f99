import { caretSigns, spacedLetter } from './word-hunks.ts';

/** In a JSON text a line feed is written with a letter. */
const hasBegunWord = new RegExp(String.raw`(?<!\\)${spacedLetter}${caretSigns}`, 'u');
const beginsWithWord = new RegExp(`^${spacedLetter}`, 'u');
/** The browser may write a typed space as a fixed one. */
const space = '(?:&nbsp;|[ \\u00a0])';
const endsInSpace = new RegExp(`${space}$`);
const firstSpace = new RegExp(`^${space}`);

const beforeCaret = (text: string) => text.slice(0, text.indexOf(caretSigns));
const behindCaret = (text: string) => text.slice(text.indexOf(caretSigns) + caretSigns.length);
const withoutSpace = (text: string) => text.replace(firstSpace, '');

const withOneSpace = (before: string, behind: string): [string, string] =>
  endsInSpace.test(before) ? [before.replace(endsInSpace, ' '), withoutSpace(behind)] : [before, ` ${withoutSpace(behind)}`];

/**
 * Where two write at the same place, the caret of one comes to stand right before a word that the other has begun. What is typed there is a
 * word of its own: read as a part of the other one, it would be torn apart with that as both go on. One space parts the two, also when the
 * user types another one, or the other takes the word back. All texts have the `caretSigns`.
 */
export class WordGap {
  /** All that stood before the caret when others last wrote. */
  private before = '';
  /** All that followed it then, as long as the next letter may need a space. */
  private behind: string | undefined;
  /** What follows it now: the same, with or without the space. */
  private rest = '';
  /** The caret stands before a word that somebody else has begun. */
  private isBeforeWord = false;
  /** A space parts that from the user's own words. */
  private isParted = false;
  /** The space before the caret has gone with a word that somebody else has taken back. The next word still needs it. */
  private lacksSpace = false;

  /** Whether the next letter may need a space beside it. */
  get isWatched(): boolean {
    return this.behind !== undefined;
  }

  /** Others have written: `merged` now stands where `written` did. */
  follow(written: string, merged: string): void {
    const [isHeld, before, behind] = [this.holds(written), beforeCaret(written), behindCaret(merged)];
    const isNew = (isHeld && this.isBeforeWord) || !beginsWithWord.test(withoutSpace(behindCaret(written)));
    // The space stays where the other takes the word back.
    this.isParted &&= isHeld;
    this.isBeforeWord = isNew && (beginsWithWord.test(withoutSpace(behind)) || (this.isParted && firstSpace.test(behind)));
    this.isParted = this.isBeforeWord && (this.isParted || firstSpace.test(behind));
    this.lacksSpace = (endsInSpace.test(before) || (isHeld && this.lacksSpace && before === this.before)) && hasBegunWord.test(merged);
    this.before = beforeCaret(merged);
    this.rest = behind;
    this.behind = this.isBeforeWord || this.lacksSpace ? behind : undefined;
  }

  /** The text with one space between what the user writes and the words of others; nothing where it is right as it stands. */
  part(written: string): string | undefined {
    const { behind } = this;
    if (behind === undefined || !this.holds(written)) {
      this.behind = undefined;
      return undefined;
    }
    const before = this.withSpace(beforeCaret(written));
    // Whoever only takes letters away, as a space between the words, wants them so.
    this.isParted ||= this.isBeforeWord && !this.before.startsWith(before) && hasBegunWord.test(written);
    const [own, rest] = this.isParted && before !== this.before ? withOneSpace(before, behind) : [before, behind];
    this.rest = rest;
    const parted = own + caretSigns + rest;
    return parted === written ? undefined : parted;
  }

  /** What stands before the caret, with the space that has gone from there if the user has begun a word. */
  private withSpace(before: string): string {
    const typed = before.slice(this.before.length);
    if (!this.lacksSpace || !typed) return before;
    this.lacksSpace = false;
    if (!before.startsWith(this.before) || !beginsWithWord.test(typed)) return before;
    this.before += ' ';
    return this.before + typed;
  }

  /** Whether the caret still stands before the same words. */
  private holds(written: string): boolean {
    return this.isWatched && written.includes(caretSigns) && behindCaret(written) === this.rest;
  }
}
