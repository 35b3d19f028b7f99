import { focusedElement } from './focus.ts';
import { caretSigns, spacedLetter } from './word-hunks.ts';

/** How long after a key somebody may still be in the middle of a word, in milliseconds. */
const pause = 500;
/** How long others have to wait for a word at the most. */
const longest = 3000;

/** How long after a key a Korean syllable is done, in milliseconds. */
const syllablePause = 1500;

/** In a JSON text a line feed is written with a letter. */
const touchesWord = new RegExp(String.raw`(?<!\\)${spacedLetter}${caretSigns}|${caretSigns}${spacedLetter}`, 'u');
const isBeforeLetter = new RegExp(`${caretSigns}${spacedLetter}`, 'u');

/**
 * The word that a user is just writing. What others do in the same text shows as soon as it is done: letters that came or went between two
 * keys would make another word of it, as where both correct the same one. What is being written before or within a word waits as well: until
 * it is done, the two are one word, which others would have beside what they write at the same place.
 */
export class WordInHand {
  private typedAt = Number.NEGATIVE_INFINITY;
  /** Since when others wait, and since when the user's own letters do; 0 while nothing does. */
  private readonly since = { others: 0, own: 0 };
  private timer = 0;
  /** What an input method has not handed over yet. */
  private composed = '';

  /** Calls `goOn` when the word may be done; that asks again. */
  constructor(
    private readonly goOn: () => void,
    end: AbortSignal,
  ) {
    end.addEventListener('abort', () => clearTimeout(this.timer));
    const compose = ({ data }: CompositionEvent) => {
      this.composed = data;
      this.note();
    };
    document.addEventListener('compositionupdate', compose, { signal: end });
  }

  /** The user has written or deleted something. */
  note(): void {
    this.typedAt = performance.now();
  }

  /** Whether what others have written has to wait. The text has the `caretSigns`. */
  holds(written: string): boolean {
    return this.waits('others', touchesWord.test(written));
  }

  /** Whether what the user has written is not to be stored yet. */
  keeps(written: string): boolean {
    return this.waits('own', isBeforeLetter.test(written));
  }

  /**
   * Others have written while an input method is at work. One for Korean keeps the last syllable until the next key, however long its user
   * rests, and hands it over when its field loses the focus.
   */
  awaitSyllable(): void {
    if (!/^\p{sc=Hangul}$/u.test(this.composed)) return;
    const rest = this.typedAt + syllablePause - performance.now();
    clearTimeout(this.timer);
    this.timer = window.setTimeout(this.goOn, Math.max(rest, 50));
    const field = focusedElement();
    if (rest > 0 || !(field instanceof HTMLElement)) return;
    this.composed = '';
    field.blur();
    field.focus({ preventScroll: true });
  }

  private waits(whose: 'others' | 'own', isInWord: boolean): boolean {
    const { since, typedAt } = this;
    const now = performance.now();
    const rest = isInWord ? Math.min(typedAt + pause, (since[whose] || now) + longest) - now : 0;
    since[whose] = rest > 0 ? since[whose] || now : 0;
    if (rest <= 0) return false;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(this.goOn, rest);
    return true;
  }

  /** Nothing waits any longer: all is about to be stored. */
  leave(): void {
    this.typedAt = Number.NEGATIVE_INFINITY;
  }
}
