/*
 * Draws one design element as an SVG group. The type picks the code that draws the content, while
 * turn, mirroring, opacity and shadow go on the group around it, so shapes are laid out here as if
 * they stood upright. Shadows and fills get ids made from the element's own, and share the
 * drawing's list of definitions.
 */
import type { DesignElement, ElementOf, ElementShadow } from '#contract/powerups/design.ts';
import { chartSvg } from './charts/chart.ts';
import { clipSvg } from './clips.ts';
import { qrSvg, withModules } from './codes.ts';
import { type DrawingContext, idOf } from './drawing.ts';
import { iconElementSvg } from './icons.ts';
import { lineDashes, lineElementSvg } from './lines.ts';
import { mapSvg } from './maps.ts';
import { joinMarkup, type Markup, tag } from './markup.ts';
import { drawnBox, shadowFilter, shapeMarkup } from './outlines.ts';
import { painted } from './paint.ts';
import { imageSvg } from './pictures.ts';
import { SHAPES } from './shapes.ts';
import { tableSvg } from './tables.ts';
import { textSvg } from './text/draw-text.ts';

/** One element in a group that carries its id. What it needs besides joins the definitions of the drawing. */
export function elSvg(element: DesignElement, drawing: DrawingContext): Markup {
  const { id, op, shadow } = element;
  // Filter and transform sit on the same group, so the filter works in the element's turned and
  // mirrored space. That is why the offset goes through asOnPage first.
  const filter = shadow && shadowFilter(asOnPage(shadow, element), idOf(drawing, element, 'sh'), drawing.defs, drawnBox(element));
  return tag('g', { 'data-id': id, transform: transformOf(element), opacity: op, filter }, contentOf(element, drawing));
}

function contentOf(element: DesignElement, drawing: DrawingContext): Markup {
  switch (element.type) {
    case 'text':
      return textSvg(element, drawing);
    case 'shape':
      return shapeSvg(element, drawing);
    case 'image':
      return imageSvg(element, drawing);
    case 'line':
      return lineElementSvg(element);
    case 'icon':
      return iconElementSvg(element);
    case 'chart':
      return chartSvg(element);
    case 'table':
      return tableSvg(element, drawing);
    case 'qr':
      return qrSvg(withModules(element));
    case 'map':
      return mapSvg(element, drawing);
    case 'clip':
      return clipSvg(element, drawing);
  }
}

function shapeSvg(element: ElementOf<'shape'>, drawing: DrawingContext): Markup {
  const { shape, x, y, w, h, radius, fill, stroke, sw = 2, dash } = element;
  // An own key is asked for, since a name such as "constructor" would otherwise find something
  // inherited.
  const kind = Object.hasOwn(SHAPES, shape) ? SHAPES[shape] : undefined;
  // A dotted line has dashes of length 0, "0 4" for a width of 2, which show only because round
  // caps give them a body.
  const border = {
    stroke,
    'stroke-width': sw,
    'stroke-linejoin': 'round',
    'stroke-dasharray': lineDashes(dash, sw),
    'stroke-linecap': dash === 'dotted' && 'round',
  };
  // The paths of most kinds are moved into place, and what fills them along with them.
  const isMoved = kind !== undefined && shape !== 'rect' && shape !== 'ellipse';
  // Without a colour or with a width of 0 there is no border at all; the default of 2 replaces
  // only a missing width.
  const look = { fill, id: idOf(drawing, element, 'f'), box: element, isMoved, ...(stroke && sw && { border }) };
  // Shades are computed from the size alone, hence the translate below. A shape without fill gets
  // none.
  const shades = (fill !== 'none' && kind?.shade?.(w, h)) || [];
  return joinMarkup([
    painted((attributes) => shapeMarkup(shape, x, y, w, h, radius, attributes), look, drawing.defs),
    ...shades.map(({ d, c, op }) => tag('path', { d, transform: `translate(${x} ${y})`, fill: c, 'fill-opacity': op })),
  ]);
}

const flipsOf = (element: DesignElement) =>
  ('flipX' in element || 'flipY' in element ? [element.flipX ? -1 : 1, element.flipY ? -1 : 1] : [1, 1]) as [number, number];

/** Turns and mirrors it about the centre of its box. */
function transformOf(element: DesignElement): string | undefined {
  const { x, y, w, h, rot } = element;
  const [cx, cy, [across, down]] = [x + w / 2, y + h / 2, flipsOf(element)];
  // SVG applies the last step first: mirror, then turn. Mirroring maps x to 2 * cx - x, so a box
  // from 10 to 50 with its centre at 30 swaps its edges and stays in place.
  const steps = [
    ...(rot ? [`rotate(${rot} ${cx.toFixed(2)} ${cy.toFixed(2)})`] : []),
    ...(across < 0 || down < 0
      ? [`translate(${(across < 0 ? 2 * cx : 0).toFixed(2)} ${(down < 0 ? 2 * cy : 0).toFixed(2)}) scale(${across} ${down})`]
      : []),
  ];
  return steps.join(' ') || undefined;
}

/** The shadow falls the same way on the page however the element is turned. */
function asOnPage({ x, y, ...shadow }: ElementShadow, element: DesignElement): ElementShadow {
  const [turn, [across, down]] = [((element.rot ?? 0) * Math.PI) / 180, flipsOf(element)];
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  // Undoes the turn, then the mirroring, the reverse of transformOf. With rot 90, an offset of (0,
  // 10) becomes (10, 0), which the group turns back to point down the page.
  return { ...shadow, x: across * (x * cos + y * sin), y: down * (y * cos - x * sin) };
}
