import { caretSigns, hunksBetween, spacedLetter } from './word-hunks.ts';

/** In a JSON text a line feed is written with a letter. */
const endsInWord = new RegExp(String.raw`(?<!\\)${spacedLetter}$`, 'u');
/** The browser may write a typed space as a fixed one. */
const space = '(?:&nbsp;|[ \\u00a0])';
const fixedSpace = /&nbsp;|\u00a0/g;
const firstSpaces = new RegExp(`^${space}+`);
const lastSpace = new RegExp(`${space}$`);
const beginsWithLetter = new RegExp(`^${spacedLetter}`, 'u');
const beginsWithOneSpace = new RegExp(`^ ${spacedLetter}`, 'u');
const beginsWithWord = new RegExp(`^${space}*${spacedLetter}`, 'u');
/** Where no word needs a space before it: behind another one, or at the beginning of a line. */
const endsOpen = new RegExp(String.raw`(?:^|${space}|\n|\\n|<(?:br|div|li|p|h\d)\b[^<>]*>)$`);

const withoutSpaces = (text: string) => text.replace(firstSpaces, '');

/** Far enough to tell whether the first word has come before the others or is one of them, however long the text. */
const near = 300;

function beginsWithNewWord(before: string, after: string): boolean {
  if (!beginsWithWord.test(after)) return false;
  if (!beginsWithWord.test(before)) return true;
  const grown = Math.max(after.length - before.length, 0);
  const [first] = hunksBetween(withoutSpaces(before).slice(0, near), withoutSpaces(after).slice(0, near + grown));
  return first?.whole.end === 0;
}

function aroundCaret(text: string): [before: string, behind: string] {
  const place = text.indexOf(caretSigns);
  if (place < 0) return [text, ''];
  const behind = text.slice(place + caretSigns.length);
  return [text.slice(0, place), behind.replace(firstSpaces, (spaces) => spaces.replaceAll(fixedSpace, ' '))];
}

/** However a text is written, its first row ends here at the latest. What comes then changes with the sort of a row. */
const restOfRow = (text: string): string => /^[^\n\\"<]*/.exec(text)?.[0] ?? '';

function partBehind(before: string, behind: string): [before: string, behind: string] {
  if (endsInWord.test(before) && beginsWithLetter.test(behind)) return [before, ` ${behind}`];
  // More than one space is how somebody has set a line in.
  if (endsOpen.test(before) && beginsWithOneSpace.test(behind)) return [before.replace(lastSpace, ' '), behind.slice(1)];
  return [before, behind];
}

/**
 * Where several write at the same place, the caret of one comes to stand right beside a word of another. What is typed there is a word of its
 * own: read as a part of the other one, it would be torn apart with that as both go on. One space parts the two, until the user writes
 * elsewhere or takes it away with Delete. All texts have the `caretSigns`.
 */
export class WordGap {
  /** What stood before the caret when others last wrote, and what stands behind it now in its row. */
  private before = '';
  private rest = '';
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
    this.isBeforeWord = (isHeld && this.isBeforeWord) || (!isWithinWord && beginsWithNewWord(behind, newBehind));
    [this.before, this.rest] = [newBefore, restOfRow(newBehind)];
  }

  /** The text with one space between what the user has written and the words of others; nothing where it is right as it stands. */
  part(written: string): string | undefined {
    if (!this.holds(written)) {
      this.isBehindWord = this.isBeforeWord = false;
      return undefined;
    }
    const [before, behind] = aroundCaret(written);
    const own = this.partBefore(before);
    const [first, second] = this.isBeforeWord ? partBehind(own, behind) : [own, behind];
    this.rest = restOfRow(second);
    return first === before && second === behind ? undefined : first + caretSigns + second;
  }

  private partBefore(before: string): string {
    if (!this.isBehindWord || before === this.before) return before;
    this.isBehindWord = false;
    const typed = before.startsWith(this.before) ? before.slice(this.before.length) : '';
    return beginsWithLetter.test(typed) ? `${this.before} ${typed}` : before;
  }

  /** Whether the caret still stands before the same words, and the user has not joined their own to them with Delete. */
  private holds(written: string): boolean {
    if (!this.isWatched || !written.includes(caretSigns)) return false;
    const [before, behind] = aroundCaret(written);
    const rest = restOfRow(behind);
    return rest === this.rest || (withoutSpaces(rest) === withoutSpaces(this.rest) && !endsInWord.test(before));
  }
}
