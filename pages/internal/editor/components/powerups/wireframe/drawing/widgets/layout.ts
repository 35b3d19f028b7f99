import { borderOf, borders, fillOf, fills } from '../pen/pieces.ts';
import { choice, prop } from '../props.ts';
import { widget } from '../widget.ts';

const layouts = ['none', 'horizontal', 'vertical', 'wrap'] as const;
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
    draw({ w, h, kids, rect }, { fill, border }, theme) {
      const { sw, ...outline } = borderOf(border, theme);
      const isDrawn = border !== 'none' || fill !== 'none' || theme.setSurface;
      // Whoever edits the screen finds an empty box again.
      if (!isDrawn && theme.edit && !kids) return rect(0.5, 0.5, w - 1, h - 1, { stroke: theme.soft, sw: 1, dash: '2 4', plain: true });
      if (!isDrawn) return;
      rect(sw / 2, sw / 2, w - sw, h - sw, { fill: theme.setSurface ?? fillOf(fill, theme), ...outline, sw });
    },
  }),
};
