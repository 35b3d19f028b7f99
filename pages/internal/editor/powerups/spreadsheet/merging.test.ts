/*
 * The tests here let two writers change the same sheet text at once and check that the merged
 * result keeps what both did and is the same for everyone. A base text is read into separate
 * sheets, each is changed by spreadsheetChanges and written back by sheetForm, and the texts are
 * then joined. Some tests join whole texts with mergeProperty; others send patches made by
 * withPatch through valueAfter and valueAfterCrossing, as separate windows would. The random tests
 * put the number of the round into what they compare, so that a failure tells which round it was.
 */
import { expect, test, vi } from 'vitest';
import { getCellId, getCellRange } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import { emptySheet, readSheet, type SheetAxis, sheetForm, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { withoutWhole } from '#contract/rooms/without-whole.ts';
import { finish } from '#editor/model/sharing/in-steps.ts';
import { mergeProperty, valueAfter, valueAfterCrossing, withPatch } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { filling } from './filling.ts';
import { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/**
 * One writer's edit in three forms: the whole text after it, the change with that text and its
 * patch, and the same change with propValue emptied, as the others get it.
 */
interface Written {
  readonly text: string;
  readonly own: Change<'propSingle'>;
  readonly told: Change<'propSingle'>;
}

// Each of the 200 rounds starts from the merged sheet of the round before, so damage that one
// merge leaves behind is carried on into later ones.
test('what one writes while another inserts, deletes and moves lines is there afterwards, unless its line is gone', () => {
  const { next, pick } = randomNumbers(3);
  const spreadsheet = new QZ_Spreadsheet_ID();
  const read = (text: string) => readSheet(sheetForm.read(text));
  let base = sheetForm.write(readSheet({ data: { A1: 'First' }, rows: 6, cols: 4 }));
  for (let time = 0; time < 200; time++) {
    const [one, other] = [read(base), read(base)];
    const [row, col] = [next(one.rows), next(one.cols)];
    // The names are taken before the edits because a name goes with its line while the index does
    // not. If a line is inserted above row 2, the word is looked for in row 3 afterwards.
    const [rowName, colName] = [lineNames(one).rows[row] ?? '', lineNames(one).cols[col] ?? ''];
    spreadsheetChanges.setcells(one, { values: { [getCellId(row, col)]: `Word ${time}` } });
    for (let step = 0; step < 3; step++) changeLines(other, next, pick);
    const [written, moved] = [sheetForm.write(one), sheetForm.write(other)];
    // The same two edits are merged in both orders, since either may be the one that arrives
    // second.
    const merged = [
      mergeProperty(spreadsheet, 'spreadsheetData', base, written, moved),
      mergeProperty(spreadsheet, 'spreadsheetData', base, moved, written),
    ].map(read);
    for (const sheet of merged) {
      const { rows, cols } = lineNames(sheet);
      // A name that is no longer found gives -1: its line was deleted, and there is no cell left
      // to look at.
      const [down, across] = [rows.indexOf(rowName), cols.indexOf(colName)];
      if (down >= 0 && across >= 0) expect([time, sheet.data[getCellId(down, across)]]).toEqual([time, `Word ${time}`]);
    }
    expect(merged[0]).toEqual(merged[1]);
    base = sheetForm.write(merged[0]);
  }
});

test('whoever empties cells leaves what somebody else writes in one of them at the same time', () => {
  // The number of changed cells can decide which way a merge takes, so a short and a long column
  // are both tried.
  for (const rows of [3, 500]) {
    const spreadsheet = new QZ_Spreadsheet_ID();
    const column = getCellRange({ row: 0, col: 0 }, { row: rows - 1, col: 0 });
    const base = sheetForm.write(readSheet({ data: Object.fromEntries(column.map((id) => [id, `No. ${id}`])), rows, cols: 2 }));
    // Both edits start from the base text and not from each other, which is what makes them
    // simultaneous.
    const after = (name: 'setcells' | 'clearcells', fields: object) => {
      const sheet = readSheet(sheetForm.read(base));
      Reflect.apply(spreadsheetChanges[name], undefined, [sheet, fields]);
      return sheetForm.write(sheet);
    };
    const [written, emptied] = [after('setcells', { values: { A2: 'Theirs' } }), after('clearcells', { cells: column })];
    for (const [changed, current] of [
      [written, emptied],
      [emptied, written],
    ] as const) {
      const { A1, A2, A3 } = readSheet(sheetForm.read(mergeProperty(spreadsheet, 'spreadsheetData', base, changed, current))).data;
      // A2 was in the range that was emptied as well, yet the written value wins in both orders.
      expect([A1, A2, A3]).toEqual(['', 'Theirs', '']);
    }
  }
});

test('whoever writes, whoever does so at the same time and whoever comes later have the same text to the letter', () => {
  const { next, pick } = randomNumbers(21);
  // The ids come from the same generator as the edits. Adding 1e9 gives them ten digits each.
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => `${next(1e9) + 1e9}-0-0-0-0`);
  const values = ['=SUM(A1:B4)', '=A2+$C$3', '="A1"&A1', 'Word', '3.5'];
  // Lines are taken from the first four alone, so that the two writers often meet in the same
  // place.
  const lines = () => ({ axis: pick(['rows', 'cols'] as const), at: next(4), count: 1, to: next(4) });
  const column = getCellRange({ row: 0, col: 1 }, { row: 59, col: 1 });
  const written = (cells: readonly string[]) => ({ values: Object.fromEntries(cells.map((id) => [id, pick(values)])) });
  // The entries are functions, so that arguments are drawn anew whenever one is picked.
  const changes = [
    ...(['insertlines', 'deletelines', 'movelines'] as const).map((name) => () => [name, lines()] as const),
    ...(['toggleBold', 'clearcells'] as const).map((name) => () => [name, { cells: column }] as const),
    () => ['setcells', written(column)] as const,
    () => ['setcells', written([getCellId(next(40), next(5))])] as const,
  ];
  // Stands for a window in which this text has just been opened. The empty fillings come before
  // the document is read, so that it starts without what earlier windows left.
  const open = (text: string) => {
    const spreadsheet = new QZ_Spreadsheet_ID();
    spreadsheet.spreadsheetData = text;
    // What the other windows have noted is not at hand here.
    for (let time = 0; time < 4; time++) finish(filling(new Map(), emptySheet(), emptySheet(), ''));
    return Object.assign(spreadsheet, { shown: spreadsheet.document });
  };
  for (let time = 0; time < 300; time++) {
    const sheet = readSheet({ rows: 60, cols: 5 });
    for (let cell = 0; cell < 12; cell++) spreadsheetChanges.setcells(sheet, written([getCellId(next(60), next(5))]));
    const base = sheetForm.write(sheet);
    const [one, other] = [0, 1].map(() => {
      const writer = open(base);
      const [name, fields] = pick(changes)();
      const propValue = writer.changedText(name, [fields]) ?? '';
      const change = { type: 'propSingle', cid: 'a', eid: 'a', propName: 'spreadsheetData', propValue } as const;
      const own = withPatch(change, base, writer) as Change<'propSingle'>;
      // Others get the patch alone.
      return { text: propValue, own, told: { ...own, propValue: undefined } as unknown as typeof own };
    }) as [Written, Written];
    // An edit that leaves the text as it was has nothing to send, and the round is skipped.
    if ([one, other].some(({ text }) => text === base)) continue;
    // The change of the first writer counts as the earlier one, for all three windows below.
    const first = valueAfter(open(base), one.told, base);
    // The first window has its own edit and gets the other's. The second has its own edit still
    // under way when the earlier one arrives, so the two cross. The third wrote nothing and takes
    // both in order.
    const texts = [
      valueAfter(open(one.text), other.told, one.text),
      valueAfterCrossing(open(other.text), one.told, [other.own], other.text),
      valueAfter(open(String(first)), other.told, first),
    ];
    expect([time, ...texts.map((text) => text === texts[0])]).toEqual([time, true, true, true]);
  }
  vi.restoreAllMocks();
});

// Object keys keep the order in which they were added. A window that saw B1 go and return could
// hold A1, C1, B1, where a new one holds A1, B1, C1, and the written text must not show this.
test('lines that are moved after an undo has brought a cell back have the same text in a window that was opened since', () => {
  const both = sheetForm.write(readSheet({ data: { A1: 'First', B1: 'Second', C1: 'Third' } }));
  const one = sheetForm.write(readSheet({ data: { A1: 'First', C1: 'Third' } }));
  // The first window is shown the sheet with B1, without it and with it again; the second sees the
  // last state alone.
  const texts = [[both, one, both], [both]].map((shown) => {
    const spreadsheet = new QZ_Spreadsheet_ID();
    for (const text of shown) {
      spreadsheet.spreadsheetData = text;
      expect(spreadsheet.document).toBeDefined();
    }
    return spreadsheet.changedText('movelines', [{ axis: 'rows', at: 0, count: 1, to: 2 }]);
  });
  expect(texts[0]).toBe(texts[1]);
});

// None of these texts is a sheet that was written by sheetForm, so the patch has to work without a
// proper one to start from.
test.each(['', 'garbage', '%zz', '{}'])('what is written in a sheet stored as "%s" reaches the others', (before) => {
  const [writer, other] = [0, 1].map(() => Object.assign(new QZ_Spreadsheet_ID(), { spreadsheetData: before })) as [
    QZ_Spreadsheet_ID,
    QZ_Spreadsheet_ID,
  ];
  const propValue = writer.changedText('setcells', [{ values: { A1: 'Ada' } }]) ?? '';
  writer.spreadsheetData = propValue;
  const change = { type: 'propSingle', cid: 'a', eid: 'a', propName: 'spreadsheetData', propValue } as const;
  // This is the change as it is sent, without the whole text. Where nothing comes back from
  // withoutWhole, the full change is used.
  const told = withoutWhole(withPatch(change, before, writer)) as Change<'propSingle'> | undefined;
  expect(valueAfter(other, told ?? change, before)).toBe(propValue);
});

// Both write in row 11, which has to become one row: Ada and Grace end up side by side, and the
// sheet ends at row 12. With separate new rows, one of the two would be pushed further down.
test('two people who write below the last row at once write in the same new rows', () => {
  const base = sheetForm.write(readSheet({ data: { A1: 'First' } }));
  const [one, other] = [readSheet(sheetForm.read(base)), readSheet(sheetForm.read(base))];
  spreadsheetChanges.setcells(one, { values: { A11: 'Ada' } });
  spreadsheetChanges.setcells(other, { values: { B11: 'Grace', C12: 'Lin' } });
  const merged = mergeProperty(new QZ_Spreadsheet_ID(), 'spreadsheetData', base, sheetForm.write(one), sheetForm.write(other));
  expect(readSheet(sheetForm.read(merged))).toMatchObject({ rows: 12, data: { A1: 'First', A11: 'Ada', B11: 'Grace', C12: 'Lin' } });
});

// The patch was made on a sheet that held A1, but is applied after A1 has been taken back. B2 has
// to arrive without bringing A1 along, whether the whole text is there or not.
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

/**
 * Changes one axis in place. Below 8 lines it inserts, from 8 on it deletes one to three, so at
 * least five are left after a deletion and there is a line to draw from.
 */
function changeLines(sheet: Worksheet, next: (below: number) => number, pick: <Item>(items: readonly Item[]) => Item): void {
  const axis: SheetAxis = pick(['rows', 'cols']);
  const at = next(sheet[axis]);
  if (sheet[axis] < 8) spreadsheetChanges.insertlines(sheet, { axis, at });
  else spreadsheetChanges.deletelines(sheet, { axis, at, count: 1 + next(3) });
  // The size is read again here, because the step above has changed it.
  spreadsheetChanges.movelines(sheet, { axis, at: next(sheet[axis]), to: next(sheet[axis]) });
}

test('what somebody writes in a column while somebody else gives that another format stays', () => {
  const base = sheetForm.write(readSheet({ data: { A1: '6.50', A2: '7.50' } }));
  const spreadsheet = Object.assign(new QZ_Spreadsheet_ID(), { spreadsheetData: base });
  // The new text is returned and not stored in the spreadsheet, so the second call starts from the
  // base as well.
  const after = (name: 'setcells' | 'setCellFormat', fields: object) =>
    (spreadsheet.document && spreadsheet.changedText(name, [fields])) ?? '';
  const formatted = after('setCellFormat', { cells: ['A1', 'A2'], format: 'currency', options: { decimals: 2 } });
  const written = after('setcells', { values: { A2: '77.25' } });
  const merged = readSheet(sheetForm.read(mergeProperty(spreadsheet, 'spreadsheetData', base, formatted, written)));
  // The format turns the text 6.50 into the number 6.5. In A2 both wrote a value: the typed 77.25
  // stays as text, and the cell still gets the new format.
  expect([merged.data, merged.cellFormats]).toEqual([
    { A1: 6.5, A2: '77.25' },
    { A1: 'currency', A2: 'currency' },
  ]);
});
