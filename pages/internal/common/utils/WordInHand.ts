import { caretSigns, spacedLetter } from './word-hunks.ts';

/** How long after a key somebody may still be in the middle of a word, in milliseconds. */
const pause = 500;
/** How long others have to wait for a word at the most. */
const longest = 3000;

/** In a JSON text a line feed is written with a letter. */
const touchesWord = new RegExp(String.raw`(?<!\\)${spacedLetter}${caretSigns}|${caretSigns}${spacedLetter}`, 'u');

/**
 * The word that a user is just writing. What others do in the same text shows as soon as it is done: letters that came or went between two
 * keys would make another word of it, as where both correct the same one.
 */
export class WordInHand {
  private typedAt = Number.NEGATIVE_INFINITY;
  /** Since when others wait; 0 while nobody does. */
  private since = 0;
  private timer = 0;

  /** Calls `follow` when the word may be done; that asks again. */
  constructor(
    private readonly follow: () => void,
    end: AbortSignal,
  ) {
    end.addEventListener('abort', () => clearTimeout(this.timer));
  }

  /** The user has written or deleted something. */
  note(): void {
    this.typedAt = performance.now();
  }

  /** Whether what others have written has to wait. The text has the `caretSigns`. */
  holds(written: string): boolean {
    const now = performance.now();
    const rest = Math.min(this.typedAt + pause, (this.since || now) + longest) - now;
    clearTimeout(this.timer);
    const isHeld = rest > 0 && touchesWord.test(written);
    this.since = isHeld ? this.since || now : 0;
    if (isHeld) this.timer = window.setTimeout(this.follow, rest);
    return isHeld;
  }

  /** Nobody waits any longer: all is about to be stored. */
  leave(): void {
    this.typedAt = Number.NEGATIVE_INFINITY;
  }
}
