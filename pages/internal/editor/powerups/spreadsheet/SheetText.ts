import { encodedJSON } from '#contract/powerups/document.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames, ofCells } from '#contract/powerups/spreadsheet/lines.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import { isSame } from '#editor/model/values.ts';
import { differingEntries, endOfValue, type Span } from './entries.ts';

/** What stands in cells, by what it is and their ids, such as "formatting B7"; undefined where there is nothing. */
export type Cells = Readonly<Record<string, unknown>>;

/** How many lines there are, and what they are called. */
export type Extent = Pick<Worksheet, 'rows' | 'cols' | 'lines'>;

/** The sizes that somebody has given to lines. */
export type Sizes = Pick<Worksheet, 'columnWidths' | 'rowHeights'>;

/** More cells are as quickly written with all the others. */
export const mostCells = 50;

const sections = ['data', 'formulas', 'formatting', 'cellFormats', 'cellFormatOptions', 'cellFormatContext'] as const;
export type Section = (typeof sections)[number];
/** One for each section. */
type Places = [number, number, number, number, number, number];

const encoded = encodeURIComponent;
const [comma, end] = [encoded(','), encoded('}')];
// A quote within a cell has a backslash before it, so nothing of this is ever found there.
const headOf = (section: Section) => encoded(`${section === 'data' ? '{' : '},'}"${section}":{`);
const nameOf = (id: string) => encoded(`"${id}":`);
const counts = /^%7D%2C%22rows%22%3A(\d+)%2C%22cols%22%3A(\d+)/;
/** In `data`, something else than a text or a number. */
const nested = /(?<!%5C)%22%3A(?!%22|\d|-)/;

/** The last ones, with their texts. */
const recent: { readonly text: string; readonly sheet: SheetText | undefined }[] = [];

/**
 * The stored text of a sheet, in which single cells are read and written where they stand: for one cell of ten thousand rows the others are not
 * touched. There is none for a text of another form than ours.
 */
export class SheetText {
  /** What was last asked for. */
  private found: { readonly key: string; readonly span: Span | undefined } | undefined;

  private constructor(
    readonly text: string,
    private readonly spans: Readonly<Record<Section, Span>>,
  ) {}

  static of(text: string): SheetText | undefined {
    const known = recent.find((each) => each.text === text);
    return known ? known.sheet : remember(text, SheetText.locate(text));
  }

  private static locate(text: string): SheetText | undefined {
    const heads: number[] = [];
    for (const section of sections) heads.push(text.indexOf(headOf(section), (heads.at(-1) ?? -1) + 1));
    if (heads[0] !== 0 || heads.includes(-1)) return undefined;
    const starts = sections.map((section, index) => (heads[index] ?? 0) + headOf(section).length) as Places;
    const lines = text.lastIndexOf(encoded('},"lines":{'));
    const last = lines < starts[5] ? text.length - 2 * end.length : lines;
    const [, formulas, , formats, options, context] = heads as Places;
    const ends = [formulas, text.indexOf(encoded('},"rows":'), starts[1]), formats, options, context, last] as Places;
    const spans = Object.fromEntries(sections.map((section, index) => [section, [starts[index], ends[index]]]));
    // Behind the last cell may stand what this version does not know.
    const lastCells = text.slice(starts[5], last);
    const isLast = !lastCells.startsWith(end) && !lastCells.includes(end + end);
    const isPlain = isLast && counts.test(text.slice(ends[1], ends[1] + 100)) && !nested.test(text.slice(starts[0], ends[0]));
    return isPlain ? new SheetText(text, spans as unknown as Record<Section, Span>) : undefined;
  }

  /**
   * What the cells held and hold that differ between two texts, and which of them don't only go and come at the end; nothing where the texts
   * differ in more, or in much.
   */
  static difference(before: string, after: string): readonly [Cells, Cells, strayed: readonly (typeof ofCells)[number][]] | undefined {
    const [one, other] = [SheetText.of(before), SheetText.of(after)];
    if (!one || !other || one.sizes !== other.sizes || !hasGrown(one, other)) return undefined;
    const [old, now]: [Record<string, unknown>, Record<string, unknown>] = [{}, {}];
    const strayed: (typeof ofCells)[number][] = [];
    for (const section of ofCells) {
      const [before, after, isAtEnd = false] = differingEntries(one.section(section), other.section(section)) ?? [];
      if (!before || !after) return undefined;
      if (haveStrayed(Object.keys(before), Object.keys(after), isAtEnd)) strayed.push(section);
      const entries = [before, after];
      for (const id of new Set(entries.flatMap(Object.keys))) {
        const [was, is] = entries.map(({ [id]: value }) => value);
        if (!isSame(was, is)) Object.assign(old, { [`${section} ${id}`]: was }) && Object.assign(now, { [`${section} ${id}`]: is });
      }
    }
    const isOfFormulas = [old, now].some((cells) => Object.values(cells).some(isFormula));
    return isOfFormulas || one.section('formulas') === other.section('formulas') ? [old, now, strayed] : undefined;
  }

  /** The text with something else in these cells, and with further lines; nothing where there are many. */
  with(cells: Cells, extent: Extent = this.extent): string | undefined {
    const entries = Object.entries(cells);
    if (entries.length > mostCells) return undefined;
    let sheet = this.withExtent(extent);
    for (const [key, value] of entries) {
      const [section, id] = key.split(' ') as [Section, string];
      const isOfFormulas = section === 'data' && (isFormula(value) || isFormula(sheet.valueOf(key)));
      if (isOfFormulas) sheet = sheet.withEntry('formulas', id, isFormula(value) ? value : undefined);
      sheet = sheet.withEntry(section, id, value);
    }
    return remember(sheet.text, sheet).text;
  }

  /** The text after a change of very many cells, or of sizes. All but these sections stays as it is written. */
  *withSections(changed: Readonly<Partial<Record<Section, object>>>, extent: Extent, sizes?: Sizes): InSteps<string> {
    let next = this.withExtent(extent);
    for (const section of sections) {
      const { [section]: cells } = changed;
      if (!cells) continue;
      yield;
      next = next.replaced(section, next.spans[section], encoded(JSON.stringify(cells).slice(1, -1)));
    }
    if (sizes) next = next.withSizes(sizes);
    return remember(next.text, next).text;
  }

  private withSizes({ columnWidths, rowHeights }: Sizes): SheetText {
    const { text, spans } = this;
    const [from, to] = [spans.formulas[1] + this.counted.length, spans.formatting[0]];
    const written = encoded(`,${JSON.stringify({ columnWidths, rowHeights }).slice(1, -1)}`) + headOf('formatting').slice(end.length);
    const growth = written.length - (to - from);
    const moved = sections.map((each, index) => [each, spans[each].map((place) => place + (index > 1 ? growth : 0))]);
    return new SheetText(text.slice(0, from) + written + text.slice(to), Object.fromEntries(moved));
  }

  /** Where the numbers of lines stand. */
  private get counted(): string {
    const [, from] = this.spans.formulas;
    return counts.exec(this.text.slice(from, from + 100))?.[0] ?? '';
  }

  valueOf(key: string): unknown {
    const [section, id] = key.split(' ') as [Section, string];
    const span = this.find(section, id);
    return span && encodedJSON.read(this.text.slice(span[0] + nameOf(id).length, span[1]));
  }

  get extent(): Extent {
    const [, rows, cols] = counts.exec(this.text.slice(this.spans.formulas[1], this.spans.formulas[1] + 100)) ?? [];
    const { lines } = this.rest;
    return { rows: Number(rows), cols: Number(cols), ...(lines && { lines }) };
  }

  /** What stands behind the last cell. */
  get rest(): Pick<Worksheet, 'lines'> {
    const rest = this.text.slice(this.spans.cellFormatContext[1] + end.length).replace(comma, '');
    return encodedJSON.read(encoded('{') + rest) as Pick<Worksheet, 'lines'>;
  }

  /** The sizes of the lines. */
  private get sizes(): string {
    return this.text.slice(this.spans.formulas[1], this.spans.formatting[0]).replace(counts, '');
  }

  private withExtent(extent: Extent): SheetText {
    const { text, spans, extent: present } = this;
    if (isSame(present, extent)) return this;
    const [from, to] = [spans.formulas[1], spans.cellFormatContext[1]];
    const { counted: old } = this;
    const { rows, cols, lines } = extent;
    const now = encoded(`},"rows":${rows},"cols":${cols}`);
    const others = JSON.stringify({ ...this.rest, ...(lines && { lines }) }).slice(1);
    const rest = encoded(others === '}' ? '}}' : `},${others}`);
    const growth = now.length - old.length;
    const moved = sections.map((each, index) => [each, spans[each].map((place) => place + (index > 1 ? growth : 0))]);
    return new SheetText(text.slice(0, from) + now + text.slice(from + old.length, to) + rest, Object.fromEntries(moved));
  }

  cellsOf(section: Section): Cells {
    return encodedJSON.read(`%7B${this.section(section)}%7D`) as Cells;
  }

  private section(name: Section): string {
    return this.text.slice(...this.spans[name]);
  }

  /** A cell's name and value, without a comma. */
  private find(section: Section, id: string): Span | undefined {
    const key = `${section} ${id}`;
    if (this.found?.key !== key) this.found = { key, span: this.search(section, id) };
    return this.found.span;
  }

  private search(section: Section, id: string): Span | undefined {
    const { text, spans } = this;
    const [from, to] = spans[section];
    const name = nameOf(id);
    // As in all JSON, the last of one name holds.
    let at = text.startsWith(name, from) ? from : -1;
    for (let next = text.indexOf(comma + name, from); next >= 0 && next < to; next = text.indexOf(comma + name, next + 1))
      at = next + comma.length;
    return at < 0 ? undefined : [at, endOfValue(text, at + name.length, to)];
  }

  private withEntry(section: Section, id: string, value: unknown): SheetText {
    const [from, to] = this.spans[section];
    const present = this.find(section, id);
    if (value !== undefined) {
      const written = nameOf(id) + encoded(JSON.stringify(value));
      return this.replaced(section, present ?? [to, to], present || from === to ? written : comma + written);
    }
    if (!present) return this;
    // The comma before it goes too, or that behind the first one.
    const [start, stop] = present;
    return this.replaced(section, start > from ? [start - comma.length, stop] : [start, Math.min(to, stop + comma.length)], '');
  }

  private replaced(section: Section, [from, to]: Span, by: string): SheetText {
    const { text, spans } = this;
    const growth = by.length - (to - from);
    const moved = sections.map((each, index): [Section, Span] => {
      const [start, stop] = spans[each];
      const [isBehind, isLater] = [index > sections.indexOf(section), index >= sections.indexOf(section)];
      return [each, [start + (isBehind ? growth : 0), stop + (isLater ? growth : 0)]];
    });
    return new SheetText(text.slice(0, from) + by + text.slice(to), Object.fromEntries(moved) as Record<Section, Span>);
  }
}

/** Whether another order comes of it than where those that are gone are taken out, and the new ones put behind all others. */
function haveStrayed(before: readonly string[], after: readonly string[], isAtEnd: boolean): boolean {
  const [old, now] = [new Set(before), new Set(after)];
  const added = after.filter((id) => !old.has(id));
  const expected = [...before.filter((id) => now.has(id)), ...added];
  return (added.length > 0 && !isAtEnd) || !isSame(expected, after);
}

/** Whether all but the cells is the same, or there are more lines at the end. */
function hasGrown({ extent: before, rest: one }: SheetText, { extent: now, rest: other }: SheetText): boolean {
  if (!isSame({ ...one, lines: '' }, { ...other, lines: '' })) return false;
  if (isSame(before, now)) return true;
  const [old, names] = [lineNames(before), lineNames(now)];
  return old.rows.every((name, row) => name === names.rows[row]) && old.cols.every((name, col) => name === names.cols[col]);
}

function remember<Sheet extends SheetText | undefined>(text: string, sheet: Sheet): Sheet {
  recent.unshift({ text, sheet });
  recent.splice(4);
  return sheet;
}
