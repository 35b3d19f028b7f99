import type { PaintedBox } from '#contract/paint-object.ts';
import { short } from './TracedFonts.ts';

/** How far the handles of a curve are from its ends, for a quarter of a circle. */
const bend = 0.5523;

/** The outline of a box in a PDF, with the corners that it has. */
export function boxPath({ left, top, width, height }: PaintedBox, round = 0): string {
  const radius = Math.min(round, width / 2, height / 2);
  if (radius <= 0.5) return `${[left, top, width, height].map(short).join(' ')} re`;
  const [right, bottom, far] = [left + width, top + height, radius * (1 - bend)];
  const path: (readonly [string, ...number[]])[] = [
    ['m', left + radius, top],
    ['l', right - radius, top],
    ['c', right - far, top, right, top + far, right, top + radius],
    ['l', right, bottom - radius],
    ['c', right, bottom - far, right - far, bottom, right - radius, bottom],
    ['l', left + radius, bottom],
    ['c', left + far, bottom, left, bottom - far, left, bottom - radius],
    ['l', left, top + radius],
    ['c', left, top + far, left + far, top, left + radius, top],
  ];
  return `${path.map(([name, ...places]) => `${places.map(short).join(' ')} ${name}`).join(' ')} h`;
}

export function radiusOf({ borderTopLeftRadius: radius }: CSSStyleDeclaration, { width, height }: PaintedBox): number {
  return Number.parseFloat(radius) * (radius.endsWith('%') ? Math.min(width, height) / 100 : 1);
}

const sides = ['top', 'right', 'bottom', 'left'] as const;

/** The widths of a border: above, right, below, left. */
export const bordersOf = (css: CSSStyleDeclaration): [number, number, number, number] =>
  sides.map((side) => Number.parseFloat(css.getPropertyValue(`border-${side}-width`))) as [number, number, number, number];

/** The border of a box: each side by itself, unless they are alike and go round its corners. */
export function framePath(
  element: Element,
  css: CSSStyleDeclaration,
  box: PaintedBox,
  radius: number,
): { readonly color: string; readonly path: string }[] {
  const [top, right, bottom, left] = bordersOf(css);
  if (top + right + bottom + left === 0) return [];
  const colors = sides.map((side) => css.getPropertyValue(`border-${side}-color`));
  if (radius > 0.5 && top === right && top === bottom && top === left && new Set(colors).size === 1) {
    const inside = { left: box.left + top, top: box.top + top, width: box.width - 2 * top, height: box.height - 2 * top };
    return [{ color: colors[0] ?? '', path: `${boxPath(box, radius)} ${boxPath(inside, radius - top)} f*` }];
  }
  // Neighbours in such a table have their border together: each draws that above and before it.
  const isShared = css.borderCollapse === 'collapse' && element.matches('td, th');
  const out = isShared ? top / 2 || left / 2 || right / 2 || bottom / 2 : 0;
  const [x, y, width, height] = [box.left - out, box.top - out, box.width + 2 * out, box.height + 2 * out];
  const isLast = !isShared || !element.nextElementSibling;
  const isLowest = !isShared || !element.parentElement?.nextElementSibling;
  const lines = [
    { left: x, top: y, width, height: top },
    { left: x + width - right, top: y, width: isLast ? right : 0, height },
    { left: x, top: y + height - bottom, width, height: isLowest ? bottom : 0 },
    { left: x, top: y, width: left, height },
  ];
  return lines.flatMap((line, index) =>
    line.width > 0 && line.height > 0 ? { color: colors[index] ?? '', path: `${boxPath(line)} f` } : [],
  );
}

/** Shadows that are not blurred, with which style sheets draw lines that take no room. */
export function shadowLines(
  { boxShadow }: CSSStyleDeclaration,
  { left, top, width, height }: PaintedBox,
): { readonly color: string; readonly path: string }[] {
  return [...boxShadow.matchAll(/(\w+\([^)]*\)) (-?[\d.]+)px (-?[\d.]+)px 0px 0px( inset)?/g)].flatMap(
    ([, color = '', across, down, inset]) => {
      const [x, y] = [Number(across), Number(down)];
      // Within the box it is what the shifted one leaves, and outside of it what that adds.
      const side = (by: number, start: number, length: number) =>
        by > 0 === (inset !== undefined) ? start - (inset ? 0 : Math.abs(by)) : start + length - (inset ? Math.abs(by) : 0);
      const lines = [
        { left: side(x, left, width), top, width: Math.abs(x), height },
        { left, top: side(y, top, height), width, height: Math.abs(y) },
      ];
      return lines.flatMap((line) => (line.width > 0 && line.height > 0 ? { color, path: `${boxPath(line)} f` } : []));
    },
  );
}

/** What stands before the words of an entry in a list without numbers: the browser draws it, in no font. */
export function dotPath(text: string, words: number, foot: number, size: number): string | undefined {
  const length = 0.4 * size;
  const box = { left: words - 0.77 * size - 4.5, top: foot - 0.33 * size - length / 2, width: length, height: length };
  const inside = { left: box.left + 1, top: box.top + 1, width: length - 2, height: length - 2 };
  if (text === '▪') return `${boxPath(box)} f`;
  if (text === '◦') return `${boxPath(box, length)} ${boxPath(inside, length)} f*`;
  return text === '•' ? `${boxPath(box, length)} f` : undefined;
}
