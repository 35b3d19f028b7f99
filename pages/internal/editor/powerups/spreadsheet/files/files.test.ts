import * as fc from 'fast-check';
import { strToU8, zipSync } from 'fflate';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { parseSheetText, rowsToSpreadsheetData } from '../delimited.ts';
import { Calculation } from '../formulas/Calculation.ts';
import { sheetValueText } from '../formulas/values.ts';
import { buildCSV } from './csv.ts';
import { readWorkbook } from './read-workbook.ts';
import csvFile from './samples/films.csv?url';
import workbookFile from './samples/films.xlsx?url';
import { writeWorkbook } from './workbook.ts';
import { writeFormula } from './write-formula.ts';

declare module 'vitest/browser' {
  interface BrowserCommands {
    filter(program: string, options: string[], file: string): Promise<string>;
  }
}

test('what LibreOffice Calc 7.4 writes for Germany adds up, from both of its files', async () => {
  const [text, book] = await Promise.all([fetch(csvFile), fetch(workbookFile)]);
  const { data } = rowsToSpreadsheetData(parseSheetText(await text.text()));
  expect(sheetValueText(new Calculation({ ...data, E1: '=SUM(B3:B4)' }).resultOf('E1'))).toBe('1240.55');
  const [sheet] = await readWorkbook(await book.blob());
  expect(sheet).toMatchObject({
    data: { B3: '1234.56', C3: '0.98403355', C4: '=1-C3' },
    cellFormats: { C3: 'number', C4: 'number' },
    cellFormatOptions: { C3: { decimals: 4 } },
  });
});

test('a CSV text begins at A1 and has the texts of formulas, or what they come to', () => {
  expect(buildCSV({ A1: 'a', C2: 'b', x: 1 }, {})).toBe('a,,\n,,b\n');
  const [data, formulas] = [{ A1: 0, A2: '=A1+"x,y"', B1: ' "q"\n' }, { A2: 'A1+"x,y"' }];
  expect(buildCSV(data, formulas)).toBe('0," ""q""\n"\n"=A1+""x,y""",\n');
  expect(buildCSV(data, formulas, () => '7')).toBe('0," ""q""\n"\n7,\n');
  expect(buildCSV({}, {})).toBe('');
});

test('a workbook comes back as it went; formulas that it stores once for many cells stand in each, and a phone number is no date', async () => {
  const data = { A1: 'Item', B1: 'Price', A2: 'Täfel & <Co>', B2: '1.5', B3: '=SUM(B2:B2)*2', C2: '2026-03-14', D2: '007' };
  const cellFormats = { B2: 'currency', C2: 'date' } as const;
  const cellFormatOptions = { B2: { currency: 'EUR', decimals: 2 }, C2: { format: 'YYYY-MM-DD' } };
  // Nothing stands in the second one: a title may run over it.
  const formatting = { A1: { fontWeight: 'bold' }, C1: { backgroundColor: '#FFE08A' } };
  const sheet = readSheet({ data, cellFormats, cellFormatOptions, formatting });
  expect(await readWorkbook(await writeWorkbook(sheet, () => 3))).toMatchObject([{ data, cellFormats, cellFormatOptions, formatting }]);

  const cells = `<c r="A1"><f t="shared" si="0" ref="A1:A2">B1*$C$1</f><v>6</v></c><c r="A2"><f t="shared" si="0"/><v>8</v></c>
    <c r="B1"><f>Other!A1</f><v>2</v></c><c r="B2" t="s"><v>0</v></c><c r="D1" s="1"><v>45000</v></c><c r="D2" s="1"><v>491511234567</v></c>`;
  const file = zipSync({
    'xl/workbook.xml': strToU8('<workbook xmlns:r="r"><sheets><sheet name="One" r:id="a"/></sheets></workbook>'),
    'xl/_rels/workbook.xml.rels': strToU8('<Relationships><Relationship Id="a" Target="worksheets/one.xml"/></Relationships>'),
    'xl/sharedStrings.xml': strToU8('<sst><si><r><t>Two </t></r><r><t>words</t></r></si></sst>'),
    'xl/styles.xml': strToU8('<styleSheet><cellXfs><xf/><xf numFmtId="14"/></cellXfs></styleSheet>'),
    'xl/worksheets/one.xml': strToU8(`<worksheet><sheetData>${cells}</sheetData></worksheet>`),
  });
  const [read] = await readWorkbook(new Blob([file as BlobPart]));
  expect(read?.data).toEqual({ A1: '=B1*$C$1', A2: '=B2*$C$1', B1: '2', B2: 'Two words', D1: '2023-03-15', D2: '491511234567' });
  await expect(readWorkbook(new Blob(['broken']))).rejects.toThrow();
});

test.each([
  ['=SUM(A1:B3)+$C$4*2', 'SUM(A1:B3)+$C$4*2'],
  ['=2**3**2', '2^(3^2)'],
  ['=-2^2', '-(2^2)'],
  ['=7%3', '(7-3*TRUNC(7/3))'],
  ['=5--2', '5-(-2)'],
  ['=(1+2)*3-(4-5)', '(1+2)*3-(4-5)'],
  ['=round(A1', 'ROUND(A1,0)'],
  ['=IF(A1>2,“a ""b""”,)', 'IF(A1>2,"a ""b""")'],
  ['=1+', undefined],
])('%s is written as %s', (formula, written) => expect(writeFormula(formula)).toBe(written));

/** What another program calculates, as numbers or as it shows them. */
async function elsewhere(sheet: Partial<Worksheet>, format: 'raw' | 'preserve', calculates = true): Promise<string[][]> {
  const whole = readSheet(sheet);
  const calculation = new Calculation(whole.data);
  const file = await writeWorkbook(whole, (id) => sheetValueText(calculation.resultOf(id)));
  const bytes = btoa(Array.from(new Uint8Array(await file.arrayBuffer()), (byte) => String.fromCharCode(byte)).join(''));
  const options = [
    ...(calculates ? ['--recalc'] : []),
    '--import-type=Gnumeric_Excel:xlsx',
    '--export-type=Gnumeric_stf:stf_assistant',
    '-O',
    `separator=, format=${format}`,
    'fd://0',
    'fd://1',
  ];
  const text = await commands.filter('ssconvert', options, bytes);
  return Papa.parse<string[]>(new TextDecoder().decode(Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))).trimEnd()).data;
}

test('another program shows currencies, dates and percentages as they look here, and calculates with what stands in texts', async () => {
  const rows = await elsewhere(
    {
      data: {
        A1: '1200',
        A2: '2024-03-05',
        A3: '50',
        A4: '12 apples',
        A5: '0049151',
        A6: '=A1+A3+A4',
        A7: '$1,234.5',
        A8: '=A7*2',
        A9: '=A3',
      },
      cellFormats: { A1: 'currency', A2: 'date', A3: 'percentage', A9: 'percentage' },
      cellFormatOptions: { A1: { currency: 'EUR', decimals: 2 }, A2: { format: 'DD MMM YYYY' }, A3: { decimals: 1 }, A9: { decimals: 0 } },
    },
    'preserve',
  );
  expect(rows.flat()).toEqual(['€1,200.00', '05 Mar 2024', '50.0%', '12 apples', '0049151', '1262', '$1,234.5', '2469', '50%']);
});

test('a program that calculates nothing shows what formulas came to here', async () => {
  const data = { A1: '2', B1: '=A1*1.5', C1: '=CONCATENATE("<",A1)', D1: '=A1>1', E1: '2026-02-03', F1: '=E1+30', G1: '=1/0' };
  expect(await elsewhere({ data }, 'preserve', false)).toEqual([['2', '3', '<2', 'TRUE', '2026-02-03', '2026-03-05', '#NUM!']]);
});

test('another program counts days and empty cells as they count here', async () => {
  const data = {
    A1: '2024-01-05',
    A2: '5/3/2024',
    B1: 'x',
    B3: 'y',
    C1: '1',
    C2: '2',
    C3: '4',
    C4: '8',
    D1: '=A2-A1',
    D2: '=A1+30',
    D3: '=COUNTIF(B1:B4,"<>x")',
    D4: '=SUMIF(B1:B4,"<>x",C1)',
    D5: '=IF(A1<A2,"late","")',
  };
  const rows = await elsewhere({ data }, 'preserve');
  expect(rows.map((row) => row[3])).toEqual(['119', '2024-02-04', '3', '14', 'late']);
  expect(rows.slice(0, 2).map(([date]) => date)).toEqual(['2024-01-05', '5/3/2024']);
});

test('another program calculates random sheets to the values that the board shows', async () => {
  const number = fc.oneof(
    fc.integer({ min: -99, max: 99 }),
    fc.integer({ min: -9999, max: 9999 }).map((value) => value / 100),
  );
  const above = fc.tuple(fc.nat(4), fc.nat(3)).map(([row, col]) => getCellId(row, col));
  const range = fc.tuple(above, above).map((corners) => corners.join(':'));
  const { expression } = fc.letrec<{ expression: string }>((tie) => ({
    expression: fc.oneof(
      { maxDepth: 3, depthSize: 'small' },
      number.map(String),
      above,
      fc.tuple(fc.constantFrom('SUM', 'MAX', 'MIN', 'COUNT', 'AVERAGE', 'COUNTA'), range).map(([name, cells]) => `${name}(${cells})`),
      fc.tuple(fc.constantFrom('>', '<', '>=', '<>'), range, number).map(([sign, cells, value]) => `COUNTIF(${cells},"${sign}${value}")`),
      fc
        .tuple(tie('expression'), fc.constantFrom('+', '-', '*', '%'), tie('expression'))
        .map(([one, sign, other]) => `(${one}${sign}${other})`),
      fc.tuple(fc.constantFrom('ABS', 'ROUND', 'INT', '-'), tie('expression')).map(([name, value]) => `${name}(${value})`),
      fc.tuple(tie('expression'), tie('expression'), tie('expression')).map(([one, two, three]) => `IF(${one}>${two},${two},${three})`),
    ),
  }));
  const sheets = fc.sample(
    fc.tuple(fc.array(number, { minLength: 20, maxLength: 20 }), fc.array(expression, { minLength: 12, maxLength: 12 })),
    {
      numRuns: 12,
      seed: 7,
    },
  );
  for (const [numbers, formulas] of sheets) {
    const data = Object.fromEntries([
      ...numbers.map((value, index) => [getCellId(index >> 2, index & 3), String(value)]),
      ...formulas.map((formula, index) => [getCellId(5 + index, 0), `=${formula}`]),
    ]);
    const calculation = new Calculation(data);
    const rows = await elsewhere({ data }, 'raw');
    for (const [index, formula] of formulas.entries()) {
      const [here, there] = [sheetValueText(calculation.resultOf(getCellId(5 + index, 0))), rows[5 + index]?.[0] ?? ''];
      const isSame = here === there || Math.abs(Number(here) - Number(there)) <= 1e-6 * Math.max(1, Math.abs(Number(here)));
      expect(isSame, `${formula}: ${here} here, ${there} there`).toBe(true);
    }
  }
});
