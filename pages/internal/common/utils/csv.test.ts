/*
 * Holds the writing and the reading of CSV text to each other: what one side marks and quotes, the
 * other has to undo. Tables of fixed cases pin the choices between formula and remark and between
 * delimiters. Random grids then look for combinations that the tables lack.
 */
import fastCheck from 'fast-check';
import { expect, test } from 'vitest';
import { asWords, delimiterOf, escapeCSV, fromWords, readRows } from './csv.ts';

// The apostrophe comes first and the quotes around it, as the last case shows. `-5-B2` has only
// numbers and cells, so it is marked, while the word in `- milk` makes that a remark.
test.each([
  ['-12.5', '-12.5'],
  ['+49 (0)30 1234', '+49 (0)30 1234'],
  ['-1.5e-7', '-1.5e-7'],
  ['-', '-'],
  ['-1.250,00 €', '"-1.250,00 €"'],
  ['=1+1', "'=1+1"],
  ['-1+cmd|A1', "'-1+cmd|A1"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['- milk', '- milk'],
  ['-5 °C', '-5 °C'],
  ["- don't forget\n- bread!", `"- don't forget\n- bread!"`],
  ['-A1', "'-A1"],
  ['-5-B2', "'-5-B2"],
  ['+SUM (A1 B2)', "'+SUM (A1 B2)"],
  ['-milk!A1', "'-milk!A1"],
  ["-'file'.A1", "'-'file'.A1"],
  [' =A1, B1', `"' =A1, B1"`],
])('%s is written as %s', (text, field) => expect(escapeCSV(text)).toBe(field));

test.each(["'@home", "''=1", '@home', '- milk', "'- milk", "'t Hooft", "'", '\t=1'])('%j comes back from a file as it went', (text) => {
  expect(fromWords(asWords(text))).toBe(text);
});

/**
 * Longer than the 20,000 letters that are sampled, so the sample can end inside a quoted cell.
 */
const long = Array.from({ length: 3000 }, (_, index) => `Row ${index};"5,${index}\nnet"`).join('\n');

test.each([
  ['Ada\t5,5\nGrace\t6,5', '\t'],
  ['Sales, 2024\n\nQ1\t5\nQ2\t6', '\t'],
  ['Name,Note\nAda,"a\tb"\nGrace,c\td', ','],
  ['Name;Share\nAda;5,5\nGrace;6,5', ';'],
  ['Name,Note\nAda,first; second\nGrace,third', ','],
  [long, ';'],
  ['Ada; Bob,"1,5"\nEve; Kim,"2,5"\n', ','],
  ['"5"" pipe";1,5\n"6"" pipe";2,5', ';'],
  ['Ada; "1,5"\nEve; "2,5"', ';'],
  ['Konto 12\n\nTag;Betrag\n4.3.;1,50\n5.3.;7', ';'],
  ['Notes\none; two\nthree; four', ','],
])('%.40j has its cells between %j', (text, delimiter) => expect(delimiterOf(text)).toBe(delimiter));

// A line break at the end leaves a last row with one empty cell, as in the first case.
test.each<[string, string, string[][]]>([
  ['commas', 'Name,Price\r\n"Smith, Ann",1.50\r\n', [['Name', 'Price'], ['Smith, Ann', '1.50'], ['']]],
  [
    'semicolons',
    '"Müller; Söhne";1.234,50\n"sagt ""ja""";7,5',
    [
      ['Müller; Söhne', '1.234,50'],
      ['sagt "ja"', '7,5'],
    ],
  ],
  [
    'tabs',
    'Ação\tPreço\n"duas\nlinhas"\t"1,5"',
    [
      ['Ação', 'Preço'],
      ['duas\nlinhas', '1,5'],
    ],
  ],
  [
    'a mark of Unicode',
    '\uFEFF"اسم",سعر\r"أ، ب",١٢',
    [
      ['اسم', 'سعر'],
      ['أ، ب', '١٢'],
    ],
  ],
  [
    'a line that names the delimiter',
    '\uFEFFsep=;\r\na,b;c\r\nd;e',
    [
      ['a,b', 'c'],
      ['d', 'e'],
    ],
  ],
  ['one column of prices', 'Preis\n1.200,50 €\n7,90', [['Preis'], ['1.200,50 €'], ['7,90']]],
  ['one column', 'Items\n"a; b"\n"c; d"\n"e, f"', [['Items'], ['a; b'], ['c; d'], ['e, f']]],
])('a file with %s has these cells', (_, text, rows) => expect(readRows(text)).toEqual(rows));

test('whatever cells we write are the same when we read them', () => {
  const cells = [
    'a',
    'a; b',
    'c;d',
    '1,5',
    '1.234,50',
    'x\ty',
    'two\r\nlines',
    'say "hi"',
    '"',
    ';',
    ',',
    "it's",
    '=1+1',
    "'=1",
    '-5',
    ' b ',
  ];
  const row = fastCheck.array(fastCheck.constantFrom(...cells), { minLength: 3, maxLength: 3 });
  const grids = fastCheck.tuple(fastCheck.integer({ min: 1, max: 3 }), fastCheck.array(row, { minLength: 1, maxLength: 5 }));
  const property = fastCheck.property(grids, ([width, rows]) => {
    // Cuts all rows to one width, from a single column to three.
    const grid = rows.map((cells) => cells.slice(0, width));
    // No delimiter is passed, so the commas must also be recognised among cells that hold
    // semicolons, tabs and decimals.
    expect(readRows(grid.map((cells) => cells.map(escapeCSV).join()).join('\n'))).toEqual(grid);
  });
  fastCheck.assert(property, { numRuns: 2000 });
});
