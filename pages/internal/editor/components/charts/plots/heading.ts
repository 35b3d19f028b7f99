/*
 * Lays out the title and the legend of a chart and works out the box that stays free for the plot.
 * Both headings cut texts to guessed widths, turn legends into entries of known width, and place
 * those as a dot with a label. One stacks centred legend lines at the bottom; the other puts a
 * column on the right and falls back to the first in a narrow box. Sizes are clamped to at least
 * 1, so a tiny chart still gets a positive box.
 */
import type { Box } from '#common/utils/geometry.ts';
import { type ChartMark, chartDisc, fittingText, guessedTextWidth, type Series } from './marks.ts';

const margin = 14;

type Size = Readonly<Pick<Box, 'width' | 'height'>>;

/** The marks around a chart, with the box that they leave. */
export type Heading = (size: Size, title: string, legends: readonly Series[], fontSize: number) => { marks: ChartMark[]; box: Box };

/** The title above a chart and the legend below it. */
export const titleAndLegend: Heading = ({ width, height }, title, legends, fontSize) => {
  const inner = Math.max(1, width - 2 * margin);
  const lineHeight = fontSize * 1.5;
  const marks = titleMarks(title, inner, fontSize);
  // The legend takes about a fifth of the height but at least one line: 300 high at font size 12
  // gives 60 / 18, so 3 lines.
  const lines = legendLines(legends, inner, Math.max(1, Math.floor(height / 5 / lineHeight)), fontSize);
  const top = margin + (title ? fontSize * 2 : 0);
  const bottom = height - margin - lines.length * lineHeight;
  for (const [index, line] of lines.entries()) {
    // Each entry's width ends in a gap of one font size. Starting the sum at minus that gap
    // centres only what is visible.
    const x = (width - line.reduce((sum, entry) => sum + entry.width, -fontSize)) / 2;
    marks.push(...entryMarks(line, x, bottom + (index + 0.75) * lineHeight, fontSize));
  }
  return { marks, box: { x: margin, y: top, width: inner, height: Math.max(1, bottom - top - (lines.length > 0 ? 4 : 0)) } };
};

/** The heading of a round chart, whose corners are empty: in a wide box the legend stands beside it, and a short title in a corner. */
export const titleAndColumn: Heading = (size, title, legends, fontSize) => {
  const { width, height } = size;
  if (width < height * 1.2) return titleAndLegend(size, title, legends, fontSize);
  const [inner, lineHeight] = [width - 2 * margin, fontSize * 1.5];
  const most = Math.max(1, Math.floor((height - 2 * margin) / lineHeight) - 2);
  // One row is kept for the count: with room for 7 and 10 legends, 6 are shown and then "+4".
  const shown = legends.length > most ? legends.slice(0, most - 1) : legends;
  const entries = shown.map(({ legend, color }) => entryOf(fittingText(legend, inner / 4, fontSize), fontSize, color));
  if (shown.length < legends.length) entries.push(entryOf(`+${legends.length - shown.length}`, fontSize));
  const column = Math.max(0, ...entries.map((entry) => entry.width));
  const top = (height - entries.length * lineHeight) / 2;
  // The widest entry's trailing gap is moved to the front, so its text ends at the margin and the
  // gap separates dot and plot.
  const left = width - margin - column + fontSize;
  const legend = entries.flatMap((entry, index) => entryMarks([entry], left, top + (index + 0.5) * lineHeight, fontSize));
  const room = Math.max(1, inner - column);
  // With a room of 272 and font size 12 the limit is 100, so a title of 12 characters (about 93)
  // leaves the plot its full height.
  const isInCorner = guessedTextWidth(title, fontSize * 1.2) < room / 2 - fontSize * 3;
  const y = margin + (title && !isInCorner ? fontSize * 2 : 0);
  return {
    marks: [...titleMarks(title, inner, fontSize), ...legend],
    box: { x: margin, y, width: room, height: Math.max(1, height - margin - y) },
  };
};

const titleMarks = (title: string, room: number, fontSize: number): ChartMark[] =>
  title ? [{ text: fittingText(title, room, fontSize * 1.2), x: margin, y: margin + fontSize * 0.6, anchor: 'start', isTitle: true }] : [];

/** Entries in a row, each after its dot. */
function entryMarks(line: readonly Entry[], start: number, y: number, fontSize: number): ChartMark[] {
  let x = start;
  return line.flatMap(({ text, color, width }) => {
    const dot: ChartMark[] = color ? [{ part: 'legend', d: chartDisc(x + fontSize * 0.35, y, fontSize * 0.35), fill: color }] : [];
    const label: ChartMark = { text, x: x + fontSize, y, anchor: 'start' };
    x += width;
    return [...dot, label];
  });
}

type Entry = { readonly text: string; readonly color: string; readonly width: number };

const entryOf = (text: string, fontSize: number, color = ''): Entry => ({
  text,
  color,
  width: guessedTextWidth(text, fontSize) + 2 * fontSize,
});

/** The lines of the legend. Entries that find no room are counted at the end. */
function legendLines(legends: readonly Series[], room: number, mostLines: number, fontSize: number): Entry[][] {
  const lines: Entry[][] = [];
  let left = 0;
  for (const [index, { legend, color }] of legends.entries()) {
    const entry = entryOf(fittingText(legend, room - 2 * fontSize, fontSize), fontSize, color);
    if (entry.width > left && lines.length === mostLines) {
      // The last entry gives way to the count and so is counted too: if index 6 of 10 does not
      // fit, entry 5 becomes "+5".
      lines.at(-1)?.splice(-1, 1, entryOf(`+${legends.length - index + 1}`, fontSize));
      break;
    }
    if (entry.width > left) {
      lines.push([]);
      // The gap after a line's last entry may run over the edge, hence the extra font size.
      left = room + fontSize;
    }
    lines.at(-1)?.push(entry);
    left -= entry.width;
  }
  return lines;
}
