/*
 * Tells the looks of cells as lines and takes such lines back into a worksheet. `linesOfLooks`
 * joins cells with one look to rectangles, and each line carries its range in `of`. On the way
 * back `dropLooks` tells the sheet once more, makes the cells of altered or missing lines plain,
 * and returns a function that has to be called for new looks to be set. That function and
 * `takeLook`, which starts from fields instead of text, both write through `changeLook`, which
 * compares a look before and after.
 */
import { type CellPlace, getCellId, getCellRange, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellFormat, cellFormats, currencies, datePatterns, type FormatOptions } from '#contract/powerups/spreadsheet/formats.ts';
import { isBold, isUnderlined, type SheetCellStyle, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { alignments, letterStyles } from '../forms/spreadsheet.ts';
import type { ContentLine } from '../writer.ts';
import { WrongForm } from './lines.ts';
import { colourPart, hearParts, tellParts } from './parts.ts';
import { choicePart, type FieldPart, type Fields, itemsIn, listed, takeParts } from './planned-parts.ts';

// How the cells of a spreadsheet look, in lines such as "Look of B2:B9 | format: currency | currency: EUR".

const mark = 'Look of ';

const parts: readonly FieldPart[] = [
  choicePart('format', 'format', cellFormats),
  choicePart('currency', 'currency', Object.keys(currencies)),
  {
    name: 'decimals',
    say: ({ decimals }) => decimals,
    // An empty text takes the number away; Number('') would make it 0 decimals instead.
    hear: (look, text) => void Object.assign(look, { decimals: text === '' ? undefined : Number(text) }),
  },
  choicePart('dates', 'dates', datePatterns),
  {
    name: 'letters',
    say: ({ letters }) => listed(letters as string[]),
    hear(look, text) {
      const wrong = itemsIn(text).find((each) => !letterStyles.some((style) => style === each));
      if (wrong) throw new WrongForm(`“${wrong}” has to be one of ${letterStyles.join(', ')}.`);
      look.letters = itemsIn(text);
    },
  },
  colourPart('color'),
  colourPart('backgroundColor', 'background'),
  choicePart('align', 'textAlign', alignments),
];
export const lookNames = parts.map(({ name }) => name).join(', ');

/** The format that a look has which names only how that is written. */
const formatOf = ({ format, currency, dates, decimals }: Fields): CellFormat => {
  // A format that is named wins. Otherwise { currency: 'EUR', decimals: 2 } is a currency and {
  // decimals: 0 } a number, since 0 counts as said; a look with none of them is text.
  if (format) return format as CellFormat;
  if (currency) return 'currency';
  return dates ? 'date' : decimals === undefined ? 'text' : 'number';
};

function lookOf({ formatting, cellFormats, cellFormatOptions }: Worksheet, id: string): Fields {
  const { [id]: style = {} } = formatting;
  const { currency, decimals, format: dates } = cellFormatOptions[id] ?? {};
  const isSet = { bold: isBold(style), italic: style.fontStyle === 'italic', underline: isUnderlined(style) };
  const { color, backgroundColor, textAlign } = style;
  // In the order of `letterStyles`, so that cells with the same styles tell the same text and can
  // be joined.
  const letters = letterStyles.filter((name) => isSet[name]);
  return { format: cellFormats[id], currency, decimals, dates, letters, color, backgroundColor, textAlign };
}

/** Only what is said otherwise is written. */
function changeLook(sheet: Worksheet, id: string, change: (look: Fields) => void): void {
  const [before, look] = [lookOf(sheet, id), lookOf(sheet, id)];
  change(look);
  // Compares as text: undefined, null and '' are the same, and so are 2 and “2”.
  const isChanged = (...names: readonly string[]) => names.some((name) => String(look[name] ?? '') !== String(before[name] ?? ''));
  if (isChanged('format', 'currency', 'decimals', 'dates')) {
    const { currency, decimals, dates: format } = look;
    const options = { ...sheet.cellFormatOptions[id], currency, decimals, format };
    const said = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined && value !== null)) as FormatOptions;
    spreadsheetChanges.setCellFormat(sheet, { cells: [id], format: formatOf(look), options: said });
  }
  const { letters, color, backgroundColor, textAlign } = look;
  const has = (style: (typeof letterStyles)[number]) => (letters as string[]).includes(style);
  const style = {
    ...(isChanged('letters') && {
      fontWeight: has('bold') ? 'bold' : undefined,
      fontStyle: has('italic') ? 'italic' : undefined,
      textDecoration: has('underline') ? 'underline' : undefined,
    }),
    ...(isChanged('color') && { color: color || undefined }),
    ...(isChanged('backgroundColor') && { backgroundColor: backgroundColor || undefined }),
    ...(isChanged('textAlign') && { textAlign: textAlign || undefined }),
  };
  // The undefined values first cover the old ones and are then dropped by JSON: { fontWeight:
  // 'bold', color: '#c62f3c' } without bold ends as { color: '#c62f3c' }.
  if (Object.keys(style).length > 0)
    sheet.formatting[id] = JSON.parse(JSON.stringify({ ...sheet.formatting[id], ...style })) as SheetCellStyle;
}

/** The cells of a range, as far as the sheet has them. */
function cellsOf({ rows, cols }: Worksheet, range: string): string[] {
  const [first, last = first] = range.split(':').map(parseCellId);
  if (!first || !last) throw new WrongForm(`“${range}” are no cells, as in “B2:B9”.`);
  // Places count from 0, so in a sheet of 10 rows the last is 9, and a range that reaches further
  // down ends there.
  const within = ({ row, col }: CellPlace) => ({ row: Math.min(row, rows - 1), col: Math.min(col, cols - 1) });
  return getCellRange(within(first), within(last));
}

export function takeLook(sheet: Worksheet, { cells, ...look }: { readonly cells: string }): void {
  for (const id of cellsOf(sheet, cells)) changeLook(sheet, id, (each) => takeParts(each, look, parts));
}

const withHead = (head: string): readonly FieldPart[] => [{ say: () => head, hear: () => {} }, ...parts];

/** Neighbours that look alike are told together. */
export function linesOfLooks(sheet: Worksheet): ContentLine[] {
  const looks = new Map<string, string>();
  for (const id of new Set([...Object.keys(sheet.formatting), ...Object.keys(sheet.cellFormats)])) {
    const told = tellParts(lookOf(sheet, id), withHead(''));
    if (told && parseCellId(id)) looks.set(id, told);
  }
  const lines: ContentLine[] = [];
  const taken = new Set<string>();
  const places = [...looks.keys()].map((id) => parseCellId(id) as CellPlace);
  // Sorted by numbers from the top left, so the first cell met of a block is its corner; as text,
  // “B10” would come before “B2”.
  for (const { row, col } of places.sort((one, other) => one.row - other.row || one.col - other.col)) {
    const told = looks.get(getCellId(row, col)) ?? '';
    const isAlike = (row: number, col: number) => looks.get(getCellId(row, col)) === told && !taken.has(getCellId(row, col));
    if (!isAlike(row, col)) continue;
    let [right, bottom] = [col, row];
    while (isAlike(row, right + 1)) right++;
    // A block grows to the right first, then down only by rows that are alike over its full width.
    // If B2, C2 and B3 look alike but C3 does not, the lines are for B2:C2 and B3.
    const isRowAlike = (below: number) =>
      Array.from({ length: right - col + 1 }, (_, index) => col + index).every((each) => isAlike(below, each));
    while (isRowAlike(bottom + 1)) bottom++;
    const cells = getCellRange({ row, col }, { row: bottom, col: right });
    for (const id of cells) taken.add(id);
    const range = cells.length > 1 ? `${cells[0]}:${cells.at(-1)}` : cells[0];
    lines.push({ text: mark + range + told, of: { look: range } });
  }
  return lines;
}

/**
 * A line that was told before goes by its `of`, whatever its text is now. Object() is there
 * because `in` throws on a plain string.
 */
export const isLookLine = ({ text, of }: ContentLine): boolean => (of ? 'look' in Object(of) : text.startsWith(mark));

/** The cells of looks that are gone or otherwise are plain; then those that are new or otherwise can be taken. */
export function dropLooks(sheet: Worksheet, lines: readonly ContentLine[]): () => void {
  const told = linesOfLooks(sheet);
  const rangeOf = ({ of }: ContentLine) => (Object(of) as { readonly look?: string }).look;
  // Both range and text have to be as told. A new line has no range in `of`, so it never counts as
  // the same.
  const isSame = (line: ContentLine) => told.some((each) => rangeOf(each) === rangeOf(line) && each.text === line.text);
  const stays = new Set(lines.filter(isSame).map(rangeOf));
  for (const line of told)
    if (!stays.has(rangeOf(line)))
      for (const id of cellsOf(sheet, rangeOf(line) ?? '')) changeLook(sheet, id, (look) => hearParts(look, '', withHead('')));
  // This has to come after the clearing above, which would otherwise wipe cells that an altered
  // line shares with its old range: “B2:B3” made “B2:B4” first clears two cells, then sets three.
  // `told` is from before the clearing, so `isSame` still judges by the old lines.
  return () => {
    for (const line of lines.filter((line) => !isSame(line))) {
      // The range is read from the text and not from `of`, so an edited line can move its look to
      // other cells.
      const [, range = ''] = /^Look of (\S+)/.exec(line.text) ?? [];
      // A new line adds to what its cells look like by others.
      const named = parts.filter(({ name }) => line.of || line.text.toLowerCase().includes(`| ${name}:`));
      const said = [{ say: () => `${mark}${range}`, hear: () => {} }, ...named];
      for (const id of cellsOf(sheet, range)) changeLook(sheet, id, (look) => hearParts(look, line.text, said));
    }
  };
}
