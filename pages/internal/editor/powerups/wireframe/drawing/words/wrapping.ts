import { wordsIn } from '#common/utils/line-ends.ts';
import { lastWithin, lineH, type Measured, reaches, textWidth } from './measure.ts';
import { richRuns, type StyledRun } from './rich-text.ts';

/** The words in lines that are no wider than the room, except where a single word is. */
export function wrapText(words: string, size: number, maxW: number, theme?: Measured, isCased?: boolean): string[] {
  return linesOf(words, reaches([{ t: words }], size, theme, isCased), maxW).map(([start, end]) => words.slice(start, end));
}

/** Words with marks in lines that are no wider than the room. */
export function richWrap(markup: string, size: number, maxW: number, theme?: Measured, isCased?: boolean, isBold?: boolean): StyledRun[][] {
  const runs = richRuns(markup);
  const ends = reaches(isBold ? runs.map(inBold) : runs, size, theme, isCased);
  return linesOf(runs.map(({ t }) => t).join(''), ends, maxW).map(([start, end]) => cut(runs, start, end));
}

const inBold = (run: StyledRun): StyledRun => ({ ...run, b: true });

/** How high a paragraph is when all of it shows. A heading is bold, and in capitals where the theme has them. */
export const paragraphH = (markup: string, size: number, maxW: number, theme?: Measured, isHeading?: boolean): number =>
  richWrap(markup, size, maxW, theme, isHeading, isHeading).length * lineH(size, theme);

/** Cuts a line to the room that there is for it, and ends it with "…" in any case. */
export function richFit(
  line: readonly StyledRun[],
  size: number,
  maxW: number,
  theme?: Measured,
  isCased?: boolean,
  isBold?: boolean,
): StyledRun[] {
  const ends = reaches(isBold ? line.map(inBold) : line, size, theme, isCased);
  const room = maxW - textWidth('…', size, theme, isCased, isBold);
  if ((ends[1] ?? 0) > room) return [];
  const words = line.map(({ t }) => t).join('');
  const kept = cut(line, 0, words.slice(0, lastWithin(ends, room)).trimEnd().length);
  const last = kept.pop();
  return last ? [...kept, { ...last, t: `${last.t}…` }] : [];
}

function cut(runs: readonly StyledRun[], start: number, end: number): StyledRun[] {
  const pieces: StyledRun[] = [];
  let at = 0;
  for (const run of runs) {
    const t = run.t.slice(Math.max(0, start - at), Math.max(0, end - at));
    if (t) pieces.push({ ...run, t });
    at += run.t.length;
  }
  return pieces;
}

type Stretch = readonly [start: number, end: number];

/** White space at a wrap belongs to neither line; within a line it stays as it was typed. */
function linesOf(words: string, ends: readonly number[], maxW: number): Stretch[] {
  const lines: Stretch[] = [];
  const reach = (index: number) => ends[index] as number;
  let at = 0;
  for (const paragraph of words.trimEnd().split('\n')) {
    let start = at;
    let end = -1;
    for (const [from, to] of wordsIn(paragraph)) {
      // What was measured as one text fits into just that width.
      if (end !== -1 && reach(at + to) - reach(start) > maxW + 0.001) {
        lines.push([start, end]);
        start = at + from;
      }
      end = at + to;
    }
    if (end !== -1) lines.push([start, end]);
    else if (at > 0) lines.push([at, at]);
    at += paragraph.length + 1;
  }
  return lines;
}
