import { type CellPlace, getCellRange, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';

/** The colours of the cells that a formula names, for the first, the second … of its references. */
export const referenceColors = [
  { border: '#4a86e8', fill: 'rgba(74,134,232,0.12)' },
  { border: '#e06666', fill: 'rgba(224,102,102,0.12)' },
  { border: '#6aa84f', fill: 'rgba(106,168,79,0.12)' },
  { border: '#8e7cc3', fill: 'rgba(142,124,195,0.12)' },
  { border: '#e69138', fill: 'rgba(230,145,56,0.12)' },
  { border: '#45818e', fill: 'rgba(69,129,142,0.12)' },
] as const;

export type ReferenceColor = (typeof referenceColors)[number];

/** Two opposite corners. */
type Corners = readonly [CellPlace, CellPlace];

/** Finds references outside of texts, and passes by functions such as LOG10. */
const reference = /"[^"]*"|“[^”]*”|'[^']*'|(?<![\w.])([A-Z]{1,3}\d+)(?::([A-Z]{1,3}\d+))?(?![\w(])/g;

/** The ranges in the order in which they stand, then the single cells that are no corner of one. */
export function referencesIn(formula: string): Corners[] {
  if (!formula.startsWith('=')) return [];
  const found = [...formula.slice(1).replaceAll('$', '').toUpperCase().matchAll(reference)].filter(([, first]) => first);
  const ranges = found.filter(([, , last]) => last);
  const corners = new Set(ranges.flatMap(([, first, last]) => [first, last]));
  const singles = found.filter(([, first, last]) => !last && !corners.has(first));
  return [...ranges, ...singles].flatMap(([, first = '', last = first]) => {
    const [from, to] = [parseCellId(first), parseCellId(last)];
    return from && to ? [[from, to] as const] : [];
  });
}

/** The cells of each, as the formula shows them by colours. */
export const parseFormulaRefGroups = (formula: string): string[][] => referencesIn(formula).map(([from, to]) => getCellRange(from, to));

/** Each cell that a formula names, once. @public */
export const parseFormulaReferences = (formula: string): string[] => [...new Set(parseFormulaRefGroups(formula).flat())];

/** The colour of a cell that lies in one of them; in several, that of the last. */
export function referenceColorAt(references: readonly Corners[], { row, col }: CellPlace): ReferenceColor | undefined {
  const isIn = ([from, to]: Corners) =>
    row >= Math.min(from.row, to.row) &&
    row <= Math.max(from.row, to.row) &&
    col >= Math.min(from.col, to.col) &&
    col <= Math.max(from.col, to.col);
  const at = references.findLastIndex(isIn);
  return at < 0 ? undefined : referenceColors[at % referenceColors.length];
}

/**
 * The part of the text that a range takes which the user points at; nothing where no value may stand. A range that ends at the caret gives
 * way to it.
 */
export function placeForReference(text: string, caret: number): readonly [from: number, to: number] | undefined {
  if (!text.startsWith('=') || caret < 1) return undefined;
  const before = text.slice(0, caret);
  const [last = ''] = /(?<![\w.])\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?$/i.exec(before) ?? [];
  if (last) return [caret - last.length, caret];
  return /[=(,;:+\-*/^&<>%]\s*$/.test(before) ? [caret, caret] : undefined;
}
