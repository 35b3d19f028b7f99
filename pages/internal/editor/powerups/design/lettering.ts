/*
 * Turns the look of a text element into one inline style string, with lengths in pixels worked out
 * from its font size. Hollow letters become transparent with only their stroke showing, so the
 * caret borrows the stroke's colour to stay visible.
 */
import type { ElementOf } from '#contract/powerups/design.ts';
import { drawnFontFamily } from './drawing/text/fonts.ts';

/** The words of a text as CSS, while they are being written in its box. */
export function lettering(text: ElementOf<'text'>, indent: number): string {
  // `ls` is a share of the font size: 0.1 at size 40 gives 4px.
  const { font, size, weight = 400, italic, upper, color, align, lh, ls = 0, deco, stroke, hollow, bg } = text;
  const look: Readonly<Record<string, string | false | undefined>> = {
    'font-family': drawnFontFamily(font),
    'font-size': `${size}px`,
    'font-weight': String(weight),
    'font-style': italic && 'italic',
    'line-height': String(lh),
    'letter-spacing': `${ls * size}px`,
    'text-transform': upper && 'uppercase',
    'text-decoration': deco && { underline: 'underline', strike: 'line-through' }[deco],
    'text-align': align,
    'padding-left': `${indent}px`,
    color: hollow ? 'transparent' : color,
    '-webkit-text-stroke': stroke && `${stroke.w}px ${stroke.color}`,
    'paint-order': 'stroke',
    'caret-color': hollow && stroke?.color,
    'min-height': `${size * lh}px`,
    ...(bg && { background: bg.color, 'box-shadow': `0 0 0 ${bg.pad}px ${bg.color}`, 'border-radius': `${bg.radius}px` }),
  };
  // Drops properties whose value is false, undefined or empty; `0px` is a non-empty string and
  // stays.
  return Object.entries(look)
    .map(([name, value]) => (value ? `${name}: ${value}` : ''))
    .filter(Boolean)
    .join('; ');
}
