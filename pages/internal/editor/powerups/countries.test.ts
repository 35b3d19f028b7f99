/*
 * Checks that one table, written after the customs of several countries, gives the same numbers,
 * dates and times on each way into the editor: spreadsheet, board table, chart, map and simulator.
 * Further tests take single columns, changes of type, and copies that go out and come back. What a
 * text such as "1.200" means depends on the locale set by `tellLocale`, which the readers share.
 * It is therefore set before anything is read, and reset after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { copyOfCells, customsOfMarkup } from '#common/utils/copied-cells.ts';
import { delimiterOf } from '#common/utils/csv.ts';
import { tellLocale } from '#contract/locale.ts';
import { parseNumber, typedNumber } from '#contract/numbers.ts';
import { type BoardTable, boardTableChanges, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { parsePaste } from '#contract/powerups/region-map.ts';
import { emptySheet, readSheet, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { ChartTable } from '../components/charts/data-editor/ChartTable.ts';
import { QZ_VerticalBarChart } from '../components/charts/QZ_VerticalBarChart.ts';
import { copyOfRows, readPastedRows } from './boardtable/clipboard.ts';
import { csvOf, readTableFile } from './boardtable/data.ts';
import { settleFor, settleTable } from './boardtable/settling.ts';
import { buildDataContext } from './simulator/data-context.ts';
import { aroundCell } from './spreadsheet/around-cell.ts';
import { cellsFrom, delimiterOfBlock, readBlock, readSheetCells, sheetOf } from './spreadsheet/delimited.ts';
import { Calculation } from './spreadsheet/formulas/Calculation.ts';

afterEach(() => tellLocale(''));

/** One table as an office program writes it that is set to a country. */
const files = {
  'de-DE': `Item;Price;Plain;Day;Time
Tea;7,50;7,5;03.04.27;8:30
Rent;1.234,56;1234,56;31.12.27;17:00
Sofa;1.200,00;1.200;01.02.27;25:30
Coffee;12,35;12,345;09.03.27;0:45
Gold;1.234.567,25;1234567,25;10.03.27;1:00`,
  'fr-FR': `Item;Price;Plain;Day;Time
Tea;7,50;7,5;03/04/2027;8:30
Rent;1\u202f234,56;1234,56;31/12/2027;17:00
Sofa;1\u202f200,00;1200;01/02/2027;25:30
Coffee;12,35;12,345;09/03/2027;0:45
Gold;1\u202f234\u202f567,25;1234567,25;10/03/2027;1:00`,
  'en-US': `Item,Price,Plain,Day,Time
Tea,7.50,7.5,4/3/27,8:30
Rent,"1,234.56",1234.56,12/31/27,17:00
Sofa,"1,200.00","1,200",2/1/27,25:30
Coffee,12.35,12.345,3/9/27,0:45
Gold,"1,234,567.25",1234567.25,3/10/27,1:00`,
  'en-IN': `Item,Price,Plain,Day,Time
Tea,7.50,7.5,03/04/27,8:30
Rent,"1,234.56",1234.56,31/12/27,17:00
Sofa,"1,200.00","1,200",01/02/27,25:30
Coffee,12.35,12.345,09/03/27,0:45
Gold,"12,34,567.25",1234567.25,10/03/27,1:00`,
};

/**
 * The sums of the columns Price and Plain. They differ by 0.005, because Coffee is 12.35 in one
 * and 12.345 in the other. Were "12,345" taken for twelve thousand in a German file, the second
 * sum would be far off.
 */
const [price, plain] = [1_237_021.66, 1_237_021.655];
/**
 * The earliest day, the latest day and the sum of the times. With day and month confused, 1
 * February would become 2 January and change the earliest. The times add up to more than two days,
 * so hours must not wrap at 24.
 */
const [first, last, worked] = ['2027-02-01', '2027-12-31', '52:45'];

/**
 * Puts formulas into column F, which the files leave free as they fill A to E, and calculates them
 * over rows 2 to 6 below the headings. Fifteen digits drop the tiny errors of binary sums, so the
 * results can be compared exactly.
 */
const resultsOf = ({ data, ...formats }: Worksheet) => {
  const formulas = { F1: '=SUM(B2:B6)', F2: '=SUM(C2:C6)', F3: '=MIN(D2:D6)', F4: '=MAX(D2:D6)', F5: '=SUM(E2:E6)' };
  const calculation = new Calculation({ ...data, ...formulas }, formats);
  return Object.keys(formulas).map((id) => {
    const value = calculation.resultOf(id);
    return typeof value === 'number' ? Number(value.toPrecision(15)) : value;
  });
};

/**
 * Cells are kept by the id of their column, so the index is turned into that first. A missing cell
 * counts as 0.
 */
const sumOf = ({ rows, cols }: BoardTable, column: number) =>
  rows.reduce((sum, { cells }) => sum + Number(cells[cols[column]?.id ?? ''] ?? 0), 0);

test.each(Object.entries(files))('a table from %s comes to the same everywhere', (locale, file) => {
  tellLocale(locale);
  const cells = readBlock(file);
  // The same cells parted by tabs, as other programs put them on the clipboard.
  const copied = cells.map((row) => row.join('\t')).join('\n');
  const expected = [price, plain, first, last, worked];

  // Into a spreadsheet: as a file, as copied cells, and by the keys
  expect(resultsOf(readSheet(sheetOf(readSheetCells(file))))).toEqual(expected);
  expect(resultsOf(readSheet(sheetOf(readSheetCells(copied))))).toEqual(expected);
  const typed = emptySheet();
  // One cell after the other, row by row, as a user types. Each text is read with what
  // `aroundCell` finds in the sheet so far, not with the whole file in view.
  for (const [row, texts] of cells.entries())
    for (const [col, text] of texts.entries())
      spreadsheetChanges.pastecells(typed, { at: { row, col }, rows: cellsFrom([[text]], aroundCell(typed, { row, col })) });
  expect(resultsOf(typed)).toEqual(expected);

  // Into a table of the board: as a file, and over cells that are there
  const table = tableFromGrid(settleTable(readTableFile(file, 'a.csv'), delimiterOf(file)));
  // The times stay text here, since 25:30 is a duration and not a time of day.
  expect(table.cols.map(({ type }) => type)).toEqual(['text', 'number', 'number', 'date', 'text']);
  // Settled by the types of the columns that are there, unlike the file above, whose columns get
  // their types from its own content.
  const grid = settleFor(table.cols, readTableFile(copied, ''));
  const pasted = structuredClone(table);
  const [rowId = '', fieldId = ''] = [table.rows[0]?.id, table.cols[0]?.id];
  // Emptied first, so that what is checked below can come only from the paste.
  for (const row of pasted.rows) row.cells = {};
  // The first row holds the headings and is left out, as the table already has its columns.
  boardTableChanges.paste(pasted, { rowId, fieldId, grid: grid.slice(1), people: [] });
  for (const each of [table, pasted]) {
    expect([sumOf(each, 1), sumOf(each, 2)].map((sum) => Number(sum.toFixed(3)))).toEqual([price, plain]);
    expect(each.rows.map(({ cells }) => cells[each.cols[3]?.id ?? ''])).toEqual([
      '2027-04-03',
      '2027-12-31',
      '2027-02-01',
      '2027-03-09',
      '2027-03-10',
    ]);
  }

  // Into what shows numbers
  const column = (index: number) => cells.map((row) => [row[0], row[index]].join('\t')).join('\n');
  const chart = new ChartTable(new QZ_VerticalBarChart());
  chart.replace(column(1));
  expect(chart.tableData.slice(1).reduce((sum, [, value]) => sum + Number(value), 0)).toBeCloseTo(price, 5);
  const { rows: regions } = parsePaste(column(2));
  expect(regions.reduce((sum, { value = 0 }) => sum + value, 0)).toBeCloseTo(plain, 5);
  // The figures are rounded to five digits: 1234567.25 becomes 1234600, and the average of
  // 247404.332 becomes 247400.
  expect(buildDataContext(file, 'a.csv')).toContain('Price: from 7.5 to 1234600, on average 247400, last 1234600');
});

test.each([
  ['de-DE', '1.200', 1200],
  ['en-US', '1.200', 1.2],
])('in %s a column of %s that is pasted into a table stays in its field', (locale, text, number) => {
  tellLocale(locale);
  // A tab as the answer means that the block is a single column: the commas in 12,50 and 7,90 are
  // part of the numbers and split nothing.
  expect(['12,50\n7,90', 'Price\n12,50\n7,90', 'a,b\nc,d', 'a;1,5\nb;2'].map(delimiterOfBlock)).toEqual(['\t', '\t', ',', ';']);
  // The same lines are one column in Germany, where the comma belongs to the price, and two in the
  // United States, where it parts cells.
  expect(['Milk, bread\nEggs', 'Paper 12,50\nCable 7,90 €'].map(delimiterOfBlock)).toEqual(['\t', locale === 'de-DE' ? '\t' : ',']);
  const { cols } = tableFromGrid([
    ['Price', 'Name'],
    ['1', 'a'],
  ]);
  const given = ['7,5 kg', '12 m2', '31.12.2026', '+49 170 1234567', '8h30'];
  // Each text goes into both columns, so one call shows what a number field makes of it and that a
  // text field keeps it as it is.
  const taken = settleFor(
    cols,
    given.map((each) => [each, each]),
  );
  // A unit after the number is dropped and a phone number loses its plus and blanks. A date and
  // "8h30" are no numbers.
  expect(taken.map(([number = '', name]) => [typedNumber(number), name])).toEqual(
    [7.5, 12, undefined, 491701234567, undefined].map((number, index) => [number, given[index]]),
  );
  for (const each of [text, `ca. ${text} kg`]) expect(settleFor(cols, [[each, each]])).toEqual([[number === 1200 ? '1200' : text, each]]);
});

test.each(['de-DE', 'en-US'])('in %s numbers that become words and numbers again are the same', (locale) => {
  tellLocale(locale);
  const sizes = ['1.234', '-1.25', '1200', '-12.345'];
  // The single values are tried alone too: without a neighbour such as "-1.25", a German reading
  // could take "1.234" for 1234.
  for (const texts of [sizes, ['1.234'], ['-12.345']]) {
    const table = tableFromGrid([['Size'], ...texts.map((text) => [text])]);
    const fieldId = table.cols[0]?.id ?? '';
    for (const type of ['text', 'number'] as const) boardTableChanges.convertfield(table, { fieldId, type });
    expect(table.rows.map(({ cells }) => cells[fieldId])).toEqual(texts.map(Number));
  }
});

test('copied cells bring their values to programs of any country', () => {
  // The first grid is what the cells show, the second what they hold. The copy needs both: the
  // plain text keeps the look, the markup carries the values.
  const { text, markup } = copyOfCells(
    [['7,5', '$1250,00', '50%', '03/04/2027', '25:30', '<b>', '01067']],
    [[7.5, 1250.004, 50, '2027-04-03', '25:30', '<b>', '01067']],
  );
  expect(text).toBe('7,5\t$1250,00\t50%\t03/04/2027\t25:30\t<b>\t01067');
  const cells = [...new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('td')];
  // Dates and times go out as days: 3 April 2027 is day 46480, and 25:30 is 25.5 / 24 = 1.0625.
  // The amount keeps its third decimal, and "01067" is marked as text, so its zero stays.
  expect(cells.map((cell) => [cell.textContent, cell.getAttribute('sdval'), cell.getAttribute('sdnum')])).toEqual([
    ['7,5', '7.5', '1033;'],
    ['$1250,00', '1250.004', '1033;'],
    ['50%', '0.5', '1033;1033;0.00%'],
    ['2027-04-03', '46480', '1033;1033;YYYY-MM-DD'],
    ['25:30', '1.0625', '1033;1033;[HH]:MM:SS'],
    ['<b>', null, null],
    ['01067', null, '1033;0;@'],
  ]);
});

// The value beside the text settles what the text leaves open. "03/04/27" with day 46480 is 3
// April, so the day comes first; "3/4/27 17:00" with 46450.708 is 4 March. "1,234.56" has only one
// reading, and nothing is told for it.
test.each([
  ['1.200', '1200', { hasDecimalComma: true }],
  ['1,200', '1,2', { hasDecimalComma: true }],
  ['1.200', '1.2', { hasDecimalComma: false }],
  ['1,234.56', '1234.56', {}],
  ['03/04/27', '46480', { isDayFirst: true }],
  ['3/4/27 17:00', '46450.708', { isDayFirst: false }],
])('a program that writes %s for %s tells how it writes', (text, value, customs) => {
  expect(customsOfMarkup(`<table><tr><td sdval="${value}" sdnum="1031;">${text}</td></tr></table>`, [[text]])).toEqual(customs);
});

test.each(['de-DE', 'fr-FR', 'en-US'])('what is copied from a table comes back as it was in %s, with and without markup', (locale) => {
  tellLocale(locale);
  const { cols } = tableFromGrid([
    ['Size', 'Day'],
    ['1', '2027-01-02'],
  ]);
  const grid = [
    ['1.234', '2027-03-04'],
    ['-1200', ''],
    ['7.5', '2027-12-31'],
  ];
  const { text, markup } = copyOfRows(cols, grid);
  const rows = readPastedRows(text, '\t');
  // The empty object stands for a paste without markup, where the text has to be enough.
  for (const source of [customsOfMarkup(markup, rows), {}])
    expect(settleFor(cols, rows, source).map((row) => row.map((cell) => parseNumber(cell) ?? cell))).toEqual(
      grid.map((row) => row.map((cell) => parseNumber(cell) ?? cell)),
    );
});

test('in Germany the numbers of a single column are those of a German file, or ours', () => {
  tellLocale('de-DE');
  const read = (text: string) => tableFromGrid(settleTable(readTableFile(text, 'a.csv'), ','));
  const numbersIn = ({ cols: [field], rows }: BoardTable) => rows.map(({ cells }) => cells[field?.id ?? '']);
  const table = read('Betrag\n1.200\n3.400,50');
  expect(numbersIn(table)).toEqual([1200, 3400.5]);
  // A column of nothing but 1.234 looks like thousands to a German reader. Our own file has to
  // bring back 1.234 all the same, and not 1234.
  for (const row of table.rows) row.cells = { [table.cols[0]?.id ?? '']: 1.234 };
  expect(numbersIn(read(csvOf({ people: [] }, table)))).toEqual([1.234, 1.234]);
  expect(Object.values(sheetOf(readSheetCells('Betrag\n1.200')).data)).toEqual(['Betrag', '1200']);
});
