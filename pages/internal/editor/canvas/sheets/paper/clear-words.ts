/*
 * Writes the text that shows on a live sheet as PDF operators, measured from the sheet's top left
 * corner. Turned elements are set straight while they are read, and a matrix turns their lines
 * back to where they show. The walk keeps its own stack and hands down the area that is seen and
 * the matrix. It pauses for other work, so the elements stay straight until it ends or fails.
 */
import { plainButton, textsIn } from '#common/measure-elements.ts';
import { otherWork } from '#common/utils/other-work.ts';
import type { PaintedBox } from '#contract/paint-object.ts';
import type { TracedFonts } from './TracedFonts.ts';

/** How many elements are read before the window has a turn. */
const atOnce = 150;

/** Writes the words that show on a sheet. In clear letters, they lie unseen over its picture. */
export async function wordsOn(sheet: Element, fonts: TracedFonts, signal: AbortSignal | undefined): Promise<string> {
  const turned = [...sheet.querySelectorAll<HTMLElement>('.qzWFCompCls')].filter(({ style }) => style.rotate);
  const angles = turned.map(({ style }) => style.rotate);
  // These are the places as turned, so they have to be measured before the angles are cleared.
  const places = turned.map((element) => element.getBoundingClientRect());
  // Only what lies straight has lines that can be read.
  for (const { style } of turned) style.rotate = '';
  try {
    const corner = sheet.getBoundingClientRect();
    const turns = turned.map((element, index) => turnOf(element, angles[index] as string, places[index] as DOMRect, corner));
    return await readWords(sheet, new Map(turned.map((element, index) => [element, turns[index] as Turn])), fonts, signal);
  } finally {
    for (const [index, { style }] of turned.entries()) style.rotate = angles[index] as string;
  }
}

interface Turn {
  /** Lays what is written straight as it shows. */
  readonly matrix: string;
  readonly seen: DOMRect;
}

function turnOf(element: Element, angle: string, place: DOMRect, corner: DOMRect): Turn {
  const [from, to] = [element.getBoundingClientRect(), place].map(({ left, top, width, height }) => [
    left + width / 2 - corner.left,
    top + height / 2 - corner.top,
  ]) as [[number, number], [number, number]];
  // A point goes from the straight centre to the origin, is turned there, and moves to the centre
  // that shows. With both centres at (100, 50) and 90 degrees, (110, 50) becomes (100, 60).
  const { a, b, c, d, e, f } = new DOMMatrix()
    .translate(...to)
    .rotate(Number.parseFloat(angle))
    .translate(-from[0], -from[1]);
  const { width, height } = overlap(corner, place);
  // An upright area cannot cut turned lines, so they count as seen altogether once their element
  // touches the sheet.
  return { matrix: [a, b, c, d, e, f].map((value) => value.toFixed(5)).join(' '), seen: width && height ? everywhere : new DOMRect() };
}

const everywhere = new DOMRect(-1e9, -1e9, 2e9, 2e9);

async function readWords(
  sheet: Element,
  turns: ReadonlyMap<Element, Turn>,
  fonts: TracedFonts,
  signal: AbortSignal | undefined,
): Promise<string> {
  const corner = sheet.getBoundingClientRect();
  const written: string[] = [];
  const waiting: [element: Element, seen: DOMRect, matrix?: string][] = [[sheet, corner]];
  for (let count = 1; waiting.length > 0; count++) {
    if (count % atOnce === 0) await otherWork();
    signal?.throwIfAborted();
    const [element, outside, outer] = waiting.pop() as (typeof waiting)[number];
    const { seen: around = outside, matrix = outer } = turns.get(element) ?? {};
    const css = getComputedStyle(element);
    if (css.display === 'none' || css.opacity === '0') continue;
    const isOpen = css.overflow === 'visible' || css.display === 'inline' || css.display === 'contents';
    const seen = isOpen ? around : overlap(around, element.getBoundingClientRect());
    const [size, style] = [Number.parseFloat(css.fontSize), `${css.fontStyle} ${css.fontWeight}`];
    // A hidden element loses its own lines, but its children are still visited, as they may be
    // visible again.
    const lines = css.visibility === 'visible' && size > 0 ? textsIn(element, css).flatMap(({ textBounds }) => textBounds) : [];
    // A line is written whole or not at all: one from 0 to 100 stays where the area ends at 60,
    // and goes where it ends at 40.
    for (const { text, bounds } of lines.filter(({ bounds }) => holdsMiddle(seen, bounds))) {
      const place = { ...bounds, left: bounds.left - corner.left, top: bounds.top - corner.top };
      const { operators } = fonts.write({ text, bounds: place, size, style, family: css.fontFamily });
      written.push(matrix ? `q ${matrix} cm ${operators} Q` : operators);
    }
    // The texts of such a button are all that is in it.
    if (element.matches(plainButton)) continue;
    // The last one pushed is popped first, so reversing them keeps the words in reading order.
    const children = [...(element.shadowRoot?.children ?? []), ...element.children];
    waiting.push(...children.reverse().map((child): (typeof waiting)[number] => [child, seen, matrix]));
  }
  return written.join('\n');
}

function overlap(one: DOMRect, other: DOMRect): DOMRect {
  // Without the zero below, boxes that lie apart would give a negative width, which a DOMRect
  // takes as an area to the left.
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
