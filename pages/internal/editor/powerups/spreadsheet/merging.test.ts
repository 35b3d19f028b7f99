import { expect, test } from 'vitest';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import { readSheet, type SheetAxis, sheetForm, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { mergeProperty, valueAfter, withPatch } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

test('what one writes while another inserts, deletes and moves lines is there afterwards, unless its line is gone', () => {
  const { next, pick } = randomNumbers(3);
  const spreadsheet = new QZ_Spreadsheet_ID();
  const read = (text: string) => readSheet(sheetForm.read(text));
  let base = sheetForm.write(readSheet({ data: { A1: 'First' }, rows: 6, cols: 4 }));
  for (let time = 0; time < 200; time++) {
    const [one, other] = [read(base), read(base)];
    const [row, col] = [next(one.rows), next(one.cols)];
    const [rowName, colName] = [lineNames(one).rows[row] ?? '', lineNames(one).cols[col] ?? ''];
    spreadsheetChanges.setcells(one, { values: { [getCellId(row, col)]: `Word ${time}` } });
    for (let step = 0; step < 3; step++) changeLines(other, next, pick);
    const [written, moved] = [sheetForm.write(one), sheetForm.write(other)];
    const merged = [
      mergeProperty(spreadsheet, 'spreadsheetData', base, written, moved),
      mergeProperty(spreadsheet, 'spreadsheetData', base, moved, written),
    ].map(read);
    for (const sheet of merged) {
      const { rows, cols } = lineNames(sheet);
      const [down, across] = [rows.indexOf(rowName), cols.indexOf(colName)];
      if (down >= 0 && across >= 0) expect([time, sheet.data[getCellId(down, across)]]).toEqual([time, `Word ${time}`]);
    }
    expect(merged[0]).toEqual(merged[1]);
    base = sheetForm.write(merged[0]);
  }
});

test('two people who write below the last row at once write in the same new rows', () => {
  const base = sheetForm.write(readSheet({ data: { A1: 'First' } }));
  const [one, other] = [readSheet(sheetForm.read(base)), readSheet(sheetForm.read(base))];
  spreadsheetChanges.setcells(one, { values: { A11: 'Ada' } });
  spreadsheetChanges.setcells(other, { values: { B11: 'Grace', C12: 'Lin' } });
  const merged = mergeProperty(new QZ_Spreadsheet_ID(), 'spreadsheetData', base, sheetForm.write(one), sheetForm.write(other));
  expect(readSheet(sheetForm.read(merged))).toMatchObject({ rows: 12, data: { A1: 'First', A11: 'Ada', B11: 'Grace', C12: 'Lin' } });
});

test('a cell that somebody writes stays when the first edit is taken back meanwhile, also for those who get no more than the patch', () => {
  const spreadsheet = new QZ_Spreadsheet_ID();
  const sheet = readSheet({ data: { A1: 'First' } });
  const before = sheetForm.write(sheet);
  spreadsheetChanges.setcells(sheet, { values: { B2: 'Written on a train' } });
  const change = { type: 'propSingle', cid: 'a', eid: 'a', propName: 'spreadsheetData', propValue: sheetForm.write(sheet) } as const;
  const whole = withPatch({ ...change, action: null }, before, spreadsheet);
  const short = { ...whole, propValue: undefined } as unknown as typeof whole;
  const texts = [whole, short].map((each) => valueAfter(spreadsheet, each, ''));
  expect(texts.map((text) => readSheet(sheetForm.read(String(text))).data)).toEqual([
    { B2: 'Written on a train' },
    { B2: 'Written on a train' },
  ]);
});

function changeLines(sheet: Worksheet, next: (below: number) => number, pick: <Item>(items: readonly Item[]) => Item): void {
  const axis: SheetAxis = pick(['rows', 'cols']);
  const at = next(sheet[axis]);
  if (sheet[axis] < 8) spreadsheetChanges.insertlines(sheet, { axis, at });
  else spreadsheetChanges.deletelines(sheet, { axis, at, count: 1 + next(3) });
  spreadsheetChanges.movelines(sheet, { axis, at: next(sheet[axis]), to: next(sheet[axis]) });
}
