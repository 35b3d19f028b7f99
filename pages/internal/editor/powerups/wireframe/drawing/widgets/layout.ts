/*
 * Paints the widgets that divide up a wireframe: two containers, a row of dashed columns and a
 * dividing line with optional words. Both containers spread the same placement properties into
 * their own, so a change to that set reaches both. The draw methods here paint surfaces, lines and
 * hints, and do not position what a container holds. While editing, an empty box also passes its
 * layout, gap and padding on to a helper that sketches dashed slots.
 */
import { clamp } from '#contract/clamp.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { borderOf, borders, fills, paintByName } from '../pen/pieces.ts';
import { choiceProp, prop } from '../props.ts';
import { widget } from '../widget.ts';

/**
 * The labels below follow the same order as these names, so a new layout needs its label at the
 * same index.
 */
const layouts = ['none', 'horizontal', 'vertical', 'wrap'] as const;
const labels = ['Free', 'Row', 'Column', 'Wrapping rows'];

/** How a container places what it holds; "none" leaves everything where it was put. */
export const STACK_PROPS = {
  layout: choiceProp(layouts, { d: 'vertical', labels }),
  gap: prop(16, { min: 0, max: 200 }),
  pad: prop(16, { min: 0, max: 200, label: 'Padding' }),
  align: choiceProp(['start', 'center', 'end', 'stretch'], { labels: ['Start', 'Centre', 'End', 'Stretch'] }),
  sizing: choiceProp(['fixed', 'hug'], { labels: ['Fixed', 'As its content'] }),
  minH: prop(0, { min: 0, auto: true, label: 'Least height' }),
};

/**
 * Columns and rows to sketch per layout. There is no entry for "none", so callers must rule that
 * out first.
 */
const slots = { horizontal: [3, 1], vertical: [1, 3], wrap: [2, 2] } as const;

function drawSlots({ w, h, rect, theme }: WidgetPen, layout: keyof typeof slots, gap: number, pad: number): void {
  const [columns, rows] = slots[layout];
  // Padding on both sides and the gaps between slots come off before dividing. A 320 by 200 box in
  // "wrap" with gap and padding of 16 gives (320 - 32 - 16) / 2 = 136 wide and 76 high.
  const wide = (w - 2 * pad - (columns - 1) * gap) / columns;
  const high = (h - 2 * pad - (rows - 1) * gap) / rows;
  const look = { r: Math.min(theme.radius, 4), stroke: theme.soft, sw: 1, dash: '4 4', plain: true };
  for (let index = 0; index < columns * rows; index++) {
    // The remainder picks the column and the quotient the row. In that example index 3 lands in
    // column 1, row 1, at x 168 and y 108.
    rect(pad + (index % columns) * (wide + gap), pad + Math.floor(index / columns) * (high + gap), wide, high, look);
  }
}

/**
 * Shared by the header height, the rule and the title's middle, which have to move together.
 */
const panelHead = 40;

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
      layout: choiceProp(layouts, { labels }),
      fill: choiceProp(fills, { label: 'Background', follows: { fill: 'light' } }),
      border: choiceProp(borders, { d: 'thin' }),
    },
    presets: [
      { id: 'row', label: 'Row', w: 320, h: 72, props: { layout: 'horizontal', align: 'center' } },
      { id: 'column', label: 'Column', w: 240, h: 240, props: { layout: 'vertical' } },
    ],
    clipRadius: (_, theme) => theme.radius,
    draw(pen, { fill, border, layout, gap, pad }, theme) {
      const { w, h, kids, rect } = pen;
      // The stroke width is taken out of the outline because the rectangle is inset by half of it,
      // which keeps the whole stroke within w by h.
      const { sw, ...outline } = borderOf(border, theme);
      // A surface set by the theme counts as drawn, even with no border and no fill.
      const isDrawn = border !== 'none' || fill !== 'none' || theme.setSurface !== undefined;
      if (isDrawn) rect(sw / 2, sw / 2, w - sw, h - sw, { fill: theme.setSurface ?? paintByName(fill, theme), ...outline, sw });
      if (!theme.edit || kids) return;
      // Editors have to find an empty box again, and to see how it will place things.
      if (layout !== 'none') drawSlots(pen, layout, gap, pad);
      else if (!isDrawn) rect(0.5, 0.5, w - 1, h - 1, { stroke: theme.soft, sw: 1, dash: '2 4', plain: true });
    },
  }),
  panel: widget({
    label: 'Panel',
    w: 320,
    h: 220,
    stack: true,
    lift: true,
    props: { title: 'Section title', ...STACK_PROPS },
    header: () => panelHead,
    clipRadius: (_, theme) => theme.radius,
    draw({ w, h, rect, line, text }, { title, ...props }, theme) {
      // This widget does not declare a shadow itself, so its presence is tested before it is read.
      const isLifted = 'shadow' in props && props.shadow !== 'none';
      rect(0, 0, w, h, { fill: theme.setSurface ?? (isLifted ? theme.surface : 'none') });
      line(0, panelHead, w, panelHead, { stroke: theme.soft, sw: 1 });
      text(14, panelHead / 2, title, { weight: 700, maxW: w - 28 });
    },
  }),
  columns: widget({
    label: 'Columns',
    w: 480,
    h: 160,
    props: { count: 3, gap: 16 },
    draw({ w, h, rect }, { count, gap }, { fill, soft }) {
      // At least one column remains, so the division below cannot be by zero.
      const shown = clamp(Math.round(count), 1, 8);
      const wide = (w - gap * (shown - 1)) / shown;
      for (let index = 0; index < shown; index++) rect(index * (wide + gap), 0, wide, h, { fill, stroke: soft, sw: 1, dash: '4 3' });
    },
  }),
  divider: widget({
    label: 'Divider',
    w: 240,
    h: 16,
    common: true,
    props: { label: '' },
    draw({ w, h, line, text, textWidth }, { label }, { soft, muted }) {
      // Leaves 8 free on either side of the words. Words 44 wide open a gap of 60, so at w 240 the
      // line stops at 90 and resumes at 150. The size measured must stay equal to the size drawn.
      const open = label ? textWidth(label, 11) + 16 : 0;
      const look = { stroke: soft, sw: 1 };
      if (!open) return line(0, h / 2, w, h / 2, look);
      line(0, h / 2, (w - open) / 2, h / 2, look);
      line((w + open) / 2, h / 2, w, h / 2, look);
      text(w / 2, h / 2, label, { size: 11, color: muted, anchor: 'middle' });
    },
  }),
};
