/*
 * Defines the box, a container for other widgets, together with the layout props a container
 * offers. The box paints its border and background, if it has them. While it is edited and still
 * empty, it also shows dashed guides made from the same gap and padding.
 */
import type { Pen } from '../pen/pen.ts';
import { borderOf, borders, fillOf, fills } from '../pen/pieces.ts';
import { choice, prop } from '../props.ts';
import { widget } from '../widget.ts';

const layouts = ['none', 'horizontal', 'vertical', 'wrap'] as const;
/**
 * Paired with the layouts by position, so both lists must keep the same order and length.
 */
const labels = ['Free', 'Row', 'Column', 'Wrapping rows'];

/** How a container places what it holds; "none" leaves everything where it was put. */
export const STACK_PROPS = {
  layout: choice(layouts, { d: 'vertical', labels }),
  gap: prop(16, { min: 0, max: 200 }),
  pad: prop(16, { min: 0, max: 200, label: 'Padding' }),
  align: choice(['start', 'center', 'end', 'stretch'], { labels: ['Start', 'Centre', 'End', 'Stretch'] }),
  sizing: choice(['fixed', 'hug'], { labels: ['Fixed', 'As its content'] }),
  minH: prop(0, { min: 0, auto: true, label: 'Least height' }),
};

/**
 * Columns and rows of the sample slots. "none" has no entry, so it must be ruled out before
 * drawSlots is called.
 */
const slots = { horizontal: [3, 1], vertical: [1, 3], wrap: [2, 2] } as const;

function drawSlots({ w, h, rect, theme }: Pen, layout: keyof typeof slots, gap: number, pad: number): void {
  const [columns, rows] = slots[layout];
  // What padding and gaps leave is shared equally: 320 wide with both at 16 and three columns
  // gives (320 - 32 - 32) / 3, about 85.3.
  const wide = (w - 2 * pad - (columns - 1) * gap) / columns;
  const high = (h - 2 * pad - (rows - 1) * gap) / rows;
  const look = { r: Math.min(theme.radius, 4), stroke: theme.soft, sw: 1, dash: '4 4', plain: true };
  for (let index = 0; index < columns * rows; index++) {
    // The remainder gives the column and the whole quotient the row: with two columns, index 3
    // lands in column 1 of row 1.
    rect(pad + (index % columns) * (wide + gap), pad + Math.floor(index / columns) * (high + gap), wide, high, look);
  }
}

export default {
  box: widget({
    label: 'Box',
    w: 320,
    h: 200,
    common: 'always',
    stack: true,
    lift: true,
    hint: 'holds other widgets; draws nothing without a border and a fill',
    props: {
      ...STACK_PROPS,
      layout: choice(layouts, { labels }),
      fill: choice(fills, { label: 'Background', follows: { fill: 'light' } }),
      border: choice(borders, { d: 'thin' }),
    },
    presets: [
      { id: 'row', label: 'Row', w: 320, h: 72, props: { layout: 'horizontal', align: 'center' } },
      { id: 'column', label: 'Column', w: 240, h: 240, props: { layout: 'vertical' } },
    ],
    clipRadius: (_, theme) => theme.radius,
    draw(pen, { fill, border, layout, gap, pad }, theme) {
      const { w, h, kids, rect } = pen;
      const { sw, ...outline } = borderOf(border, theme);
      const isDrawn = border !== 'none' || fill !== 'none' || theme.setSurface !== undefined;
      // Moved in by half the stroke, since a stroke is centred on its edge: with a width of 2 the
      // shape starts at 1 and is 2 smaller, and so stays inside the box.
      if (isDrawn) rect(sw / 2, sw / 2, w - sw, h - sw, { fill: theme.setSurface ?? fillOf(fill, theme), ...outline, sw });
      if (!theme.edit || kids) return;
      // Whoever edits the screen finds an empty box again, and sees how it will place things.
      if (layout !== 'none') drawSlots(pen, layout, gap, pad);
      else if (!isDrawn) rect(0.5, 0.5, w - 1, h - 1, { stroke: theme.soft, sw: 1, dash: '2 4', plain: true });
    },
  }),
};
