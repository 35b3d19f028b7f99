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
  const { next, pick } = randomNumbers(5);
  const component = new QZ_BoardTable_ID();
  const types: readonly TableFieldType[] = ['text', 'multi', 'votes', 'stickies', 'media', 'number'];
  let base = tableFromGrid([['Name'], ['a'], ['b'], ['c']]);
  for (const type of types) boardTableChanges.addfield(base, { type, name: type });
  for (let time = 0; time < 150; time++) {
    const written = JSON.stringify(base);
    const rowId = pick(base.rows)?.id ?? '';
    const isSameCell = next(2) === 0;
    const words: string[] = [];
    const add = (word: string) => {
      const table = read(written);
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
      boardTableChanges.moverow(table, { rowId, targetId: pick(table.rows)?.id ?? '' });
      return JSON.stringify(table);
    };
    const [one, other] = [add(`one${time}`), add(`two${time}`)];
    const merged =
      next(2) === 0
        ? mergeProperty(component, 'tableData', written, one, other)
        : mergeProperty(component, 'tableData', written, other, one);
    for (const word of words) expect(merged, `${time}: ${word}`).toContain(word);
    base = read(merged);
    base.rows = base.rows.slice(0, 6);
  }
});

const fieldOf = ({ cols }: BoardTable, type: TableFieldType) => cols.findLast((field) => field.type === type)?.id ?? '';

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

test.each([
  ['number', 'text', '7', '7'],
  ['number', 'url', '7', '7'],
  ['url', 'number', '1.234,5', 1234.5],
  ['select', 'multi', 'Late', ['late']],
] as const)('what is written in a field of type %s while it becomes one of type %s shows in all windows', (from, type, text, shown) => {
  const base = tableFromGrid([['Name'], ['a'], ['b']]);
  const fieldId = boardTableChanges.addfield(base, { type: from });
  if (from === 'select') Object.assign(base.cols.at(-1) ?? {}, { options: [{ id: 'late', l: 'Late', t: 0 }] });
  const written = JSON.stringify(base);
  const after = (change: (table: BoardTable) => unknown) => {
    const table = read(written);
    change(table);
    return JSON.stringify(table);
  };
  const converted = after((table) => boardTableChanges.convertfield(table, { fieldId, type }));
  const typed = after((table) => {
    boardTableChanges.settext(table, { rowId: table.rows[0]?.id ?? '', fieldId, text });
    boardTableChanges.duplicaterow(table, { rowId: table.rows[0]?.id ?? '' });
  });
  const component = new QZ_BoardTable_ID();
  const thorough = Object.create(component, { partlyRead: { value: undefined } }) as QZ_BoardTable_ID;
  const change = withPatch({ type: 'propSingle', cid: 't', eid: 't', propName: 'tableData', propValue: typed }, written, component);
  const merged = String(valueAfter(component, change, converted));
  expect(valueAfter(thorough, change, converted)).toBe(merged);
  const { cols, rows } = read(merged);
  const field = cols.find(({ id }) => id === fieldId) as TableField;
  expect(rows.map((row) => fieldValueIn(row, field))).toEqual([shown, shown, undefined]);
});

test('another program reads the file of a table as its texts, and what it guards comes back as it was', () => {
  const text = fastCheck.oneof(fastCheck.string(), fastCheck.constantFrom('-5', '=1+1', '+49 30', '@x', 'a"b', 'x,y\nz', '\t', '"'));
  const grids = fastCheck.array(fastCheck.tuple(text, text, fastCheck.constant('x')), { minLength: 1, maxLength: 8 });
  const unguarded = (grid: readonly (readonly string[])[]) =>
    grid.map((row) => row.map((cell) => cell.replace(/^'(?=\s*[=+\-@]|[\t\r])/, '')));
  const property = fastCheck.property(grids, (grid) => {
    const file = writeTable(grid);
    expect(unguarded(Papa.parse<string[]>(file, { delimiter: ',', newline: '\n' }).data)).toEqual(unguarded(grid));
    expect(readTableFile(file.replace(/^[^\n]*\t/, ''), 'a.csv').length).toBeGreaterThan(0);
  });
  fastCheck.assert(property);
  const numbers = tableFromGrid([['Sum'], ['-5'], ['3.5']]);
  expect(writeTable(gridOfTable(numbers))).toBe('Sum\n-5\n3.5');
  expect(readTableFile("Formula\n'=1+1\n-5", 'a.csv')).toEqual([['Formula'], ['=1+1'], ['-5']]);
});
