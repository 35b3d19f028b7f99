/*
 * Finds the texts of a wireframe widget that can be edited in place, and describes one of them to
 * the stage as words, a CSS style and, for rich text, the functions that fill, read and toggle it.
 * `textsOf` yields the parts, `nearestTo` picks one of them for a point, and `wordsIn` turns the
 * pick into `Words`. No state is kept between these steps.
 */
import type { WireframeNode } from '../../../../../../contract/powerups/wireframe.ts';
import type { Point } from '../../../../common/utils/geometry.ts';
import type { Words } from '../../../../stage/Scene.ts';
import type { Look } from './drawing/looks/themes.ts';
import { type Part, parts, partValue } from './drawing/parts.ts';
import { textProp, WIDGETS, withDefaults } from './drawing/registry.ts';
import { richFill, richRead, richToggle } from './drawing/words/rich-field.ts';

/** The texts of a widget that can be written where they stand. One that draws none now has its main words all the same. */
export function textsOf(node: WireframeNode, look: Look): Part[] {
  const drawn = parts(node, look);
  const k = textProp(node.type);
  // A type without a text property has nothing to write, so its empty list goes back as it is.
  if (drawn.length > 0 || k === undefined) return drawn;
  const type = { size: 14, weight: 400, italic: false, underline: false, upper: false, color: 'inherit', spacing: 0, font: 'inherit' };
  return [{ path: { k }, x: 0, y: 0, w: node.w, h: Math.min(node.h, 40), anchor: 'start', ...type }];
}

/** Of two that are equally near, the one that is drawn first. */
export function nearestTo(texts: readonly Part[], { x, y }: Point): Part {
  // The distance from the point to the box, which is 0 inside it. For x 10 and w 100, a point at
  // 130 is max(-120, 0, 20) = 20 away sideways.
  const away = ({ x: left, y: top, w, h }: Part) => Math.hypot(Math.max(left - x, 0, x - left - w), Math.max(top - y, 0, y - top - h));
  // `reduce` has no start value, so an empty list throws; callers must have at least one part.
  return texts.reduce((best, text) => (away(text) < away(best) ? text : best));
}

/** As the stage writes them. */
export function wordsIn(node: WireframeNode, part: Part): Words {
  const each = WIDGETS.get(node.type)?.props[part.path.k];
  const isWhole = part.path.i === undefined;
  // `para` and `pre` describe the whole property, so they do not count for a part with an index
  // `i`.
  const isLong = part.multi === true || (isWhole && Boolean(each?.para || each?.pre));
  return {
    text: partValue(withDefaults(node), part.path),
    style: styleOf(part, isLong, isWhole && each?.pre ? (each.font ?? 'monospace') : part.font),
    isLine: !isLong,
    fields: { path: part.path },
    ...(part.rich && { form: { fill: richFill, read: richRead, toggle: richToggle } }),
  };
}

const aligned = { start: 'left', middle: 'center', end: 'right' } as const;

function styleOf(part: Part, isLong: boolean, font: string): string {
  const { x, y, w, h, size, weight, italic, underline, anchor, upper, color, spacing, lineH = h } = part;
  // One line grows with its words, to the side to which these hang.
  const shift = { start: 0, middle: -50, end: -100 }[anchor];
  // The edge or centre that stays put while the line grows. With x 10, w 100 and `middle`, left is
  // 60 and the shift of -50% keeps the words centred there.
  const left = { start: x, middle: x + w / 2, end: x + w }[anchor];
  const place = isLong
    ? `left: ${x}px; width: ${w}px`
    : `left: ${left}px; translate: ${shift}%; min-width: ${w}px; width: max-content; white-space: pre`;
  return [
    `position: relative; top: ${y}px; ${place}; min-height: ${h}px; line-height: ${lineH}px`,
    `font: ${italic ? 'italic' : 'normal'} ${weight} ${size}px / ${lineH}px ${font}; letter-spacing: ${spacing}px; text-align: ${aligned[anchor]}`,
    `color: ${color.startsWith('#') ? color : 'inherit'}; text-transform: ${upper ? 'uppercase' : 'none'}; text-decoration: ${underline ? 'underline' : 'none'}`,
  ].join('; ');
}
