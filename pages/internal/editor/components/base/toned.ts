import { colord } from 'colord';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { clamp } from '#contract/clamp.ts';

/** The styles that hold the colours of a drawing. */
const colored = ['color', 'background', 'border', 'borderColor', 'boxShadow', 'stroke', 'filter'];
const aColor = /#[\da-f]{3,8}\b|rgba?\([^)]*\)/gi;

/** The pairs by what was written without them: a board has thousands of things in a few colours. */
const known = new Map<string, string>();

/**
 * Gives each colour a second one, which shows on a dark board where the drawing is marked with `data-toned`. Thousands of filters would make
 * each frame several times as long.
 */
export function toned(...styles: StyleInfo[]): StyleInfo {
  const all: StyleInfo = Object.assign({}, ...styles);
  for (const name of colored) if (all[name]) all[name] = inBothTones(String(all[name]));
  return all;
}

/** A written style with the first colours alone. */
export const inOneTone = (style: string): string => style.replace(/light-dark\((#\w+|rgba?\([^)]*\)),[^)]*\)\)/g, '$1');

/** The same for the words of a drawing, which may bring colours. */
export const tonedWords = (text: string): string =>
  text.includes('style=') ? text.replace(/(<\w[^<>]*\sstyle=)("[^"]*")/gi, (_, start, style) => start + inBothTones(style)) : text;

/** Whether `toned` knows all colours of a drawing: not where its words have pictures or colours by name, or the user's own CSS. Emoji keep theirs. */
export const isToned = ({ text = '', cssJson, fontColor = '#' }: { text?: string; cssJson?: string; fontColor?: string }): boolean =>
  !cssJson && /^(#|rgb)/i.test(fontColor) && !(text.includes('<') && bringsOthers.test(text.replace(knownTag, '')));

/** Tags with nothing but links and styles, whose colours are numbers. */
const knownTag =
  /<(?!mark|hr)\w+(?:\s+(?:(?:href|target|rel|dir|align)="[^"]*"|style="(?:(?!(?:color|background):(?!\s*(?:#|rgb|initial|inherit|transparent|none))|border|shadow|image|url\()[^"])*"))*\s*>/gi;
const bringsOthers = /<\w/;

function inBothTones(value: string): string {
  const pairs = known.get(value) ?? value.replace(aColor, pairOf);
  known.set(value, pairs);
  return pairs;
}

/** The second colour is what the filter `--in-the-dark` makes of the first (`ink.css`). */
function pairOf(color: string): string {
  const { r, g, b, a } = colord(color).toRgb();
  if (a === 0) return color;
  const [red, green, blue] = [r, g, b].map((channel) => 0.9 - (0.8 * channel) / 255) as [number, number, number];
  const turned = [
    -0.574 * red + 1.43 * green + 0.144 * blue,
    0.426 * red + 0.43 * green + 0.144 * blue,
    0.426 * red + 1.43 * green - 0.856 * blue,
  ];
  return `light-dark(${color},rgba(${turned.map((channel) => Math.round(clamp(1.2 * channel, 0, 1) * 255)).join()},${a}))`;
}
