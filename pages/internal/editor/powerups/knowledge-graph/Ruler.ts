/*
 * Measures, wraps and shortens text for one font family, using a canvas context that all rulers
 * share. Wrapping and shortening both rest on the same measurement, so they agree about widths.
 */
import { quotedFamily } from '#common/fonts/local-fonts.ts';
import { wordsIn } from '#common/utils/line-ends.ts';

export interface Wrapped {
  readonly lines: readonly string[];
  /** The width of the widest line. */
  readonly width: number;
}

let context: CanvasRenderingContext2D | null | undefined;

/** Measures texts in one font family, without drawing them. */
export class Ruler {
  constructor(readonly fontFamily: string) {}

  measureText(text: string, fontPx: number, fontWeight = 600): number {
    context ??= document.createElement('canvas').getContext('2d');
    // Without a canvas the width is estimated: 10 characters at 14 px count as 77.
    if (!context) return text.length * fontPx * 0.55;
    // Set before each measurement, since another ruler or size may have used the shared context
    // last.
    context.font = `${fontWeight} ${fontPx}px ${quotedFamily(this.fontFamily || 'Source Sans Pro')}, Arial, sans-serif`;
    return context.measureText(text).width;
  }

  /** Wraps a text between words only: one that is too wide has a line of its own. */
  wrapText(text: string, fontPx: number, maxW: number, fontWeight?: number): Wrapped {
    const words = text.trim().replace(/\s+/g, ' ');
    const lines: string[] = [];
    let [first, last] = [0, 0];
    for (const [start, end] of wordsIn(words)) {
      // The first condition keeps an overlong first word from pushing an empty line before it.
      if (last > first && this.measureText(words.slice(first, end), fontPx, fontWeight) > maxW) {
        lines.push(words.slice(first, last));
        first = start;
      }
      last = end;
    }
    // Empty text still yields one empty line, so the maximum below has something to work on.
    lines.push(words.slice(first, last));
    return { lines, width: Math.max(...lines.map((each) => this.measureText(each, fontPx, fontWeight))) };
  }

  ellipsize(text: string, fontPx: number, maxW: number, fontWeight?: number): string {
    if (this.measureText(text, fontPx, fontWeight) <= maxW) return text;
    // Spreading splits by code points, so a surrogate pair is not cut in half. One letter stays,
    // even if too wide.
    const letters = [...text];
    while (letters.length > 1 && this.measureText(`${letters.join('')}…`, fontPx, fontWeight) > maxW) letters.pop();
    return `${letters.join('').trimEnd()}…`;
  }
}
