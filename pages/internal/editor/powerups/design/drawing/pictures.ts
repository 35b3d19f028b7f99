/*
 * Draws image elements: the picture cut to its mask, with a filter if its look needs one and a
 * frame on top, or a grey slot with a sign when it has no source. Clip path and filter go into the
 * drawing's shared defs and are referred to by id, so those defs have to end up in the same
 * document.
 */
import { type DesignRect, type ElementOf, imageRect } from '#contract/powerups/design.ts';
import { type DrawingContext, drawnPictureAddress, idOf } from './drawing.ts';
import { denseEdges, imageFe, softness } from './looks.ts';
import { joinMarkup, type Markup, none, path, tag } from './markup.ts';
import { shapeMarkup } from './outlines.ts';

type Picture = ElementOf<'image'>;

export function imageSvg(element: Picture, drawing: DrawingContext): Markup {
  const { x, y, w, h, src, mask, radius, stroke, sw = 2 } = element;
  if (!src && drawing.placeholders === false) return none;
  // Drawn outside the clipped group, since half of the line lies beyond the outline and would be
  // cut off. A width of 0 gives no frame.
  const frame = stroke && sw ? shapeMarkup(mask, x, y, w, h, radius, { fill: 'none', stroke, 'stroke-width': sw }) : none;
  if (!src) return joinMarkup([emptySlot(element), frame]);
  const clip = idOf(drawing, element, 'ic');
  drawing.defs.push(tag('clipPath', { id: clip }, shapeMarkup(mask, x, y, w, h, radius)));
  const picture = tag('image', { ...placeOf(element), href: drawnPictureAddress(drawing, src), filter: lookOf(element, drawing) });
  return joinMarkup([tag('g', { 'clip-path': `url(#${clip})` }, picture), frame]);
}

/** A picture that covers its box, or lies in it as a whole. */
function placeOf(element: Picture) {
  const rect = imageRect(element);
  // Stretched to exactly this rectangle, so its proportions decide whether the picture is
  // distorted.
  if (rect) return { x: rect.x, y: rect.y, width: rect.w, height: rect.h, preserveAspectRatio: 'none' };
  const { x, y, w, h, fit } = element;
  return { x, y, width: w, height: h, preserveAspectRatio: `xMidYMid ${fit === 'contain' ? 'meet' : 'slice'}` };
}

function lookOf(element: Picture, drawing: DrawingContext): string | undefined {
  const [steps, blur] = [imageFe(element), element.adj?.blur];
  if (!steps) return undefined;
  // The filter covers the place of the picture, not the element's box, as the two differ when
  // imageRect answers a rectangle.
  const [id, { x, y, width, height }] = [idOf(drawing, element, 'if'), placeOf(element)];
  const region = { filterUnits: 'userSpaceOnUse', x, y, width, height, 'color-interpolation-filters': 'sRGB' };
  drawing.defs.push(tag('filter', { id, ...region }, steps, blur ? denseEdges(softness(blur, element.w, element.h)) : none));
  return `url(#${id})`;
}

function emptySlot({ x, y, w, h, mask, radius }: Picture): Markup {
  // Within the outline of a star, too.
  const edge = mask ? 0.15 : 0;
  // With a mask, a box 100 wide leaves the middle 70, starting at 15.
  const inner = { x: x + edge * w, y: y + edge * h, w: w * (1 - 2 * edge), h: h * (1 - 2 * edge) };
  return joinMarkup([shapeMarkup(mask, x, y, w, h, radius, { fill: '#e2e8f0' }), pictureSign(inner)]);
}

/** The sign for a missing picture: hills below a sun. */
export function pictureSign({ x, y, w, h }: DesignRect): Markup {
  const fill = '#94a3b8';
  // The sign is square in a box of any proportions: 200 by 100 gives a side of 40, with its corner
  // at 80, 30.
  const side = Math.min(w, h) * 0.4;
  const [left, top] = [x + (w - side) / 2, y + (h - side) / 2];
  const at = (across: number, down: number) => [left + across * side, top + down * side];
  return joinMarkup([
    tag('circle', { cx: left + side * 0.3, cy: top + side * 0.25, r: side * 0.12, fill }),
    tag('path', {
      d: path('M', ...at(0, 0.9), 'L', ...at(0.3, 0.5), 'L', ...at(0.46, 0.7), 'L', ...at(0.68, 0.36), 'L', ...at(1, 0.9), 'Z'),
      fill,
    }),
  ]);
}
