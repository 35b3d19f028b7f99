import { encodedJSON } from '#contract/powerups/document.ts';
import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellValue, isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences, placeReferences } from '#contract/powerups/spreadsheet/references.ts';
import { applyPatch, type Patch } from '#editor/model/sharing/patch.ts';

/** By the ids of the cells; undefined for one that was never written in. */
export type CellValues = Readonly<Record<string, CellValue | undefined>>;

/** A section of the text, without its braces. */
type Section = 'data' | 'formulas';
type Span = readonly [from: number, to: number];

// A quote within a cell has a backslash before it, so none of these is ever found there.
const [head, formulasHead, rowsHead, linesHead] = ['{"data":{', '},"formulas":{', '},"rows":', ',"lines":'].map(
  encodeURIComponent,
) as string[] as [string, string, string, string];
const [comma, quote, backslash] = [',', '"', '\\'].map(encodeURIComponent) as [string, string, string];
const entry = /%2C%22[A-Z]+[1-9]\d*%22%3A/y;
const nested = /(?<!%5C)%22%3A(?!%22|\d|-)/;

/** More cells, or a longer part of the text, are as quickly read with all the others. */
const [mostCells, longestPart] = [50, 100_000];

/** The last ones, with their texts. */
const recent: { readonly text: string; readonly sheet: SheetText | undefined }[] = [];

/**
 * The stored text of a sheet, in which single cells are read and written where they stand: for one cell of ten thousand rows the others are not
 * touched. There is none for a text of another form than ours, in which the cells come first, each with a text or a number.
 */
export class SheetText {
  /** What was last asked for. */
  private found: { readonly section: Section; readonly id: string; readonly span: Span | undefined } | undefined;

  private constructor(
    readonly text: string,
    private readonly spans: Readonly<Record<Section, Span>>,
  ) {}

  static of(text: string, isPlain = false): SheetText | undefined {
    const known = recent.find((each) => each.text === text);
    if (known) return known.sheet;
    const data: Span = [head.length, text.indexOf(formulasHead, head.length)];
    const formulas: Span = [data[1] + formulasHead.length, text.indexOf(rowsHead, data[1])];
    const hasForm = text.startsWith(head) && data[1] > 0 && formulas[1] > 0 && (isPlain || !nested.test(text.slice(...data)));
    const sheet = hasForm ? new SheetText(text, { data, formulas }) : undefined;
    recent.unshift({ text, sheet });
    recent.splice(4);
    return sheet;
  }

  /** What the cells held and hold that differ between two texts; nothing where these differ in more, or in much. */
  static difference(before: string, after: string): readonly [CellValues, CellValues] | undefined {
    const [one, other] = [SheetText.of(before), SheetText.of(after)];
    if (!one || !other || one.rest !== other.rest) return undefined;
    const changed = differingCells(one.section('data'), other.section('data'));
    const isOfFormulas = changed?.some((cells) => Object.values(cells).some(isFormula));
    return isOfFormulas || one.section('formulas') === other.section('formulas') ? changed : undefined;
  }

  /** The text with other values in these cells; nothing where there are many. */
  with(values: CellValues): string | undefined {
    const entries = Object.entries(values);
    if (entries.length > mostCells) return undefined;
    let sheet: SheetText = this;
    for (const [id, value] of entries) {
      if (isFormula(value) || isFormula(sheet.valueOf(id))) sheet = sheet.withEntry('formulas', id, isFormula(value) ? value : undefined);
      sheet = sheet.withEntry('data', id, value);
    }
    return SheetText.of(sheet.text, true)?.text;
  }

  /** The text after a patch of its `NamedSheet`; nothing for one that changes more than the values of cells. */
  patched(patch: Patch): string | undefined {
    const { names } = this;
    const [[name, cells] = [], ...others] = 'keys' in patch ? patch.keys : [];
    if (!names || name !== 'cells' || others.length > 0 || !cells || !('keys' in cells)) return undefined;
    const ids = cells.keys.map(([key]) => {
      const [kind, row = '', col = ''] = key.split(' ');
      const [down, across] = [names.rows.indexOf(row), names.cols.indexOf(col)];
      return kind === 'data' && down >= 0 && across >= 0 ? getCellId(down, across) : '';
    });
    if (ids.length > mostCells || ids.includes('')) return undefined;
    const now = applyPatch(this.named(Object.fromEntries(ids.map((id) => [id, this.valueOf(id)]))), patch) as {
      readonly cells: CellValues;
    };
    const placed = (value: CellValue | undefined) =>
      isFormula(value) ? placeReferences(value, { rows: placesOf(names.rows), cols: placesOf(names.cols) }) : value;
    return this.with(Object.fromEntries(cells.keys.map(([key], index) => [ids[index], placed(now.cells[key])])));
  }

  /** Cells as they stand in the `NamedSheet`. */
  named(values: CellValues): { readonly cells: CellValues } | undefined {
    const { names } = this;
    if (!names) return undefined;
    const cells = Object.entries(values).flatMap(([id, value]) => {
      const { row = -1, col = -1 } = parseCellId(id) ?? {};
      const [down, across] = [names.rows[row], names.cols[col]];
      const isThere = value !== undefined && down && across;
      return isThere ? [[`data ${down} ${across}`, isFormula(value) ? nameReferences(value, names) : value]] : [];
    });
    return { cells: Object.fromEntries(cells) };
  }

  /** What the rows and columns are called as long as they are there. */
  private get names(): ReturnType<typeof lineNames> | undefined {
    const { rest } = this;
    const [, rows, cols] = /^%7D%2C%22rows%22%3A(\d+)%2C%22cols%22%3A(\d+)/.exec(rest) ?? [];
    const at = rest.lastIndexOf(linesHead);
    try {
      const { lines } = (at < 0 ? {} : encodedJSON.read(encodeURIComponent('{') + rest.slice(at + comma.length))) as { lines?: object };
      return rows && cols ? lineNames({ rows: Number(rows), cols: Number(cols), lines: lines ?? {} }) : undefined;
    } catch {
      return undefined;
    }
  }

  /** What follows the cells. */
  private get rest(): string {
    return this.text.slice(this.spans.formulas[1]);
  }

  private section(name: Section): string {
    return this.text.slice(...this.spans[name]);
  }

  private valueOf(id: string): CellValue | undefined {
    const span = this.find('data', id);
    return span && (encodedJSON.read(this.text.slice(span[0] + nameOf(id).length, span[1])) as CellValue);
  }

  /** A cell's name and value, without a comma. As with all JSON, the last of one name holds. */
  private find(section: Section, id: string): Span | undefined {
    const { found } = this;
    if (found?.section !== section || found.id !== id) this.found = { section, id, span: this.search(section, id) };
    return this.found?.span;
  }

  private search(section: Section, id: string): Span | undefined {
    const { text, spans } = this;
    const [from, to] = spans[section];
    const name = nameOf(id);
    let at = text.startsWith(name, from) ? from : -1;
    for (let next = text.indexOf(comma + name, from); next >= 0 && next < to; next = text.indexOf(comma + name, next + 1))
      at = next + comma.length;
    return at < 0 ? undefined : [at, endOfValue(text, at + name.length, to)];
  }

  private withEntry(section: Section, id: string, value: CellValue | undefined): SheetText {
    const [from, to] = this.spans[section];
    const [start, end] = this.find(section, id) ?? [to, to];
    const isNew = start === to;
    if (value !== undefined) {
      const written = nameOf(id) + encodeURIComponent(JSON.stringify(value));
      return this.replaced(section, [start, end], isNew && from < to ? comma + written : written);
    }
    if (isNew) return this;
    // The comma before it goes too, or that behind the first one.
    return this.replaced(section, start > from ? [start - comma.length, end] : [start, Math.min(to, end + comma.length)], '');
  }

  private replaced(section: Section, [from, to]: Span, by: string): SheetText {
    const { text, spans } = this;
    const grown = by.length - (to - from);
    const { data, formulas } = spans;
    const moved: Span = [formulas[0] + (section === 'data' ? grown : 0), formulas[1] + grown];
    return new SheetText(text.slice(0, from) + by + text.slice(to), {
      data: section === 'data' ? [data[0], data[1] + grown] : data,
      formulas: moved,
    });
  }
}

const nameOf = (id: string) => `${quote}${id}${quote}%3A`;

const placesOf = (names: readonly string[]) => new Map(names.map((name, index) => [name, index]));

function endOfValue(text: string, from: number, last: number): number {
  if (!text.startsWith(quote, from)) {
    const end = text.indexOf(comma, from);
    return end < 0 ? last : Math.min(end, last);
  }
  for (let end = text.indexOf(quote, from + quote.length); end >= 0; end = text.indexOf(quote, end + quote.length)) {
    let slashes = 0;
    while (text.startsWith(backslash, end - (slashes + 1) * backslash.length)) slashes++;
    if (slashes % 2 === 0) return end + quote.length;
  }
  return last;
}

/** Reads two lists of cells only where they differ. */
function differingCells(one: string, other: string): readonly [CellValues, CellValues] | undefined {
  const shorter = Math.min(one.length, other.length);
  const same = longest(shorter, (from, to) => one.slice(from, to) === other.slice(from, to));
  const fromEnd = (text: string, from: number, to: number) => text.slice(text.length - to, text.length - from);
  const sameEnd = longest(shorter - same, (from, to) => fromEnd(one, from, to) === fromEnd(other, from, to));
  const start = entryBefore(one, same);
  const behind = one.length - entryAfter(one, one.length - sameEnd);
  const parts = [one, other].map((text) => text.slice(start, text.length - behind));
  if (parts.some(({ length }) => length > longestPart)) return undefined;
  const [before = {}, now = {}] = parts.map((part) => encodedJSON.read(`%7B${part.replace(/^%2C/, '')}%7D`) as CellValues);
  const ids = [...new Set([...Object.keys(before), ...Object.keys(now)])].filter((id) => before[id] !== now[id]);
  return [Object.fromEntries(ids.map((id) => [id, before[id]])), Object.fromEntries(ids.map((id) => [id, now[id]]))];
}

/** How far all is the same, at most up to here. */
function longest(most: number, isSame: (from: number, to: number) => boolean): number {
  let [low, high] = [0, most];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (isSame(low, middle)) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Where the last cell begins whose name ends before this place. */
function entryBefore(text: string, place: number): number {
  for (let at = text.lastIndexOf(comma + quote, place); at > 0; at = text.lastIndexOf(comma + quote, at - 1))
    if (isEntryAt(text, at) && entry.lastIndex <= place) return at;
  return 0;
}

function entryAfter(text: string, place: number): number {
  for (let at = text.indexOf(comma + quote, place); at >= 0; at = text.indexOf(comma + quote, at + 1)) if (isEntryAt(text, at)) return at;
  return text.length;
}

function isEntryAt(text: string, at: number): boolean {
  entry.lastIndex = at;
  return entry.test(text);
}
