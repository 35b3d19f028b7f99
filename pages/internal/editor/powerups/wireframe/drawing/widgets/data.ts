/*
 * Draws the widgets that show data: a table, bar, line and pie charts, a single figure and
 * key/value rows. The bar and line charts share one routine that draws the axis and returns the
 * scale, so their marks line up with the labels. The table computes its grid in one function that
 * serves both its grid description and its drawing, which keeps the cells where the description
 * says they are. Lists may be empty, uneven or negative, and the divisors and scales are guarded
 * for that. Texts carry the prop and index they came from.
 */
import { mixHex } from '#contract/powerups/design/colors.ts';
import { solidOf } from '../looks/colors.ts';
import type { NotePoint } from '../pen/notes.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { filledOutline, isLineLook, valueAxis } from '../pen/pieces.ts';
import { iconProp, prop } from '../props.ts';
import { type Sized, type WidgetGrid, widget } from '../widget.ts';

/**
 * The header keeps its 36 at any size. The 40 counts when a widget is fitted to its rows; in
 * drawing, the rows share whatever height there is.
 */
const [headH, rowH] = [36, 40];
const values = prop([18, 32, 24, 41, 36, 52], { series: true });
const labels = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'];

/** The edges of the columns: one more than there are. */
function edgesOf(count: number, w: number, widths: readonly number[]): number[] {
  // The widths count when there is one for each column and all are above 0; otherwise the columns
  // are equal. They are proportions, not units: [1, 1, 2] over 400 gives the edges 0, 100, 200 and
  // 400.
  const shares = widths.length === count && widths.every((share) => share > 0) ? widths : Array.from({ length: count }, () => 1);
  const whole = shares.reduce((sum, share) => sum + share, 0);
  const edges = [0];
  for (const share of shares) edges.push((edges.at(-1) as number) + (share / whole) * w);
  return edges;
}

/** How strong the accent is in the parts of a whole. */
const shades = [1, 0.68, 0.45, 0.28, 0.84, 0.56, 0.36];

/**
 * The part of the table's props that the grid needs. Rows may differ in length, and widths need
 * not match the columns.
 */
interface Table {
  columns: readonly string[];
  rows: readonly (readonly string[])[];
  widths: readonly number[];
}

/**
 * Body rows share the height below the header: 156 high with three rows gives 40 each. The header
 * entry has no i, and that is how the drawing tells it from a body row. The longest row or the
 * list of columns, whichever is greater, sets the count, so longer rows still get edges.
 */
function tableGrid({ w, h, props: { columns, rows, widths } }: Sized<Table>): WidgetGrid {
  const high = Math.max(0, h - headH) / Math.max(1, rows.length);
  const body = rows.map((_, i) => ({ y: headH + i * high, h: high, k: 'rows', i }));
  const count = Math.max(1, columns.length, ...rows.map((row) => row.length));
  return {
    rows: [{ y: 0, h: headH, k: 'columns' }, ...body],
    cols: edgesOf(count, w, widths),
    body: 'rows',
    header: 'columns',
    widths: 'widths',
  };
}

/** Draws the axis, and each label under its place; answers where the values stand. */
function drawAxes(
  pen: WidgetPen,
  numbers: readonly number[],
  names: readonly string[],
): { x: number; step: number; bottom: number; yOf(value: number): number } {
  // The labels need 24 below the axis; without them 8 is enough.
  const [top, bottom] = [8, pen.h - (names.length ? 24 : 8)];
  // The 0 covers an empty list, whose maximum would be -Infinity, and a list of negative values.
  const { x, max } = valueAxis(pen, Math.max(0, ...numbers), 0, top, bottom - top);
  pen.line(x, bottom, pen.w, bottom, { stroke: pen.theme.soft, sw: 1 });
  const step = (pen.w - x) / Math.max(1, numbers.length);
  // Labels beyond the last value have no place of their own and are dropped.
  for (const [i, name] of names.slice(0, numbers.length).entries()) {
    const look = { size: 10, anchor: 'middle', color: pen.theme.muted, maxW: step - 4, keepCase: true } as const;
    pen.text(x + (i + 0.5) * step, bottom + 13, name, { ...look, prop: { k: 'labels', i } });
  }
  // Negative values rest on the axis. With a bottom of 176, a top of 8 and a max of 60, a value of
  // 30 gives y 92.
  return { x, step, bottom, yOf: (value) => bottom - (Math.max(0, value) / max) * (bottom - top) };
}

export default {
  table: widget({
    label: 'Table',
    w: 560,
    h: 156,
    common: true,
    minW: 480,
    thumb: {
      w: 300,
      h: 116,
      props: {
        columns: ['Name', 'Role'],
        rows: [
          ['Mira', 'Design'],
          ['Jonas', 'Code'],
        ],
      },
    },
    props: {
      columns: ['Name', 'Role', 'Status'],
      rows: [
        ['Mira Lind', 'Designer', 'Active'],
        ['Jonas Weber', 'Developer', 'Away'],
        ['Aiko Mori', 'Writer', 'Active'],
      ],
      widths: prop([1, 1, 1], { auto: true, hidden: true }),
    },
    // Three rows need 36 + 3 * 40 = 156, the default height. An empty table keeps room for one
    // row.
    fit: ({ props: { rows } }) => headH + Math.max(1, rows.length) * rowH,
    grid: tableGrid,
    draw({ w, h, rect, line, text }, props, theme) {
      const { columns, rows } = props;
      const { cols, rows: places } = tableGrid({ w, h, props });
      rect(0, 0, w, h, { fill: theme.setSurface ?? theme.surface });
      const head = { fill: theme.fill, stroke: 'none', plain: true };
      // Inset by 1 so the outline of the table stays visible, with a radius that is smaller by the
      // same 1.
      rect(1, 1, w - 2, headH - 1, { ...head, r: Math.max(0, theme.radius - 1) });
      // Only its upper corners are round.
      rect(1, headH / 2, w - 2, headH / 2, { ...head, r: 0 });
      for (const place of places) {
        const { y, i } = place;
        const cells = (i === undefined ? columns : rows[i]) ?? [];
        const look = i === undefined ? { size: 12, weight: 700, color: theme.muted } : { size: 13, keepCase: true };
        if (i !== undefined) line(0, y, w, y, { stroke: theme.soft, sw: 1 });
        for (const [j, cell] of cells.entries()) {
          const [left = 0, right = w] = cols.slice(j, j + 2);
          // A header cell is addressed by its column alone, a body cell by row and column.
          const prop = i === undefined ? { k: 'columns', i: j } : { k: 'rows', i, j };
          // The text starts 14 in from the left edge and stops 6 short of the right one.
          text(left + 14, y + place.h / 2, cell, { ...look, maxW: right - left - 20, prop });
        }
      }
    },
  }),
  barchart: widget({
    label: 'Bar chart',
    w: 320,
    h: 200,
    common: true,
    minW: 160,
    tile: true,
    props: { values, labels },
    draw(pen, { values: numbers, labels: names }, theme) {
      const { x, step, bottom, yOf } = drawAxes(pen, numbers, names);
      // A bar takes 60% of its step, up to 40, so a few values don't become slabs.
      const wide = Math.min(40, step * 0.6);
      for (const [index, value] of numbers.entries()) {
        const y = yOf(value);
        const left = x + (index + 0.5) * step - wide / 2;
        pen.rect(left, y, wide, bottom - y, { r: Math.min(3, theme.radius), fill: theme.accent, ...filledOutline(theme) });
      }
    },
  }),
  linechart: widget({
    label: 'Line chart',
    w: 320,
    h: 200,
    minW: 160,
    tile: true,
    props: { values, labels },
    draw(pen, { values: numbers, labels: names }, theme) {
      const { x, step, bottom, yOf } = drawAxes(pen, numbers, names);
      const points = numbers.map((value, index): NotePoint => [x + (index + 0.5) * step, yOf(value)]);
      const [first, last] = [points[0], points.at(-1)];
      // Without values there is no first or last point to close the area on, so the axis stands
      // alone.
      if (!first || !last) return;
      // The area drops to the axis below both end points. It goes first, so the line and the dots
      // lie over it.
      pen.poly([[first[0], bottom], ...points, [last[0], bottom]], { fill: theme.accent, stroke: 'none', opacity: 0.15 });
      const stroke = isLineLook(theme) ? theme.line : theme.accent;
      pen.poly(points, { stroke, sw: 2, open: true });
      for (const [cx, cy] of points) pen.circle(cx, cy, 3, { fill: theme.bg, stroke, sw: 2 });
    },
  }),
  piechart: widget({
    label: 'Pie chart',
    w: 320,
    h: 180,
    minW: 160,
    tile: true,
    props: { values: prop([46, 28, 16, 10], { series: true }), labels: ['Direct', 'Search', 'Social', 'Other'] },
    draw({ w, h, path, circle, rect, text }, { values: numbers, labels: names }, theme) {
      // A negative value has no slice, so it counts as 0 in the total as well.
      const shares = numbers.map((value) => Math.max(0, value));
      const whole = shares.reduce((sum, share) => sum + share, 0);
      // Labels limit the radius to about a quarter of the width, which leaves the right side for
      // the legend. At 320 by 180 it is min(90, 80) - 4 = 76.
      const r = Math.max(4, Math.min(h / 2, w / (names.length ? 4 : 2)) - 4);
      const [cx, cy] = [names.length ? r + 4 : w / 2, h / 2];
      // Slices and legend both take their colour from here by index, so they match. After seven
      // entries the strengths repeat.
      const inkOf = (index: number) => mixHex(theme.bg, solidOf(theme.accent), shades[index % shades.length] as number);
      // A quarter turn back from the x axis, so the first slice starts at the top; the angles then
      // run clockwise, as y grows downwards.
      let angle = -Math.PI / 2;
      const at = (turn: number) => `${Math.round((cx + r * Math.cos(turn)) * 10) / 10} ${Math.round((cy + r * Math.sin(turn)) * 10) / 10}`;
      for (const [index, share] of shares.entries()) {
        // Dividing by 1 when all shares are 0 avoids NaN.
        const end = angle + (share / (whole || 1)) * 2 * Math.PI;
        // An arc that ends where it starts draws nothing, so a share that is the whole becomes a
        // circle.
        if (share === whole && whole) circle(cx, cy, r, { fill: inkOf(index), stroke: 'none' });
        else if (share)
          path(`M${cx} ${cy}L${at(angle)}A${r} ${r} 0 ${end - angle > Math.PI ? 1 : 0} 1 ${at(end)}Z`, {
            fill: inkOf(index),
            stroke: theme.bg,
            sw: 2,
          });
        angle = end;
      }
      // Drawn after the slices to cut out the middle, which turns the pie into a ring.
      circle(cx, cy, r * 0.55, { fill: theme.bg, stroke: 'none' });
      const row = Math.min(26, h / Math.max(1, names.length));
      for (const [i, name] of names.entries()) {
        // The legend is centred on the pie: four names in steps of 26 around 90 stand at 51, 77,
        // 103 and 129.
        const y = cy + (i - (names.length - 1) / 2) * row;
        rect(2 * r + 24, y - 5, 10, 10, { r: 2, fill: inkOf(i), stroke: 'none', plain: true });
        text(2 * r + 42, y, name, { size: 12, anchor: 'left', maxW: w - 2 * r - 44, keepCase: true, prop: { k: 'labels', i } });
      }
    },
  }),
  stat: widget({
    label: 'Stat',
    w: 200,
    h: 96,
    common: true,
    tile: true,
    minW: 150,
    props: {
      label: 'Revenue',
      value: '$24.5k',
      delta: '+12% vs last month',
      icon: iconProp('', { hint: 'optional glyph at the top right, e.g. dollar, user, chart' }),
    },
    draw({ w, h, rect, icon: drawIcon, text }, { label, value, delta, icon: name }, { setSurface, muted }) {
      rect(0, 0, w, h, { fill: setSurface });
      if (name) drawIcon(name, w - 36, 12, 20);
      // With an icon the label ends at w - 44, which is 8 before the icon.
      text(16, 22, label, { size: 12, color: muted, maxW: w - (name ? 60 : 32) });
      text(16, h / 2 + 4, value, { size: 28, weight: 700, maxW: w - 32, keepCase: true });
      text(16, h - 16, delta, { size: 11, color: muted, maxW: w - 32, keepCase: true });
    },
  }),
  keyvalue: widget({
    label: 'Key / value rows',
    w: 280,
    h: 120,
    props: {
      rows: [
        ['Subtotal', '$42.00'],
        ['Shipping', '$3.50'],
        ['Total', '$45.50'],
      ],
    },
    fit: ({ props: { rows } }) => Math.max(1, rows.length) * rowH,
    grid({ w, h, props: { rows } }) {
      // Must stay the same as the height in draw, or the described rows would part from the drawn
      // ones.
      const high = h / Math.max(1, rows.length);
      return { rows: rows.map((_, i) => ({ y: i * high, h: high, k: 'rows', i })), cols: [0, w / 2, w], body: 'rows', fixedCols: true };
    },
    draw({ w, h, line, text }, { rows }, theme) {
      const high = h / Math.max(1, rows.length);
      // The defaults let a row with a missing key or value be drawn as empty text.
      for (const [i, [key = '', value = '']] of rows.entries()) {
        const middle = (i + 0.5) * high;
        // The last row is set apart by weight and by a stronger key colour, as a total would be.
        const isLast = i === rows.length - 1;
        const look = { size: 13, maxW: w / 2, keepCase: true };
        if (i) line(0, i * high, w, i * high, { stroke: theme.soft, sw: 1 });
        const color = isLast ? theme.text : theme.muted;
        text(0, middle, key, { ...look, color, weight: isLast ? 700 : 400, prop: { k: 'rows', i, j: 0 } });
        text(w, middle, value, { ...look, weight: isLast ? 700 : 500, anchor: 'end', prop: { k: 'rows', i, j: 1 } });
      }
    },
  }),
};
