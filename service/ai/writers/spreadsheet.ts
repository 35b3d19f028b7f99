import { getCellId, getColumnName } from '#contract/powerups/spreadsheet/cells.ts';
import { formulaFunctions, otherFunctions, percentRule, unknownFunction } from '#contract/powerups/spreadsheet/functions.ts';
import { endOfContent, readSheet, type SheetAxis, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { spreadsheet } from '../forms/spreadsheet.ts';
import { linesOfTable, type TextRows, tableOfLines } from '../lines/grid-lines.ts';
import { WrongForm } from '../lines/lines.ts';
import { cellsIn } from '../lines/parts.ts';
import { settledCells } from '../lines/settled-cells.ts';
import { dropLooks, isLookLine, linesOfLooks, lookNames, takeLook } from '../lines/sheet-looks.ts';
import { type ContentLine, writer } from '../writer.ts';

const functions = `Formulas can call ${[...formulaFunctions, ...otherFunctions].join(', ')}. ${percentRule}`;

export default writer({
  asked: ['QZ_Spreadsheet_ID', 'genspreadsheet'],
  answers: spreadsheet,
  told: () => functions,
  reply({ rows, looks = [] }) {
    const sheet = readSheet({ rows: rows.length + 4, cols: Math.max(...rows.map(({ length }) => length)) + 2 });
    const cells = settledCells(rows).flatMap((row, index) => row.map((text, col) => [getCellId(index, col), text] as const));
    spreadsheetChanges.setcells(sheet, { values: Object.fromEntries(cells.filter(([, text]) => text)) });
    for (const look of looks) takeLook(sheet, look);
    return answer(sheet);
  },
  changes: {
    as: 'lines',
    read(present) {
      const sheet = readSheet(present);
      const [rows, columns] = [textsIn(sheet), Array.from({ length: endOfContent(sheet.data).col + 1 }, (_, col) => getColumnName(col))];
      // The number of a line is that of its row.
      const lines = linesOfTable(columns, rows);
      return {
        title: '',
        lines: [...lines.slice(columns.length), ...lines.slice(0, columns.length), ...linesOfLooks(sheet)],
        isText: true,
      };
    },
    hint: () =>
      [
        'The first lines are the rows of the sheet, with its cells between "|". A further column is a line of its own, as "Column: E", too.',
        'Formulas and looks name cells as they lie after your changes.',
        'One that you do not name follows its cells, and a sum takes in a new row only between its first and its last one.',
        `The last lines say how cells look, by ${lookNames}. ${functions}`,
      ].join(' '),
    write({ lines }, present) {
      const sheet = readSheet(present);
      const takeLooks = dropLooks(sheet, lines.filter(isLookLine));
      writeRows(
        sheet,
        lines.filter((line) => !isLookLine(line)),
      );
      takeLooks();
      // The list of formulas follows from the cells, which now hold others: a window would take the old ones back.
      const { formulas: _, ...changed } = sheet;
      return answer(readSheet(changed));
    },
  },
});

const answer = (sheet: Worksheet) => ({ generatedtext: JSON.stringify(sheet) });

function textsIn({ data }: Worksheet): TextRows {
  const end = endOfContent(data);
  const row = (index: number) => Array.from({ length: end.col + 1 }, (_, col) => String(data[getCellId(index, col)] ?? ''));
  return Array.from({ length: end.row + 1 }, (_, index) => row(index));
}

/** First everything finds its place, with what refers to it, then the cells are written. */
function writeRows(sheet: Worksheet, lines: readonly ContentLine[]): void {
  const before = textsIn(sheet);
  // An empty sheet has as many columns as are written.
  const width = before.length > 0 ? 0 : Math.max(1, ...lines.map(({ text }) => cellsIn(text).length));
  const { rows, columns, texts } = tableOfLines(
    [...lines, ...linesOfTable(Array(width).fill(''), []).map(({ text }) => ({ text }))],
    before,
  );
  const wrong = texts.flat().find((text) => text && unknownFunction(text));
  if (wrong) throw new WrongForm(`There is no function ${unknownFunction(wrong)}: ${wrong}`);
  const moved = lines.flatMap(({ of, hasMoved }) => (hasMoved ? [Object(of) as { readonly row?: number; readonly column?: number }] : []));
  place(sheet, 'rows', { from: rows, moved: moved.flatMap(({ row }) => row ?? []), count: before.length });
  place(sheet, 'cols', { from: columns, moved: moved.flatMap(({ column }) => column ?? []), count: before[0]?.length ?? 0 });
  for (const [row, from] of rows.entries()) if (from === undefined) takeFormats(sheet, row);
  const settled = settledCells(
    texts.map((cells) => cells.map((text) => text ?? '')),
    before,
  );
  const written = texts.flatMap((cells, row) =>
    cells.flatMap((text, col) => (text === undefined ? [] : [[getCellId(row, col), settled[row]?.[col] ?? text]])),
  );
  spreadsheetChanges.setcells(sheet, { values: Object.fromEntries(written) });
}

interface Placing {
  /** Where each row or column has stood. */
  readonly from: readonly (number | undefined)[];
  /** Those that were moved, in the order in which they stand now. */
  readonly moved: readonly number[];
  /** How many there were. */
  readonly count: number;
}

/** What a sum loses depends on which rows go elsewhere: only those that were moved do. */
function place(sheet: Worksheet, axis: SheetAxis, { from, moved, count }: Placing): void {
  const order = Array.from({ length: count }, (_, index) => index);
  for (let at = count - 1; at >= 0; at--)
    if (!from.includes(at)) {
      spreadsheetChanges.deletelines(sheet, { axis, at });
      order.splice(at, 1);
    }
  const staying = from.filter((line) => line !== undefined);
  for (const line of moved) {
    const at = order.indexOf(line);
    order.splice(at, 1);
    const to = order.indexOf(staying[staying.indexOf(line) - 1] ?? -1) + 1;
    if (at !== to) spreadsheetChanges.movelines(sheet, { axis, at, to });
    order.splice(to, 0, line);
  }
  // Behind all others there is room.
  const end = from.findLastIndex((line) => line !== undefined);
  for (const [at, line] of from.entries()) if (line === undefined && at < end) spreadsheetChanges.insertlines(sheet, { axis, at });
}

/** A new row shows its numbers like the one above it. */
function takeFormats({ cols, cellFormats, cellFormatOptions }: Worksheet, row: number): void {
  for (let col = 0; col < cols; col++) {
    const [above, id] = [getCellId(row - 1, col), getCellId(row, col)];
    const { [above]: format } = cellFormats;
    if (!format || cellFormats[id]) continue;
    Object.assign(cellFormats, { [id]: format });
    Object.assign(cellFormatOptions, { [id]: cellFormatOptions[above] ?? {} });
  }
}
