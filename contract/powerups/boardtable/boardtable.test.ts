/*
 * Checks how texts become cell values and how a table changes under the operations of
 * `boardTableChanges`. The first cases feed single texts to the readers of numbers, days and
 * column types. The later ones build a one-field table with `column`, change it in place and read
 * it back as text with `textsIn`, so they compare what a user would see rather than stored ids.
 * Votes take another path: they work on the table as JSON text, which has to be read again before
 * it can be compared.
 */
import { expect, test } from 'vitest';
import { parseNumber, typedNumber } from '../../numbers.ts';
import { type BoardTable, boardTableChanges, tableFromGrid } from '../boardtable.ts';
import { newTable, readBoardTable, type TableField, type TableFieldType, type TableValue } from './document.ts';
import { gridOfTable, inferType, newField } from './grids.ts';
import { keepFormats } from './match-table.ts';
import { cellTextOf, contrastOn, displayText, formatNumber, mediaItem, parseDate, valueFrom } from './values.ts';
import { tableAfterVote, voteKey } from './votes.ts';

const people = [
  { id: 'a@x.org', name: 'Ada Byron' },
  { id: 'g@x.org', name: 'Grace Hopper' },
  { id: 'other@x.org', name: 'Ada Lake' },
];

// biome-ignore format: a table.
test.each<[string, number | undefined]>([
  ['1,234.5', 1234.5], ['1.234,5', 1234.5], ['3,14', 3.14], ['1,234', 1234], ['1 234 567', 1234567], ['-5', -5], ['−5', -5], ['$1,200', 1200],
  ['12 €', 12], ['50%', 50], ['.5', 0.5], ['1e+21', 1e21], ['0,125', 0.125], ['12 m2', undefined], ['ABC 1', undefined], ['1,23,4', undefined], ['', undefined],
])('%j reads as the number %j', (text, number) => expect(parseNumber(text)).toBe(number));

// biome-ignore format: a table.
test.each<[string, number | undefined]>([
  ['12 m2', 12], ['about 1,234.5 kg', 1234.5], ['1 234,5 kg', 1234.5], ['ABC12', 12], ['Nr.12', 12], ['letters', undefined],
  ['0170 1234567', 1701234567], ['+49 170 1234567', 491701234567], ['12 34', 1234], ['9999 9999 9999 9999', undefined],
  ['2027-01-02', undefined], ['10-20', undefined], ['12.50 3', undefined], ['Q1 2027', undefined], ['12 m2, 3 rooms', undefined], ['8h30', undefined], ['ca. 7', 7], ['₹ 12.5 lakh', undefined], ['1,5 Mio. €', undefined],
  ['7 mln', undefined], ['1,2 млн руб.', undefined], ['2 millones', undefined], ['3 miljoen', undefined], ['4 Milliarden', undefined], ['5 mils', 5], ['6 millimetres', 6],
  ['3k', undefined], ['2 M', undefined], ['2 m', 2], ['3 Kilo', 3],
])('typed as %j it is %j', (text, number) => expect(typedNumber(text)).toBe(number));

// biome-ignore format: a table.
test.each<[string, string | undefined]>([
  ['2024-02-30', '2024-02-30'], ['2024', undefined], ['45123', undefined], ['3/4/2024', '2024-03-04'], ['5 March 2024', '2024-03-05'],
  ['Tue, Mar 5, 2024', '2024-03-05'], ['2024-03-05 10:30', '2024-03-05'], [String(new Date(2024, 2, 5, 10)), '2024-03-05'],
  ['Room 1', undefined], ['Room 1/2/2024', undefined], ['May 1', undefined], ['2/30/2001', undefined], ['1-2', undefined], ['next week', undefined],
])('%j reads as the day %j', (text, day) => expect(parseDate(text)).toBe(day));

// biome-ignore format: a table.
test.each<[TableFieldType, string[]]>([
  ['checkbox', ['yes', 'no', 'x']], ['checkbox', ['Ja', 'Nein']], ['checkbox', ['नहीं', 'हाँ']], ['checkbox', ['نعم', 'لا', '']], ['checkbox', ['WAHR', 'FALSCH']], ['checkbox', ['Sì', 'no']], ['checkbox', ['✔️', '✘']], ['text', ['-', '-']], ['number', ['1', '0']], ['number', ['%12', '٪٥']], ['text', ['a', 'a', 'a']], ['select', ['a', 'b', 'a', 'B']], ['text', ['Room 1', 'Room 2']],
  ['url', ['https://x.org', 'HTTP://y.org/a']], ['date', ['2024-01-02', '3 May 2024', '']], ['text', ['', ' ']], ['text', ['01067', '10115']],
  ['text', ['12345678901234567', '1']], ['text', ['a b', 'a c', 'a b', 'a c', 'a d']],
])('a column is %s: %j', (type, texts) => expect(inferType(texts)).toBe(type));

/** A table of one field with these texts. */
function column(type: TableFieldType, texts: readonly string[]): BoardTable & { field: TableField } {
  // Row ids are the index behind an "r", so a test can name its rows as r0, r1 and so on without
  // looking them up. The cells start empty.
  const table = { ...newTable(), cols: [newField('text', 'A')], rows: texts.map((_, index) => ({ id: `r${index}`, cells: {} })) };
  const fieldId = table.cols[0]?.id as string;
  // Has to come before the texts are written, because `settext` reads each text by the type that
  // the field has at that moment. Going through the conversion also gives the field what its type
  // needs, such as an empty list of options for a choice. For "text" it does nothing.
  boardTableChanges.convertfield(table, { fieldId, type });
  // For votes this writes nothing and still answers true, so there the texts only decide how many
  // rows the table has.
  for (const [index, text] of texts.entries()) boardTableChanges.settext(table, { rowId: `r${index}`, fieldId, text, people });
  // `field` is the same object as the one in `cols`, not a copy. Conversions and updates change it
  // in place, so a test sees them through `table.field`; an operation that swaps the list of
  // fields would leave it behind.
  return Object.assign(table, { field: table.cols[0] as TableField });
}
/**
 * The first line of the grid holds the field names and is cut off. Of each row only the first
 * field is read, even where a test has added others.
 */
const textsIn = (table: BoardTable) =>
  gridOfTable(table, people)
    .slice(1)
    .map(([text]) => text);

// biome-ignore format: a table.
test.each<[TableFieldType, string[], TableFieldType, string[], number]>([
  ['text', ['3', 'three', ''], 'number', ['3', '', ''], 1],
  ['text', ['a, b', 'B; c'], 'multi', ['a, b', 'b, c'], 0],
  ['text', ['Sim', 'Não', 'nein', 'no'], 'checkbox', ['Yes', '', '', ''], 3],
  ['select', ['Bern, Berne', 'Rome'], 'multi', ['Bern, Berne', 'Rome'], 0],
  ['multi', ['b, a', 'a', 'b,a'], 'select', ['b, a', 'a', 'b, a'], 0],
  ['text', ['yes', 'no'], 'checkbox', ['Yes', ''], 1],
  ['text', ['WAHR', 'FALSCH', 'Hayır', '☐'], 'checkbox', ['Yes', '', '', ''], 3],
  ['text', ['ada', 'g@x.org', 'Grace Hopper', 'Alan'], 'person', ['Ada Lake', 'Grace Hopper', 'Grace Hopper', ''], 1],
  ['text', ['a; b'], 'stickies', ['a; b'], 0],
  ['text', ['see https://x.org/a.png http://y.org'], 'media', ['https://x.org/a.png http://y.org'], 0],
])('%s %j becomes %s %j', (type, texts, other, expected, lost) => {
  const table = column(type, texts);
  // A value is lost when it had a text and its new cell is empty. Of "3", "three" and "" as
  // numbers only "three" counts, as the last one had nothing to lose. A "no" that becomes a
  // checkbox counts too, although typing it into one is accepted.
  expect(boardTableChanges.convertfield(table, { fieldId: table.field.id, type: other, people })).toBe(lost);
  expect(textsIn(table)).toEqual(expected);
  // The field has this type by now, so the answer is undefined, which differs from 0: nothing was
  // converted, rather than everything fitted.
  expect(boardTableChanges.convertfield(table, { fieldId: table.field.id, type: other })).toBeUndefined();
});

test('a choice that becomes a multiple one keeps its options, and a vote becomes its count', () => {
  const table = column('select', ['x', 'y, z']);
  // The conversion hands the same array of options on to the changed field. Without a copy the
  // comparison would hold the array against itself and could not fail.
  const { options } = structuredClone(table.field);
  boardTableChanges.convertfield(table, { fieldId: table.field.id, type: 'multi' });
  expect(table.field.options).toEqual(options);
  // "y, z" is one option with a comma in its name, and it has to be recognised before the text is
  // split at commas. The ids follow the order of the text, not that of the options.
  expect(valueFrom('y, z, x', table.field)).toEqual([options?.[1]?.id, options?.[0]?.id]);
  const votes = column('votes', ['', '']);
  // Set as a value, since votes cannot be written as text.
  boardTableChanges.setcell(votes, { rowId: 'r0', fieldId: votes.field.id, value: ['a', 'b', 'c'] });
  expect(displayText(votes.rows[0]?.cells[votes.field.id], votes.field)).toBe('3 votes');
  expect(boardTableChanges.convertfield(votes, { fieldId: votes.field.id, type: 'number' })).toBe(0);
  // Three voters become the number 3; the row without votes stays empty instead of becoming 0.
  expect(votes.rows.map(({ cells }) => cells)).toEqual([{ [votes.field.id]: 3 }, {}]);
});

test('a pasted block clears, adds the rows that it needs and drops what lies beyond the last field', () => {
  const table = tableFromGrid([
    ['A', 'B'],
    ['1', 'red'],
    ['2', 'y'],
  ]);
  const [, second] = table.cols as [TableField, TableField];
  // Starts at the second row in field B. The empty text clears "y", "lost" falls on a third field
  // that does not exist, and "new" needs a third row, which is added with its first cell empty.
  boardTableChanges.paste(table, { rowId: table.rows[1]?.id as string, fieldId: second.id, grid: [['', 'lost'], ['new']] });
  expect(gridOfTable(table)).toEqual([
    ['A', 'B'],
    ['1', 'red'],
    ['2', ''],
    ['', 'new'],
  ]);
});

test('empty cells are last in either order, and choices stand as their options do', () => {
  const table = column('select', ['low', '', 'high', 'low', 'gone']);
  // Options are made in the order in which their names first appear: low, high, gone. Index 2 is
  // therefore "gone", and deleting it empties the last cell, which leaves two empty rows to sort.
  boardTableChanges.deleteoption(table, { fieldId: table.field.id, optionId: table.field.options?.[2]?.id as string });
  // The order is stored, so the second call sorts what the first one has left.
  const sorted = (dir: 1 | -1) => {
    boardTableChanges.sort(table, { fieldId: table.field.id, dir });
    return textsIn(table);
  };
  // By the alphabet "high" would come first; here low has place 0 and high place 1. The direction
  // only turns the comparison of two filled cells, which keeps the empty ones at the end.
  expect([sorted(1), sorted(-1)]).toEqual([
    ['low', 'low', 'high', '', ''],
    ['high', 'low', 'low', '', ''],
  ]);
});

test('unticked rows come before ticked ones', () => {
  const table = column('checkbox', ['yes', 'no', 'yes']);
  boardTableChanges.sort(table, { fieldId: table.field.id, dir: 1 });
  // A box without a tick sorts as 0 and not as an empty cell, so it comes first here instead of
  // last.
  expect(textsIn(table)).toEqual(['', 'Yes', 'Yes']);
});

test('a row is copied with its notes and its look, without its votes', () => {
  const table = column('stickies', ['a; b']);
  const votes = boardTableChanges.addfield(table, { type: 'votes' });
  boardTableChanges.setcell(table, { rowId: 'r0', fieldId: votes, value: ['a'] });
  // The look is put on the votes cell on purpose: it is kept in the row apart from the values, so
  // it must survive in the copy although the votes are dropped.
  boardTableChanges.setcellstyle(table, { rowId: 'r0', fieldId: votes, style: { b: 1, c: null } });
  boardTableChanges.duplicaterow(table, { rowId: 'r0' });
  const [row, copy] = table.rows;
  expect(copy?.st).toEqual(row?.st);
  expect([textsIn(table), copy?.cells[votes]]).toEqual([['a; b', 'a; b'], undefined]);
});

test('a field lets each user give as many votes as it says', () => {
  const table = column('votes', ['', '', '']);
  boardTableChanges.updatefield(table, { fieldId: table.field.id, field: { limit: 2 } });
  // Takes and returns the table as JSON text, so calls can be nested and `table` itself stays
  // without votes. The voter is "a" unless another one is named.
  const vote = (text: string, row: number, by = 'a', isWithdrawn = false) =>
    tableAfterVote(text, { by, key: voteKey(`r${row}`, table.field.id), isWithdrawn });
  const full = vote(vote(JSON.stringify(table), 0), 1);
  // User "a" has spent both votes on rows 0 and 1, so a third one gives back the text unchanged.
  expect(vote(full, 2)).toBe(full);
  const counts = (text: string) => textsIn(readBoardTable(JSON.parse(text)));
  // The limit counts for each user: "b" still has two votes, for rows 2 and 1, which brings row 1
  // to 2.
  expect(counts(vote(vote(full, 2, 'b'), 1, 'b'))).toEqual(['1', '2', '1']);
  // Withdrawing the vote from row 0 frees one for row 2. A cell whose last vote is gone shows
  // nothing, not 0.
  expect(counts(vote(vote(full, 0, 'a', true), 2))).toEqual(['', '1', '1']);
});

// biome-ignore format: a table.
test.each<[unknown, object]>([
  [undefined, { cols: [{ name: 'Name', type: 'text' }, {}, {}], rows: [{}, {}, {}], style: { theme: 'clean', borders: 'rows' } }],
  [{ cols: [{ name: 'A', type: 'odd', w: 3 }, { id: 'x', type: 'multi', w: '0' }], rows: 'none', style: { theme: 'gone' } },
    { cols: [{ type: 'text', w: 60 }, { id: 'x', options: [], w: 160 }], rows: [], style: { theme: 'clean', borders: 'rows' } }],
  [{ cols: [{ id: 'x' }], rows: [{ cells: 5 }, { id: 'r', cells: { x: 'kept' } }] }, { rows: [{ cells: {} }, { id: 'r', cells: { x: 'kept' } }] }],
])('%j is repaired', (stored, expected) => {
  // Read from a clone, so that each reading starts from the same stored value. Only the listed
  // properties are compared; ids that had to be made up are left out.
  expect(readBoardTable(structuredClone(stored))).toMatchObject(expected);
  const idsIn = () => JSON.stringify(readBoardTable(structuredClone(stored))).match(/"id":"[^"]*"/g);
  // Each call reads the stored value anew. Missing ids must come out the same both times, which
  // random ones would not.
  expect(idsIn()).toEqual(idsIn());
});

// biome-ignore format: a table.
test.each<[string, object]>([
  ['https://youtu.be/abc-_123', { k: 'youtube', yt: 'abc-_123' }], ['https://www.youtube.com/watch?a=1&v=abcdef', { k: 'youtube', yt: 'abcdef' }],
  ['https://x.org/A%20b.JPEG?x=1', { k: 'image', n: 'A%20b.JPEG' }], ['https://x.org/a/', { k: 'file', n: 'https://x.org/a/' }], ['https://x.org/a.mp4', { k: 'file', n: 'a.mp4' }],
])('%s is %j', (address, item) => expect(mediaItem(address)).toMatchObject(item));

// biome-ignore format: a table.
test.each<[number, TableField['format'], string]>([
  [0.5, { style: 'percent' }, '0.5%'], [1234.5678, { decimals: 1 }, '1,234.6'], [1234.5678, { sep: false }, '1234.568'], [5, { style: 'currency' }, '$5.00'],
  [5, { style: 'currency', currency: 'odd!' }, '5'], [12, { suffix: 'm2' }, '12 m2'], [2024, undefined, '2024'],
])('%d shows in the format %j as %s', (number, format, text) => expect(formatNumber(number, format ? { format } : {})).toBe(text));

// Short and long hex colours are both understood; a colour given as a word gets the dark ink.
test.each([
  ['#ff0', '#1f2733'],
  ['#333333', '#ffffff'],
  ['red', '#1f2733'],
])('on %s words are %s', (ground, ink) => expect(contrastOn(ground)).toBe(ink));

test('an icon and a value of another form have a text too', () => {
  const text = (type: TableFieldType, value: TableValue) => cellTextOf(value, newField(type, ''));
  // An icon is called by its file name without the ending, a choice whose option does not exist
  // has an empty text, and a very large number keeps its exponent.
  expect([text('icon', 'https://x.org/packs/star.SVG'), text('select', 'gone'), text('number', 1e21)]).toEqual(['star', '', '1e+21']);
});

test('a table that comes back from its own file shows its numbers as before', () => {
  const before = tableFromGrid([
    ['Price', 'Share'],
    ['1,250.00 €', '5 %'],
  ]);
  // Built from printed texts alone, so formats and widths are worked out anew and may differ until
  // `keepFormats` has compared the two tables.
  const after = tableFromGrid(gridOfTable(before));
  keepFormats(before, after);
  const looks = ({ cols }: BoardTable) => cols.map(({ format, w }) => ({ format, w }));
  expect(looks(after)).toEqual(looks(before));
});
