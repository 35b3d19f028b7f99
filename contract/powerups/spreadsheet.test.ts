/*
 * Checks the changes to a sheet and how single values are read, converted and shown. For the
 * changes, `readSheet` completes a partial sheet, which functions of `spreadsheetChanges` then
 * alter in place, and the tests compare the fields that matter. The tables for formats and numbers
 * call their functions directly, without a sheet. Changes count lines from 0 but names of cells
 * count rows from 1, so `at: 2` means row 3.
 */
import { expect, test } from 'vitest';
import { type CellFormat, convertValueBetweenFormats, displayValue, type FormatOptions } from './spreadsheet/formats.ts';
import { isNumeric, readSheet, sheetForm, spreadsheetChanges, type Worksheet } from './spreadsheet.ts';

const after = (sheet: Partial<Worksheet>, ...all: readonly ((sheet: Worksheet) => unknown)[]) => {
  const changed = readSheet(sheet);
  for (const change of all) change(changed);
  return changed;
};

test('a stored sheet has its ten keys in their order, and its formulas are those of its data', () => {
  // A1 differs between `data` and `formulas`, and `data` wins with '5'. B1 stands only among the
  // formulas and so is added to `data`.
  const stored = { rows: 3, cols: 2, data: { A1: '5', A2: '=A1' }, formulas: { A1: '=B1', B1: '=A2' } };
  // Compared as text because the order of keys counts, which `toEqual` would ignore.
  expect(JSON.stringify(sheetForm.read(sheetForm.write(readSheet(stored))))).toBe(
    '{"data":{"A1":"5","A2":"=A1","B1":"=A2"},"formulas":{"A2":"=A1","B1":"=A2"},"rows":3,"cols":2,"columnWidths":{},"rowHeights":{},"formatting":{},"cellFormats":{},"cellFormatOptions":{},"cellFormatContext":{}}',
  );
  // Neither broken text nor JSON that is no record may throw: all give an empty sheet of the first
  // size.
  for (const broken of ['%', '%7B', 'null', '[1]'])
    expect(readSheet(sheetForm.read(broken))).toMatchObject({ data: {}, rows: 10, cols: 8 });
  // Percent signs in plain JSON must stay as they are: decoded, '%41' would turn into 'A'.
  expect(readSheet(sheetForm.read('{"data":{"A1":"5 % of %41"}}')).data).toEqual({ A1: '5 % of %41' });
});

// A single reference follows its line, while a range grows by lines that come between its ends and
// shrinks by those that leave. When row 3 moves to row 5, A3 becomes A5 but A1:A3 becomes A1:A2. A
// reference to a deleted cell becomes #REF!, while quoted text and rows beyond the sheet stay as
// written.
test.each<[string, string, (sheet: Worksheet) => unknown]>([
  ['=SUM(A1:A3)+A3', '=SUM(A1:A4)+A4', (sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 1 })],
  ['=SUM(A1:A3)&"A3"', '=SUM(A1:A2)&"A3"', (sheet) => spreadsheetChanges.deletelines(sheet, { axis: 'rows', at: 2 })],
  ['=SUM(A3:A1)+LOG10(A2)', '=SUM(A2:A1)+LOG10(#REF!)', (sheet) => spreadsheetChanges.deletelines(sheet, { axis: 'rows', at: 1 })],
  ['=$A$3*b2', '=$B$3*C2', (sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'cols', at: 0 })],
  ['=A1-A3', '=A2-A1', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 2, to: 0 })],
  ['=SUM(A1:A3)/A3', '=SUM(A1:A3)/A1', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 2, to: 0 })],
  ['=SUM(A1:A3)/A3', '=SUM(A1:A2)/A5', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 2, to: 4 })],
  ['=SUM(A1:A3)/A1', '=SUM(A1:A2)/A6', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 0, to: 5 })],
  ['=SUM(A1:A3)/A2', '=SUM(A1:A2)/A6', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 1, to: 5 })],
  ['=SUM(A1:A3)/A5', '=SUM(A1:A4)/A2', (sheet) => spreadsheetChanges.movelines(sheet, { axis: 'rows', at: 4, to: 1 })],
  ['=A99', '=A99', (sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 0 })],
])('%s becomes %s when lines change', (formula, moved, change) => {
  const { data } = after({ data: { A1: '1', A2: '2', A3: '3', H9: formula }, rows: 9, cols: 8 }, change);
  // Looked for among all cells, since the formula itself can move, as from H9 to H10 when a row is
  // inserted.
  expect(Object.values(data)).toContain(moved);
});

test('sizes and formats go along with their rows, and one row always stays', () => {
  const sheet = after(
    { data: { A2: 'x' }, formatting: { A2: { fontWeight: 'bold' } }, rowHeights: { 1: 40 }, rows: 2, cols: 1 },
    (sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 0, count: 2 }),
    (sheet) => spreadsheetChanges.deletelines(sheet, { axis: 'rows', at: 0 }),
  );
  // Row 2 goes down by two and up by one, so A2 becomes A3 and the height at index 1 comes to 2.
  // That leaves 2 + 2 - 1 = 3 rows.
  expect(sheet).toMatchObject({ data: { A3: 'x' }, formatting: { A3: { fontWeight: 'bold' } }, rowHeights: { 2: 40 }, rows: 3 });
  // Nine is cut to two, one fewer than the rows there are, so the last row survives and its x
  // moves up to A1.
  spreadsheetChanges.deletelines(sheet, { axis: 'rows', at: 0, count: 9 });
  expect([sheet.rows, sheet.data]).toEqual([1, { A1: 'x' }]);
});

test('bold evens out by the majority, underline turns round in each cell', () => {
  const cells = ['A1', 'A2', 'A3', 'A4'];
  const weights = (bold: number) => {
    const formatting = Object.fromEntries(cells.slice(0, bold).map((id) => [id, { fontWeight: 'bold' }]));
    const sheet = after({ formatting }, (sheet) => spreadsheetChanges.toggleBold(sheet, { cells }));
    return cells.map((id) => sheet.formatting[id]?.fontWeight);
  };
  // Two of four is no majority, so all become bold; three of four is one, so all become normal.
  expect([weights(2), weights(3)]).toEqual([cells.map(() => 'bold'), cells.map(() => 'normal')]);
  const { formatting } = after({ formatting: { A1: { textDecoration: 'underline' } } }, (sheet) =>
    spreadsheetChanges.toggleUnderline(sheet, { cells: ['A1', 'A2'] }),
  );
  expect(formatting).toEqual({ A1: { textDecoration: 'none' }, A2: { textDecoration: 'underline' } });
});

// Texts with leading zeros stay texts, as a number would lose the zeros, and so does '1e400',
// which JavaScript reads as infinity. A percentage is held as 50, not as 0.5.
test.each<[string | number, CellFormat, CellFormat, string | number]>([
  ['$1,234.50', 'currency', 'number', 1234.5],
  ['50%', 'percentage', 'number', 50],
  [50, 'number', 'percentage', 50],
  ['12 apples', 'text', 'number', '12 apples'],
  ['1,234', 'text', 'number', '1,234'],
  ['1,234', 'number', 'currency', 1234],
  ['0049151', 'text', 'number', '0049151'],
  ['1234567890123456', 'text', 'number', '1234567890123456'],
  ['0.5', 'text', 'number', 0.5],
  ['1e400', 'text', 'number', '1e400'],
])('%s as %s becomes as %s %s', (value, from, to, converted) => expect(convertValueBetweenFormats(value, from, to)).toBe(converted));

test.each<[string | number, CellFormat, FormatOptions, string]>([
  ['1234.5', 'currency', { currency: 'EUR', decimals: 2 }, '€1,234.50'],
  [-0.001, 'currency', { decimals: 2 }, '$0.00'],
  [-5, 'currency', { currency: '£', decimals: 0 }, '-£5'],
  [1234.567, 'number', { decimals: 1, separator: true }, '1,234.6'],
  [1234.567, 'number', {}, '1234.567'],
  [50, 'percentage', { decimals: 0 }, '50%'],
  ['2024-01-05', 'date', { format: 'MMM DD, YYYY' }, 'Jan 05, 2024'],
  ['5.1.2024', 'date', { format: 'YYYY-MM-DD' }, '2024-01-05'],
  ['1/5/2024', 'date', { format: 'DD MMM YYYY' }, '01 May 2024'],
  ['1/5/2024', 'date', {}, '1/5/2024'],
  ['31/31/2024', 'date', {}, '31/31/2024'],
  ['soon', 'date', {}, 'soon'],
  [1.005, 'currency', {}, '$1.01'],
])('%s as %s with %j shows %s', (value, format, options, shown) => expect(displayValue(value, format, options)).toBe(shown));

// A comma may set off decimals, as in '7,50', or groups of three digits, so '1,20,4' fits neither.
test.each([
  ['1,204', true],
  ['€14,210.50', true],
  ['-5 %', true],
  ['12.5 €', true],
  ['7,50', true],
  ['31.12.2027', true],
  ['8:30', true],
  ['0049', false],
  ['1,20,4', false],
  ['3 rooms', false],
  ['1-2', false],
])('%s stands at the right like a number: %s', (text, isRight) => expect(isNumeric(text)).toBe(isRight));

// Without a pattern '1/5/2024' is read as 5 January, but a pattern that begins with the day makes
// it 1 May; the cell is then rewritten as an ISO day. The first case needs a locale that does not
// put the day first, since `keepDay` would otherwise leave the text alone.
test.each<[string, { cellFormats?: Worksheet['cellFormats']; format?: string }, string | undefined, string]>([
  ['1/5/2024', {}, 'DD MMM YYYY', '2024-01-05'],
  ['1/5/2024', {}, 'MM/DD/YYYY', '1/5/2024'],
  ['31/12/2024', {}, 'DD/MM/YYYY', '31/12/2024'],
  ['1/5/2024', { cellFormats: { A1: 'date' }, format: 'DD/MM/YYYY' }, 'YYYY-MM-DD', '2024-05-01'],
  ['1/5/2024', { cellFormats: { A1: 'date' }, format: 'DD/MM/YYYY' }, undefined, '2024-05-01'],
])('the day %s with %j stays the same one as %s', (text, { cellFormats = {}, format = '' }, pattern, kept) => {
  // Without a pattern the format is cleared, which also has to keep the day that the old pattern
  // gave.
  const { data } = after({ data: { A1: text }, cellFormats, cellFormatOptions: { A1: { format } } }, (sheet) =>
    pattern
      ? spreadsheetChanges.setCellFormat(sheet, { cells: ['A1'], format: 'date', options: { format: pattern } })
      : spreadsheetChanges.clearFormat(sheet, { cells: ['A1'] }),
  );
  expect(data.A1).toBe(kept);
});
