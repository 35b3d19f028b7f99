/*
 * Checks how edits made to one table at the same time are merged, and that a table written as CSV
 * can be read back. The merge tests store a base table as JSON, and each person's copy is parsed
 * afresh from that text and changed through boardTableChanges, so that neither copy knows of the
 * other. Rows and fields are met again by their ids, which the copies share because they come from
 * the same base. The copies are then put together by mergeProperty, or as patched records by
 * withPatch and valueAfter.
 */
import fastCheck from 'fast-check';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import { fieldValueIn, type TableField, type TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import { type BoardTable, boardTableChanges, readBoardTable, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { mergeProperty, valueAfter, withPatch } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { readTableFile, writeTable } from './data.ts';
import { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

const read = (text: string) => readBoardTable(JSON.parse(text));

test('what two people add to a table at once is all there, whoever was first', () => {
  // The seed is fixed, so each run draws the same series of choices. An added or moved call of
  // next or pick changes all the rounds after it.
  const { next, pick } = randomNumbers(5);
  const component = new QZ_BoardTable_ID();
  const types: readonly TableFieldType[] = ['text', 'multi', 'votes', 'stickies', 'media', 'number'];
  let base = tableFromGrid([['Name'], ['a'], ['b'], ['c']]);
  for (const type of types) boardTableChanges.addfield(base, { type, name: type });
  for (let time = 0; time < 150; time++) {
    const written = JSON.stringify(base);
    const rowId = pick(base.rows)?.id ?? '';
    // Drawn once for both people: in about half the rounds they write in the same row. Each still
    // picks a field alone, so they meet in one cell only when those picks agree too.
    const isSameCell = next(2) === 0;
    const words: string[] = [];
    const add = (word: string) => {
      const table = read(written);
      // The slice leaves out the number field, since a word such as one7 is no number.
      const place = { rowId: isSameCell ? rowId : (pick(table.rows)?.id ?? ''), fieldId: fieldOf(table, pick(types.slice(0, 5))) };
      words.push(word);
      write(table, place, word);
      const added = boardTableChanges.addrow(table, { at: next(table.rows.length + 1) });
      boardTableChanges.settext(table, { rowId: added, fieldId: fieldOf(table, 'text'), text: `${word} row` });
      words.push(`${word} row`);
      boardTableChanges.movefield(table, {
        fieldId: pick(table.cols)?.id ?? '',
        targetId: pick(table.cols)?.id ?? '',
        after: next(2) === 0,
      });
      // Both people move the same row here, perhaps to different places, so the merge also meets
      // two moves that disagree.
      boardTableChanges.moverow(table, { rowId, targetId: pick(table.rows)?.id ?? '' });
      return JSON.stringify(table);
    };
    const [one, other] = [add(`one${time}`), add(`two${time}`)];
    const merged =
      next(2) === 0
        ? mergeProperty(component, 'tableData', written, one, other)
        : mergeProperty(component, 'tableData', written, other, one);
    for (const word of words) expect(merged, `${time}: ${word}`).toContain(word);
    // The merged table is the base of the next round, so contents pile up in the cells. Each round
    // adds two rows, and the cut to six keeps the table small.
    base = read(merged);
    base.rows = base.rows.slice(0, 6);
  }
});

// The columns are the text before, the first one's text, the second one's text and what the merge
// shows. Where both replace the text, the second one's stays. In the last row both keep the old
// words, so the word added behind them and the one put before them are both there.
test.each([
  ['', '990', '1200', '1200'],
  ['5', '990 €', '1.200 €', '1.200 €'],
  ['990', '990', '1200', '1200'],
  ['10 kg', '12 kg', '15 kg', '15 kg'],
  ['', 'Tea', '1200', '1200'],
  ['', 'Ada', 'Grace', 'Grace'],
  ['4.1.2027', '5.1.2027', '6.1.2027', '6.1.2027'],
  ['Ada Byron', 'Lin', 'Grace Hopper', 'Grace Hopper'],
  ['Ada', '', 'Grace', 'Grace'],
  ['Call Ada', 'Tea', 'Call Grace tomorrow', 'Call Grace tomorrow'],
  // Whoever goes on in a text keeps what others add to it.
  ['Call her', 'Call her today', 'Please call her', 'Please call her today'],
])(
  'a cell of words that says %j holds one value where two write %j and %j there, unless they go on in it',
  (before, first, second, shown) => {
    const component = new QZ_BoardTable_ID();
    const base = tableFromGrid([['Name'], ['a']]);
    const place = { rowId: base.rows[0]?.id ?? '', fieldId: fieldOf(base, 'text') };
    const withText = (text: string) => {
      const table = read(JSON.stringify(base));
      boardTableChanges.settext(table, { ...place, text });
      return JSON.stringify(table);
    };
    const said = (text: string) => read(text).rows[0]?.cells[place.fieldId];
    // The step from the old text to the second one's is applied to a table that already holds the
    // first one's text.
    const merged = mergeProperty(component, 'tableData', withText(before), withText(second), withText(first));
    expect(said(merged)).toBe(shown);
    // Whoever was first takes back their own words alone.
    const taken = mergeProperty(component, 'tableData', withText(first), withText(before), merged, true);
    // The step back from first to before runs on the merged table. With 990 and 1200 the cell
    // already shows 1200, so nothing is taken away; from 'Please call her today' only the first
    // one's 'today' goes.
    expect(said(taken)).toBe(second);
  },
);

/**
 * Gives the last field of a type, or an empty id if there is none. Right after the fields are
 * added, the last text field is the added one and not Name; later moves may change that. The tests
 * above can use this constant because their callbacks run after the module has been evaluated.
 */
const fieldOf = ({ cols }: BoardTable, type: TableFieldType) => cols.findLast((field) => field.type === type)?.id ?? '';

/**
 * Adds the word to what the cell holds and replaces nothing, so that a lost word is the fault of
 * the merge. Votes and texts are set as a whole and must be built from the old value first: 'a'
 * and one3 become 'a one3'.
 */
function write(table: BoardTable, { rowId, fieldId }: { rowId: string; fieldId: string }, word: string): void {
  const row = table.rows.find(({ id }) => id === rowId);
  const { type } = table.cols.find(({ id }) => id === fieldId) ?? {};
  const cell = { rowId, fieldId };
  if (type === 'multi') boardTableChanges.choose(table, { ...cell, label: word });
  else if (type === 'stickies') boardTableChanges.addnote(table, { ...cell, note: { t: word } });
  else if (type === 'media') boardTableChanges.addmedia(table, { ...cell, items: [{ k: 'file', u: `https://x.org/${word}` }] });
  else if (type === 'votes') boardTableChanges.setcell(table, { ...cell, value: [...((row?.cells[fieldId] ?? []) as string[]), word] });
  else boardTableChanges.settext(table, { ...cell, text: [row?.cells[fieldId], word].filter(Boolean).join(' ') });
}

// biome-ignore format: a table.
test.each<[TableFieldType, string, TableFieldType, written: string, shown: string]>([
  ['number', '5', 'text', '7.25', '7.25'], ['number', '5', 'url', '7', '7'], ['url', 'x.org', 'number', '1.234,5', '1234.5'],
  ['number', '5', 'select', '7', '7'], ['number', '5', 'multi', '7', '7'], ['number', '5', 'checkbox', '7', 'Yes'],
  ['number', '5', 'stickies', '7', '7'], ['number', '', 'date', '7', ''], ['text', 'early', 'number', '12 kg', '12'],
  ['text', '2027-01-02', 'date', '31.12.2026', '2026-12-31'], ['text', '2027-01-02', 'date', 'soon', ''],
  ['text', 'Early', 'select', 'Quite late', 'Quite late'], ['text', 'Early', 'multi', 'late, Early', 'late, Early'],
  ['select', 'Early', 'text', 'Late', 'Late'], ['select', 'Early', 'multi', 'Late', 'Late'], ['select', '5', 'number', '7', '7'],
  ['multi', 'a, b', 'text', 'a, b, c', 'a, b, c'], ['multi', 'a', 'select', 'b', 'b'],
  ['date', '2027-01-02', 'text', '2027-03-04', '2027-03-04'], ['date', '', 'select', '2027-03-04', '2027-03-04'],
  ['checkbox', '', 'text', 'x', 'Yes'], ['checkbox', '', 'select', 'x', 'Yes'], ['person', '', 'text', 'Ada', 'Ada Byron'],
  ['stickies', '', 'text', 'a; b', 'a; b'], ['text', 'a', 'stickies', 'a; b', 'a; b'],
])('a cell of type %s with %j whose field becomes one of type %s while somebody writes %j there says %j in all windows', (from, old, type, text, shown) => {
  const people = [{ id: 'ada@x.org', name: 'Ada Byron' }];
  const component = Object.defineProperty(new QZ_BoardTable_ID(), 'people', { value: people });
  // Inherits everything from the component but reads partlyRead as undefined. Below, both must
  // give the same merged text.
  const thorough = Object.create(component, { partlyRead: { value: undefined } }) as QZ_BoardTable_ID;
  const base = tableFromGrid([['Name'], ['a'], ['b'], ['c']]);
  const fieldId = boardTableChanges.addfield(base, { type: from });
  const [first = '', second = ''] = base.rows.map(({ id }) => id);
  // The first row is the one written in later, the second shows what the conversion alone does to
  // the old value, and the third stays empty.
  for (const rowId of [first, second]) boardTableChanges.settext(base, { rowId, fieldId, text: old, people });
  const written = JSON.stringify(base);
  const edit = (change: (table: BoardTable) => unknown) => {
    const table = read(written);
    change(table);
    const record = { type: 'propSingle', cid: 't', eid: 't', propName: 'tableData', propValue: JSON.stringify(table) } as const;
    return withPatch(record, written, component);
  };
  const converted = edit((table) => boardTableChanges.convertfield(table, { fieldId, type, people }));
  const typed = edit((table) => {
    boardTableChanges.settext(table, { rowId: first, fieldId, text, people });
    // The copy is made after the text is set, so it carries the new text in the old type. Whoever
    // converts the field has never seen this row, yet its cell must be converted as well.
    boardTableChanges.duplicaterow(table, { rowId: first });
    boardTableChanges.settext(table, { rowId: second, fieldId: table.cols[0]?.id ?? '', text: 'b, too' });
  });
  const textsAfter = (one: typeof typed, other: typeof typed) => {
    const merged = String(valueAfter(component, other, one.propValue));
    expect(valueAfter(thorough, other, one.propValue)).toBe(merged);
    const table = read(merged);
    const field = table.cols.find(({ id }) => id === fieldId) as TableField;
    // Compares by identity, so it holds only if fieldValueIn hands back the stored value itself. A
    // value left over from the old type would fail here.
    expect(table.rows.every((row) => fieldValueIn(row, field) === row.cells[fieldId])).toBe(true);
    return gridOfTable(table, people).slice(1);
  };
  const [, [, kept] = []] = gridOfTable(read(String(converted.propValue)), people);
  // With '2027-01-02' turned into a date while 'soon' is written, kept is 2027-01-02 and shown is
  // empty. If the conversion comes first, 'soon' does not fit and the first cell keeps its date;
  // if the text comes first, it is converted to nothing.
  const rows = (first = shown) => [['a', first], ['a', shown], ['b, too', kept], ['c', '']];
  // What does not fit takes the place of nothing.
  expect([textsAfter(converted, typed), textsAfter(typed, converted)]).toEqual([rows(shown || kept), rows()]);
});

test('another program reads the file of a table as its texts, and what it guards comes back as it was', () => {
  const text = fastCheck.oneof(fastCheck.string(), fastCheck.constantFrom('-5', '=1+1', '+49 30', '@x', 'a"b', 'x,y\nz', '\t', '"'));
  // The constant last column makes sure that no row is wholly empty.
  const grids = fastCheck.array(fastCheck.tuple(text, text, fastCheck.constant('x')), { minLength: 1, maxLength: 8 });
  // Takes away an apostrophe that stands before a formula sign, a tab or a carriage return. Both
  // sides of the comparison go through it, because a random cell may itself begin that way.
  const unguarded = (grid: readonly (readonly string[])[]) =>
    grid.map((row) => row.map((cell) => cell.replace(/^'(?=\s*[=+\-@]|[\t\r])/, '')));
  const property = fastCheck.property(grids, (grid) => {
    const file = writeTable(grid);
    // Delimiter and line break are given, as Papa would otherwise guess them from the random
    // contents.
    expect(unguarded(Papa.parse<string[]>(file, { delimiter: ',', newline: '\n' }).data)).toEqual(unguarded(grid));
    expect(readTableFile(file.replace(/^[^\n]*\t/, ''), 'a.csv').length).toBeGreaterThan(0);
  });
  fastCheck.assert(property);
  const numbers = tableFromGrid([['Sum'], ['-5'], ['3.5']]);
  // A negative number begins with a guarded sign but is written without an apostrophe, so it stays
  // a number elsewhere.
  expect(writeTable(gridOfTable(numbers))).toBe('Sum\n-5\n3.5');
  expect(readTableFile("Formula\n'=1+1\n-5", 'a.csv')).toEqual([['Formula'], ['=1+1'], ['-5']]);
});
