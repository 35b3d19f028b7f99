/*
 * Checks that the quick ways of changing a sheet's stored text give what reading and writing all
 * of it would give. Several tests make seeded random edits, take the quick way and a thorough one,
 * and compare the sheets read from both. Such loops carry their text into the next round, so that
 * edits build on each other. Other tests open sheets of thousands of rows and count the letters
 * that pass through JSON, or let changes of a co-editor cross those made here.
 */
import { expect, test, vi } from 'vitest';
import { getCellId, getCellRange } from '#contract/powerups/spreadsheet/cells.ts';
import type { CellValue } from '#contract/powerups/spreadsheet/formats.ts';
import { ofCells } from '#contract/powerups/spreadsheet/lines.ts';
import { emptySheet, readSheet, sheetForm, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { finish } from '#editor/model/sharing/in-steps.ts';
import { goingBackIn, mergeProperty, valueAfter, wayBackIn, withPatch } from '#editor/model/sharing/merge.ts';
import { OwnEdits } from '#editor/room/OwnEdits.ts';
import { SharedPage } from '#editor/room/SharedPage.ts';
import { openSheet } from '#editor/testing/open-sheet.ts';
import { takeFromOthers } from '#editor/testing/others-change.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { arrangedBy, exchangeArranged } from './arranging.ts';
import { rowsToSpreadsheetData } from './delimited.ts';
import { exchangeFilled } from './filling.ts';
import { Calculation } from './formulas/Calculation.ts';
import { writtenBy } from './partly-read.ts';
import { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import { loadFormulas, Results } from './Results.ts';
import { SheetText } from './SheetText.ts';
import { asWritten } from './text-order.ts';

/** What may be taken for the end of a cell, or for another one. */
const values: readonly CellValue[] = [
  '',
  'Milk, bread,',
  '"',
  '\\',
  '"\\","B2":"',
  '},"formulas":{"A1":"=1"},"rows":',
  '%22',
  '😀é',
  '=A1+1',
  '=SUM(A1:C3)&","',
  7.5,
  1e21,
];

/**
 * The measure for the quick ways: the stored text is decoded in full and made into a whole
 * worksheet.
 */
const read = (text: string) => readSheet(sheetForm.read(text));

// Each seed gives its own repeatable series of edits, and the title names the one that failed.
test.each([5, 6, 7, 8])('cells written into the stored text are there as if all of it had been read and written (%i)', (seed) => {
  // The clock stands still, so nothing that asks for the time can differ between the two ways.
  vi.spyOn(Date, 'now').mockReturnValue(1);
  const { next, pick } = randomNumbers(seed);
  const spreadsheet = new QZ_Spreadsheet_ID();
  // Inherits everything from `spreadsheet`, but its own `partlyRead` hides the inherited one with
  // undefined. A merge with this owner therefore has to do without it, which makes it the
  // yardstick for the quick merge.
  const thorough = Object.create(spreadsheet, { partlyRead: { value: undefined } });
  const anyCell = () => getCellId(next(7), next(5));
  const { setcells, clearcells, pastecells, toggleBold, clearFormat, setCellFormat, growbelow } = spreadsheetChanges;
  // Brings setCellFormat into the form of the other changes, which take only `cells`, so that one
  // can be picked from all of them.
  const asNumbers = (sheet: Worksheet, { cells }: { readonly cells: readonly string[] }) =>
    setCellFormat(sheet, { cells, format: 'number', options: { decimals: 2 } });
  // Each entry works in two stages. The outer function draws the random cells and values, the
  // inner one applies them to a sheet. The same change is applied twice in each check, and drawing
  // inside the inner function would make two different changes of it.
  const changes: readonly (() => (sheet: Worksheet) => void)[] = [
    () => {
      const written = Object.fromEntries([pick(values), pick(values)].map((value) => [anyCell(), value]));
      return (sheet) => setcells(sheet, { values: written });
    },
    () => {
      const [at, data] = [{ row: next(6), col: next(4) }, pick(values)];
      return (sheet) => pastecells(sheet, { at, rows: [[{ data, cellFormats: 'date', cellFormatOptions: { format: 'DD/MM/YYYY' } }]] });
    },
    ...[clearcells, toggleBold, clearFormat].map((change) => () => {
      const cells = [anyCell(), anyCell()];
      return (sheet: Worksheet) => change(sheet, { cells });
    }),
    () => {
      const cells = [anyCell()];
      // The currency holds the very characters that close a string and its objects in JSON, so a
      // search for the end of the format must heed the quotes.
      return (sheet) => setCellFormat(sheet, { cells, format: 'currency', options: { currency: '"}},' } });
    },
    () => (sheet) => growbelow(sheet, { row: sheet.rows - 1 }),
    // So many that the whole text is written.
    () => {
      // If undefined is picked, all cells get the drawn value; otherwise the picked change is made
      // to all of them.
      const [value, change] = [pick(values), pick([undefined, clearcells, toggleBold, clearFormat, asNumbers])];
      return (sheet) => {
        const cells = getCellRange({ row: 0, col: 0 }, { row: sheet.rows - 1, col: sheet.cols - 1 });
        if (change) change(sheet, { cells });
        else setcells(sheet, { values: Object.fromEntries(cells.map((id) => [id, value])) });
      };
    },
  ];
  const change = (text: string) => {
    const [sheet, change] = [read(text), pick(changes)()];
    // writtenBy gets a sheet of its own, read anew, because the change alters the sheet it is
    // given. `sheet` must still be untouched when the same change is made to it below.
    const written = writtenBy(change, read(text), text) ?? '';
    change(sheet);
    expect(read(written)).toEqual(read(sheetForm.write(sheet)));
    return written;
  };
  let base = sheetForm.write(readSheet({ rows: 50, cols: 5 }));
  for (let time = 0; time < 100; time++) {
    // In rounds 49 and 99 lines are moved and four rows deleted, and the text is written as a
    // whole, so the edits that follow start from cells in other places.
    if (time % 50 === 49) {
      const sheet = read(base);
      spreadsheetChanges.movelines(sheet, { axis: pick(['rows', 'cols']), at: 0, to: 2 });
      spreadsheetChanges.deletelines(sheet, { axis: 'rows', at: 3, count: 4 });
      base = sheetForm.write(sheet);
    }
    // Both start from the same base, as with two people who write before they hear of each other.
    const [mine, theirs] = [change(base), change(base)];
    // Both of two who write at once, and an undo of the one after the other.
    const merge = (owner: QZ_Spreadsheet_ID) => {
      const merged = mergeProperty(owner, 'spreadsheetData', base, mine, theirs);
      // The arguments are the state before a change, the state after it, and the text it is to be
      // applied to. Going from `mine` to `base` on the merged text takes back my change and leaves
      // theirs.
      return [merged, mergeProperty(owner, 'spreadsheetData', mine, base, merged, true)] as const;
    };
    const merged = merge(spreadsheet);
    expect(merged.map(read)).toEqual(merge(thorough).map(read));
    // The next round starts from the merged text, not from the one after the undo.
    [base] = merged;
  }
  vi.restoreAllMocks();
});

test('lines that are inserted, deleted, moved and sized are told to others and taken back as if all cells had been compared', () => {
  // Ids drawn from the seed are the same in each run. `next` is declared one line below, which
  // works because the function reads it only when an id is asked for.
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => `${next(1e9) + 1e9}-0-0-0-0`);
  const { next, pick } = randomNumbers(11);
  const spreadsheet = new QZ_Spreadsheet_ID();
  const thorough = Object.create(spreadsheet, { partlyRead: { value: undefined } });
  const peer = new QZ_Spreadsheet_ID();
  // References that are relative, fixed, ranges or near the edge have to follow their lines, while
  // "A1" in quotes is text and has to stay as it is.
  const formulas = ['=SUM(A1:B4)', '=A2+$C$3', '=B9', '="A1"&A1', '=A3:A5', '=E1'];
  const { insertlines, deletelines, movelines, setsizes, setcells, toggleBold } = spreadsheetChanges;
  let text = sheetForm.write(readSheet({ rows: 6, cols: 4 }));
  for (let time = 0; time < 200; time++) {
    const filled = read(text);
    for (let cell = 0; cell < 4; cell++) setcells(filled, { values: { [getCellId(next(7), next(5))]: pick([...values, ...formulas]) } });
    toggleBold(filled, { cells: [getCellId(next(6), next(4))] });
    const before = sheetForm.write(filled);
    const axis = pick(['rows', 'cols'] as const);
    // One object serves all four changes, and each takes the fields it knows: `to` is for moving,
    // `lines` and `size` are for sizing.
    const fields = { axis, at: next(filled[axis]), count: 1 + next(2), to: next(3), lines: [next(3), next(3)], size: 50 + next(9) };
    // Above nine lines only deleting is allowed, which keeps the sheet small through all 200
    // rounds.
    const change = filled[axis] > 9 ? deletelines : pick([insertlines, deletelines, movelines, setsizes]);
    // Sizes leave the cells where they are, so they go the way of written cells. The other three
    // shift cells and go through arrangedBy.
    const write = change === setsizes ? writtenBy : arrangedBy;
    const after = write((sheet: Worksheet) => change(sheet, fields), read(before), before) ?? '';
    const named = { type: 'propSingle', eid: 'a', cid: 'a', propName: 'spreadsheetData', propValue: after } as const;
    // Lists what the patch for the others names, with the cells sorted, so that the patches of
    // both owners can be compared.
    const told = (owner: QZ_Spreadsheet_ID) => {
      const { keys } = JSON.parse(Reflect.get(withPatch(named, before, owner), 'patch') ?? '{}') as {
        keys: [string, { keys?: unknown[] }][];
      };
      // The order in which cells are named means nothing.
      return keys.map(([name, part]) => [name, part.keys?.toSorted() ?? part]);
    };
    expect(told(spreadsheet)).toEqual(told(thorough));
    const back = (owner: QZ_Spreadsheet_ID, current: string) => mergeProperty(owner, 'spreadsheetData', after, before, current, true);
    // The way back is worked out once and then used twice: on `after`, where it must restore
    // `before`, and on a text into which somebody else has written, where it must agree with the
    // thorough undo.
    const way = finish(wayBackIn(spreadsheet, 'spreadsheetData', before, after)) ?? '';
    expect(read(finish(goingBackIn(spreadsheet, 'spreadsheetData', way, after)))).toEqual(read(before));
    const theirs = read(after);
    setcells(theirs, { values: { A1: 'theirs' } });
    const written = sheetForm.write(theirs);
    expect(read(finish(goingBackIn(spreadsheet, 'spreadsheetData', way, written)))).toEqual(read(back(thorough, written)));
    // The filled exchange is tried first, then the arranged one. If neither gives a sheet, the
    // change must have altered nothing, for then `after` has to read like `before`.
    const [same] = exchangeFilled(read(before), before, after) ?? [];
    expect(read(after)).toEqual(same ?? exchangeArranged(read(before), before, after) ?? read(before));
    // A co-editor has the patch alone, and has arranged nothing lately.
    const { propValue: _whole, ...short } = withPatch(named, before, spreadsheet) as Change<'propSingle'>;
    // A change that leaves the text as it was must not claim that its patch suffices.
    expect(short.patchSuffices ?? false).toBe(after !== before);
    for (let time = 0; time < 3; time++) arrangedBy(() => {}, emptySheet(), '');
    // Lets the peer show a text and apply the patch to it, without the whole value that was split
    // off above.
    const taken = (shown: string) => {
      peer.spreadsheetData = shown;
      return String(valueAfter(peer, short as Change<'propSingle'>, shown));
    };
    // `filled` still holds the state of `before`, so this is the text of somebody who wrote in A1
    // without knowing of the change.
    setcells(filled, { values: { A1: 'crossing' } });
    const crossing = sheetForm.write(filled);
    const merged = read(mergeProperty(thorough, 'spreadsheetData', before, after, crossing));
    const takenByOthers = read(String(valueAfter(thorough, short as Change<'propSingle'>, crossing)));
    // On the text it was made for, the patch must give exactly the same letters. On the crossing
    // text it is enough that the sheets read the same as the thorough merge.
    expect([taken(before) === after, read(taken(crossing)), takenByOthers]).toEqual([true, merged, merged]);
    text = after;
  }
  vi.restoreAllMocks();
});

test('whatever brings cells back, and wherever they stand in the text then, the next change writes them in the order of the text', () => {
  const { next, pick } = randomNumbers(3);
  const spreadsheet = new QZ_Spreadsheet_ID();
  const rows = 60;
  const column = (col: number) => getCellRange({ row: 0, col }, { row: rows - 1, col });
  // A whole column, a single cell or two neighbours: the sizes differ so that cells enter the text
  // both in bulk and one by one.
  const someCells = () => pick([column(next(4)), [getCellId(next(rows), next(4))], [getCellId(next(9), 0), getCellId(next(9), 1)]]);
  const { setcells, clearFormat, toggleBold, movelines } = spreadsheetChanges;
  let text = sheetForm.write(readSheet({ data: Object.fromEntries(column(1).map((id) => [id, 'Milk'])), rows, cols: 4 }));
  const done: (readonly [before: string, after: string])[] = [];
  const change = () => {
    // The drawn value also decides the kind of change: 7.5 moves a row, the empty text changes the
    // look, and anything else is written into the cells.
    const [cells, value] = [someCells(), pick(values)];
    const make = (sheet: Worksheet) => {
      if (value === 7.5) movelines(sheet, { axis: 'rows', at: next(rows), to: next(9) });
      else if (value) setcells(sheet, { values: Object.fromEntries(cells.map((id) => [id, value])) });
      else pick([clearFormat, toggleBold, toggleBold])(sheet, { cells });
    };
    const sheet = asWritten(spreadsheet.document ?? emptySheet(), text);
    return value === 7.5 ? arrangedBy(make, sheet, text) : (writtenBy(make, sheet, text) ?? text);
  };
  /** As it comes from another window, which has written the same cells in another order. */
  const inOtherOrder = () => {
    // Turns the list of formats round without losing any: with `at` 1, the order a, b, c, d
    // becomes b, c, d, a.
    const { formatting, ...sheet } = read(text);
    const entries = Object.entries(formatting);
    const at = next(entries.length);
    return sheetForm.write(readSheet({ ...sheet, formatting: Object.fromEntries([...entries.slice(at), ...entries.slice(0, at)]) }));
  };
  for (let time = 0; time < 600; time++) {
    const before = text;
    const last = next(2) ? done.pop() : undefined;
    // A drawn 1 takes back the latest step if there is one. Otherwise a change is made, or, when
    // next(9) gives 0, the text comes back in another order. The undo goes through a merge,
    // because that other order may have come in between.
    text = last ? mergeProperty(spreadsheet, 'spreadsheetData', last[1], last[0], text, true) : next(9) ? change() : inOtherOrder();
    if (!last) done.push([before, text]);
    spreadsheet.spreadsheetData = text;
    // Compared as JSON because the order of the keys counts here, and toEqual would overlook it
    // for objects.
    const cellsOf = (sheet: Worksheet) => ofCells.map((kind) => JSON.stringify(sheet[kind]));
    expect(cellsOf(asWritten(spreadsheet.document ?? emptySheet(), text)), `step ${time}`).toEqual(cellsOf(read(text)));
  }
});

test('the first edit of a sheet that was pasted or made by the AI reads none of its cells', async () => {
  const cells = Array.from({ length: 3000 }, (_, row) => [`${row}`, `Remark ${row}`, `=A${row + 1}*2`]);
  const { spreadsheet } = await openSheet();
  spreadsheet.loadSpreadsheetData(rowsToSpreadsheetData(cells));
  const stored = spreadsheet.spreadsheetData;
  // The expected cells are gathered before the spy is set, so reading the document here doesn't
  // count.
  const data = { ...spreadsheet.document?.data, C2: '=A1' };
  const reads = vi.spyOn(JSON, 'parse');
  spreadsheet.change('setcells', { values: { C2: '=A1' } });
  // Short texts may be parsed; only one of more than 1000 letters would mean that the sheet itself
  // was read.
  expect([spreadsheet.document?.data, reads.mock.calls.filter(([text]) => text.length > 1000)]).toEqual([data, []]);
  vi.restoreAllMocks();
  expect(read(spreadsheet.spreadsheetData)).toEqual(spreadsheet.document);
  QZ_ChangeManager.execUndo();
  expect(spreadsheet.spreadsheetData === stored).toBe(true);
});

test('what another version keeps behind the cells stays, and is seen to change', () => {
  const text = sheetForm.write(readSheet({ data: { A1: '1' }, lines: { rows: 'a b', cols: '' }, rows: 2, cols: 2 }));
  // The stored text is encoded JSON and ends in %7D, the closing brace. Replacing that brace adds
  // a field behind everything the sheet knows.
  const [one, other] = ['now', 'then'].map((pinned) => text.replace(/%7D$/, encodeURIComponent(`,"pinned":"${pinned}"}`))) as [
    string,
    string,
  ];
  // A3 lies below the two rows, so the sheet grows to three, and the third row gets a name of its
  // own behind 'a b'.
  const written = writtenBy((sheet) => spreadsheetChanges.setcells(sheet, { values: { A3: '2' } }), read(one), one) ?? '';
  expect(sheetForm.read(written)).toMatchObject({ data: { A1: '1', A3: '2' }, rows: 3, lines: { rows: 'a b 3' }, pinned: 'now' });
  // Equal texts differ in nothing, which is an empty answer. A difference outside the cells can't
  // be told as cells, so the answer is undefined.
  expect([SheetText.difference(one, one), SheetText.difference(one, other)]).toEqual([[{}, {}, []], undefined]);
});

test('a text of another form is left to those who read all of it', () => {
  // Taken off its class, the method loses its `this`, so it is called with SheetText below.
  const { of } = SheetText;
  // The two strings are handed over as they stand, while the objects are first encoded like a
  // stored text.
  const texts = ['', '{"data":{}}', { formulas: {}, data: {}, rows: 1 }, { data: { A1: { B1: 'x' } }, formulas: {}, rows: 1, cols: 2 }];
  for (const text of texts)
    expect(of.call(SheetText, typeof text === 'string' ? text : encodeURIComponent(JSON.stringify(text)))).toBe(undefined);
});

test('after each change the results are those of a sheet that is worked out anew', () => {
  const { next, pick } = randomNumbers(8);
  const formulas = [
    '=A1+B2',
    '=SUM(A1:C3)',
    '=D4*2',
    '=SUM(B1:B9)',
    '=IF(C1>3,A2,D1)',
    '=COUNTA(A1:D9)',
    '=A3&B3',
    '=E1',
    '=MAX(A1:A9)/C2',
  ];
  const data: Worksheet['data'] = {};
  // This calculation lives through all 400 rounds on the same `data` object, whereas `fresh`
  // starts from nothing each time.
  const kept = new Calculation(data);
  const cells = Array.from({ length: 50 }, (_, index) => getCellId(Math.floor(index / 5), index % 5));
  for (let time = 0; time < 400; time++) {
    const id = pick(cells);
    const value = next(3) ? String(next(9)) : pick([...formulas, '']);
    // Every third round the value is only being typed: it counts for the results but isn't stored
    // in `data`. The next round passes undefined and so takes it back.
    const typed = time % 3 === 0 ? { id, value } : undefined;
    kept.type(typed);
    if (!typed) {
      data[id] = value;
      kept.follow(id);
    }
    const fresh = new Calculation(typed ? { ...data, [id]: value } : data);
    // An error is compared by its code. Object() turns even null or undefined into something that
    // can be asked for one.
    const comparable = (calculation: Calculation) =>
      cells.map((each) => String(Object(calculation.resultOf(each)).code ?? calculation.resultOf(each)));
    expect(comparable(kept)).toEqual(comparable(fresh));
  }
});

test('results go along with their lines, and back again', async () => {
  // Awaited before any result is asked for, since the formulas are loaded separately.
  await loadFormulas();
  const { next, pick } = randomNumbers(12);
  const formulas = ['=A1+B2', '=SUM(A1:C3)', '=SUM(B1:B9)', '=A3&B3', '=ROW(A2)', '=INDEX(A1:C9,3,2)', '=E1', '=D40', '=ROW()', '=C5'];
  const { insertlines, deletelines, movelines, setcells } = spreadsheetChanges;
  const cells = Array.from({ length: 60 }, (_, index) => getCellId(Math.floor(index / 6), index % 6));
  const spreadsheet = new QZ_Spreadsheet_ID();
  // Without a second argument the results are worked out anew. Given the spreadsheet's own, the
  // function shows what has been kept across the changes.
  const show = (sheet: Worksheet | undefined, results = new Results()) => {
    if (sheet) results.takeIn(sheet, undefined);
    // In a circle it is the first cell that tells which error shows.
    return cells.map((id) => `${id} ${String(results.resultOf(id)).replace(/^#.*/, '#')} ${results.written('1.5')}`);
  };
  let text = sheetForm.write(readSheet({ rows: 8, cols: 5 }));
  for (let time = 0; time < 400; time++) {
    const filled = read(text);
    for (let cell = 0; cell < 3; cell++)
      setcells(filled, { values: { [getCellId(next(8), next(5))]: next(2) ? `${next(9)}${pick([',', '.'])}5` : pick(formulas) } });
    const before = sheetForm.write(filled);
    const axis = pick(['rows', 'cols'] as const);
    const change = filled[axis] > 9 ? deletelines : pick([insertlines, deletelines, movelines]);
    text = arrangedBy((sheet) => change(sheet, { axis, at: next(filled[axis]), to: next(4) }), read(before), before);
    // Shows both texts twice, so that the kept results have to follow the lines forward, back and
    // forward again.
    for (const shown of [before, text, before, text]) {
      spreadsheet.spreadsheetData = shown;
      expect(show(spreadsheet.document, spreadsheet.results)).toEqual(show(read(shown)));
    }
  }
});

test('a cell of ten thousand rows is written, seen by others and taken back without reading the others', async () => {
  const rows = 10_000;
  // Column A holds 0 to 9999 and column B the doubles, so C1 adds up to 2 * 49,995,000 =
  // 99,990,000.
  const lines = Array.from({ length: rows }, (_, row) => [
    [`A${row + 1}`, String(row)],
    [`B${row + 1}`, `=A${row + 1}*2`],
  ]);
  const { spreadsheet, editor, cell } = await openSheet({
    data: { ...Object.fromEntries(lines.flat()), C1: `=SUM(B1:B${rows})` },
    rows,
    cols: 3,
  });
  const sent: Change[] = [];
  Object.assign(qz_main, { rtc: { isKept: () => true, changeSync: (change: Change) => sent.push(change) } });
  const write = (value: string) => {
    spreadsheet.change('setcells', { values: { A2: value } });
    // A2 held 1 and gave 2 to the sum. Writing 5 makes it 99,990,000 - 2 + 10 = 99,990,008.
    return expect.poll(() => cell('C1').textContent).toBe(String(99_990_000 - 2 + 2 * Number(value)));
  };
  // The first write comes before the spies, so what the sheet does once at the beginning isn't
  // counted.
  await write('5');
  const reads = vi.spyOn(JSON, 'parse');
  const writes = vi.spyOn(JSON, 'stringify');
  await write('9');
  // The service passes on no more than this.
  const { propValue: _whole, ...change } = sent[1] as Change<'propSingle'>;
  expect(change.patchSuffices).toBe(true);
  QZ_ChangeManager.execUndo();
  // The undo brings back 5, not the 1 from the beginning. The change taken in next brings 9 again,
  // and with it 16 in place of 8.
  await expect.poll(() => cell('C1').textContent).toBe(String(99_990_000 + 8));
  await takeFromOthers(editor, change);
  await expect.poll(() => cell('C1').textContent).toBe(String(99_990_000 + 16));
  // Steps that can be taken back don't hold the whole text each.
  expect(JSON.stringify(editor.page?.undo.map((step) => ({ ...step, obj: undefined }))).length).toBeLessThan(1000);
  spreadsheet.change('toggleBold', { cells: ['A3'] });
  spreadsheet.change('setcells', { values: { [`A${rows + 1}`]: 'Next' } });
  expect(spreadsheet.document).toMatchObject({ rows: rows + 1, formatting: { A3: { fontWeight: 'bold' } } });
  const letters = reads.mock.calls.reduce((sum, [text]) => sum + String(text).length, 0);
  const written = writes.mock.results.reduce((sum, { value }) => sum + String(value).length, 0);
  vi.restoreAllMocks();
  expect(letters + written).toBeLessThan(5000);
});

test('what somebody writes while a co-editor’s change to a whole column is worked out lands in its cell, and both have the same text', async () => {
  const rows = 10_000;
  const data = Object.fromEntries(Array.from({ length: rows }, (_, row) => [`A${row + 1}`, `${row}`]).concat([['B5', 'Their remark']]));
  const { editor, spreadsheet } = await openSheet({ data, rows, cols: 4 });
  const base = spreadsheet.spreadsheetData;
  const own = new OwnEdits('us');
  const page = editor.page as QZ_Page;
  // Own changes are kept as unconfirmed edits, so that a change from outside meets them as it
  // would while the service hasn't answered yet.
  const changeSync = (changeobj: Change) => own.add({ cmd: 'changesync', changeobj, pageid: page.eid } as never, page.eid);
  Object.assign(qz_main, { rtc: { isKept: () => true, changeSync } });
  const peer = new QZ_Spreadsheet_ID();
  // Arranges an empty sheet four times, so that what arrangedBy may remember of the peer's change
  // is no help here.
  const forget = () => {
    for (let time = 0; time < 4; time++) arrangedBy(() => {}, emptySheet(), '');
  };
  // In the first case the peer deletes column A, so what is written in C7 has to end up in B7. In
  // the second the peer fills column D, and C7 stays C7.
  for (const [name, fields, cell] of [
    ['deletelines', { axis: 'cols', at: 0 }, 'B7'],
    [
      'setcells',
      { values: Object.fromEntries(getCellRange({ row: 0, col: 3 }, { row: rows - 1, col: 3 }).map((id) => [id, `=${id}`])) },
      'C7',
    ],
  ] as const) {
    spreadsheet.spreadsheetData = base;
    peer.spreadsheetData = base;
    const propValue = (peer.document && peer.changedText(name, [fields])) ?? '';
    const change = { type: 'propSingle', cid: spreadsheet.cid, eid: spreadsheet.eid, propName: 'spreadsheetData', propValue } as const;
    const { propValue: _whole, ...told } = withPatch(change, base, peer) as Change<'propSingle'>;
    forget();
    const shared = new SharedPage(page, own, 0);
    const prepared = shared.prepare(told as Change);
    // The preparation has been started but not awaited, so the own edit below falls into the
    // middle of it.
    await new Promise((resolve) => setTimeout(resolve, 5));
    spreadsheet.change('setcells', { values: { C7: 'Written meanwhile' } });
    await prepared;
    await shared.take({ cmd: 'changesync', changeobj: told, seq: 1 } as never);
    expect(spreadsheet.document?.data[cell]).toBe('Written meanwhile');
    const [edit] = own.of(page.eid) as unknown as [{ changeobj: Change<'propSingle'> }];
    const { propValue: _mine, ...mine } = edit.changeobj;
    peer.spreadsheetData = propValue;
    // The peer takes in the own edit by its patch alone and must arrive at the very same letters.
    expect(valueAfter(peer, mine as Change<'propSingle'>, propValue) === spreadsheet.spreadsheetData).toBe(true);
    // Confirmed, the edit leaves the list, and the next case starts without it.
    own.confirm(edit as never);
  }
});

test('what somebody else writes while a column is deleted here shows without reading the whole sheet anew', async () => {
  const rows = 10_000;
  const data = Object.fromEntries(Array.from({ length: rows }, (_, row) => [`A${row + 1}`, `${row}`]).concat([['B5', 'Their remark']]));
  const { editor, spreadsheet } = await openSheet({ data, rows, cols: 4 });
  const base = spreadsheet.spreadsheetData;
  const own = new OwnEdits('us');
  const page = editor.page as QZ_Page;
  const changeSync = (changeobj: Change) => own.add({ cmd: 'changesync', changeobj, pageid: page.eid } as never, page.eid);
  Object.assign(qz_main, { rtc: { isKept: () => true, changeSync } });
  const peer = Object.assign(new QZ_Spreadsheet_ID(), { spreadsheetData: base });
  const propValue = (peer.document && peer.changedText('setcells', [{ values: { B7: 'Tea' } }])) ?? '';
  const change = { type: 'propSingle', cid: spreadsheet.cid, eid: spreadsheet.eid, propName: 'spreadsheetData', propValue } as const;
  const { propValue: _whole, ...told } = withPatch(change, base, peer) as Change<'propSingle'>;
  // The column goes before the other change arrives. That change names B7 as of the common base,
  // so 'Tea' has to be found in A7, and the remark from B5 in A5.
  spreadsheet.change('deletelines', { axis: 'cols', at: 0 });
  const shared = new SharedPage(page, own, 0);
  await shared.prepare(told as Change);
  // The spy comes after prepare, so only what `take` reads is counted.
  const reads = vi.spyOn(JSON, 'parse');
  await shared.take({ cmd: 'changesync', changeobj: told, seq: 1 } as never);
  expect(spreadsheet.document?.data).toEqual({ A5: 'Their remark', A7: 'Tea' });
  const letters = reads.mock.calls.reduce((sum, [text]) => sum + String(text).length, 0);
  vi.restoreAllMocks();
  expect(letters).toBeLessThan(5000);
});

test('a whole column is changed while the window answers: where a co-editor has moved it meanwhile, before the next key, and as one step', async () => {
  const rows = 10_000;
  // The prices run from 0.50 to 9999.50. Their doubles are the odd numbers from 1 to 19,999, which
  // add up to 10,000 * 10,000.
  const prices = Array.from({ length: rows }, (_, row) => [`A${row + 1}`, `${row}.50`]);
  const doubles = Array.from({ length: rows }, (_, row) => [`B${row + 1}`, `=A${row + 1}*2`]);
  const data = { ...Object.fromEntries([...prices, ...doubles]), D1: `=SUM(B1:B${rows})` };
  const { editor, spreadsheet, fromPeer, cell } = await openSheet({ data, rows, cols: 4 });
  // The sum takes several frames.
  await expect.poll(() => cell('D1').textContent).toBe('100000000');
  const steps = editor.page?.undo.length ?? 0;
  spreadsheet.selection.selectLines('cols', 0);
  spreadsheet.ofCells('toggleBold');
  // The column put in front comes right after the bold was asked for, so the prices are in B by
  // then. The format has to follow them, leave the new column A alone and count as one step.
  fromPeer((sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'cols', at: 0 }));
  await expect.poll(() => spreadsheet.document?.formatting.B9999).toEqual({ fontWeight: 'bold' });
  expect([spreadsheet.document?.formatting.A9999, editor.page?.undo.length]).toEqual([undefined, steps + 1]);
  spreadsheet.deleteLines('cols');
  // A key makes the pending deletion happen at once, which is why the next line can check it
  // without polling. The doubles, now in B, have lost the column they refer to.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'z' }));
  expect([spreadsheet.document?.cols, spreadsheet.document?.data.B1]).toEqual([4, '=#REF!*2']);
  // Takes back the deletion and the bold. The peer's column stays, so the sum is now found in E1.
  for (let step = 0; step < 2; step++) QZ_ChangeManager.execUndo();
  expect(spreadsheet.document?.formatting).toEqual({});
  await expect.poll(() => cell('E1').textContent).toBe('100000000');
});
