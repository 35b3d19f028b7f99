/*
 * Turns the content and style parts of an OpenDocument spreadsheet into named sheets, whose cells
 * are read only when `cells` is called. That call walks columns, then rows, then the cells of each
 * row, and gathers values, looks, formulas and hidden lines under ids counted from the top left.
 * Repeated columns, rows and cells are spelled out, up to the limits of a board. Each cell takes
 * its look from its style or its column's, and its formula is rewritten in the .xlsx manner before
 * it is adapted to its sheet and the names of the document.
 */
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { currencies } from '#contract/powerups/spreadsheet/formats.ts';
import { mostCells, mostLines } from '#contract/powerups/spreadsheet.ts';
import { adaptFormula, type Surroundings } from './adapt-formula.ts';
import type { BookSheet } from './bring-sheet.ts';
import { DocumentStyles } from './document-styles.ts';
import { all, type FileSheet, momentOf, type ReadPart } from './parts.ts';
import type { Format, Look } from './read-looks.ts';

/** The sheets of an .ods file. */
export function readOpenDocument(read: ReadPart): FileSheet[] {
  const content = read('content.xml');
  const styles = new DocumentStyles([read('styles.xml'), content]);
  // Keys are in lower case, and of two equal names the later wins. A range has no expression, so
  // its address is put in brackets and goes the same way: `$Prices.$B$2` becomes `[$Prices.$B$2]`,
  // then `'Prices'!$B$2`.
  const names = new Map(
    [...all(content, 'named-range'), ...all(content, 'named-expression')].map((each) => [
      attributeOf(each, 'name').toLowerCase(),
      plainFormula(attributeOf(each, 'expression') || `[${attributeOf(each, 'cell-range-address')}]`),
    ]),
  );
  return all(content, 'table')
    .filter((table) => attributeOf(table, 'name'))
    .map((table) => {
      const name = attributeOf(table, 'name');
      const isHidden = styles.isHidden(attributeOf(table, 'style-name'));
      return { name, isHidden, cells: () => readCells(table, styles, { sheet: name, names }) };
    });
}

/**
 * Compares without the prefix, so the first attribute with this local name counts. A missing one
 * gives empty text, which callers test as false.
 */
const attributeOf = (element: Element, name: string): string =>
  [...element.attributes].find(({ localName }) => localName === name)?.value ?? '';

function readCells(table: Element, styles: DocumentStyles, surroundings: Surroundings): BookSheet {
  const hidden = { rows: new Set<number>(), cols: new Set<number>() };
  const sheet: BookSheet = { values: {}, looks: {}, formulas: new Map(), hidden };
  const { values, looks, formulas } = sheet;
  const columnStyles: string[] = [];
  // The place in `columnStyles` is the column's number, so every repeat needs its own entry, also
  // where the style is empty.
  for (const column of all(table, 'table-column')) {
    for (let left = countOf(column, 'number-columns-repeated'); left > 0 && columnStyles.length < mostLines.cols; left--) {
      if (isHidden(column)) hidden.cols.add(columnStyles.length);
      columnStyles.push(attributeOf(column, 'default-cell-style-name'));
    }
  }
  // All three run through the whole table: `row` is the next row to fill, `left` the cells that
  // may still be stored, `copies` the formulas that repeats may still add.
  let [row, left, copies] = [0, mostCells, mostLines.rows];
  for (const line of all(table, 'table-row')) {
    // Covered cells lie under a merged one. They keep their place here, or all cells after them
    // would move to the left.
    const cells = [...line.children]
      .filter(({ localName }) => /^(?:covered-)?table-cell$/.test(localName))
      .map((cell) => ({ count: countOf(cell, 'number-columns-repeated'), readIn: readOnce(cell, styles, surroundings) }));
    // A row that has only backgrounds does not count as filled, and is written once however often
    // it repeats.
    const isFilled = [...line.children].some((cell) => attributeOf(cell, 'value-type'));
    const end = Math.min(mostLines.rows, row + countOf(line, 'number-rows-repeated'));
    // Programs repeat an empty row down to the last one that there could be. What is filled in it is at most a title's.
    for (const first = row; row < end; row++) {
      if (isHidden(line)) hidden.rows.add(row);
      // Stands after the line that notes hidden rows, so each repeat of an empty row is still
      // noted as hidden.
      if (!isFilled && row > first) continue;
      let col = 0;
      for (const { count, readIn } of cells) {
        // A file of a few letters may repeat a cell thirty million times, and each formula among them is tried.
        const begin = col;
        for (const last = Math.min(mostLines.cols, col + count); col < last && left > 0; col++) {
          const cell = readIn(columnStyles[col] ?? '');
          // An empty cell moves the column on but takes nothing from `left`.
          if (!cell) continue;
          left--;
          const id = getCellId(row, col);
          values[id] = cell.value;
          looks[id] = cell.look;
          const isCopy = row > first || col > begin;
          // The first cell of a repeat always keeps its formula; only copies draw on the budget.
          // An entry may be undefined, which says that there was a formula that could not be taken
          // over.
          if (cell.hasFormula && (!isCopy || copies-- > 0)) formulas.set(id, cell.formula);
        }
      }
    }
  }
  return sheet;
}

/**
 * A count that is missing, zero, negative or no number is 1, so each element stands for at least
 * itself.
 */
const countOf = (element: Element, name: string) => Math.max(1, Number(attributeOf(element, name)) || 1);
const isHidden = (line: Element) => /^(?:collapse|filter)$/.test(attributeOf(line, 'visibility'));

interface Cell {
  readonly value: string;
  readonly look: Look;
  /**
   * Tells a cell without a formula from one whose formula could not be adapted, as `formula` holds
   * no text for either.
   */
  readonly hasFormula: boolean;
  /** Undefined for one that reads other sheets. */
  readonly formula?: string | undefined;
}

/** Answers a cell as it is in a column of this style; nothing where there is nothing to be seen. A repeated one is read once. */
function readOnce(cell: Element, styles: DocumentStyles, surroundings: Surroundings): (columnStyle: string) => Cell | undefined {
  // Kept by column style, since one repeated cell may cover columns with different defaults. It
  // asks `has`, as undefined is a known answer too.
  const known = new Map<string, Cell | undefined>();
  return (columnStyle) => {
    if (!known.has(columnStyle)) known.set(columnStyle, readCell(cell, styles, columnStyle, surroundings));
    return known.get(columnStyle);
  };
}

function readCell(cell: Element, styles: DocumentStyles, columnStyle: string, surroundings: Surroundings): Cell | undefined {
  const look = styles.lookOf(attributeOf(cell, 'style-name') || columnStyle);
  const type = attributeOf(cell, 'value-type');
  // Without a value type a cell matters only for its background; it then has the kind "text".
  if (!type && !look.style?.backgroundColor) return undefined;
  const isNumber = /^(?:float|percentage|currency|date|time)$/.test(type);
  const format = isNumber ? formatOf(cell, type, look.format) : { kind: 'text' as const };
  const formula = plainFormula(attributeOf(cell, 'formula'));
  const adapted = formula && adaptFormula(formula, surroundings);
  return {
    value: textOf(cell, type, format),
    look: { format, style: look.style },
    hasFormula: formula !== '',
    formula: adapted && `=${adapted}`,
  };
}

/** What a cell says of itself, and how its style writes that. */
function formatOf(cell: Element, type: string, styled: Format): Format {
  // The key is left out where the style has no decimals. If it were there as undefined, it would
  // overwrite the 0 that percentages start with.
  const options = { ...(styled.options?.decimals !== undefined && { decimals: styled.options.decimals }) };
  if (type === 'percentage') return { kind: 'percentage', options: { decimals: 0, ...options } };
  if (type === 'currency') {
    const code = attributeOf(cell, 'currency');
    // A known code wins, then the sign in the style, then the unknown code itself, and USD where
    // there is none of them.
    const sign = styled.options?.currency ?? code;
    return { kind: 'currency', options: { currency: code in currencies ? code : sign || 'USD', ...options } };
  }
  if (type === 'float') return styled.kind === 'number' ? styled : { kind: 'text' };
  // A time always has a time and no day. For a date, `2024-03-05T00:00:00` is a day alone, and
  // `2024-03-05T14:30:00` is both.
  const hasDay = type === 'date';
  return {
    kind: 'date',
    options: { format: 'YYYY-MM-DD' },
    hasDay,
    hasTime: !hasDay || /T(?!00:00:00)/.test(attributeOf(cell, 'date-value')),
  };
}

function textOf(cell: Element, type: string, format: Format): string {
  if (type === 'boolean') return attributeOf(cell, 'boolean-value').toUpperCase();
  if (type === 'date') {
    const [, day = '', time = ''] = /^([^T]+)T?(.*)$/.exec(attributeOf(cell, 'date-value')) ?? [];
    // Counts days from 30 December 1899: 2024-03-05 is 45356, and noon on it 45356.5. A day before
    // that start has no such number and stays as the file writes it.
    return momentOf((Date.parse(`${day}T${time || '00:00:00'}Z`) - Date.UTC(1899, 11, 30)) / 86_400_000, format) ?? day;
  }
  if (type === 'time') {
    // `PT36H30M00S` is 36 / 24 + 30 / 1440, about 1.5208 days.
    const [, sign, hours, minutes, seconds] = /^(-?)PT(?:(\d+)H)?(?:(\d+)M)?(?:([\d.]+)S)?$/.exec(attributeOf(cell, 'time-value')) ?? [];
    const length = Number(hours ?? 0) / 24 + Number(minutes ?? 0) / 1440 + Number(seconds ?? 0) / 86_400;
    return momentOf(sign ? -length : length, format) ?? '';
  }
  // Fifteen digits drop the noise of binary fractions: 0.30000000000000004 is 0.3. A percentage
  // stays the fraction of the file, 0.19 for 19 %.
  if (type === 'float' || type === 'percentage' || type === 'currency')
    return String(Number(Number(attributeOf(cell, 'value')).toPrecision(15)));
  // Takes direct children alone, so that the paragraphs of a note inside the cell do not get into
  // its text.
  const lines = [...cell.children].filter(({ localName }) => localName === 'p');
  return attributeOf(cell, 'string-value') || lines.map(wordsIn).join('\n');
}

/** Several spaces are one element. */
function wordsIn(node: Node): string {
  if (node instanceof Element && node.localName === 's') return ' '.repeat(countOf(node, 'c'));
  if (node instanceof Element && /^(?:tab|line-break)$/.test(node.localName)) return node.localName === 'tab' ? '\t' : '\n';
  return node.childNodes.length > 0 ? [...node.childNodes].map(wordsIn).join('') : (node.textContent ?? '');
}

/** A formula such as `of:=SUM([.A1:.A9];[$Prices.B2])`, as .xlsx files write it, without its "=". */
function plainFormula(text: string): string {
  const [, formula = ''] = /^(?:\w+:)?=?(.*)$/s.exec(text) ?? [];
  // Quoted text is matched first, so marks inside it stay. All is replaced in one pass, or the ";"
  // made from "|" would turn into a comma as well: `{1;2|3;4}` becomes `{1,2;3,4}`.
  const parts = formula.replaceAll(/"(?:[^"]|"")*"|\[([^\]]*)\]|[;|]|\b(?:COM\.MICROSOFT|ORG\.\w+|LEGACY)\./g, (part, cells?: string) => {
    if (cells !== undefined) return plainReference(cells);
    return part.startsWith('"') ? part : part === ';' ? ',' : part === '|' ? ';' : '';
  });
  return parts;
}

/** `$Prices.$A$2:.$B$4` is Prices!$A$2:$B$4. */
function plainReference(cells: string): string {
  // The sheet of the second corner is matched but skipped, as the result names a sheet once. A
  // quoted name may hold dots and doubled quotes.
  const [, sheet = '', from = '', , to = ''] =
    /^\$?((?:'(?:[^']|'')*'|[^.':]*))\.([^:]+)(?::\$?('(?:[^']|'')*'|[^.':]*)\.(.+))?$/s.exec(cells) ?? [];
  if (!from) return '#REF!';
  return `${sheet && `${sheet.startsWith("'") ? sheet : `'${sheet}'`}!`}${from}${to && `:${to}`}`;
}
