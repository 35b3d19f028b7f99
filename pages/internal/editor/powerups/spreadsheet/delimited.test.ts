/*
 * Checks how text from files and the clipboard becomes cells: how it is split, which numbers are
 * rewritten, and when it counts as a table at all. The cases come in pairs that differ in little,
 * such as a tab instead of a comma, because that decides the reading.
 */
import { expect, test } from 'vitest';
import { isTabular, parseDelimitedText, parseSheetText, readBlock, rowsToSpreadsheetData } from './delimited.ts';

// Blank rows go, except where a formula names cells by their place: in `a,1`, blank, `,=B1` the
// blank row stays, and only those at the end are cut. An apostrophe before words is dropped
// between commas and kept between tabs.
test.each([
  [
    'a\tb,c\n1\t2',
    [
      ['a', 'b,c'],
      ['1', '2'],
    ],
  ],
  [
    'x,"y, z"\r\n"say ""hi""",w',
    [
      ['x', 'y, z'],
      ['say "hi"', 'w'],
    ],
  ],
  [
    'a,b\n\n , \nc,d\n',
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
  ],
  [
    "'-5 Grad\t1\n'@home\t2",
    [
      ["'-5 Grad", '1'],
      ["'@home", '2'],
    ],
  ],
  ["'@home,1", [['@home', '1']]],
  ['a,1\n\n,=B1\n\n', [['a', '1'], [''], ['', '=B1']]],
  ['a,b"c\n"open,\nend', [['a', 'b"c'], ['open,\nend']]],
])('%j is read as %j', (text, rows) => expect(parseDelimitedText(text)).toEqual(rows));

// The other cells settle how a number is read: beside `1.234,56` and `5,99 €`, `1.200` can only be
// 1200. `1,234` beside `5` stays as written, since nothing decides it. Only the last rows are
// compared, which leaves out the headings.
test.each([
  [
    'semicolons and a decimal comma',
    'Item;Price\nRent;1.234,56\nTea;5,99 €\nAll;1.200',
    [
      ['Rent', '1.234,56'],
      ['Tea', '5,99 €'],
      ['All', '1200'],
    ],
  ],
  [
    'spaces between thousands',
    'Loyer;1 234,5\nThé;5',
    [
      ['Loyer', '1 234,5'],
      ['Thé', '5'],
    ],
  ],
  [
    'a number that may be either',
    'Rent;1,234\nTea;5',
    [
      ['Rent', '1,234'],
      ['Tea', '5'],
    ],
  ],
  [
    'points and commas',
    'Rent;1.234,56\nTea;5.99',
    [
      ['Rent', '1.234,56'],
      ['Tea', '5.99'],
    ],
  ],
  [
    'dates, telephones and a comma',
    'Day;12.03.2026\nCall;030 123 456\nTea;5,9',
    [
      ['Day', '12.03.2026'],
      ['Call', '030 123 456'],
      ['Tea', '5,9'],
    ],
  ],
  [
    'commas between cells',
    'Rent,1200\nTea,5.9',
    [
      ['Rent', '1200'],
      ['Tea', '5.9'],
    ],
  ],
])('a table with %s', (_, text, rows) => expect(parseSheetText(text).slice(-rows.length)).toEqual(rows));

test('a sheet of rows has room to go on, and names its formulas', () => {
  // The 27th cell, with index 26, lands in column AA and widens the sheet, while three rows still
  // give the least number, 10.
  const sheet = rowsToSpreadsheetData([[' a ', ''], ['=A1'], Array.from({ length: 27 }, (_, index) => `${index}`)]);
  expect(sheet).toMatchObject({ data: { A1: 'a', A2: '=A1', AA3: '26' }, formulas: { A2: '=A1' }, rows: 10, cols: 27 });
  // `toMatchObject` passes over extra keys, so the blank cell needs a check of its own.
  expect(sheet.data).not.toHaveProperty('B1');
});

// `5,5` over `6,5` is a column of decimals, not two columns. The letter fails because white space
// follows each of its commas, and the code because its lines have unequal numbers of cells.
test.each([
  ['Name,Town\nAda,London', true],
  ['Name\tTown\nAda\tLondon', true],
  ['Rent,1200\n\nTotal,=B1', true],
  ['Name;Share\nAda;5,5', true],
  ['5,5\n6,5', false],
  ['Dear Ada,\nthank you, and see you soon', false],
  ['One line, with a comma', false],
  ['const a = [1,2];\nreturn a', false],
])('%j is a table: %s', (text, isTable) => expect(isTabular(text)).toBe(isTable));

// Text that is no table is split at tabs only, so `Well, yes` stays one cell. The line end after
// `6,5` adds no empty row.
test.each([
  ['5,5\n6,5\n', [['5,5'], ['6,5']]],
  ['"two\nlines"', [['two\nlines']]],
  ['Well, yes\nNo', [['Well, yes'], ['No']]],
  ["'@home", [["'@home"]]],
  [
    "'@home\t1\n'@work\t2",
    [
      ["'@home", '1'],
      ["'@work", '2'],
    ],
  ],
  [
    "'@home,1\n'@work,2",
    [
      ['@home', '1'],
      ['@work', '2'],
    ],
  ],
  [
    'a;1,5\nb;2',
    [
      ['a', '1,5'],
      ['b', '2'],
    ],
  ],
])('%j is pasted as %j', (text, cells) => expect(readBlock(text)).toEqual(cells));
