/*
 * Turns the styles part of an .xlsx workbook into a list of looks, in the order of the file's cell
 * formats, so that a cell finds its look by its number. Each look joins a format, read from the
 * number code, with a style made of font, fill and alignment. Number codes are sorted by what is
 * left of them without literal text: dates and times first, then percentages, currencies, numbers,
 * and text for the rest. The types also serve for cells of .ods files.
 */
import { parseNumber } from '#contract/numbers.ts';
import { type CellFormat, currencies, type FormatOptions } from '#contract/powerups/spreadsheet/formats.ts';
import type { SheetCellStyle } from '#contract/powerups/spreadsheet.ts';
import { all, isOn } from './parts.ts';

/** How cells of one style look, and what their numbers are. */
export interface Look {
  readonly format: Format;
  readonly style: SheetCellStyle | undefined;
}

export interface Format {
  readonly kind: CellFormat;
  readonly options?: FormatOptions;
  /**
   * Set with the kind "date": a day, a time or both. `momentOf` takes them to decide how a count
   * of days is written.
   */
  readonly hasDay?: boolean;
  readonly hasTime?: boolean;
}

export const plain: Look = { format: { kind: 'text' }, style: undefined };

/** The looks that the cells of a workbook name by their places. */
export function looksIn(styles: Element): Look[] {
  const codes = new Map(all(styles, 'numFmt').map((each) => [each.getAttribute('numFmtId'), each.getAttribute('formatCode') ?? '']));
  // Children are taken in their order, since `fontId` and `fillId` are places in these lists.
  const inside = (name: string) => [...(all(styles, name)[0]?.children ?? [])];
  const [fonts, fills] = [inside('fonts'), inside('fills')];
  return inside('cellXfs').map((each) => {
    const id = each.getAttribute('numFmtId') ?? '0';
    const font = fonts[Number(each.getAttribute('fontId') ?? 0)];
    const fill = fills[Number(each.getAttribute('fillId') ?? 0)];
    // A code from the file goes before the built-in one of the same number. A number that neither
    // knows gives an empty code, and so text.
    return { format: formatOf(codes.get(id) ?? builtIn[id] ?? ''), style: styleOf(font, fill, all(each, 'alignment')[0]) };
  });
}

/** Formats that files name by their number alone. */
const builtIn: Readonly<Record<string, string>> = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  9: '0%',
  10: '0.00%',
  14: 'yyyy-mm-dd',
  15: 'd-mmm-yy',
  16: 'd-mmm',
  17: 'mmm-yy',
  18: 'h:mm',
  19: 'h:mm:ss',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: 'yyyy-mm-dd h:mm',
  37: '#,##0',
  38: '#,##0',
  39: '#,##0.00',
  40: '#,##0.00',
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss',
};

/** Reads a code such as `#,##0.00 [$CHF-807];[RED]-#,##0.00 [$CHF-807]`. */
function formatOf(code: string): Format {
  const [first = ''] = code.split(';');
  // `[h]` or `[mm]` is a length of time. This has to look at the code before its brackets are
  // removed.
  const isLength = /\[(?:h+|m+|s+)\]/i.test(first);
  // Literal text, escapes, brackets, padding and fill go first, or the letters in `0 "days"` would
  // make it a date.
  const bare = first.replaceAll(/"[^"]*"|\\.|\[[^\]]*\]|_.|\*./g, '');
  // An "m" alone decides nothing, as it is a month or a minute: `mmm-yy` is a day by its "y",
  // `mm:ss` a time by its "s".
  const hasDay = /[yd]/i.test(bare);
  const hasTime = isLength || /[hs]/i.test(bare);
  if (hasDay || hasTime) return { kind: 'date', options: { format: 'YYYY-MM-DD' }, hasDay, hasTime };
  const [, places = ''] = /\.([0#?]+)/.exec(bare) ?? [];
  // With "0.##" a number has as many as it needs.
  const decimals = /[#?]/.test(places) ? {} : { decimals: places.length };
  if (bare.includes('%')) return { kind: 'percentage', options: decimals };
  // Takes the code with its quotes and brackets, where the sign may stand.
  const currency = /[0#]/.test(bare) ? currencyIn(first) : undefined;
  if (currency) return { kind: 'currency', options: { currency, ...decimals } };
  return /[0#]/.test(bare)
    ? { kind: 'number', options: { ...decimals, ...(bare.includes(',') && { separator: true }) } }
    : { kind: 'text' };
}

/** What stands beside the number, if a price may have it there. It may be in quotes, or in brackets with a language. */
function currencyIn(code: string): string | undefined {
  // Signs in brackets are unwrapped before other brackets are dropped: `#,##0.00 [$CHF-807]`
  // becomes `#,##0.00 CHF`, and the next step trims that to `CHF`.
  const words = code
    .replaceAll(/\[\$([^\]-]*)[^\]]*\]/g, '$1')
    .replaceAll(/\[[^\]]*\]|_.|\*./g, '')
    .replaceAll(/["\\]/g, '');
  const sign = words.replaceAll(/^[\s\d#?.,()+-]+|[\s\d#?.,()+-]+$/g, '');
  if (!sign || parseNumber(`1 ${sign}`) !== 1) return undefined;
  // Answers the code of the first currency with this sign, or the sign itself where no currency
  // has it.
  return Object.entries(currencies).find(([, each]) => each === sign.replace(/^US\$$/, '$'))?.[0] ?? sign;
}

function styleOf(font?: Element, fill?: Element, alignment?: Element): SheetCellStyle | undefined {
  // An element without `val` is on, as `<b/>`; `<b val="0"/>` is off. Underlines may say "single".
  const has = (name: string) =>
    font !== undefined && all(font, name).some((each) => isOn(each.getAttribute('val') ?? '1') || each.getAttribute('val') === 'single');
  // Drops the two digits of opacity: `FFFFFF00` is `FFFF00`. A colour without `rgb`, such as one
  // of the theme, is left out.
  const colorIn = (element?: Element) => /^(?:FF|00)?([\dA-F]{6})$/i.exec(element?.getAttribute('rgb') ?? '')?.[1];
  const [color, ground] = [font && colorIn(all(font, 'color')[0]), fill && colorIn(all(fill, 'fgColor')[0])];
  const align = alignment?.getAttribute('horizontal') ?? '';
  // Black text is left out as the usual colour, and a style with nothing in it becomes undefined.
  const style: SheetCellStyle = {
    ...(has('b') && { fontWeight: 'bold' }),
    ...(has('i') && { fontStyle: 'italic' }),
    ...(has('u') && { textDecoration: 'underline' }),
    ...(color && color !== '000000' && { color: `#${color}` }),
    ...(ground && { backgroundColor: `#${ground}` }),
    ...(/^(?:left|center|right)$/.test(align) && { textAlign: align }),
    ...(isOn(alignment?.getAttribute('wrapText')) && { textWrap: true }),
  };
  return Object.keys(style).length > 0 ? style : undefined;
}
