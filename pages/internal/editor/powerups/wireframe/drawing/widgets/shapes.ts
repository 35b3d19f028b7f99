/*
 * Draws round shapes and small numbered markers, with their words centred inside. The ellipse and
 * the circle share their properties and one drawing function, and differ only in the size they
 * pass to it: the full widget, or a square of its shorter side. The marker does its own drawing,
 * as its text grows with its size.
 */
import type { WireframeTheme } from '../looks/themes.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { type BorderName, borderOf, borders, type FillName, fills, paintByName } from '../pen/pieces.ts';
import { choiceProp } from '../props.ts';
import { widget } from '../widget.ts';
import { paragraphH } from '../words/wrapping.ts';

const shapeProps = {
  text: '',
  fill: choiceProp(fills, { label: 'Background', follows: { fill: 'light' } }),
  border: choiceProp(borders, { d: 'thin' }),
};

/** An ellipse with its words in the box that it holds. */
function drawRound(
  pen: WidgetPen,
  wide: number,
  high: number,
  { text, fill, border }: { text: string; fill: FillName; border: BorderName },
  theme: WireframeTheme,
) {
  const { w, h } = pen;
  const outline = borderOf(border, theme);
  // The stroke straddles the path, so its width comes off before halving, which keeps the outline
  // inside the given size. The minimum of 2 prevents a negative radius in a tiny widget.
  const [rx, ry] = [wide, high].map((side) => Math.max(2, (side - outline.sw) / 2)) as [number, number];
  pen.ellipse(w / 2, h / 2, rx, ry, { fill: paintByName(fill, theme), ...outline });
  // The largest box in an ellipse measures about 1.414 times each radius; 1.4 stays just within
  // it. A radius of 80 gives words 112 of width.
  const [inW, inH] = [1.4 * rx, 1.4 * ry];
  // The box for the words is no higher than they need, so centring it centres them, and it is
  // capped where they would leave the ellipse.
  const textH = Math.min(inH, paragraphH(text, 13, inW, theme));
  const color = fill === 'accent' ? theme.accentText : theme.text;
  pen.lines((w - inW) / 2, (h - textH) / 2, inW, textH, text, { size: 13, anchor: 'middle', color, keepCase: true });
}

export default {
  ellipse: widget({
    label: 'Ellipse',
    w: 160,
    h: 96,
    common: 'always',
    props: shapeProps,
    draw: (pen, props, theme) => drawRound(pen, pen.w, pen.h, props, theme),
  }),
  circle: widget({
    label: 'Circle',
    w: 96,
    h: 96,
    lift: true,
    props: shapeProps,
    draw(pen, props, theme) {
      const side = Math.min(pen.w, pen.h);
      drawRound(pen, side, side, props, theme);
    },
  }),
  marker: widget({
    label: 'Annotation marker',
    w: 28,
    h: 28,
    fixed: true,
    props: { text: '1', shape: choiceProp(['circle', 'square']), fill: choiceProp(['accent', 'light', 'none'], { label: 'Background' }) },
    draw({ w, h, rect, circle, text: write }, { text, shape, fill }, theme) {
      const d = Math.min(w, h);
      const paint = { fill: paintByName(fill, theme), stroke: fill === 'accent' ? 'none' : theme.line, sw: 1.5 };
      // Takes off the stroke width, so the outline ends at the edge: a 28 marker gets a side of
      // 26.5.
      const side = d - 1.5;
      if (shape === 'square') rect((w - side) / 2, (h - side) / 2, side, side, { r: Math.min(6, d / 4), ...paint });
      else circle(w / 2, h / 2, side / 2, paint);
      const color = fill === 'accent' ? theme.accentText : theme.text;
      // Text scales with the marker, about 12.9 at 28, but does not go below 9.
      write(w / 2, h / 2, text, { anchor: 'middle', size: Math.max(9, 0.46 * d), weight: 700, color, maxW: d - 4, keepCase: true });
    },
  }),
};
