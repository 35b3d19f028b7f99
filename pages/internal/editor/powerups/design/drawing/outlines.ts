import type { DesignElement, DesignRect, ElementShadow } from '#contract/powerups/design.ts';
import { type Attributes, type Markup, tag } from './markup.ts';
import { SHAPES } from './shapes.ts';

/** The outline of a shape in a box. A kind that this version lacks is a rectangle. */
export function shapeMarkup(
  kind: string | undefined,
  x: number,
  y: number,
  w: number,
  h: number,
  radius = 0,
  attributes: Attributes = {},
): Markup {
  if (kind === 'ellipse') return tag('ellipse', { cx: x + w / 2, cy: y + h / 2, rx: w / 2, ry: h / 2, ...attributes });
  const shape = kind && kind !== 'rect' && Object.hasOwn(SHAPES, kind) ? SHAPES[kind] : undefined;
  if (!shape) return tag('rect', { x, y, width: w, height: h, rx: Math.min(radius, w / 2, h / 2) || undefined, ...attributes });
  const holes = shape.rule && { 'fill-rule': 'evenodd', 'clip-rule': 'evenodd' };
  return tag('path', {
    d: shape.path(w, h),
    transform: `translate(${[x, y].map((place) => Math.round(place * 100) / 100).join(' ')})`,
    ...holes,
    ...attributes,
  });
}

/** Defines the shadow of what is drawn in the box, and answers the value of `filter`. */
export function shadowFilter({ x, y, blur, color, op }: ElementShadow, id: string, defs: Markup[], box: DesignRect): string {
  const [left, right, top, bottom] = [-x, x, -y, y].map((reach) => Math.max(0, reach) + blur * 1.5 + 2) as [number, number, number, number];
  const region = { x: box.x - left, y: box.y - top, width: box.w + left + right, height: box.h + top + bottom };
  defs.push(
    tag(
      'filter',
      { id, filterUnits: 'userSpaceOnUse', ...region, 'color-interpolation-filters': 'sRGB' },
      tag('feGaussianBlur', { in: 'SourceAlpha', stdDeviation: blur / 2 }),
      tag('feOffset', { dx: x, dy: y, result: 'shade' }),
      tag('feFlood', { 'flood-color': color, 'flood-opacity': op }),
      tag('feComposite', { in2: 'shade', operator: 'in', result: 'shadow' }),
      tag('feMerge', {}, tag('feMergeNode', { in: 'shadow' }), tag('feMergeNode', { in: 'SourceGraphic' })),
    ),
  );
  return `url(#${id})`;
}

/** The box around all that an element draws, which may be more than its own box. */
export function drawnBox(element: DesignElement): DesignRect {
  const { x, y, w, h } = element;
  let reach = Math.max(w, h) * 0.05 + ('sw' in element && element.type !== 'icon' ? (element.sw ?? 0) : 0);
  if (element.type === 'text') {
    const { size, stroke, bg, echo } = element;
    // Letters of some fonts stand far out of their line.
    reach += size / 2 + (stroke?.w ?? 0) + (bg?.pad ?? 0) + Math.max(Math.abs(echo?.x ?? 0), Math.abs(echo?.y ?? 0));
  }
  return { x: x - reach, y: y - reach, w: w + 2 * reach, h: h + 2 * reach };
}
