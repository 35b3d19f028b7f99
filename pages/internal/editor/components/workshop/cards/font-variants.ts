/** A variant of a font. */
export interface VariantRow {
  /** "400", "400italic". */
  readonly key: string;
  readonly weight: string;
  readonly style: 'normal' | 'italic';
  readonly label: string;
}

const WEIGHT_NAMES = new Map(
  ['Thin', 'Extra Light', 'Light', 'Regular', 'Medium', 'Semi Bold', 'Bold', 'Extra Bold', 'Black'].map((name, index) => [
    `${index + 1}00`,
    name,
  ]),
);
const DEFAULT_VARIANTS = ['regular', 'italic', '700', '700italic'];

export function parseVariant(text: string): VariantRow {
  const isItalic = text.includes('italic');
  const rest = text.trim().replace('italic', '');
  const weight = rest === '' || rest === 'regular' ? '400' : rest;
  const label = `${WEIGHT_NAMES.get(weight) ?? weight}${isItalic ? ' Italic' : ''} ${weight}`;
  return { key: weight + (isItalic ? 'italic' : ''), weight, style: isItalic ? 'italic' : 'normal', label };
}

/** The lightest first, and of one weight the upright face. */
export const getVariantRows = (variants: readonly string[]): VariantRow[] =>
  (variants.length > 0 ? variants : DEFAULT_VARIANTS)
    .map(parseVariant)
    .sort((one, other) => Number(one.weight) - Number(other.weight) || one.key.length - other.key.length);

const listed = (rows: readonly VariantRow[], shownWeights: string) =>
  rows.filter(({ key }) => !shownWeights || shownWeights.split(',').includes(key));

/** The rows of variants to show: all, where none of the listed ones is a face of this font. */
export function shownVariantRows(rows: readonly VariantRow[], shownWeights: string): readonly VariantRow[] {
  const shown = listed(rows, shownWeights);
  return shown.length > 0 ? shown : rows;
}

/** `shownWeights` with one row shown or hidden; nothing where it would be the last. */
export function pickWeight(rows: readonly VariantRow[], shownWeights: string, key: string): string | undefined {
  const keys = new Set(listed(rows, shownWeights).map((row) => row.key));
  if (!keys.delete(key)) keys.add(key);
  if (keys.size === 0) return undefined;
  return rows.every((row) => keys.has(row.key)) ? '' : [...keys].join(',');
}
