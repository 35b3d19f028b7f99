import { plainButton, textsIn } from '#common/measure-elements.ts';
import { otherWork } from '#common/utils/other-work.ts';
import type { PaintedBox } from '#contract/paint-object.ts';
import type { TracedFonts } from './TracedFonts.ts';

/** How many elements are read before the window has a turn. */
const atOnce = 150;

/** Writes the words that show on a sheet. In clear letters, they lie unseen over its picture. */
export async function wordsOn(sheet: Element, fonts: TracedFonts, signal: AbortSignal | undefined): Promise<string> {
  const corner = sheet.getBoundingClientRect();
  const written: string[] = [];
  const waiting: [element: Element, seen: DOMRect][] = [[sheet, corner]];
  for (let count = 1; waiting.length > 0; count++) {
    if (count % atOnce === 0) await otherWork();
    signal?.throwIfAborted();
    const [element, around] = waiting.pop() as (typeof waiting)[number];
    const css = getComputedStyle(element);
    if (css.display === 'none' || css.opacity === '0') continue;
    const isOpen = css.overflow === 'visible' || css.display === 'inline' || css.display === 'contents';
    const seen = isOpen ? around : overlap(around, element.getBoundingClientRect());
    const [size, style] = [Number.parseFloat(css.fontSize), `${css.fontStyle} ${css.fontWeight}`];
    const lines = css.visibility === 'visible' && size > 0 ? textsIn(element, css).flatMap(({ textBounds }) => textBounds) : [];
    for (const { text, bounds } of lines.filter(({ bounds }) => holdsMiddle(seen, bounds))) {
      const place = { ...bounds, left: bounds.left - corner.left, top: bounds.top - corner.top };
      written.push(fonts.write({ text, bounds: place, size, style, family: css.fontFamily }).operators);
    }
    // The texts of such a button are all that is in it.
    if (element.matches(plainButton)) continue;
    const children = [...(element.shadowRoot?.children ?? []), ...element.children];
    waiting.push(...children.reverse().map((child): (typeof waiting)[number] => [child, seen]));
  }
  return written.join('\n');
}

function overlap(one: DOMRect, other: DOMRect): DOMRect {
  const [left, top] = [Math.max(one.left, other.left), Math.max(one.top, other.top)];
  return new DOMRect(
    left,
    top,
    Math.max(0, Math.min(one.right, other.right) - left),
    Math.max(0, Math.min(one.bottom, other.bottom) - top),
  );
}

function holdsMiddle(seen: DOMRect, { left, top, width, height }: PaintedBox): boolean {
  const [x, y] = [left + width / 2, top + height / 2];
  return x >= seen.left && x <= seen.right && y >= seen.top && y <= seen.bottom;
}
