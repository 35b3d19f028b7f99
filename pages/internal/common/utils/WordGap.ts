import { caretSigns, spacedLetter } from './word-hunks.ts';

const touchesWord = new RegExp(`${caretSigns}${spacedLetter}`, 'u');
/** In a JSON text a line feed is written with a letter. */
const hasBegunWord = new RegExp(String.raw`(?<!\\)${spacedLetter}${caretSigns}`, 'u');

const beforeCaret = (text: string) => text.slice(0, text.indexOf(caretSigns));
const behindCaret = (text: string) => text.slice(text.indexOf(caretSigns) + caretSigns.length);

/**
 * Where two write at the same place, the caret of one comes to stand right before a word that the other has begun. What is typed there is a
 * word of its own: read as a part of the other one, it would be torn apart with that as both go on. All texts have the `caretSigns`.
 */
export class WordGap {
  /** All that follows the caret, as long as it stands before a word of somebody else. */
  private behind: string | undefined;
  /** All that stood before the caret when this was last looked at. */
  private before = '';

  /** Whether the next letter may need a space behind it. */
  get isWatched(): boolean {
    return this.behind !== undefined;
  }

  /** Others have written: `merged` now stands where `written` did. */
  follow(written: string, merged: string): void {
    const isNew = !touchesWord.test(written) || this.holds(written);
    this.behind = isNew && touchesWord.test(merged) ? behindCaret(merged) : undefined;
    this.before = beforeCaret(merged);
  }

  /** The text with a space between what the user has begun to write and the other's word; nothing where it needs none. */
  part(written: string): string | undefined {
    const [isHeld, before] = [this.holds(written), beforeCaret(written)];
    // Whoever only takes letters away, as a space between the words, wants them so.
    const isTyped = !this.before.startsWith(before);
    this.before = before;
    if (isHeld && !(isTyped && hasBegunWord.test(written))) return undefined;
    this.behind = undefined;
    return isHeld ? written.replace(caretSigns, `${caretSigns} `) : undefined;
  }

  private holds(written: string): boolean {
    return this.behind !== undefined && written.includes(caretSigns) && behindCaret(written) === this.behind;
  }
}
