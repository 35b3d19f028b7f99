import { isFontThere } from '#common/fonts/local-fonts.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { cutText } from '#contract/cut-text.ts';
import { parseNumber } from '#contract/numbers.ts';
import {
  cleanEl,
  type DesignElement,
  type DesignPage,
  type ElementOf,
  textColorFor,
  usedFill,
  usedFont,
} from '#contract/powerups/design.ts';
import { cellLines, cellPadding } from './drawing/tables.ts';
import { faceNames } from './drawing/text/fonts.ts';
import { textHeight } from './drawing/text/layout.ts';
import { measure } from './drawing/text/measure.ts';
import { grownWidth } from './growing.ts';
import { isSampleTable } from './library/data.ts';

// New things for a page, in sizes, fonts and colours that suit what is on it.

const roles = {
  heading: { text: 'Add a heading', share: 0.075, weight: 700, lh: 1.15 },
  subheading: { text: 'Add a subheading', share: 0.045, weight: 600, lh: 1.15 },
  body: { text: 'Add a little bit of body text', share: 0.028, weight: 400, lh: 1.4 },
} as const;

export type TextRole = keyof typeof roles;

/** What the sizes of texts are shares of: on a tall page they follow its width. */
const baseOf = ({ w, h }: DesignPage) => Math.min(w, h * 1.4);

/** The role of the next text: a page begins with its heading. */
export function nextRole({ els }: DesignPage): TextRole {
  const texts = els.filter(({ type }) => type === 'text');
  return (['heading', 'subheading'] as const)[texts.length] ?? 'body';
}

/** A new text in the middle of the page, as wide as its words, or beneath the texts that stand there. */
export function newText(page: DesignPage, role: TextRole): DesignElement {
  const { text, share, weight, lh } = roles[role];
  const size = Math.max(10, Math.round(baseOf(page) * share));
  const font = usedFont(page, role === 'body' ? 'body' : 'heading');
  const element = cleanEl({ type: 'text', text, size, weight, lh, font, color: textColorFor(page), align: 'center' }) as ElementOf<'text'>;
  element.w = grownWidth(element, page.w);
  const placed = centred({ ...element, h: textHeight(element) }, page);
  // One that was just written is higher than its record says.
  const texts = page.els
    .flatMap((each) => (each.type === 'text' ? { ...each, h: textHeight(each) } : []))
    .sort((one, other) => one.y - other.y);
  const below = texts.reduce(
    (y, other) => (areOverlapping(boxOf({ ...placed, y }), boxOf(other)) ? Math.ceil(other.y + other.h + size / 2) : y),
    placed.y,
  );
  return below + placed.h > page.h ? placed : { ...placed, y: below };
}

const boxOf = ({ x, y, w, h }: DesignElement) => ({ x, y, width: w, height: h });

/** A new text with words that were copied elsewhere. */
export function pastedText(page: DesignPage, words: string): DesignElement {
  const size = Math.max(12, Math.round(baseOf(page) * 0.03));
  const w = Math.round(page.w * 0.6);
  const place = { x: Math.round((page.w - w) / 2), y: Math.round(page.h * 0.4), w };
  const look = { size, font: usedFont(page, 'body'), color: textColorFor(page), lh: 1.4 };
  const text = cleanEl({ type: 'text', text: cutText(words.trim(), 4000), ...place, ...look }) as ElementOf<'text'>;
  return { ...text, h: textHeight(text) };
}

/** The greatest width of a column, in sizes of its letters. */
const widestColumn = 24;

/** A new table in the middle of the page, with columns that are as wide as their longest text. The letters of a large one are smaller. */
export function pastedTable(page: DesignPage, rows: readonly (readonly string[])[]): DesignElement {
  const count = Math.max(...rows.map(({ length }) => length));
  // Numbers are no names of columns.
  const header = !rows[0]?.some((cell) => parseNumber(cell) !== undefined);
  const font = usedFont(page, 'body');
  const faceOfRow = (index: number) => ({ font, size: 100, weight: header && index === 0 ? 700 : 400 });
  const isThere = [0, 1].every((row) => faceNames(font).some((name) => isFontThere(name, faceOfRow(row).weight)));
  // Letters that have not come yet may be wider than those that stand in for them.
  const slack = isThere ? 1.02 : 1.2;
  // Both in the size of its letters.
  const widths = Array.from({ length: count }, (_, column) => {
    const lengths = rows.map((row, index) => measure(row[column] ?? '', faceOfRow(index)) / 100);
    // The user sees them among the properties.
    return Math.ceil(10 * (cellPadding * 2 + Math.min(Math.max(1, ...lengths) * slack, widestColumn))) / 10;
  });
  const lines = rows.flatMap((row, index) =>
    row.map((cell, column) => cellLines(cell, (100 * ((widths[column] ?? 1) - 2 * cellPadding)) / slack, faceOfRow(index)).length),
  );
  const [width, height] = [widths.reduce((sum, each) => sum + each), (0.95 + 1.25 * Math.max(1, ...lines)) * rows.length];
  const size = Math.max(4, Math.floor(Math.min(baseOf(page) * 0.03, (page.w * 0.8) / width, (page.h * 0.8) / height)));
  const look = { size, font, stroke: '#e2e8f0', sw: Math.max(1, Math.round(baseOf(page) * 0.0015)) };
  const box = { w: Math.round(width * size), h: Math.round(height * size) };
  return centred(cleanEl({ type: 'table', rows, widths, header, ...box, ...look }) as DesignElement, page);
}

/** A table with other rows in its place, whose letters are as large as before or as there is room for. Nothing where it has rows of its own. */
export function refilled(
  table: ElementOf<'table'>,
  page: DesignPage,
  rows: readonly (readonly string[])[],
): Partial<ElementOf<'table'>> | undefined {
  if (!isSampleTable(table.rows) && String(table.rows[0]) !== String(rows[0])) return undefined;
  const { widths = [], header, h, size } = pastedTable(page, rows) as ElementOf<'table'>;
  const letters = Math.max(4, Math.min(table.size, Math.floor(table.w / widths.reduce((sum, each) => sum + each, 0))));
  return { rows: rows.map((row) => [...row]), widths, header, size: letters, h: Math.round((h * letters) / size) };
}

const wide: readonly string[] = ['arrow', 'chevron', 'parallelogram'];

export function newShape(page: DesignPage, shape: string): DesignElement {
  const side = Math.round(Math.min(page.w, page.h) * 0.3);
  const w = wide.includes(shape) ? Math.round(side * 1.5) : side;
  const h = shape === 'arrow' ? Math.round(side * 0.7) : side;
  return centred(cleanEl({ type: 'shape', shape, w, h, fill: usedFill(page) }) as DesignElement, page);
}

export function newLine(page: DesignPage, cap2?: string): DesignElement {
  const sw = Math.max(2, Math.round(Math.min(page.w, page.h) * 0.005));
  const w = Math.round(page.w * 0.4);
  const line = cleanEl({ type: 'line', w, sw, cap2, color: textColorFor(page) }) as DesignElement;
  return { ...line, x: Math.round((page.w - w) / 2), y: Math.round(page.h / 2) };
}

const centred = <Element extends DesignElement>(element: Element, { w, h }: DesignPage): Element => ({
  ...element,
  x: Math.round((w - element.w) / 2),
  y: Math.round((h - element.h) / 2),
});
