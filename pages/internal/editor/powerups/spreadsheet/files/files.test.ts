/*
 * Checks reading and writing of sheet files against small hand-made files, samples saved by
 * LibreOffice, and a second spreadsheet program. The hand-made ones are zipped or parsed in memory
 * and pin down single rules, such as shared formulas, tables, repeated rows and percentages. For
 * the comparisons, elsewhere writes a sheet as a workbook, sends it through ssconvert and returns
 * the rows that come out. These are held against fixed texts or against what Calculation gives for
 * the same cells.
 */
import * as fc from 'fast-check';
import { strToU8, zipSync } from 'fflate';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { displayValue } from '#contract/powerups/spreadsheet/formats.ts';
import { mostCells, mostLines, readSheet, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { parseSheetText, rowsToSpreadsheetData } from '../delimited.ts';
import { Calculation } from '../formulas/Calculation.ts';
import { sheetValueText } from '../formulas/values.ts';
import { bringShares } from './bring-shares.ts';
import { buildCSV } from './csv.ts';
import { readOpenDocument } from './open-document.ts';
import { readWorkbook } from './read-workbook.ts';
import budgetDocument from './samples/budget.ods?url';
import budget from './samples/budget.xlsx?url';
import csvFile from './samples/films.csv?url';
import workbookFile from './samples/films.xlsx?url';
import invoiceDocument from './samples/invoice.ods?url';
import invoice from './samples/invoice.xlsx?url';
import timeSheetDocument from './samples/time-sheet.ods?url';
import timeSheet from './samples/time-sheet.xlsx?url';
import { writeWorkbook } from './workbook.ts';
import { writeFormula } from './write-formula.ts';

/**
 * Tells the type checker of a command that runs outside the browser, where a program can be
 * started. The file goes in and the output comes back as base64 text.
 */
declare module 'vitest/browser' {
  interface BrowserCommands {
    filter(program: string, options: string[], file: string): Promise<string>;
  }
}

test('what LibreOffice Calc 7.4 writes for Germany adds up, from both of its files', async () => {
  const [text, book] = await Promise.all([fetch(csvFile), fetch(workbookFile)]);
  const { data } = rowsToSpreadsheetData(parseSheetText(await text.text()));
  // Adding up works only if the prices were read as numbers: 1234.56 in B3 leaves 5.99 for B4.
  expect(sheetValueText(new Calculation({ ...data, E1: '=SUM(B3:B4)' }).resultOf('E1'))).toBe('1240.55');
  const { sheets } = await readWorkbook(await book.blob());
  // A percentage is kept here as 98.403355 and not as 0.98403355, so the formula beside it has to
  // subtract from 100 and not from 1.
  expect(sheets[0]).toMatchObject({
    data: { B3: '1234.56', C3: '98.403355', C4: '=100-C3' },
    cellFormats: { C3: 'percentage', C4: 'percentage' },
  });
});

test('a CSV text begins at A1 and has the texts of formulas, or what they come to', () => {
  // The key "x" is no cell id and must not widen the table. A1 and C2 span two rows of three
  // columns, and the empty cells between them still get their commas.
  expect(buildCSV({ A1: 'a', C2: 'b', x: 1 }, {})).toBe('a,,\n,,b\n');
  // The data has the formula with its "=", the formulas have it without, and buildCSV puts the
  // sign back.
  const [data, formulas] = [{ A1: 0, A2: '=A1+"x,y"', B1: ' "q"\n' }, { A2: 'A1+"x,y"' }];
  // Commas, quotes and line breaks put a field in quotes, with its own quotes doubled. B1
  // therefore runs over a line break without starting a new row.
  expect(buildCSV(data, formulas)).toBe('0," ""q""\n"\n"=A1+""x,y""",\n');
  expect(buildCSV(data, formulas, () => '7')).toBe('0," ""q""\n"\n7,\n');
  // A sheet without cells gives no row, not even an empty line.
  expect(buildCSV({}, {})).toBe('');
  // Here these are words; another spreadsheet would run them.
  const words = { A1: '@SUM(1+1)', B1: "+cmd|' /C calc'!A0", C1: '-5', D1: 3 };
  // An apostrophe marks a text that could be taken for a formula, also when it is the result of
  // one, as in D1. A plain negative number such as -5 goes without it.
  expect(buildCSV(words, { D1: '=A1' }, () => '=A1')).toBe("'@SUM(1+1),'+cmd|' /C calc'!A0,-5,'=A1\n");
  const texts = { A1: '@home', B1: '+1 for this', C1: '- milk', D1: '-', E1: '-5', F1: '+49 30 1234', G1: '-5,50 €', H1: "'t Hooft" };
  // Reading has to take away the apostrophes that writing added, and yet leave the one with which
  // "'t Hooft" itself begins.
  expect(rowsToSpreadsheetData(parseSheetText(buildCSV(texts, {}))).data).toEqual(texts);
  // It was no formula, and becomes none.
  expect(rowsToSpreadsheetData(parseSheetText("'=A1,b\n")).formulas).toEqual({});
});

test('a workbook comes back as it went; formulas that it stores once for many cells stand in each, and a phone number is no date', async () => {
  const data = { A1: 'Item', B1: 'Price', A2: 'Täfel & <Co>', B2: '1.5', B3: '=SUM(B2:B2)*2', C2: '2026-03-14', D2: '007' };
  const cellFormats = { B2: 'currency', C2: 'date' } as const;
  const cellFormatOptions = { B2: { currency: 'EUR', decimals: 2 }, C2: { format: 'YYYY-MM-DD' } };
  // Nothing stands in the second one: a title may run over it.
  const formatting = { A1: { fontWeight: 'bold' }, C1: { backgroundColor: '#FFE08A' } };
  const sheet = readSheet({ data, cellFormats, cellFormatOptions, formatting });
  // The writer stores a result beside each formula and gets it from this callback, by cell id.
  const result = (id: string) => sheetValueText(new Calculation(sheet.data).resultOf(id));
  // Writing and reading must undo each other: the leading zeros of 007, the umlaut, the "&" and
  // the angle brackets all have to survive, and no remark may appear.
  expect(await readWorkbook(await writeWorkbook(sheet, result))).toMatchObject({
    sheets: [{ data, cellFormats, cellFormatOptions, formatting }],
    remarks: '',
  });

  // A2 has no formula text of its own and points by si="0" to that of A1. B1 refers to a sheet
  // that the file lacks. D1 and D2 share the date style, but the number in D2 is far too large for
  // a day.
  const cells = `<c r="A1"><f t="shared" si="0" ref="A1:A2">B1*$C$1</f><v>6</v></c><c r="A2"><f t="shared" si="0"/><v>12</v></c>
    <c r="B1"><f>Other!A1</f><v>2</v></c><c r="C1"><v>3</v></c><c r="B2"><v>4</v></c><c r="B3" t="s"><v>0</v></c><c r="D1" s="1"><v>45000</v></c><c r="D2" s="1"><v>491511234567</v></c>`;
  // Only the parts and attributes that this test needs are there. The relationship id "a" leads
  // from the sheet's name to its file.
  const file = zipSync({
    'xl/workbook.xml': strToU8('<workbook xmlns:r="r"><sheets><sheet name="One" r:id="a"/></sheets></workbook>'),
    'xl/_rels/workbook.xml.rels': strToU8('<Relationships><Relationship Id="a" Target="worksheets/one.xml"/></Relationships>'),
    'xl/sharedStrings.xml': strToU8('<sst><si><r><t>Two </t></r><r><t>words</t></r></si></sst>'),
    'xl/styles.xml': strToU8('<styleSheet><cellXfs><xf/><xf numFmtId="14"/></cellXfs></styleSheet>'),
    'xl/worksheets/one.xml': strToU8(`<worksheet><sheetData>${cells}</sheetData></worksheet>`),
  });
  const { sheets } = await readWorkbook(new Blob([file as BlobPart]));
  // One row further down B1 becomes B2 while $C$1 stays. B1 keeps its stored 2 instead of the
  // formula, B3 joins both runs of its shared string, and 45000 comes out as 2023-03-15.
  expect(sheets[0]?.data).toEqual({
    A1: '=B1*$C$1',
    A2: '=B2*$C$1',
    B1: '2',
    C1: '3',
    B2: '4',
    B3: 'Two words',
    D1: '2023-03-15',
    D2: '491511234567',
  });
  // Bytes that are no zip file have to reject, so that the caller can tell the user, and not come
  // back as an empty workbook.
  await expect(readWorkbook(new Blob(['broken']))).rejects.toThrow();
});

test('an invoice that names the columns of its table goes on calculating, and says what it needs of the table in another sheet', async () => {
  const text = (id: string, words: string) => `<c r="${id}" t="inlineStr"><is><t>${words}</t></is></c>`;
  const formula = (id: string, words: string, value: number) => `<c r="${id}"><f>${words}</f><v>${value}</v></c>`;
  // Both formula rows have this same text. Which row it means depends on the cell that it stands
  // in.
  const product = 'Items[[#This Row],[Count]]*Items[[#This Row],[Unit price]]';
  // The stored values fit the formulas: 2 × 12.5 is 25, 3 × 7 is 21, their sum is 46, and 46 ×
  // 1.19 is 54.74.
  const cells = `${text('B2', 'Count')}${text('C2', 'Unit price')}${text('D2', 'Sum')}
    <c r="B3"><v>2</v></c><c r="C3"><v>12.5</v></c>${formula('D3', product, 25)}
    <c r="B4"><v>3</v></c><c r="C4"><v>7</v></c>${formula('D4', product, 21)}
    ${formula('D5', 'SUBTOTAL(109,Items[Sum])', 46)}${formula('D6', 'Items[[#Totals],[Sum]]*1.19', 54.74)}
    ${formula('D7', 'SUM(Items[[Count]:[Unit price]])', 24.5)}${formula('D8', 'SUM(Staff[Pay])', 7)}${formula('A3', 'ROW()-2', 1)}`;
  const columns = ['Count', 'Unit price', 'Sum'].map((name) => `<tableColumn name="${name}"/>`).join('');
  // The table is reached in two steps: the sheet's own relationships name its file, and that gives
  // the range B2:D5 with the last row as totals. Row 2 holds the headings, so the data is in rows
  // 3 and 4.
  const file = zipSync({
    'xl/workbook.xml': strToU8('<workbook xmlns:r="r"><sheets><sheet name="One" r:id="a"/></sheets></workbook>'),
    'xl/_rels/workbook.xml.rels': strToU8('<Relationships><Relationship Id="a" Target="worksheets/one.xml"/></Relationships>'),
    'xl/worksheets/one.xml': strToU8(`<worksheet><sheetData>${cells}</sheetData></worksheet>`),
    'xl/worksheets/_rels/one.xml.rels': strToU8('<Relationships><Relationship Id="t" Target="../tables/table1.xml"/></Relationships>'),
    'xl/tables/table1.xml': strToU8(
      `<table displayName="Items" ref="B2:D5" totalsRowCount="1"><tableColumns>${columns}</tableColumns></table>`,
    ),
  });
  const { sheets, remarks } = await readWorkbook(new Blob([file as BlobPart]));
  // "This row" fixes the column only, giving $B3 and $B4, while whole columns become fixed ranges
  // without heading and totals. No table is called Staff, so D8 keeps its stored 7.
  expect(sheets[0]?.data).toMatchObject({
    A3: '=ROW()-2',
    D3: '=$B3*$C3',
    D4: '=$B4*$C4',
    D5: '=SUBTOTAL(109,$D$3:$D$4)',
    D6: '=$D$5*1.19',
    D7: '=SUM($B$3:$C$4)',
    D8: '7',
  });
  // The text is declared further down, which works because test bodies run after the whole module
  // has been evaluated.
  expect(remarks).toBe(`${fixedBy} other sheets: D8.`);
});

test('equal rows that LibreOffice writes once are all there, and the empty ones below take no room', async () => {
  // 1500 rows of two zeros, one row with the formula and 1047075 empty rows make up 1048576 rows.
  const content = `<content xmlns:o="urn:o" xmlns:t="urn:t"><t:table t:name="Zeros">
    <t:table-row t:number-rows-repeated="1500"><t:table-cell t:number-columns-repeated="2" o:value-type="float" o:value="0"/></t:table-row>
    <t:table-row><t:table-cell t:formula="of:=COUNT([.A1:.B1500])" o:value-type="float" o:value="3000"/></t:table-row>
    <t:table-row t:number-rows-repeated="1047075"><t:table-cell t:number-columns-repeated="16384"/></t:table-row></t:table></content>`;
  const { sheets } = await readWorkbook(new Blob([zipSync({ 'content.xml': strToU8(content) }) as BlobPart]));
  // B1500 shows that the repeated row was written out to its end, and 1501 rows that the empty
  // ones after the formula were left off.
  expect(sheets[0]).toMatchObject({ rows: 1501, data: { B1500: '0', A1501: '=COUNT(A1:B1500)' } });
});

test('a file of a few letters that repeats a cell without end brings no more cells than a sheet has', () => {
  // One cell element stands for 16384 columns, and its row for 1048576 rows. That is over 17
  // billion cells, which would use up the memory if they were written out before being counted.
  const cell = '<t:table-cell t:number-columns-repeated="16384" o:value-type="float" o:value="0" t:formula="of:=COUNT([.A1:.B9])"/>';
  const content = `<content xmlns:o="urn:o" xmlns:t="urn:t"><t:table t:name="Zeros"><t:table-row t:number-rows-repeated="1048576">${cell}</t:table-row></t:table></content>`;
  // Stands in for the unzipped file: parts other than content.xml come back as an empty root
  // element.
  const read = (name: string) =>
    new DOMParser().parseFromString(name === 'content.xml' ? content : '<none/>', 'application/xml').documentElement;
  // The contents are read only when cells is called, so the limits take effect here.
  const { values, formulas } = readOpenDocument(read)[0]?.cells() ?? {};
  // Values and formulas stop at limits of their own: mostCells for the values, and one more than
  // the rows of a sheet for these repeated formulas.
  expect([Object.keys(values ?? {}).length, formulas?.size]).toEqual([mostCells, mostLines.rows + 1]);
});

test('a long sheet with several columns of formulas keeps them all', () => {
  const cell = '<t:table-cell o:value-type="float" o:value="2" t:formula="of:=1+1"/>';
  // Nothing is repeated by a count here: 10,000 written rows of six formulas make 60,000, and none
  // of them may fall to a limit.
  const content = `<content xmlns:o="urn:o" xmlns:t="urn:t"><t:table t:name="Twos">${`<t:table-row>${cell.repeat(6)}</t:table-row>`.repeat(10_000)}</t:table></content>`;
  const read = (name: string) =>
    new DOMParser().parseFromString(name === 'content.xml' ? content : '<none/>', 'application/xml').documentElement;
  expect(readOpenDocument(read)[0]?.cells().formulas.size).toBe(60_000);
});

// Formulas must come to the same after the shares in column C grow a hundredfold. With B1 = 1 and
// C1 = 0.19, 1 × (1 + 0.19) is 1.19, and so is 1 × (100 + 19) / 100. Criteria change only where
// they are held against column C: in COUNTIFS the ">0.1" for C becomes ">10", the one for B stays.
// A criterion written as 10% needs no change.
test.each([
  ['=B1*(1+C1)', '=B1*(100+C1)/100'],
  ['=SUMIF(C1:C3,0.19,B1:B3)*19%', '=SUMIF(C1:C3,19,B1:B3)*19/100'],
  ['=COUNTIFS(C1:C3,">0.1",B1:B3,">0.1")', '=COUNTIFS(C1:C3,">10",B1:B3,">0.1")'],
  ['=SUMIF(C1:C3,">10%",B1:B3)', '=SUMIF(C1:C3,">10%",B1:B3)'],
  ['=SUMPRODUCT((C1:C3=0.07)*B1:B3)', '=SUMPRODUCT((C1:C3=7)*B1:B3)'],
  ['=B1*VLOOKUP(2,B1:C3,2,FALSE)', '=B1*VLOOKUP(2,B1:C3,2,FALSE)/100'],
])('where 0.19 becomes 19 %%, %s becomes %s', (formula, written) => {
  const share = { format: { kind: 'percentage' }, style: undefined } as const;
  const sheet = {
    values: { B1: '1', B2: '2', B3: '3', C1: '0.19', C2: '0.07', C3: '0.19', D1: '0' },
    looks: { C1: share, C2: share, C3: share },
    formulas: new Map([['D1', formula]]),
    hidden: { rows: new Set<number>(), cols: new Set<number>() },
  };
  // Works on the sheet itself and returns nothing that is used, so the values and formulas are
  // looked at afterwards.
  bringShares(sheet);
  expect([sheet.values.C1, sheet.formulas.get('D1')]).toEqual(['19', written]);
});

// Operators can bind differently in other programs, so brackets spell out the order: 2**3**2 is
// 2^9 = 512 and not 8^2 = 64, and -2^2 is -4. The remainder is written with TRUNC, which keeps the
// sign of the first number: -7 and 3 give -1, where MOD would give 2. An open bracket is closed,
// ROUND gets its missing places, and a formula that breaks off gives undefined.
test.each([
  ['=SUM(A1:B3)+$C$4*2', 'SUM(A1:B3)+$C$4*2'],
  ['=2**3**2', '2^(3^2)'],
  ['=-2^2', '-(2^2)'],
  ['=7%3', '(7-3*TRUNC(7/3))'],
  ['=5--2', '5-(-2)'],
  ['=(1+2)*3-(4-5)', '(1+2)*3-(4-5)'],
  ['=round(A1', 'ROUND(A1,0)'],
  ['=IF(A1>2,“a ""b""”,)', 'IF(A1>2,"a ""b""")'],
  ['=IF(A1="","",SUM(A1,,2))', 'IF(A1="","",SUM(A1,,2))'],
  ['=1+', undefined],
])('%s is written as %s', (formula, written) => expect(writeFormula(formula)).toBe(written));

/** What another program calculates, as numbers or as it shows them. */
async function elsewhere(sheet: Partial<Worksheet>, format: 'raw' | 'preserve', calculates = true): Promise<string[][]> {
  const whole = readSheet(sheet);
  const calculation = new Calculation(whole.data, whole);
  // Results are stored in the file as calculated here. They are what the other program shows when
  // it is not told to recalculate.
  const file = await writeWorkbook(whole, (id) => sheetValueText(calculation.resultOf(id)));
  // btoa takes only characters up to code 255, so each byte becomes one character first.
  const bytes = btoa(Array.from(new Uint8Array(await file.arrayBuffer()), (byte) => String.fromCharCode(byte)).join(''));
  // With --recalc the program works out the formulas anew, without it the stored results stay. The
  // last two options make it read from its input and write to its output, so no files are needed.
  const options = [
    ...(calculates ? ['--recalc'] : []),
    '--import-type=Gnumeric_Excel:xlsx',
    '--export-type=Gnumeric_stf:stf_assistant',
    '-O',
    `separator=, format=${format}`,
    'fd://0',
    'fd://1',
  ];
  // The output is decoded as UTF-8 from its bytes, as atob alone would break signs such as "€".
  // The line break at the end is cut off, since Papa would make an extra row of it.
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
        A10: '31.12.2026',
        A11: '3/14/26',
        A12: '08:30',
        A13: '1.234,50 €',
        A14: '7 March 2026',
      },
      cellFormats: { A1: 'currency', A2: 'date', A3: 'percentage', A9: 'percentage' },
      cellFormatOptions: { A1: { currency: 'EUR', decimals: 2 }, A2: { format: 'DD MMM YYYY' }, A3: { decimals: 1 }, A9: { decimals: 0 } },
    },
    'preserve',
  );
  const written = ['31.12.2026', '3/14/26', '08:30', '1,234.50 €', '7 March 2026'];
  // A6 adds 1200, 50 and the 12 from "12 apples" to 1262: a percentage counts as 50 and not as
  // 0.5. A8 doubles the amount in "$1,234.5" to 2469, and A5 keeps its leading zeros.
  expect(rows.flat()).toEqual(['€1,200.00', '05 Mar 2024', '50.0%', '12 apples', '0049151', '1262', '$1,234.5', '2469', '50%', ...written]);
  // Others can add up and sort what people write here.
  const raw = await elsewhere({ data: Object.fromEntries(written.map((text, index) => [`A${index + 1}`, text])) }, 'raw');
  // Unformatted, days are day numbers and 08:30 is 8.5 of 24 hours. "7 March 2026" stays a text,
  // so Number makes NaN of it.
  expect(raw.flat().map(Number)).toEqual([46387, 46095, 8.5 / 24, 1234.5, Number.NaN]);
});

test('a program that calculates nothing shows what formulas came to here', async () => {
  const data = { A1: '2', B1: '=A1*1.5', C1: '=CONCATENATE("<",A1)', D1: '=A1>1', E1: '2026-02-03', F1: '=E1+30', G1: '=1/0' };
  // The false leaves out --recalc, so these texts come from the results in the file. F1 shows 30
  // days after 3 February as a date, though no format was set for it.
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
  // Column D has the formulas. 5/3/2024 is read as 3 May, 119 days after 5 January. Empty cells
  // count as "not x", which makes three in B1:B4, and the sum range C1 grows to C1:C4, so 2 + 4 +
  // 8 gives 14.
  expect(rows.map((row) => row[3])).toEqual(['119', '2024-02-04', '3', '14', 'late']);
  // Dates are still shown the way each was typed, although both are calculated with.
  expect(rows.slice(0, 2).map(([date]) => date)).toEqual(['2024-01-05', '5/3/2024']);
});

const fixedBy = 'These keep their results from the file and no longer follow other cells, as they need';
const hidden = 'What is hidden in the file stays out of the board.';

test.each<{ file: string; urls: string[]; changed: Record<string, string>; remarks: string; shown: Record<string, string> }>([
  {
    file: 'an invoice',
    urls: [invoice, invoiceDocument],
    changed: { B2: '05.03.2026', B4: '7,7', B5: '10', A8: 'Konzept', B8: '12,5', C8: '150', B9: '900', C9: '0.4', B10: '2', C10: '15' },
    remarks: `${hidden} ${fixedBy} other sheets: C8:C10.`,
    shown: {
      B3: '2026-04-04',
      B8: '12.5',
      D12: '-CHF\u00a0226.50',
      D13: 'CHF\u00a0156.96',
      D15: 'CHF\u00a02,265.00',
      D16: 'CHF\u00a02,195.45',
    },
  },
  {
    file: 'a time sheet',
    urls: [timeSheet, timeSheetDocument],
    changed: {
      B2: '7:30',
      C2: '18:00',
      D2: '0:45',
      B3: '9:15',
      C4: '20:10',
      D5: '1:00',
      B6: '21:30',
      A6: '07.03.2026',
      E9: '45',
      E11: '40:00',
    },
    remarks: '',
    shown: { E6: '8:00', E7: '42:10', F7: '3:55', E8: '42.17', E10: '€1,897.50', E12: '2:10', E13: '8:26', E14: '10', E15: '2026-03-07' },
  },
  {
    file: 'a household budget',
    urls: [budget, budgetDocument],
    changed: { C2: '2500', D2: '2450,50', D3: '301.2', D4: '1700', C5: '250', D5: '199', D6: '90', B6: 'Leben', C6: '99', D17: '15' },
    remarks: `${hidden} ${fixedBy} other sheets and hidden cells: “Budżet” D12 and D14.`,
    shown: {
      F2: '51.7%',
      F7: '100.0%',
      E7: 'zł\u00a0218.30',
      D8: 'zł\u00a02,751.70',
      D9: '1',
      D10: 'Miete',
      D11: '96100',
      D16: '96%',
      D18: 'zł\u00a0932.10',
    },
  },
])('$file of LibreOffice comes to the same here, and after ten changes in another program', async ({ urls, changed, remarks, shown }) => {
  // The loop reads the file afresh for each format, so changes made to one sheet do not reach the
  // other.
  for (const url of urls) {
    const read = await readWorkbook(await (await fetch(url)).blob());
    // Checked before the changes, as the remarks speak of the file as it was read.
    expect(read.remarks).toBe(remarks);
    const sheet = readSheet(read.sheets[0]);
    // Changes the sheet in place, so both the other program and the calculation below start from
    // the changed cells.
    spreadsheetChanges.setcells(sheet, { values: changed });
    const rows = await elsewhere(sheet, 'preserve');
    const calculation = new Calculation(sheet.data, sheet);
    for (const [id, text] of Object.entries(shown)) {
      const [result, { row, col }] = [calculation.resultOf(id), parseCellId(id) as CellPlace];
      // Numbers stay numbers so that displayValue can format them in full precision. Other results
      // are formatted from their text.
      const value = typeof result === 'number' ? result : sheetValueText(result);
      const here = displayValue(value, sheet.cellFormats[id] ?? 'text', sheet.cellFormatOptions[id] ?? {});
      // The other program may write a negative number with the typographic minus, which is turned
      // into a hyphen first. The id is on both sides so that a failure names its cell.
      expect({ id, here, there: rows[row]?.[col]?.replace('\u2212', '-') }).toEqual({ id, here: text, there: text });
    }
  }
});

test('another program calculates random sheets to the values that the board shows', async () => {
  const number = fc.oneof(
    fc.integer({ min: -99, max: 99 }),
    fc.integer({ min: -9999, max: 9999 }).map((value) => value / 100),
  );
  // Refers to rows 0 to 4 and columns 0 to 3, where the plain numbers are. Formulas stand below,
  // so none can refer to itself or to another one.
  const above = fc.tuple(fc.nat(4), fc.nat(3)).map(([row, col]) => getCellId(row, col));
  // The two corners come in any order, so ranges written backwards, such as C4:A1, are tried as
  // well.
  const range = fc.tuple(above, above).map((corners) => corners.join(':'));
  // An expression can contain others through tie. At the greatest depth fast-check falls back to
  // the first choice, so the plain number has to stay first for the nesting to end.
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
  // The fixed seed gives the same 12 sheets in each run, so a failure can be repeated.
  const sheets = fc.sample(
    fc.tuple(fc.array(number, { minLength: 20, maxLength: 20 }), fc.array(expression, { minLength: 12, maxLength: 12 })),
    {
      numRuns: 12,
      seed: 7,
    },
  );
  for (const [numbers, formulas] of sheets) {
    // Twenty numbers fill A1:D5 in rows of four: index 6 has 6 >> 2 = 1 and 6 & 3 = 2, which is
    // C2. The twelve formulas follow in A6:A17.
    const data = Object.fromEntries([
      ...numbers.map((value, index) => [getCellId(index >> 2, index & 3), String(value)]),
      ...formulas.map((formula, index) => [getCellId(5 + index, 0), `=${formula}`]),
    ]);
    const calculation = new Calculation(data);
    const rows = await elsewhere({ data }, 'raw');
    for (const [index, formula] of formulas.entries()) {
      const [here, there] = [sheetValueText(calculation.resultOf(getCellId(5 + index, 0))), rows[5 + index]?.[0] ?? ''];
      // Equal texts settle words and errors. Numbers may differ by a millionth of their size, or
      // by 0.000001 if they are smaller than 1, since the two programs round differently.
      const isSame = here === there || Math.abs(Number(here) - Number(there)) <= 1e-6 * Math.max(1, Math.abs(Number(here)));
      expect(isSame, `${formula}: ${here} here, ${there} there`).toBe(true);
    }
  }
});
