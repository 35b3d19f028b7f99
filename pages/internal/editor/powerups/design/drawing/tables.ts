/*
 * Draws a table as layers of SVG markup: background, header band, stripes and cell texts inside a
 * clipped group, then the grid and frame outside it. Row height and column edges are worked out
 * first, and bands, texts and rules are all placed from them. Cell texts are wrapped by the shared
 * text layout and cut to the lines that fit a row. Clip path and paints go into the drawing's
 * `defs`, under ids derived from the table.
 */
import type { ElementOf } from '#contract/powerups/design.ts';
import { type DrawingContext, idOf } from './drawing.ts';
import { type Attributes, joinMarkup, type Markup, none, path, tag } from './markup.ts';
import { shapeMarkup } from './outlines.ts';
import { painted } from './paint.ts';
import { labelSvg, shortenedLabel } from './text/label.ts';
import { layoutText } from './text/layout.ts';

/** The padding at both sides of a cell's text, as a share of its font size. */
export const cellPadding = 0.6;

export const cellLines = (text: string, w: number, look: Readonly<{ font: string; size: number; weight: number }>): string[] =>
  layoutText({ ...cellText, ...look, id: '', text, w }).lines.map(({ t }) => t);

/** Rows of one height, with as much of each cell's text as there is room for. */
export function tableSvg(table: ElementOf<'table'>, drawing: DrawingContext): Markup {
  const { x, y, w, h, rows, header = true, widths = [], radius, stroke, sw = 1, size, font, align, stripe } = table;
  // The longest row sets the columns; at least one remains for a table without rows.
  const count = Math.max(1, ...rows.map(({ length }) => length));
  // A column without a width counts as 1: widths [2] for three columns over w = 400 put the edges
  // at 0, 200, 300 and 400 from x.
  const shares = Array.from({ length: count }, (_, column) => widths[column] ?? 1);
  const whole = shares.reduce((sum, share) => sum + share, 0);
  const edges = [x];
  for (const share of shares) edges.push((edges.at(-1) ?? x) + (share / whole) * w);
  const [row, clip, pad] = [h / Math.max(1, rows.length), idOf(drawing, table, 'tb'), size * cellPadding];
  drawing.defs.push(tag('clipPath', { id: clip }, shapeMarkup('rect', x, y, w, h, radius)));
  const band = (index: number, look: Attributes) => tag('rect', { x, y: y + index * row, width: w, height: row, ...look });
  const headLook = { fill: table.headFill, id: idOf(drawing, table, 'th'), box: { x, y, w, h: row } };
  const head = header && rows.length > 0 ? painted((look) => band(0, look), headLook, drawing.defs) : none;
  // Under a header the count starts at the first body row, so rows 2, 4 and so on are striped;
  // without one, rows 1, 3 and so on. The header itself gives -1 % 2 = -1 and stays plain.
  const stripes = stripe ? rows.flatMap((_, index) => ((header ? index - 1 : index) % 2 === 1 ? band(index, { fill: stripe }) : [])) : [];

  const cells = rows.flatMap((cellsOfRow, index) =>
    cellsOfRow.flatMap((text, column) => {
      const [left, right] = [(edges[column] ?? x) + pad, (edges[column + 1] ?? x) - pad];
      const isHead = header && index === 0;
      const weight = isHead ? 700 : 400;
      const room = Math.max(1, right - left);
      const lines = cellLines(text, room, { font, size, weight });
      // A row of 60 at size 16 holds floor(60 / 20) = 3 lines; a lower row still shows one.
      const count = Math.max(1, Math.floor(row / (size * 1.25)));
      const shown = lines.slice(0, count);
      // All that is left over is joined into the last visible line before it is shortened, so the
      // ellipsis stands for the whole rest.
      if (lines.length > count) shown[count - 1] = shortenedLabel(lines.slice(count - 1).join(' '), room, { font, size, weight });
      const look = { font, size, weight, color: isHead ? table.headColor : table.color, anchor: anchors[align], mid: true };
      const at = { left, center: (left + right) / 2, right }[align];
      // Centres the block of lines in its row: three lines at size 16 lie at -20, 0 and +20 from
      // the middle.
      return shown.map((words, line) => labelSvg(words, at, y + (index + 0.5) * row + (line - (shown.length - 1) / 2) * size * 1.25, look));
    }),
  );

  const rules = [
    ...rows.slice(1).map((_, index) => path('M', x, y + (index + 1) * row, 'H', x + w)),
    ...edges.slice(1, -1).map((edge) => path('M', edge, y, 'V', y + h)),
  ];
  const lines = { fill: 'none', stroke, 'stroke-width': sw };
  return joinMarkup([
    tag(
      'g',
      { 'clip-path': `url(#${clip})` },
      painted(
        (look) => tag('rect', { x, y, width: w, height: h, ...look }),
        { fill: table.fill, id: idOf(drawing, table, 'tg'), box: table },
        drawing.defs,
      ),
      head,
      ...stripes,
      ...cells,
    ),
    stroke && sw ? joinMarkup([tag('path', { d: rules.join(' '), ...lines }), shapeMarkup('rect', x, y, w, h, radius, lines)]) : none,
  ]);
}

const anchors = { left: 'start', center: 'middle', right: 'end' } as const;
const cellText = { type: 'text', x: 0, y: 0, h: 1, color: '', align: 'left', lh: 1.25 } as const;
