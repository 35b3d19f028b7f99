import type { Box } from '../../../../common/utils/geometry.ts';
import { disc, type Mark, type Series, shortened, textWidth } from './marks.ts';

const margin = 14;

/** The title above a chart and the legend below it, with the box that they leave. */
export function titleAndLegend(
  { width, height }: Readonly<Pick<Box, 'width' | 'height'>>,
  title: string,
  legends: readonly Series[],
  fontSize: number,
): { marks: Mark[]; box: Box } {
  const inner = Math.max(1, width - 2 * margin);
  const lineHeight = fontSize * 1.5;
  const marks: Mark[] = [];
  if (title)
    marks.push({ text: shortened(title, inner, fontSize * 1.2), x: margin, y: margin + fontSize * 0.6, anchor: 'start', isTitle: true });
  const lines = legendLines(legends, inner, Math.max(1, Math.floor(height / 5 / lineHeight)), fontSize);
  const top = margin + (title ? fontSize * 2 : 0);
  const bottom = height - margin - lines.length * lineHeight;
  for (const [index, line] of lines.entries()) {
    let x = (width - line.reduce((sum, entry) => sum + entry.width, -fontSize)) / 2;
    const y = bottom + (index + 0.75) * lineHeight;
    for (const { text, color, width } of line) {
      if (color) marks.push({ part: 'legend', d: disc(x + fontSize * 0.35, y, fontSize * 0.35), fill: color });
      marks.push({ text, x: x + fontSize, y, anchor: 'start' });
      x += width;
    }
  }
  return { marks, box: { x: margin, y: top, width: inner, height: Math.max(1, bottom - top - (lines.length > 0 ? 4 : 0)) } };
}

type Entry = { readonly text: string; readonly color: string; readonly width: number };

/** Those that find no room are counted at the end. */
function legendLines(legends: readonly Series[], room: number, mostLines: number, fontSize: number): Entry[][] {
  const entryOf = (text: string, color = '') => ({ text, color, width: textWidth(text, fontSize) + 2 * fontSize });
  const lines: Entry[][] = [];
  let left = 0;
  for (const [index, { legend, color }] of legends.entries()) {
    const entry = entryOf(shortened(legend, room - 2 * fontSize, fontSize), color);
    if (entry.width > left && lines.length === mostLines) {
      lines.at(-1)?.splice(-1, 1, entryOf(`+${legends.length - index + 1}`));
      break;
    }
    if (entry.width > left) {
      lines.push([]);
      left = room + fontSize;
    }
    lines.at(-1)?.push(entry);
    left -= entry.width;
  }
  return lines;
}
