/*
 * Drives a board table in a real browser with keys, clicks and pastes, and checks what is stored
 * as well as what is drawn. Each test opens an editor with a table of its own and mostly compares
 * the table as lines of text, in which the names of the fields come first. Drawing and storing may
 * lag behind a key, so many checks poll until the result is there. Direct calls of `table.change`
 * prepare a case or play somebody else who changes the table meanwhile. The locale and `qz_main`
 * are shared by the whole page, so a test that sets the locale also sets it back.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { followTyping } from '#common/kept/typing.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { tellLocale } from '#contract/locale.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import { type BoardTable, boardTableChanges, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { changeTexts, textsOf } from '#editor/generating/changing.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { othersChange } from '#editor/testing/others-change.ts';
import { takeTableClipboard } from './clipboard.ts';
import { markdownOf } from './data.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { shownSide } from './sides.ts';

/**
 * The types follow from the values: a text, a number, a choice and a tick. Read back as a grid, a
 * cell without a tick is empty and one with it is "Yes", so the first row is "Alder|3.14159|new|".
 * Durian has no size, which gives the tests an empty number cell in the last row.
 */
const sample = (): BoardTable =>
  tableFromGrid([
    ['Name', 'Size', 'State', 'Done'],
    ['Alder', '3.14159', 'new', 'no'],
    ['Birch', '12', 'old', 'yes'],
    ['Cedar', '5', 'new', 'no'],
    ['Durian', '', 'old', 'no'],
  ]);

async function open(table = sample(), role: 'Owner' | 'Reviewer' = 'Owner') {
  // The table is stored inside other markup, so its ampersands are escaped to come back as they
  // were.
  const data = JSON.stringify(table).replaceAll('&', '&amp;');
  const { editor, powerUp, inside, all } = await openPowerUp<QZ_BoardTable_ID>(storedPowerUp('QZ_BoardTable_ID', 'tableData', data), role);
  const rows = () => gridOfTable(powerUp.document as BoardTable).map((row) => row.join('|'));
  // Row and field count from 0, while `nth-child` counts from 1: `cell(1, 2)` is the state of
  // Birch. The element is looked up at each call, as a redraw may have put another in its place.
  const cell = (row: number, field: number) => all(`tbody > tr:nth-child(${row + 1}) > td`)[field] as HTMLElement;
  /** Enters a cell by a double click on the table from outside. */
  const enterAt = async (row: number, field: number) => {
    // The position of the click counts from the corner of the power-up, so the cell's place in the
    // window is turned into one within it, 20 pixels to the right and 12 down to land inside the
    // cell.
    const [{ x, y }, own] = [powerUp.element.getBoundingClientRect(), cell(row, field).getBoundingClientRect()];
    await userEvent.dblClick(powerUp.element, { position: { x: own.x - x + 20, y: own.y - y + 12 } });
  };
  return { editor, table: powerUp, inside, all, rows, cell, enterAt };
}

// The cursor stands behind the words of a text, so " tree" is added to Alder, while a 7 typed
// after Tab replaces the whole number. Three steps can be undone: the text, the number and the
// emptied name of Birch. Two undos take back the last two, which leaves "Alder tree" beside the
// old 3.14159.
test('a double click writes in the cell that it meets; Tab and Enter go on, and one undo takes a whole text back', async () => {
  const { editor, rows, enterAt } = await open();
  await enterAt(0, 0);
  await userEvent.keyboard(' tree{Tab}7{Enter}');
  await expect.poll(() => rows()[1]).toBe('Alder tree|7|new|');
  await userEvent.keyboard('{ArrowLeft}{Delete}');
  await expect.poll(() => rows()[2]).toBe('|12|old|Yes');
  expect(editor.page?.undo).toHaveLength(3);
  await userEvent.keyboard('{Control>}zz{/Control}');
  await expect.poll(() => rows()[1]).toBe('Alder tree|3.14159|new|');
});

// No choice is called "fresh" yet, so Enter makes one of that name and puts it into the cell.
test('a letter on a choice begins the search for one, and a right click on the name of a field has its menu', async () => {
  const { rows, enterAt, all } = await open();
  await enterAt(0, 1);
  await userEvent.keyboard('{Tab}');
  await userEvent.keyboard('fresh{Enter}');
  await expect.poll(() => rows()[1]).toBe('Alder|3.14159|fresh|');
  all('th')[0]?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await expect.element(page.getByText('Delete field')).toBeVisible();
});

// "Date" takes the place of Durian and keeps its state "old", which shows that the row was written
// in and not added. From Elm on the rows are new. The further Enters after Gum leave no empty row
// between it and Hazel.
test('Enter goes down, after Tabs to where the row was begun, and from the last row into a new one', async () => {
  const { rows, enterAt } = await open();
  await enterAt(2, 0);
  await userEvent.keyboard(' tree{Tab}6{Enter}Date{Tab}7{Enter}Elm{Tab}8{Enter}Fir{Enter}Gum{Enter}{Enter}{Enter}Hazel');
  await expect.poll(() => rows().slice(3)).toEqual(['Cedar tree|6|new|', 'Date|7|old|', 'Elm|8||', 'Fir|||', 'Gum|||', 'Hazel|||']);
});

test('the view follows the keys down a table that is longer than the window', async () => {
  const { editor, enterAt, all } = await open(tableFromGrid([['Name'], ...Array.from({ length: 60 }, (_, row) => [`No. ${row}`])]));
  await enterAt(0, 0);
  // Escape ends the writing, so that the arrows move from cell to cell. 40 steps from the row "No.
  // 0" lead to "No. 40".
  await userEvent.keyboard(`{Escape}${'{ArrowDown}'.repeat(40)}`);
  const [selected] = all('td[aria-selected="true"]');
  const seen = editor.canvas.holder.getBoundingClientRect();
  expect(selected?.textContent).toContain('No. 40');
  // One pixel is allowed for places that aren't whole pixels.
  expect(selected?.getBoundingClientRect().bottom).toBeLessThan(seen.bottom + 1);
});

// The search goes by the name, but the cell stores the id of the member: "ott" finds Ben Ott and
// stores his address.
test('letters on a cell of people find a member, whom Enter takes', async () => {
  const { table, enterAt, cell } = await open();
  vi.spyOn(table, 'getMembers').mockReturnValue([
    { id: 'ada@example.org', name: 'Ada Byron' },
    { id: 'ben@example.org', name: 'Ben Ott' },
  ]);
  // The new field is added behind the four of the sample, so its cells have the index 4.
  const [rowId = '', fieldId = ''] = [table.document?.rows[0]?.id, table.change('addfield', { type: 'person' })];
  await enterAt(0, 3);
  await userEvent.click(cell(0, 4));
  await userEvent.keyboard('ott{Enter}');
  await expect.poll(() => table.valueAt({ rowId, fieldId })).toBe('ben@example.org');
});

// Escape closes what the click opened, and the first digit then starts a new day instead of
// changing the stored one. The digits are read as month, day and year: 05172027 becomes
// 2027-05-17.
test('a digit on a day begins another one', async () => {
  const { table, enterAt, cell } = await open();
  const [rowId = '', fieldId = ''] = [table.document?.rows[1]?.id, table.change('addfield', { type: 'date' })];
  table.setCell({ rowId, fieldId }, '2026-03-14');
  await enterAt(0, 0);
  await userEvent.click(cell(1, 4));
  await userEvent.keyboard('{Escape}05172027');
  await expect.poll(() => table.valueAt({ rowId, fieldId })).toBe('2027-05-17');
});

test('only what takes letters offers itself to an input method', async () => {
  const { table, enterAt, cell } = await open();
  table.change('addfield', { type: 'date' });
  await enterAt(0, 0);
  // An input method writes into what has the focus, so the question is whether anything within the
  // shadow root of the table has it. The loose comparison takes a missing root like a missing
  // element.
  const isOffered = () => table.ground.shadowRoot?.activeElement != null;
  // A choice takes letters because they search in its options; a day takes digits alone and so
  // offers nothing. The text comes last to show that the focus returns after a cell without it.
  for (const [field, expected] of [
    [2, true],
    [4, false],
    [0, true],
  ] as const) {
    await userEvent.click(cell(0, field));
    await userEvent.keyboard('{Escape}');
    await expect.poll(isOffered).toBe(expected);
  }
  // With a whole field selected there is no cell to write in, although the text cell before it was
  // offered.
  if (table.selected) table.select({ ...table.selected, type: 'field' });
  await expect.poll(isOffered).toBe(false);
});

// Each Enter has to store the day and go on to the row below, where the next digit begins a day at
// once. If it stayed in its row, the later days would overwrite the first.
test('days typed down a column each have their row', async () => {
  const { table, enterAt, cell } = await open();
  const fieldId = table.change('addfield', { type: 'date' }) ?? '';
  await enterAt(0, 0);
  await userEvent.click(cell(0, 4));
  await userEvent.keyboard('{Escape}12312026{Enter}01152027{Enter}02202027{Enter}');
  const days = () => table.document?.rows.slice(0, 3).map(({ id }) => table.valueAt({ rowId: id, fieldId }));
  await expect.poll(days).toEqual(['2026-12-31', '2027-01-15', '2027-02-20']);
});

// The selection is in the first row when the handle of the third is clicked. Delete must then take
// Cedar, whose menu was open, and leave Alder alone.
test('the row whose menu is opened is the one that Delete is for', async () => {
  const { rows, enterAt, all } = await open();
  await enterAt(0, 0);
  await userEvent.click(all('.boardtable-handle')[2] as HTMLElement);
  await expect.element(page.getByText('Show record')).toBeVisible();
  await userEvent.keyboard('{Escape}{Delete}');
  await expect.poll(() => rows().slice(1)).toEqual(['Alder|3.14159|new|', 'Birch|12|old|Yes', 'Durian||old|']);
});

// The added row is the one step that can be undone. While the menu has the focus, Control+Z leaves
// 6 lines and that 1 step; once Escape has closed the menu, the same keys remove the row and leave
// 5 lines.
test('while the menu of a cell is open, undo takes back nothing that was done before', async () => {
  const { table, editor, rows, enterAt, cell } = await open();
  table.change('addrow', {});
  await enterAt(0, 0);
  await userEvent.click(cell(0, 2));
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement?.matches('.boardtable-menu .qz-row')).toBe(true);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([rows().length, editor.page?.undo.length]).toEqual([6, 1]);
  await userEvent.keyboard('{Escape}{Control>}z{/Control}');
  await expect.poll(() => rows().length).toBe(5);
});

// 60 further rows put the button for adding far below the window's edge. The menu is measured only
// once it is higher than 200 pixels, as one that is still empty would fit anywhere.
test('a menu stays in the window, however high the table is', async () => {
  const { table, all } = await open();
  for (let count = 0; count < 60; count++) table.change('addrow', {});
  table.openEditor();
  // Drawing is put off after a change, and the button has to stand in its final place before it is
  // clicked.
  table.redrawNow();
  all('.boardtable-add')[0]?.click();
  const menu = page.getByRole('dialog').element();
  await expect.poll(() => menu.getBoundingClientRect().height).toBeGreaterThan(200);
  const { left, right, top, bottom } = menu.getBoundingClientRect();
  expect([left >= 0, right <= innerWidth, top >= 0, bottom <= innerHeight]).toEqual([true, true, true, true]);
});

// The click comes while the name of Birch is still being written. It has to store " tree" and open
// the menu in one go, without a second click.
test('a click on a choice opens it, also from the words of another cell', async () => {
  const { rows, cell, enterAt } = await open();
  await enterAt(1, 0);
  await userEvent.keyboard(' tree');
  await userEvent.click(cell(1, 2));
  // Only the exact name will do, as other buttons may have "new" within theirs.
  await page.getByRole('button', { name: 'new', exact: true }).click();
  await expect.poll(() => rows()[2]).toBe('Birch tree|12|new|Yes');
});

test('Tab in the last cell begins a new row', async () => {
  const { rows, enterAt } = await open();
  const before = rows().length;
  // `before` counts the line of names too: with 5 lines the last row has the index 3. Four Tabs
  // pass its four fields, and the fourth lands in the first cell of a new row.
  await enterAt(before - 2, 0);
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}New');
  await expect
    .poll(() =>
      rows()
        .slice(before - 1)
        .map((row) => row.split('|')[0]),
    )
    .toEqual([expect.any(String), 'New']);
});

// The cell shows 3.142 but stores 3.14159, so a visit that wrote back what is shown would lose
// digits. Nothing is stored and nothing can be undone after it.
test('a number that is only visited stays as it was; with a unit it is still one, and letters empty the cell', async () => {
  const { editor, rows, enterAt, cell } = await open();
  expect(cell(0, 1).textContent).toBe('3.142');
  await enterAt(0, 1);
  await userEvent.keyboard('{Tab}');
  expect([rows()[1], editor.page?.undo.length]).toEqual(['Alder|3.14159|new|', 0]);
  // "12 m2" gives 12, as the unit is dropped, and "1.234,5" gives 1234.5, with the comma before
  // the decimals. "letters" empties the cell of Cedar, and the last Enter leads to Durian.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}12 m2{Enter}1.234,5{Enter}letters{Enter}');
  await expect.poll(() => rows().map((row) => row.split('|')[1])).toEqual(['Size', '12', '1234.5', '', '']);
  // A user who closes the window is still in the cell.
  await userEvent.keyboard('40');
  await storeUnfinished();
  expect(rows().map((row) => row.split('|')[1])).toEqual(['Size', '12', '1234.5', '', '40']);
});

// Follows words that don't fit from typing to pasting. Typed ones are offered for copying, and
// pasted ones are counted, with new fields offered for those that lie beyond the last column.
test('words that a number cell cannot hold are offered to their user, who goes on typing, and take no number of somebody else', async () => {
  const { table, rows, enterAt } = await open();
  const sizes = () => rows().map((row) => row.split('|')[1]);
  const [fieldId = '', rowId = ''] = [table.document?.cols[1]?.id, table.document?.rows[1]?.id];
  const told = page.getByText('What you wrote is no number.');
  await enterAt(0, 1);
  await userEvent.keyboard('{Control>}a{/Control}十二{Tab}');
  await expect.element(told).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Copy what you wrote' })).toBeVisible();
  // Digits and the point in full width count as a number, here 12.5. "about that" is still being
  // typed when the unfinished words are stored, so the 12 of Birch must stay.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}１２．５{Enter}about that');
  await storeUnfinished();
  expect(sizes()).toEqual(['Size', '12.5', '12', '5', '']);
  // The 77 arrives while "about that" stands in the same cell. Enter then offers the words and
  // leaves the 77, though letters would otherwise empty a number cell.
  table.setCell({ rowId, fieldId }, 77);
  await userEvent.keyboard('{Enter}8{Enter}');
  await expect.poll(sizes).toEqual(['Size', '12.5', '77', '8', '']);
  await expect.element(told).toBeVisible();
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    takeTableClipboard(table, new ClipboardEvent('paste', { clipboardData }));
  };
  table.select({ type: 'cell', rowId, fieldId });
  paste('many');
  await expect.element(page.getByText("1 value didn't fit.")).toBeVisible();
  // The block begins at the size of Birch. "few" is no number, and "beyond" and "5 €" lie past the
  // last field, which makes three. The second line fits whole and gives Cedar the size 3.
  paste('few\tnew\tno\tbeyond\t5 €\n3\told\tyes');
  await expect.element(page.getByText("3 values didn't fit.")).toBeVisible();
  expect(sizes()).toEqual(['Size', '12.5', '', '3', '']);
  // Somebody else moves the row meanwhile.
  table.change('moverow', { rowId, targetId: table.document?.rows.at(-1)?.id ?? '', after: true });
  await page.getByRole('button', { name: 'Add fields for them' }).click();
  // The values follow their row by its id: Birch now stands last, and so do "beyond" and 5. Just
  // those two get fields, a text and a number, while "few" had a field already and gets none.
  await expect.poll(() => rows().map((row) => row.split('|').slice(4).join())).toEqual(['Text,Number', ',', ',', ',', 'beyond,5']);
  expect(table.document?.cols.at(-1)?.format).toEqual({ style: 'currency', currency: 'EUR' });
  // Both fields and their values go in a single undo, which brings the line of names back to 4.
  QZ_ChangeManager.execUndo();
  await expect.poll(() => rows()[0]?.split('|').length).toBe(4);
});

// The grid keeps the decimal point whatever the locale, so it shows what was understood: "1,234"
// is 1.234, "1.234" is 1234 and "12,50" is 12.5.
test('in Germany a number is written and read with a comma, and a visit changes none', async () => {
  tellLocale('de-DE');
  const { editor, rows, enterAt } = await open();
  const sizes = () => rows().map((row) => row.split('|')[1]);
  await enterAt(0, 1);
  expect(document.activeElement).toHaveProperty('value', '3,14159');
  await userEvent.keyboard('{Tab}');
  expect([sizes()[1], editor.page?.undo.length]).toEqual(['3.14159', 0]);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}1,234{Enter}1.234{Enter}12,50{Enter}');
  await expect.poll(sizes).toEqual(['Size', '1.234', '1234', '12.5', '']);
  // Later tests in the same page expect the locale they began with.
  tellLocale('');
});

test('a block from a spreadsheet fills cells and adds rows; a line with commas is a text', async () => {
  const { table, rows, enterAt } = await open();
  await enterAt(3, 0);
  // The event is sent to what has the focus and bubbles, so it takes the path of a real paste
  // through the table's own listeners.
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  };
  // The first line overwrites Durian and the second adds a row. The line break at the end adds
  // none, and "other" becomes a new option of the state.
  paste('Elm\t4\tnew\r\nFir\t6\tother\r\n');
  await expect.poll(() => rows().slice(4)).toEqual(['Elm|4|new|', 'Fir|6|other|']);
  await userEvent.keyboard('{ArrowDown}');
  paste('one, two');
  await expect.poll(() => rows()[5]).toBe('one, two|6|other|');
  expect(table.document?.cols[2]?.options?.map(({ l }) => l)).toEqual(['new', 'old', 'other']);
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowRight}');
  // An empty line within the block counts as an empty value: Cedar gets 1, Elm loses its 4, and
  // the row below gets 3.
  paste('1\r\n\r\n3\r\n');
  await expect.poll(() => rows().slice(3)).toEqual(['Cedar|1|new|', 'Elm||new|', 'one, two|3|other|']);
});

// None of the four names is a number, so all four are counted. One undo brings back the type and
// the values together.
test('a field is given another type, and the user reads how many values did not fit', async () => {
  const { inside, rows, table } = await open();
  table.openEditor();
  await inside.getByRole('button', { name: 'Options of Name' }).click();
  await page.getByRole('button', { name: 'Field type' }).click();
  await page.getByRole('button', { name: 'Number', exact: true }).click();
  await expect.element(page.getByText("4 values didn't fit Number. Undo brings them back.")).toBeVisible();
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => rows()[1]).toBe('Alder|3.14159|new|');
});

// The menu is left in two ways: Escape forgets "Dropped", while a press outside stores "Tree".
// That press must not select or tick the cell beneath it.
test('what is typed in a menu is written by a press beside it, which does nothing else, and Escape drops it', async () => {
  const { inside, table, cell } = await open();
  table.openEditor();
  const rename = async (name: string) => {
    await inside
      .getByRole('button', { name: /^Options of/ })
      .first()
      .click();
    await page.getByLabelText('Field name').fill(name);
  };
  await rename('Dropped');
  await userEvent.keyboard('{Escape}');
  await rename('Tree');
  const { x, y } = cell(3, 3).getBoundingClientRect();
  // What lies on top at that point gets the press, which needn't be the cell itself.
  await userEvent.click(document.elementFromPoint(x + 20, y + 10) as Element, { position: { x: x + 20, y: y + 10 } });
  await expect.poll(() => table.document?.cols[0]?.name).toBe('Tree');
  expect(table.selected).toBeUndefined();
  expect(document.querySelector('.boardtable-menu')).toBeNull();
});

// The second field is selected in the table while the name of the first is typed in the menu. When
// that menu vanishes with its field, " woods" would otherwise go on into the size of Alder, which
// has to stay 3.14159.
test('what is typed in a menu as somebody else deletes its field is offered, and the next letters are no keys of the table', async () => {
  const typing = new AbortController();
  // The listeners would otherwise outlive this test and follow the typing in the next ones.
  onTestFinished(() => typing.abort());
  followTyping(typing.signal);
  const { inside, table, rows } = await open();
  table.openEditor();
  const [first, second] = table.document?.cols ?? [];
  table.select({ type: 'cell', rowId: table.document?.rows[0]?.id ?? '', fieldId: second?.id ?? '' });
  await inside
    .getByRole('button', { name: /^Options of/ })
    .first()
    .click();
  await expect.element(page.getByLabelText('Field name')).toHaveFocus();
  await userEvent.keyboard('Trees');
  table.change('deletefield', { fieldId: first?.id ?? '' });
  await expect.poll(() => document.querySelector('.boardtable-menu')).toBeNull();
  await userEvent.keyboard(' woods');
  await expect.element(page.getByText('Somebody else has deleted what you were writing in.')).toBeVisible();
  expect(rows()[1]).toBe('3.14159|new|');
});

test('wider fields make a wider table; with a fixed size nothing moves, and its rows scroll', async () => {
  const { table, all } = await open();
  const [first] = table.document?.cols ?? [];
  const before = table.width;
  table.change('updatefield', { fieldId: first?.id ?? '', field: { w: (first?.w ?? 0) * 2 } });
  expect(table.width).toBeGreaterThan(before);
  table.width = 900;
  table.renderNow();
  // Widths are compared in steps of 4 pixels, so that small differences from rounding don't count
  // as a move.
  const widths = () => all('th').map(({ offsetWidth }) => Math.round(offsetWidth / 4));
  const drawn = widths();
  table.setScroll(true);
  await expect.poll(widths).toEqual(drawn);
  QZ_ChangeManager.edit([table], () => {
    // At a height of 100 the rows no longer fit, so the content has to be higher than its frame.
    // Once `autoSize` is on again, the table grows back to its rows.
    table.height = 100;
  });
  await expect.poll(() => all('.boardtable')[0]?.scrollHeight).toBeGreaterThan(110);
  table.autoSize = true;
  await expect.poll(() => table.height).toBeGreaterThan(150);
});

test('a table that is hidden follows its rows as one that shows, so that all windows store the same', async () => {
  const { table } = await open();
  // Waits until the stored height equals the drawn one, as the value to compare with would
  // otherwise be taken too early.
  await expect.poll(() => table.embedLoaded && table.height === table.sheet?.offsetHeight).toBe(true);
  const { height } = table;
  // The wrong height of 100 has to be corrected although the element is hidden.
  Object.assign(table, { HIDE: true, height: 100 });
  await expect.poll(() => table.height).toBe(height);
  expect(table.element.hidden).toBe(true);
});

// The text changes its form on the way: "<" is escaped and the line break becomes a tag, as the
// note on the board holds markup and the one in the cell plain text. The number 2 picks the fill
// colours.
test('a note that is sent to the board leaves its cell, and one undo brings it back', async () => {
  const { table, editor } = await open();
  const fieldId = table.change('addfield', { type: 'stickies' }) ?? '';
  const rowId = table.document?.rows[0]?.id ?? '';
  const noteId = table.change('addnote', { rowId, fieldId, note: { t: 'a < b\nc', c: 2 } }) ?? '';
  const { noteToBoard } = await import('./dragging.ts');
  const { left, top } = table.element.getBoundingClientRect();
  await noteToBoard(table, { rowId, fieldId }, noteId, { clientX: left + 300, clientY: top + 400 });
  const note = editor.page?.childComponents.data.at(-1);
  expect([note?.NAME, Reflect.get(note ?? {}, 'text'), Reflect.get(note ?? {}, 'fillColors')]).toEqual([
    'QZ_Note2',
    'a &lt; b<br>c',
    ['#FFD6D6', '#FFD6D6'],
  ]);
  // The middle of the note lies where the pointer was, 300 to the right of the table's edge. The
  // cell held no other note, so its value is gone and not an empty list.
  expect([(note?.x ?? 0) + (note?.width ?? 0) / 2 - table.x, table.valueAt({ rowId, fieldId })]).toEqual([300, undefined]);
  // The undo removes the note from the board, which leaves the table as the one component, and
  // returns it to the cell under its old id.
  QZ_ChangeManager.execUndo();
  expect([editor.page?.childComponents.size(), table.valueAt({ rowId, fieldId })]).toEqual([1, [{ id: noteId, t: 'a < b\nc', c: 2 }]]);
});

test('the AI fills a column while others write: what they have written since stays, and the cells are busy until then', async () => {
  const { table, all } = await open();
  const [, size] = table.document?.cols ?? [];
  const [first, , , last] = table.document?.rows ?? [];
  // Keeps the call of the AI open until the test lets it end, so that others can write in between.
  let answer = (_: unknown) => {};
  const asked = new Promise((resolve) => {
    answer = resolve;
  });
  const generateAIComp = vi.fn().mockReturnValue(asked);
  Object.assign(qz_main, { rtc: { generateAIComp, memberCollection: { data: [] }, isKept: () => false, changeSync: vi.fn() } });
  // Not awaited: `run` marks the cells and calls the AI before its first pause, so both can be
  // checked at once. All four sizes are marked, as `replace` includes the filled ones.
  const done = table.asking.run({ kind: 'fill', col: size?.id ?? '', ask: 'in metres', replace: true });
  table.redrawNow();
  expect(all('[data-busy]')).toHaveLength(4);
  const [{ tableOp, userPrompt, enableImages }] = generateAIComp.mock.lastCall as [Record<string, unknown>];
  expect([userPrompt, enableImages]).toEqual(['in metres', false]);
  table.setCell({ rowId: first?.id ?? '', fieldId: size?.id ?? '' }, 99);
  // The answer has to arrive before the call ends, since `run` then forgets the table as it was
  // asked about. Compared with that, the 99 is newer than the question and stays, while the other
  // three rows take 2, 3 and 4.
  table.sendGenText({ data: { tableOp, generatedboardtable: JSON.stringify({ fields: [{ name: 'Size' }], rows: [[1], [2], [3], [4]] }) } });
  answer(undefined);
  await done;
  expect(gridOfTable(table.document as BoardTable).map((row) => row[1])).toEqual(['Size', '99', '2', '3', '4']);
  // A failed call must tell its reason and also free its cells, or they would stay marked as busy.
  generateAIComp.mockRejectedValue(new Error('The AI model does not answer.'));
  await table.asking.run({ kind: 'record', row: last?.id ?? '', ask: '', replace: true });
  await expect.element(page.getByText('The AI model does not answer.')).toBeVisible();
  table.redrawNow();
  expect(all('[data-busy]')).toHaveLength(0);
});

// Ben is no member, so "Who" becomes a text and keeps "Ada" as written. "Lead" names a member or
// nobody, so it stays a field of people, and "Ada" is resolved to Ada Byron.
test('the AI may name whoever it likes: a column that names a stranger holds texts', async () => {
  const { table } = await open();
  vi.spyOn(table, 'getMembers').mockReturnValue([{ id: 'ada@example.org', name: 'Ada Byron' }]);
  const fields = [{ name: 'Day' }, { name: 'Who', type: 'person' }, { name: 'Lead', type: 'person' }];
  const rows = [
    ['Monday', 'Ada', 'Ada'],
    ['Tuesday', 'Ben', ''],
  ];
  table.sendGenText({ data: { generatedboardtable: JSON.stringify({ fields, rows }) } });
  expect(table.document?.cols.map(({ type }) => type)).toEqual(['text', 'text', 'person']);
  expect(gridOfTable(table.document as BoardTable, table.people)).toEqual([
    ['Day', 'Who', 'Lead'],
    ['Monday', 'Ada', 'Ada Byron'],
    rows[1],
  ]);
});

test('a table that the AI has changed keeps its ids, its looks and its votes; cells become a Markdown table', async () => {
  const { table } = await open();
  const votes = table.change('addfield', { type: 'votes' }) ?? '';
  const [row] = table.document?.rows ?? [];
  table.setCell({ rowId: row?.id ?? '', fieldId: votes }, ['ada']);
  table.setCellStyle({ rowId: row?.id ?? '', fieldId: table.document?.cols[0]?.id ?? '' }, { b: 1, s: 1 });
  const before = table.document as BoardTable;
  // This table has ids of its own. The rewrite has to recognise Name, Size and Alder in it and
  // give them their old ids, on which looks and votes depend.
  const next = tableFromGrid([
    ['Name', 'Size', 'Price', 'Votes'],
    ['Alder', '3', '10', ''],
    ['Elm|Oak', '4', '20', ''],
  ]);
  boardTableChanges.convertfield(next, { fieldId: next.cols[3]?.id ?? '', type: 'votes' });
  table.change('rewrite', { table: next });
  const after = table.document as BoardTable;
  expect([after.cols[0]?.id, after.cols[1]?.id, after.rows[0]?.id]).toEqual([before.cols[0]?.id, before.cols[1]?.id, before.rows[0]?.id]);
  // Bold and struck out come from the style set before, and the vote is there although the new
  // table had an empty cell for it. A "|" within a cell is escaped, as it would begin another
  // column.
  expect(markdownOf(after, table)).toBe(
    '| Name | Size | Price | Votes |\n| --- | ---: | ---: | --- |\n| ~~**Alder**~~ | 3 | 10 | 1 votes |\n| Elm\\|Oak | 4 | 20 |  |',
  );
});

test('what others have deleted in a table while the AI changed it stays gone', async () => {
  const { table, rows } = await open();
  // Remembers the table as the AI was told it. Without this, a row that is missing now couldn't be
  // told from one that the AI has added.
  const told = textsOf(table);
  const [names = [], ...all] = gridOfTable(table.document as BoardTable);
  const [row, field] = [table.document?.rows[0]?.id ?? '', table.document?.cols[1]?.id ?? ''];
  table.change('deleterow', { rowId: row });
  table.change('deletefield', { fieldId: field });
  // The answer still has Alder and the size, which are gone by now. Both have to stay away, while
  // Elm is new and comes in without its 4.
  const generatedboardtable = JSON.stringify({ fields: names.map((name) => ({ name })), rows: [...all, ['Elm', '4', 'new', 'No']] });
  changeTexts(table, told, () => table.sendGenText({ data: { generatedboardtable } }, true, told));
  expect(rows()).toEqual(['Name|State|Done', 'Birch|old|Yes', 'Cedar|new|', 'Durian|old|', 'Elm|new|No']);
});

test('what somebody writes while another changes the type of the field becomes a value of the new type, or is in the clipboard', async () => {
  const { table, rows, enterAt } = await open();
  const fieldId = table.document?.cols[0]?.id ?? '';
  await enterAt(0, 0);
  await userEvent.keyboard(' tree');
  // The type changes in the midst of the typing. The letters go on in the same text, and the whole
  // of it, "Alder tree house", becomes a choice.
  table.change('convertfield', { fieldId, type: 'select' });
  await userEvent.keyboard(' house{Enter}');
  await expect.poll(() => rows()[1]).toBe('Alder tree house|3.14159|new|');
  table.change('convertfield', { fieldId, type: 'text' });
  table.select({ type: 'cell', rowId: table.document?.rows[1]?.id ?? '', fieldId });
  table.write();
  await userEvent.keyboard(' bark');
  // By way of a tick to a number there is no place left for the words, so they are offered. The
  // message differs from the one further down, where the row itself is deleted.
  table.change('convertfield', { fieldId, type: 'checkbox' });
  table.change('convertfield', { fieldId, type: 'number' });
  await userEvent.keyboard(' too{Tab}');
  await expect.element(page.getByText('Somebody else has changed the type of this field.')).toBeVisible();
  table.select({ type: 'cell', rowId: table.document?.rows[0]?.id ?? '', fieldId });
  table.write();
  await userEvent.keyboard('12');
  table.change('deleterow', { rowId: table.document?.rows[0]?.id ?? '' });
  await expect.element(page.getByText('Somebody else has deleted this cell.')).toBeVisible();
});

// Each line has the text before, what the user has begun, what the user adds, what somebody else
// writes in between, and the result. Words of both are kept, the user's first: "Ada Lovelace" and
// "Grace" give "Ada Lovelace Grace". Two days or two quantities joined would mean nothing, so
// there the user's own stands: "12 kg" and not "12 kg 15 kg".
test.each([
  ['parts no words', '', 'Ada', ' Lovelace', 'Grace', 'Ada Lovelace Grace'],
  ['stands beside no day', '', '5.1.', '2027', '6.1.2027', '5.1.2027'],
  ['stands beside no quantity', '', '12', ' kg', '15 kg', '12 kg'],
  ['loses nothing beside the words', 'Call Ada', 'Tea', ' for us', 'Call Grace', 'Tea for us Call Grace'],
])(
  'what somebody else writes in the same cell meanwhile %s of the one who goes on there',
  async (_, before, begun, more, others, shown) => {
    const { table, rows, enterAt } = await open();
    const cell = { rowId: table.document?.rows[0]?.id ?? '', fieldId: table.document?.cols[0]?.id ?? '' };
    table.change('settext', { ...cell, text: before });
    await enterAt(0, 0);
    await userEvent.keyboard(`{Control>}a{/Control}${begun}`);
    // The beginning has to be stored before the other change comes, or the two wouldn't meet in
    // the cell.
    await expect.poll(() => rows()[1]).toBe(`${begun}|3.14159|new|`);
    // Comes as a change of somebody else, while the user's cursor is still in the cell.
    await othersChange(table, 'settext', { ...cell, text: others });
    await userEvent.keyboard(`${more}{Enter}`);
    await expect.poll(() => rows()[1]).toBe(`${shown}|3.14159|new|`);
  },
);

test('an undo brings a text back into a field that somebody else has given another type, or offers it', async () => {
  const { table, rows } = await open();
  const [fieldId, [first, second] = []] = [table.document?.cols[0]?.id ?? '', table.document?.rows.map(({ id }) => id)];
  table.change('settext', { rowId: first ?? '', fieldId, text: '12 kg' });
  table.change('settext', { rowId: first ?? '', fieldId, text: '13' });
  table.change('settext', { rowId: second ?? '', fieldId, text: '14' });
  // The names are numbers by now: 13 in the first row and 14 in the second. The change belongs to
  // somebody else, so the undos below skip it and take back the user's own texts.
  await othersChange(table, 'convertfield', { fieldId, type: 'number' });
  QZ_ChangeManager.execUndo();
  await expect.element(page.getByText('Somebody else has changed the type of this field.')).toBeVisible();
  // The first undo would bring back "Birch", which a number field can't hold. The word is kept in
  // the drawer, and the 14 stays.
  expect((await keptHere()).map(({ words }) => words)).toContain('Birch');
  QZ_ChangeManager.execUndo();
  // The second undo turns the 13 back into "12 kg", which fits as the number 12.
  expect(rows().slice(1, 3)).toEqual(['12|3.14159|new|', '14|12|old|Yes']);
});

// In Germany "1.200" is 1200; read with a decimal point it would be 1.2. The field changes its
// type while the text is still being written, so the conversion has to go by the user's locale
// too.
test('a number that is written as in the country of the user is the same in a field that becomes one of numbers meanwhile', async () => {
  tellLocale('de-DE');
  onTestFinished(() => tellLocale(''));
  const { table, rows, enterAt } = await open();
  const fieldId = table.document?.cols[0]?.id ?? '';
  await enterAt(0, 0);
  await userEvent.keyboard('{Control>}a{/Control}1.200');
  table.change('convertfield', { fieldId, type: 'number' });
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => rows()[1]).toBe('1200|3.14159|new|');
});

test('a cut takes no votes, and texts call somebody who has left as the board does', async () => {
  const { table } = await open();
  const [rowId = '', votes = '', person = ''] = [
    table.document?.rows[0]?.id,
    table.change('addfield', { type: 'votes' }),
    table.change('addfield', { type: 'person' }),
  ];
  table.setCell({ rowId, fieldId: votes }, ['ada']);
  table.setCell({ rowId, fieldId: person }, 'gone@example.com');
  // Returns what went into the clipboard and what is left in the cell.
  const cut = (fieldId: string) => {
    table.select({ type: 'cell', rowId, fieldId });
    const clipboardData = new DataTransfer();
    takeTableClipboard(table, new ClipboardEvent('cut', { clipboardData }));
    return [clipboardData.getData('text/plain'), table.valueAt({ rowId, fieldId })];
  };
  // The votes are copied as their count, 1, but stay in the cell. The person is cut, and as no
  // member has that id, the text is the part of it before the "@".
  expect([cut(votes), cut(person)]).toEqual([
    ['1', ['ada']],
    ['gone', undefined],
  ]);
});

const lastText = (cell: Element) => {
  const walker = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT);
  // When there is no further text, `currentNode` stays at the last one found, so the empty loop
  // ends on it. The cell must hold some text, or the cell itself would be returned.
  while (walker.nextNode());
  return walker.currentNode as Text;
};

test('a number that is wider than its column stays whole in one line, as does what a column comes to', async () => {
  const numbers = tableFromGrid([['Customer', 'Amount'], ...['123456789.25', '987654321.5', '7'].map((amount) => ['Ada', amount])]);
  Object.assign(numbers.cols[0] ?? {}, { w: 300 });
  // 70 pixels are too few for these amounts, so the column has to give them more room than its
  // stored width.
  Object.assign(numbers.cols[1] ?? {}, { w: 70, format: { style: 'currency', currency: 'EUR' }, summary: 'sum' });
  const { all } = await open(numbers);
  await document.fonts.ready;
  const texts = all('td:nth-child(2)').map((cell) => lastText(cell));
  // The last one is the sum, as its cell matches the same selector: 123,456,789.25 +
  // 987,654,321.50 + 7.00 = 1,111,111,117.75.
  expect(texts.map(({ data }) => data)).toEqual(['€123,456,789.25', '€987,654,321.50', '€7.00', '€1,111,111,117.75']);
  for (const text of texts) {
    const range = document.createRange();
    range.selectNodeContents(text);
    // There is one rectangle for each line, so a second would mean that the number was broken. The
    // one that there is has to lie within the sides of its cell.
    const [line, next] = range.getClientRects();
    const cell = text.parentElement?.closest('td')?.getBoundingClientRect();
    expect([next, (line?.left ?? 0) >= (cell?.left ?? 0), (line?.right ?? 0) <= (cell?.right ?? 0)]).toEqual([undefined, true, true]);
  }
});

test('of a long table only what lies near the view is drawn; it is as high as all its rows, and whoever scrolls or adds a row sees them', async () => {
  const words = ['Short', 'A much longer remark that needs a second line in its column, and perhaps a third one', ''];
  // The remarks differ in length, so the rows differ in height, and the height of the table can't
  // be had from one row times 1200.
  const lines = Array.from({ length: 1200 }, (_, row) => [`No. ${row}`, words[row % 3] ?? '', `${row}`]);
  const { editor, table, all } = await open(tableFromGrid([['Order', 'Remark', 'Amount'], ...lines]));
  const drawn = () => all('tr[data-row]').length;
  /** As in a picture, which has all of them. */
  const wholeHeight = () => {
    // A picture draws every row, which gives the true height to compare with. The table is drawn
    // again as usual before the value is returned, so the next checks see a few rows once more.
    const isPicture = vi.spyOn(table, 'isPicture', 'get').mockReturnValue(true);
    table.redraw();
    table.redrawNow();
    const { offsetHeight } = table.sheet as HTMLElement;
    expect(drawn()).toBe(table.document?.rows.length);
    isPicture.mockRestore();
    table.redraw();
    table.redrawNow();
    return offsetHeight;
  };
  await expect.poll(drawn).toBeLessThan(100);
  // In another font the names of the fields may need a second line.
  await document.fonts.ready;
  await expect.poll(() => table.height).toBe(wholeHeight());
  const numberAt = (row: number) => all('tr[data-row]').find(({ textContent }) => textContent?.includes(`No. ${row}`));
  expect([numberAt(0) !== undefined, numberAt(700)]).toEqual([true, undefined]);
  // Rows that are drawn no more leave nothing behind that the browser would have to go through.
  expect(table.sheet?.querySelector('tbody')?.childNodes.length).toBeLessThan(5 * drawn());
  editor.centerOn({ x: 300, y: table.y + table.height * (700 / 1200) });
  await expect.poll(() => numberAt(700)?.getBoundingClientRect().top).toBeGreaterThan(0);
  // Index 700 is the 701st row and so an odd one. What stands in for the rows above must not shift
  // this count, on which alternating rows depend.
  expect(numberAt(700)?.matches(':nth-child(odd)')).toBe(true);
  // Printing needs all 1200 rows at once. Afterwards few are drawn again: `closeTo(30, -2)`
  // accepts less than 50 to either side of 30.
  const printed = [true, false].map((isPrinted) => {
    table.followPrint(isPrinted);
    return drawn();
  });
  expect(printed).toEqual([1200, expect.closeTo(30, -2)]);
  const before = table.height;
  table.change('addrow', { at: 3 });
  // Checked without polling: the height has to include the new row at once, and the undo has to
  // return to exactly the old one.
  expect(table.height).toBe(wholeHeight());
  QZ_ChangeManager.execUndo();
  expect(table.height).toBe(before);
});

test('the small picture of a board has the first rows of a long table, and the room of all', async () => {
  const { table, all } = await open(tableFromGrid([['Order'], ...Array.from({ length: 2400 }, (_, row) => [`No. ${row}`])]));
  // The height is only worth comparing once the table has measured all its rows.
  await expect.poll(() => table.rows.isComplete).toBe(true);
  const { height } = table;
  vi.spyOn(table.editor, 'isThumbnail', 'get').mockReturnValue(true);
  // As it was stored before somebody added most of the rows.
  table.e2xml.setProperty('esize', { width: table.width, height: 300 });
  table.redraw();
  // A height within a tenth of the full one will do, as 1600 of the 2400 rows aren't drawn here.
  // It must not stay at the stored 300.
  await expect.poll(() => Math.abs(table.height / height - 1)).toBeLessThan(0.1);
  // The first 800 rows are drawn, and a single gap takes the room of the rest.
  expect([all('tr[data-row]').length, all('.boardtable-gap').length]).toEqual([800, 1]);
});

test('the name of a field stands above its cells, in whatever letters both are written', async () => {
  const line = ['شاي أخضر', '١٢٫٥٠', 'مدفوع', '2027-01-02', 'Tea'];
  const { table, all } = await open(tableFromGrid([['البند', 'المبلغ', 'الحالة', 'التاريخ', 'Name'], line, line, line, line]));
  const sides = (row: string) =>
    all(`${row} > *`).map((cell) => {
      // Measures the words and not their element, which may be as wide as the cell. More room to
      // the left of them than to the right means that they stand on the right.
      const words = document.createRange();
      words.selectNodeContents(cell.querySelector('span') ?? cell);
      const [inner, outer] = [words.getBoundingClientRect(), cell.getBoundingClientRect()];
      return inner.left - outer.left > outer.right - inner.right ? 'right' : 'left';
    });
  // The fourth name is in Arabic letters but stands on the left, as the dates below it do: the
  // cells decide and not the name.
  const natural = ['right', 'right', 'right', 'left', 'left'];
  await expect.poll(() => [sides('thead > tr'), sides('tbody > tr:first-child')]).toEqual([natural, natural]);
  const { cols = [], rows: [first] = [] } = table.document ?? {};
  // The side is worked out as well as drawn, and both have to agree, for the names (without a row)
  // and for the first row.
  expect([undefined, first].map((row) => cols.map((field) => shownSide(field, row)))).toEqual([natural, natural]);
  // A side that was chosen goes before the one that follows from the letters, for the name and the
  // cells alike.
  table.change('updatefield', { fieldId: table.document?.cols[0]?.id ?? '', field: { align: 'left' } });
  await expect.poll(() => [sides('thead > tr')[0], sides('tbody > tr:first-child')[0]]).toEqual(['left', 'left']);
});
