/*
 * Runs board tables of 6 to 6000 rows in an open editor and checks that work on a part of a table
 * gives the same stored text as work on the whole, without a cost that grows with the rows. The
 * helper open() sets up the table and gathers in sent the changes it tells to others. The tests
 * edit through table.change, compare with a fresh reading of tableData, and step back and forth
 * with QZ_ChangeManager. Cost is measured by spies on JSON and by counting the rows drawn, so a
 * spy is restored before the results themselves are parsed.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { afterPaint } from '#common/utils/next-frame.ts';
import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { type BoardTable, readBoardTable, tableForm, tableFromGrid } from '#contract/powerups/boardtable.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { valueAfter, valueAfterCrossing, withPatch } from '#editor/model/sharing/merge.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

async function open(rows: number) {
  // The values repeat in short cycles, so each row can be foretold: row 8 holds "No. 8", "1" and
  // "Open", and row 9 holds "No. 9", "2" and "Done", as 9 is divisible by 3.
  const lines = Array.from({ length: rows }, (_, row) => [`No. ${row}`, String(row % 7), row % 3 ? 'Open' : 'Done']);
  const table = tableForm.write(tableFromGrid([['Order', 'Amount', 'State'], ...lines]));
  const { editor, powerUp } = await openPowerUp<QZ_BoardTable_ID>(storedPowerUp('QZ_BoardTable_ID', 'tableData', table));
  const sent: Change<'propSingle'>[] = [];
  // The chain ends in push, so a change of another kind or of another property is passed over and
  // sent holds changes of the table's text alone.
  const changeSync = (change: Change) => change.type === 'propSingle' && change.propName === 'tableData' && sent.push(change);
  Object.assign(qz_main, { rtc: { isKept: () => true, changeSync } });
  return { editor, table: powerUp, sent };
}

/**
 * Parsing makes new objects each time, so a test may alter the result freely without touching
 * table.document.
 */
const read = (text: string) => readBoardTable(JSON.parse(text));

test('what is done to rows is stored, told to others and taken back as if all of them had been read and compared', async () => {
  const { next, pick } = randomNumbers(4);
  const { table, sent } = await open(6);
  // Both peers play somebody else who receives the changes. The second one shadows partlyRead with
  // undefined, so that merging through it has no partly read table to lean on; its results are the
  // yardstick for the first.
  const [peer, thoroughPeer] = [new QZ_BoardTable_ID(), Object.create(new QZ_BoardTable_ID(), { partlyRead: { value: undefined } })];
  // Votes are merged like all else, though the service asks for the whole text with them.
  vi.spyOn(table.partlyRead, 'needsWhole').mockReturnValue(false);
  const types: readonly TableFieldType[] = ['multi', 'votes', 'stickies', 'media', 'date', 'person', 'text'];
  for (const type of types) table.change('addfield', { type, name: type });
  // Row and field are picked from the document as it is at the moment of the call, so the ids
  // exist even after rows and fields have come and gone.
  const cell = () => {
    const { rows, cols } = table.document as BoardTable;
    return { rowId: pick(rows).id, fieldId: pick(cols).id };
  };
  // These are functions so that ids and random values are drawn when a step runs, not when the
  // list is built. Some steps may change nothing, such as moving a row onto itself. Rows are
  // deleted while there are more than five, otherwise one is duplicated, which keeps the table
  // from running empty.
  const changes = [
    () => table.change('settext', { ...cell(), text: pick(['', 'Milk, "eggs"', '12', '2027-03-04', 'Open']) }),
    () => {
      // The multi field may have been deleted or converted by an earlier step, so it is looked up
      // each time and the step is left out without one.
      const fieldId = table.document?.cols.find(({ type }) => type === 'multi')?.id;
      if (fieldId) table.change('choose', { ...cell(), fieldId, label: pick(['Open', 'Late']) });
    },
    () => table.change('setcellstyle', { ...cell(), style: { b: pick([1, null]), bg: '#ffeecc' } }),
    () => table.change('addnote', { ...cell(), note: { t: 'Ask' } }),
    () => table.change('addmedia', { ...cell(), items: [{ k: 'file', u: 'https://example.org/a' }] }),
    () => table.change('fillrow', { ...cell(), fill: pick(['', '#aabbcc']) }),
    () => table.change('addrow', { at: next(5) }),
    () => table.change('duplicaterow', cell()),
    () => table.change((table.document?.rows.length ?? 0) > 5 ? 'deleterow' : 'duplicaterow', cell()),
    () => table.change('moverow', { ...cell(), targetId: cell().rowId, after: next(2) > 0 }),
    () => table.change('sort', { ...cell(), dir: pick([1, -1]) }),
    () => table.change('paste', { ...cell(), grid: [['a', '1'], ['b']] }),
    () => table.change('updatefield', { ...cell(), field: { w: 100 + next(50) } }),
    () => table.change('movefield', { ...cell(), targetId: cell().fieldId }),
    () => table.change('convertfield', { ...cell(), type: pick(types) }),
    () => {
      // With ten fields or more one goes, with nine or fewer one comes, so the number of fields
      // stays near ten however many steps are made.
      const isFull = (table.document?.cols.length ?? 0) > 9;
      if (isFull) table.change('deletefield', cell());
      else table.change('addfield', { type: pick(types), at: next(4) });
    },
  ];
  for (let time = 0; time < 300; time++) {
    const before = table.tableData;
    // Emptied in place, because changeSync goes on pushing into this same array.
    sent.length = 0;
    pick(changes)();
    const after = table.tableData;
    // The document kept in memory has to equal one read anew from the stored text after each step,
    // including steps that changed nothing.
    expect(table.document).toEqual(read(after));
    const [change] = sent;
    // Without a change there is no new step to undo, and execUndo further down would take back an
    // earlier one.
    if (after === before || !change) continue;
    // Leaves in whole the change with its full value but without its patch, so that withPatch has
    // to work the patch out again by comparing.
    const { patch, patchSuffices, ...whole } = change;
    // A field that comes or goes names no row that holds nothing in it.
    const isOfField = read(before).cols.length !== read(after).cols.length;
    if (!isOfField) expect(patch).toBe(Reflect.get(withPatch(whole, before, thoroughPeer), 'patch'));
    const theirs = read(before);
    for (const row of theirs.rows) row.fill = '#123456';
    // The patch is tried on the text it was made from and on one in which somebody else has filled
    // all rows. The second shows that it is merged into a differing table instead of replacing it.
    for (const shown of [before, tableForm.write(theirs)]) {
      peer.tableData = shown;
      // Without propValue the receiver has nothing but the patch to go by.
      const short = { ...change, propValue: undefined };
      // For a change whose patch does not suffice this is a falsy value and both checks below are
      // passed over.
      const taken = patchSuffices && valueAfter(peer, short, shown);
      if (patchSuffices) expect(taken).toBe(valueAfter(thoroughPeer, short, shown));
      if (patchSuffices && shown === before) expect(taken).toBe(after);
    }
    // Undo has to restore the text character for character. Redo then leaves the table at after,
    // from which the next round goes on.
    QZ_ChangeManager.execUndo();
    expect(table.tableData).toBe(before);
    QZ_ChangeManager.execRedo();
    expect(table.tableData).toBe(after);
  }
  vi.restoreAllMocks();
});

test('a cell, a row and a width cost no more among thousands of rows: the others are neither written nor drawn for it', async () => {
  const { table, sent } = await open(3000);
  const rowId = table.document?.rows[2]?.id ?? '';
  const fieldId = table.document?.cols[0]?.id ?? '';
  // Made before the spy is set, so whatever the first edit of a table costs stays out of the sum.
  table.change('settext', { rowId, fieldId, text: 'first' });
  const writes = vi.spyOn(JSON, 'stringify');
  table.change('settext', { rowId, fieldId, text: 'second' });
  table.change('addrow', { at: 2 });
  QZ_ChangeManager.execUndo();
  table.change('addfield', { type: 'text', name: 'Remark' });
  // Adds up the length of all text written by JSON.stringify during four steps, one of them an
  // undo. The bare cell texts of 3000 rows already exceed 30,000 characters, so a single writing
  // of the whole table would break the limit of 20,000.
  const written = writes.mock.results.reduce((sum, { value }) => sum + String(value).length, 0);
  vi.restoreAllMocks();
  expect([written < 20_000, sent.every(({ patchSuffices }) => patchSuffices)]).toEqual([true, true]);
  // The service counts the votes by the whole text.
  table.change('addfield', { type: 'votes', name: 'Votes' });
  sent.length = 0;
  table.change('settext', { rowId, fieldId, text: 'third' });
  // Among votes the change carries no patchSuffices and brings the full stored text along.
  expect(sent.map(({ patchSuffices, propValue }) => [patchSuffices, propValue === table.tableData])).toEqual([[undefined, true]]);
  table.change('updatefield', { fieldId, field: { w: 300 } });
  // Counts the rows that have an element after the width has changed: fewer than 200 of the 3000.
  expect(table.ground.querySelectorAll('tr[data-row]').length).toBeLessThan(200);
});

test('a long table that is deleted is not drawn as a whole, and when it is back it shows what was done to it meanwhile', async () => {
  const { editor, table } = await open(3000);
  const rows = () => table.ground.querySelectorAll('tr[data-row]').length;
  table.presence.enter();
  editor.selectItems([table]);
  editor.editManager.deleteComponent();
  await afterPaint();
  // The deleted table has left the page, and leaving has not made it draw the rows it had spared.
  expect([table.onPage, rows() < 500]).toEqual([null, true]);
  const [field] = table.document?.cols ?? [];
  // Stands for an edit by somebody else while the table is off the page: the first field, "Order",
  // is renamed in the stored text itself, past table.change, so it adds no step to undo.
  table.tableData = table.tableData.replace(`"name":"${field?.name}"`, '"name":"Parcel"');
  await afterPaint();
  // Takes back the deletion. The table that returns has to show the new name, not the state in
  // which it was deleted.
  QZ_ChangeManager.execUndo();
  await expect.poll(() => table.ground.textContent).toContain('Parcel');
  expect(rows()).toBeLessThan(500);
});

test('a long table is not drawn as a whole because its user goes to another page, and is written in again when they are back', async () => {
  const { editor, table } = await open(3000);
  const { page } = editor;
  const rows = () => table.ground.querySelectorAll('tr[data-row]').length;
  editor.selectItems([table]);
  table.presence.enter();
  await afterPaint();
  const other = Object.assign(new QZ_Page(), { eid: 'other', loaded: true });
  // Goes to the other page first and then back, and the same four facts are checked at both stops.
  for (const shown of [other, page]) {
    await editor.viewPage(shown as QZ_Page);
    for (let frame = 0; frame < 3; frame++) await afterPaint();
    // The table counts as on the canvas on its own page alone, is never left readonly, and keeps
    // between 1 and 499 rows drawn.
    expect([table.isOnCanvas, table.isReadonly, rows() > 0, rows() < 500]).toEqual([shown === page, false, true, true]);
  }
});

test('after an outage, the edits of both come together at the price of their rows', async () => {
  const { table, sent } = await open(3000);
  // Both sides start from this text: the edits of the others are made on it, then the table is set
  // back to it for the own ones.
  const base = table.tableData;
  const [rows, [field]] = [read(base).rows, read(base).cols];
  const fieldId = field?.id ?? '';
  const write = (row: number, text: string) => table.change('settext', { rowId: rows[row]?.id ?? '', fieldId, text });
  for (let time = 0; time < 12; time++) write(time, `theirs ${time}`);
  // splice(0) takes the changes out and empties sent in one go. Dropping propValue leaves the
  // patches as the sole carrier of the edits.
  const theirs = sent.splice(0).map((change) => ({ ...change, propValue: undefined }) as unknown as Change<'propSingle'>);
  table.tableData = base;
  sent.length = 0;
  for (let time = 0; time < 12; time++) write(100 + time, `own ${time}`);
  const own = [...sent];
  let value: unknown = table.tableData;
  const reads = vi.spyOn(JSON, 'parse');
  // Each change of the others is laid over the value so far, with all own changes given as those
  // that crossed it.
  for (const change of theirs) value = valueAfterCrossing(table, change, own, value);
  // A parsed text above 100,000 characters counts as a reading of the whole table. Fewer than ten
  // for twelve changes means that not every change pays for one.
  const wholeReads = reads.mock.calls.filter(([text]) => text.length > 100_000).length;
  vi.restoreAllMocks();
  const texts = read(String(value)).rows.map(({ cells }) => cells[fieldId]);
  expect([texts[0], texts[11], texts[100], texts[111], wholeReads < 10]).toEqual(['theirs 0', 'theirs 11', 'own 0', 'own 11', true]);
});

test('a field that is converted while somebody else writes in it costs both no reading of the whole table', async () => {
  const { table, sent } = await open(3000);
  const base = table.tableData;
  const [{ rows }, [, field]] = [read(base), read(base).cols];
  const cell = (row: number) => ({ rowId: rows[row]?.id ?? '', fieldId: field?.id ?? '' });
  table.change('settext', { ...cell(2), text: '12' });
  const theirs = sent.splice(0).map((change) => ({ ...change, propValue: undefined }) as unknown as Change<'propSingle'>);
  table.tableData = base;
  // The others wrote "12" into the number field while it was converted to text here, so their
  // value has to arrive in a field of another type.
  table.change('convertfield', { ...cell(0), type: 'text' });
  const own = [...sent];
  const reads = vi.spyOn(JSON, 'parse');
  const value = theirs.reduce<unknown>((text, change) => valueAfterCrossing(table, change, own, text), table.tableData);
  // Long texts count as the whole table if they also contain the key "cols"; a long text of
  // another make is let through.
  const wholeReads = reads.mock.calls.filter(([text]) => text.length > 100_000 && text.includes('"cols":')).length;
  vi.restoreAllMocks();
  expect([read(String(value)).rows[2]?.cells[field?.id ?? ''], wholeReads]).toEqual(['12', 0]);
});

test('a field of a long table is converted when the window has answered, before the next key, and beside what others have written', async () => {
  const { editor, table } = await open(6000);
  const [, field] = table.document?.cols ?? [];
  const fieldId = field?.id ?? '';
  const typeNow = () => table.fieldOf({ fieldId })?.type;
  const convert = (type: TableFieldType) => [table.convertColumn(fieldId, type, type), typeNow()];
  // The return value tells at once how many values would be lost, none from number to text, while
  // the field still has its old type. The conversion itself follows later.
  expect(convert('text')).toEqual([0, 'number']);
  await expect.poll(typeNow).toBe('text');
  // No amount from "0" to "6" is a date, so all 6000 are reported as lost.
  expect(convert('date')).toEqual([6000, 'text']);
  const theirs = read(table.tableData);
  // Somebody else removes a row while the conversion is still pending, so it must not bring back
  // the rows it began with.
  theirs.rows.splice(1, 1);
  table.tableData = tableForm.write(theirs);
  // A key press makes the pending conversion happen at once: the type is read directly afterwards,
  // without waiting.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  // Two undo steps for two conversions; the row removed by somebody else adds none.
  expect([typeNow(), table.document?.rows.length, editor.page?.undo.length]).toEqual(['date', 5999, 2]);
});

test('what lies below makes room also after a step that gives thousands of rows another height, and comes back with it', async () => {
  const lines = Array.from({ length: 1500 }, (_, row) => [`No. ${row}`, 'A remark that needs more lines in a narrow column']);
  const data = tableForm.write(tableFromGrid([['Order', 'Remark'], ...lines]));
  const note = '<component type="QZ_Rectangle2" eid="b" cid="b" x="40" y="90000" w="90" h="60"><settings></settings></component>';
  const { editor, powerUp: table } = await openPowerUp<QZ_BoardTable_ID>(storedPowerUp('QZ_BoardTable_ID', 'tableData', data) + note);
  const below = editor.page?.getComponentByCID('b');
  // The table has settled when all rows are accounted for and its height equals that of the sheet
  // as laid out.
  const isWhole = () => table.rows.isComplete && table.height === table.sheet?.offsetHeight;
  await expect.poll(isWhole, { timeout: 30_000 }).toBe(true);
  const end = () => table.y + table.height;
  // Places the rectangle 20 below the end of the table, so that any larger growth has to push it
  // down.
  if (below) below.y = end() + 20;
  const before = [below?.y, table.height];
  const [, field] = table.document?.cols ?? [];
  table.change('updatefield', { fieldId: field?.id ?? '', field: { w: 80 } });
  // At a width of 80 the remarks wrap and the rows grow. The first condition waits until the table
  // reaches past the rectangle's old place, since otherwise the last one could hold before
  // anything had moved.
  await expect.poll(() => isWhole() && end() > Number(before[0]) && Number(below?.y) >= end(), { timeout: 30_000 }).toBe(true);
  // The width, the new height and the shifted rectangle make up a single step, so one undo returns
  // them all.
  expect(editor.page?.undo).toHaveLength(1);
  QZ_ChangeManager.execUndo();
  await expect.poll(() => [below?.y, table.height]).toEqual(before);
});

test.each([20, 2000])(
  'a table of %i rows that changes while its page does not show has the height of all rows once it does',
  async (count) => {
    const { editor, table } = await open(count);
    const layer = editor.page?.layer as HTMLElement;
    const parent = layer.parentElement;
    // Taken out of the document, the layer has no layout, and heights measured in it would be
    // zero.
    layer.remove();
    // Others have changed it, so that no step of the user takes its size along.
    const next = read(table.tableData);
    // Five rows go, so a table of 20 has 15 left and its former height no longer fits.
    next.rows.splice(0, 5);
    table.tableData = tableForm.write(next);
    // Gives work that was put off time to run while there is still nothing to measure.
    await new Promise((resolve) => setTimeout(resolve, 200));
    parent?.append(layer);
    const isWhole = () => table.rows.isComplete && table.height === table.sheet?.offsetHeight;
    await expect.poll(isWhole, { timeout: 30_000 }).toBe(true);
  },
);
