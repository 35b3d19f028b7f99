/*
 * Drives spreadsheets in a real browser page with keys, clicks, clipboard and pointer events, and
 * compares the stored text of the sheet with what its cells show. Each test opens its own sheet
 * through `openSheet`, whose `fromPeer` stands in for a co-editor who changes the same sheet.
 * Drawing and calculating may come after the key that causes them, so such results are polled,
 * while the stored document is often read at once. Several tests mix local typing, changes of
 * others and undo, and the order of these steps is what they are about.
 */
import '#styles/index.css';
// Pictures are drawn with these beside a spreadsheet's own.
import '#editor/canvas/sheets/stage.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { storeUnfinished } from '#common/unfinished.ts';
import { tellLocale } from '#contract/locale.ts';
import { sheetForm, spreadsheetChanges, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { changeTexts, textsOf } from '#editor/generating/changing.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { openSheet } from '#editor/testing/open-sheet.ts';

// Enter after Tab goes back to the column where the row was begun, so Food lands in A2 and not in
// B2.
test('a small budget is typed with Tab and Enter, and a co-editor’s new row moves what is written', async () => {
  const { spreadsheet, editor, cell, fromPeer } = await openSheet();
  await userEvent.dblClick(spreadsheet.element, { position: { x: 100, y: 60 } });
  await userEvent.keyboard('Rent{Tab}1200{Enter}Food{Tab}300');
  // Lines count from zero, so this row goes in below the first one while B2 is still being
  // written. The open cell becomes B3, and the 5 typed next has to join the 300 there, which gives
  // 3005.
  fromPeer((sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 1 }));
  await userEvent.keyboard('5{Enter}');
  await expect.poll(() => spreadsheet.document?.data).toEqual({ A1: 'Rent', B1: '1200', A3: 'Food', B3: '3005' });
  // One step for each of the four cells that were typed; the row of the co-editor adds none to
  // this user's undo.
  expect(editor.page?.undo).toHaveLength(4);
  expect(cell('A3').textContent).toBe('Food');
  expect(getComputedStyle(cell('A3')).fontFamily).toContain('Source Sans Pro');
});

test('prices, days and times that are typed in Germany count as they are meant, and stand as they were typed', async () => {
  tellLocale('de-DE');
  const { spreadsheet, cell } = await openSheet({ data: { B1: '1,300' }, cellFormats: { B2: 'currency' } });
  spreadsheet.openEditor();
  // The day comes first here, so 3/4/2027 is stored as 2027-04-03. The sum takes in 7.5 and 1200
  // but neither the date nor the time: 1207.5 * 1.5 = 1811.25.
  await userEvent.keyboard('7,50{Enter}1.200{Enter}3/4/2027{Enter}17:00{Enter}=SUM(A1:A4)*1,5{Enter}');
  await expect.poll(() => cell('A5').textContent).toBe('1811.25');
  expect(spreadsheet.document?.data).toMatchObject({ A1: '7,50', A2: '1200', A3: '2027-04-03', A4: '17:00' });
  expect([cell('A1').textContent, cell('A3').textContent]).toEqual(['7,50', '03/04/2027']);
  expect(getComputedStyle(cell('A1')).textAlign).toBe('right');
  // Whoever goes on with a number of others means it as they did, and who only looks changes nothing.
  await userEvent.click(cell('B1'));
  // The first two Enters open B1 and leave it again unchanged, which must not rewrite its 1,300.
  // The arrows then lead from B3 back to B1, where 1,400 stays as typed because the number before
  // it was written with such a comma, although the locale is German.
  await userEvent.keyboard('{Enter}{Enter}12,50{Enter}{ArrowUp}{ArrowUp}1,400{Enter}');
  await expect.poll(() => cell('B2').textContent).toBe('$12.50');
  expect(spreadsheet.document?.data).toMatchObject({ B1: '1,400', B2: '12,50' });
  tellLocale('');
});

// Both rows calculate 0.85 * 1.42 = 1.207, and a thousand times that is 1207. No locale is set
// here: the way in which the numbers of the sheet are written decides between comma and point in
// the results.
test.each([
  ['0,85', '1,42', '1,207', '€1.207,00'],
  ['0.85', '1.42', '1.207', '€1,207.00'],
])('beside %s and %s a result reads as %s, and a price as %s', async (one, other, result, price) => {
  const { cell } = await openSheet({
    data: { A1: one, A2: other, A3: '=A1*A2', A4: '=A3*1000', A5: '1.5 to 2', A6: '=A4&""' },
    cellFormats: { A4: 'currency', A5: 'currency' },
    cellFormatOptions: { A4: { currency: 'EUR' } },
  });
  // A5 has a currency format but holds words, so it is shown untouched. A6 joins the number to a
  // text and gets the bare 1207, without the separators and the sign that A4 has from its format.
  await expect.poll(() => ['A3', 'A4', 'A5', 'A6'].map((id) => cell(id).textContent)).toEqual([result, price, '1.5 to 2', '1207']);
});

// Both start from the same ten rows. Ada's keys add rows 11 and 12, Grace's add row 11. Merged,
// the sheet has 12 rows and not 13, since the row 11 of both counts as one.
test('two people who press Enter in the last row at once go on in the same new one', async () => {
  const write = async (keys: string) => {
    const { spreadsheet } = await openSheet({ data: { A10: 'Rent' }, rows: 10 });
    const first = spreadsheet.spreadsheetData;
    spreadsheet.openEditor();
    await userEvent.keyboard(`{Control>}{ArrowDown}{/Control}${keys}`);
    return { spreadsheet, first, last: spreadsheet.spreadsheetData };
  };
  const ada = await write('{Enter} in May{Enter}Food{Enter}');
  const grace = await write('{Tab}900{Enter}');
  // The sheet from before either wrote is the common ground, against which the two results are
  // compared. Ada's copy serves for both, as the two sheets were opened with the same data.
  const merged = mergeProperty(grace.spreadsheet, 'spreadsheetData', ada.first, ada.last, grace.last);
  expect(grace.spreadsheet.readText(merged)).toMatchObject({ rows: 12, data: { A10: 'Rent in May', B10: '900', A11: 'Food' } });
});

// Words of both are joined, also where the cell was empty before. A number is not put together
// from two: 1200 with a 0 typed behind it becomes 12000, whatever the other has written. Escape
// gives up only what was typed here.
test.each([
  ['Rent', ' in May', 'Rent and power', '{Enter}', 'Rent in May and power'],
  ['', 'Food', 'Travel', '{Enter}', 'Food Travel'],
  ['', 'Food', 'Travel', '{Escape}', 'Travel'],
  ['1200', '0', '1300', '{Enter}', '12000'],
  // A user who closes the window is still in the cell.
  ['Rent', ' in May', 'Rent and power', '', 'Rent in May and power'],
])('who writes in "%s" loses no word when a co-editor does so too', async (first, typed, theirs, key, last) => {
  const { spreadsheet, fromPeer } = await openSheet({ data: { A1: first } });
  spreadsheet.openEditor();
  // Enter opens the cell with its content and the caret behind it, so the typed letters are added.
  // Typing without it would replace the content.
  await userEvent.keyboard(`{Enter}${typed}`);
  fromPeer((sheet) => spreadsheetChanges.setcells(sheet, { values: { A1: theirs } }));
  // With no key to finish the cell, `storeUnfinished` has to write what is still in the field.
  await (key ? userEvent.keyboard(key) : storeUnfinished());
  expect(spreadsheet.document?.data.A1).toBe(last);
});

/**
 * A cell that was emptied may stay in the data with an empty text. Leaving such cells out makes
 * the comparison independent of whether an empty cell is stored or absent.
 */
const filled = (all: Worksheet['data'] = {}) => Object.fromEntries(Object.entries(all).filter(([, value]) => value !== ''));

test('what the toolbar does goes to all selected cells, and shows as the selected one has it', async () => {
  const { spreadsheet, editor, cell } = await openSheet({
    data: { A1: 'Item', B1: 'Cost', A2: 'A long remark that wraps here', B2: '1200', B3: '300', C2: '0049151' },
  });
  editor.showQuickSettings = true;
  spreadsheet.openEditor();
  await userEvent.click(cell('B2'));
  // The selection is now B2 and B3. B2 stays the selected cell whose state the toolbar shows,
  // while Bold and the format go to both.
  await userEvent.keyboard('{Shift>}{ArrowDown}{/Shift}');
  const tool = (name: string) => page.getByRole('toolbar', { name: 'Quick settings' }).getByRole('button', { name, exact: true });
  await tool('Bold').click();
  await expect.element(tool('Bold')).toHaveAttribute('aria-pressed', 'true');
  await tool('Number format').click();
  await page.getByRole('dialog').getByRole('combobox', { name: 'Format' }).selectOptions('currency');
  await expect.poll(() => [cell('B2'), cell('B3')].map(({ textContent }) => textContent)).toEqual(['$1,200.00', '$300.00']);
  const decimals = page.getByRole('dialog').getByRole('spinbutton', { name: 'Decimals' });
  for (const [typed, shown] of [
    ['0', '$300'],
    // An empty field stands for two.
    ['', '$300.00'],
  ] as const) {
    await decimals.fill(typed);
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => cell('B3').textContent).toBe(shown);
  }
  await userEvent.keyboard('{Escape}');
  await userEvent.click(cell('C2'));
  await tool('Number format').click();
  await page.getByRole('dialog').getByRole('combobox', { name: 'Format' }).selectOptions('number');
  // The digits in C2 begin with zeros, as a phone number may. A number format must neither drop
  // these from what is shown nor touch the stored text.
  expect([cell('C2').textContent, spreadsheet.document?.data.C2]).toEqual(['0049151', '0049151']);
  await userEvent.keyboard('{Escape}');
  const { height } = spreadsheet;
  await page.getByText('A long remark').click();
  await tool('Wrap text').click();
  // The column keeps its width, so the wrapped remark needs more lines, and the component grows
  // with its row. Clearing the format has to give back exactly the height from before.
  await expect.poll(() => spreadsheet.height).toBeGreaterThan(height + 10);
  await tool('Clear format').click();
  await expect.poll(() => spreadsheet.height).toBe(height);
  // After a click on a tool the first letter is for the cell too.
  await userEvent.keyboard('=B3*2{Enter}');
  expect(spreadsheet.document?.data.A2).toBe('=B3*2');
});

test('cells are copied, cut and pasted with their formats, also from another program, and the sheet grows for them', async () => {
  const { spreadsheet, inside, cell } = await openSheet({
    data: { A1: '1', A2: '2', B1: '=A1*$A$2', B2: 'x' },
    cellFormats: { A1: 'percentage' },
    rows: 4,
    cols: 3,
  });
  // These events carry a clipboard of their own and never reach that of the system. For a copy or
  // a cut, the returned text is what the sheet has put there.
  const clipboard = (type: 'copy' | 'cut' | 'paste', text = '') => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  };
  spreadsheet.openEditor();
  await userEvent.click(cell('A1'));
  await userEvent.click(cell('B1'), { modifiers: ['Shift'] });
  const copied = clipboard('copy');
  await userEvent.click(cell('A4'));
  clipboard('paste', copied);
  const { data, cellFormats } = spreadsheet.document ?? {};
  // The text holds only shown values, so the formula and the format in row 4 can't come from it;
  // the sheet has to recognise its own copy. Three rows further down, A1 in the formula becomes
  // A4, while $A$2 stays.
  expect([copied, data?.B4, cellFormats?.A4]).toEqual(['1.00%\t2', '=A4*$A$2', 'percentage']);
  await userEvent.click(cell('B2'));
  clipboard('cut');
  await expect.element(inside.getByRole('status')).toHaveTextContent('Cut');
  await userEvent.click(cell('C4'));
  // Text from elsewhere must win over the cells just cut. It has three rows, the middle one empty,
  // and two columns; the quotes around the name go and the doubled ones become single. From C4 it
  // reaches D6, so a sheet of 4 rows and 3 columns grows to 6 and 4.
  clipboard('paste', 'Name\tTown\r\n\r\n"Ada ""A"""\tLondon, GB\r\n');
  const sheet = spreadsheet.document;
  const before = { A1: '1', A2: '2', B1: '=A1*$A$2', A4: '1', B4: '=A4*$A$2' };
  // B2 is missing although other text was pasted: cells leave the sheet with the cut itself and
  // don't wait for the paste.
  expect(filled(sheet?.data)).toEqual({ ...before, C4: 'Name', D4: 'Town', C6: 'Ada "A"', D6: 'London, GB' });
  expect([sheet?.rows, sheet?.cols]).toEqual([6, 4]);
});

test('results are copied as CSV also where the browser refuses the first way to the clipboard', async () => {
  const { spreadsheet } = await openSheet({ data: { A1: '1', B1: '=A1*2' }, rows: 1, cols: 2 });
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'));
  const copied: string[] = [];
  // The older way copies whatever is selected on the page, so the selection at this moment is what
  // would be copied. `push` returns the new length, which makes the result true, as after a copy
  // that worked.
  vi.spyOn(document, 'execCommand').mockImplementation(() => copied.push(getSelection()?.toString() ?? '') > 0);
  onTestFinished(() => void vi.restoreAllMocks());
  await spreadsheet.exports['Copy as CSV']();
  expect(copied).toEqual(['1,2\n']);
});

test('cells that are pasted where somebody has just opened an empty one go into the sheet', async () => {
  const { spreadsheet, cell } = await openSheet({ data: { A1: 'x' } });
  spreadsheet.openEditor();
  await userEvent.dblClick(cell('B2'));
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Tea\t7,50\nRent\t900\n');
  // The event goes to the field of the open cell, which would by itself take the whole text into
  // B2. Tabs and line breaks have to spread it over B2 to C3 instead, and the line break at the
  // end adds no row.
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(() => filled(spreadsheet.document?.data)).toEqual({ A1: 'x', B2: 'Tea', C2: '7,50', B3: 'Rent', C3: '900' });
});

test('a sheet of a fixed size draws what is in sight, and the keys bring the rest there', async () => {
  const { spreadsheet, all, cell } = await openSheet({ data: { A1: 'First', A900: 'Last' }, rows: 900, cols: 40 });
  // The component does not grow to hold so many cells.
  expect([spreadsheet.autoSize, spreadsheet.width]).toEqual([true, 886]);
  spreadsheet.autoSize = false;
  Object.assign(spreadsheet, { width: 600, height: 300 });
  spreadsheet.openEditor();
  await expect.poll(() => all('td').length).toBeLessThan(1000);
  await userEvent.keyboard('{Control>}{ArrowDown}{/Control}');
  await expect.poll(() => cell('A900')?.textContent).toBe('Last');
  await userEvent.keyboard('Late{Enter}');
  // Row 900 was the last, so Enter there goes on in a new row 901.
  expect([spreadsheet.document?.data.A900, spreadsheet.selection.cells]).toEqual(['Late', ['A901']]);
});

test('a long text in the last column stays in sight, and the table where it is', async () => {
  const { spreadsheet, editor, all, cell } = await openSheet();
  spreadsheet.openEditor();
  await userEvent.click(cell('H2'));
  const { right } = cell('H2').getBoundingClientRect();
  await userEvent.keyboard('A long remark that is wider than the column in which it stands, and goes on');
  const field = all('.sheet-field')[0]?.getBoundingClientRect();
  // The cell has not moved, so nothing was scrolled to make room. The field ends one pixel inside
  // the cell's right edge and can therefore only have grown to the left, to more than twice the
  // 100 pixels of the column.
  expect([cell('H2').getBoundingClientRect().right, Math.round(field?.right ?? 0)]).toEqual([right, Math.round(right) - 1]);
  expect(field?.width).toBeGreaterThan(200);
  // The heads stay in place, too, when the page is scrolled.
  editor.zoomTo(3);
  editor.showBox({ x: 500, y: 200, width: 100, height: 100 });
  const [head, table] = ['thead th', '.sheet-table'].map((selector) => all(selector)[0]?.getBoundingClientRect());
  expect([head?.top, head?.left]).toEqual([table?.top, table?.left]);
});

/**
 * Measures the words themselves, since the box of the cell is as wide as its column however far
 * the text runs out of it.
 */
function endOfWords(cell: HTMLElement): number {
  const words = new Range();
  words.selectNodeContents(cell);
  return words.getBoundingClientRect().right;
}

test('a text without room ends where the next cell holds something, and no other cell is cut, which would slow the board down', async () => {
  const long = 'Ask the pilot team again in May';
  const { cell } = await openSheet({ data: { A1: long, B1: 'Done', A2: long, A3: 'Open', A4: 'Rent', B4: '1200' } });
  await expect.poll(() => endOfWords(cell('A1'))).toBeLessThan(cell('A1').getBoundingClientRect().right);
  expect(getComputedStyle(cell('A1'), '::before').content).toContain('…');
  // It runs over free cells as far as these go.
  expect(getComputedStyle(cell('A2'))).toMatchObject({ overflowX: 'visible', clipPath: expect.stringContaining('inset') });
  // Only cells whose text runs over free neighbours may be clipped. A1 is in the list as well: its
  // text is shortened with the dots in `::before`, not by cutting the cell.
  const isCut = ({ overflow, clipPath }: CSSStyleDeclaration) => overflow !== 'visible' || clipPath !== 'none';
  expect(['A1', 'A3', 'A4', 'B4', 'C4'].filter((id) => isCut(getComputedStyle(cell(id))))).toEqual([]);
});

test('words that run from the right end within their cell, too', async () => {
  const { cell } = await openSheet({ data: { A1: 'متى يغادرون في الخطوة الثانية من الطريق', B1: 'Done' } });
  const isCut = () => getComputedStyle(cell('A1'), '::before').content.includes('…');
  await expect.poll(isCut).toBe(true);
  const words = new Range();
  words.selectNodeContents(cell('A1'));
  // Such words begin at the right edge and run to the left, so their left end is the one that must
  // stay inside.
  expect(words.getBoundingClientRect().left).toBeGreaterThan(cell('A1').getBoundingClientRect().left);
});

test('a Reviewer selects cells and changes none', async () => {
  const { spreadsheet, cell } = await openSheet({ data: { A1: 'Fixed' } }, 'Reviewer');
  await userEvent.click(cell('A1'));
  await userEvent.click(cell('A1'));
  await userEvent.keyboard('Other{Enter}{Delete}{ArrowDown}');
  // Neither Enter nor the letters open a cell, so the one step of the selection, from A1 to A2,
  // comes from the arrow key.
  expect([spreadsheet.selection.cells, spreadsheet.document?.data]).toEqual([['A2'], { A1: 'Fixed' }]);
});

test('what the AI changes keeps its sizes, and stands in its own row where a co-editor inserts one meanwhile', async () => {
  const { spreadsheet, fromPeer } = await openSheet({ data: { A1: 'Beer', A2: 'Sum' }, columnWidths: { 0: 200 } });
  // Taken before anything is typed, this is the state that the AI's answer is later compared with.
  // Only so can its changes be told from those of this user and of the co-editor.
  const told = textsOf(spreadsheet);
  await userEvent.dblClick(spreadsheet.element, { position: { x: 100, y: 60 } });
  await userEvent.keyboard('Cold');
  const changed = spreadsheet.readText(spreadsheet.spreadsheetData) as Worksheet;
  spreadsheetChanges.insertlines(changed, { axis: 'rows', at: 1 });
  spreadsheetChanges.setcells(changed, { values: { A2: 'Water' } });
  fromPeer((sheet) => {
    spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 0 });
    spreadsheetChanges.setcells(sheet, { values: { A1: 'Drinks' } });
  });
  changeTexts(spreadsheet, told, () => spreadsheet.sendGenText({ data: { generatedtext: JSON.stringify(changed) } }, true, told));
  // Whoever writes in a cell goes on there.
  await userEvent.keyboard(' beer{Enter}');
  // The AI put Water below the first row, and the co-editor put Drinks above it. Each keeps its
  // place relative to Beer, whose cell moves to A2 with the field still open, so that "Cold" and "
  // beer" end up in one cell.
  expect(spreadsheet.document).toMatchObject({
    data: { A1: 'Drinks', A2: 'Cold beer', A3: 'Water', A4: 'Sum' },
    columnWidths: { 0: 200 },
  });
});

test('the AI’s sheet takes the place of this one, in one step; what is no sheet changes nothing', async () => {
  const { spreadsheet, editor, cell } = await openSheet({ data: { A1: 'Old' }, columnWidths: { 0: 200 } });
  const { spreadsheetData: before } = spreadsheet;
  // The first is no complete JSON, the second a sheet without rows. Both are refused before
  // anything is written, so the stored text stays the very same.
  for (const generatedtext of ['{', { data: {}, rows: 0, cols: 2 }]) {
    expect(spreadsheet.sendGenText({ data: { generatedtext } })).toBe(false);
    expect(spreadsheet.spreadsheetData).toBe(before);
  }
  // The colour carries a second declaration with it. It is not taken over: the text becomes white,
  // which can be read on navy, and `position` stays empty.
  const style = { color: 'red; position: fixed', backgroundColor: 'navy' };
  const sheet = { data: { A1: 'New', B1: 3 }, formulas: { A2: '=B1' }, formatting: { A1: style }, rows: 4, cols: 5, rowHeights: { 0: 99 } };
  spreadsheet.sendGenText({ data: { generatedtext: JSON.stringify(sheet) } });
  // The list is compared in order, too. Neither the old column width nor the row height in the
  // answer is kept, as no sizes are among the names; the undo below has to bring the old width
  // back.
  expect(Object.keys(sheetForm.read(spreadsheet.spreadsheetData) as object)).toEqual([
    'data',
    'formulas',
    'formatting',
    'cellFormats',
    'cellFormatOptions',
    'rows',
    'cols',
  ]);
  await expect.poll(() => [cell('A1'), cell('B1'), cell('A2')].map(({ textContent }) => textContent)).toEqual(['New', '3', '3']);
  expect([cell('A1').style.color, cell('A1').style.backgroundColor, cell('A1').style.position]).toEqual(['white', 'navy', '']);
  expect(editor.page?.undo).toHaveLength(1);
  QZ_ChangeManager.execUndo();
  expect(spreadsheet.document?.data).toEqual({ A1: 'Old' });
  expect(spreadsheet.document?.columnWidths).toEqual({ 0: 200 });
});

test('formulas show their results, which follow each letter that is written', async () => {
  const { spreadsheet, editor, cell } = await openSheet({
    data: { A1: '2', A2: '3', A3: '=A1+A2', A4: '=0.1+0.2', A5: '=A5' },
    cellFormats: { A3: 'currency' },
  });
  // 0.1 + 0.2 is slightly more than 0.3 in floating point, and the cell must not show that. A5
  // refers to itself and gets an error whose title names the cell.
  await expect.poll(() => [cell('A3'), cell('A4'), cell('A5')].map(({ textContent }) => textContent)).toEqual(['$5.00', '0.3', '#CIRCLE!']);
  expect(cell('A5').title).toContain('A5');
  spreadsheet.openEditor();
  // The first digit replaces the 2 in A1, so A3 goes from 2 + 3 to 10 + 3 and then 100 + 3, all
  // before the cell is finished. Escape has to take the results back along with the digits.
  await userEvent.keyboard('10');
  await expect.poll(() => cell('A3').textContent).toBe('$13.00');
  await userEvent.keyboard('0');
  await expect.poll(() => cell('A3').textContent).toBe('$103.00');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => cell('A3').textContent).toBe('$5.00');
  expect(editor.page?.undo.length).toBeLessThan(2);
});

test('a column is pulled wider and the sheet with it, rows change places by keys, and Ctrl with the wheel zooms the page', async () => {
  const { spreadsheet, editor, all } = await openSheet({ data: { A1: 'x', B1: 'y' } });
  spreadsheet.openEditor();
  const [edge] = all('th[data-col="0"] .sheet-edge');
  const { x = 0, y = 0 } = edge?.getBoundingClientRect() ?? {};
  // A drag begins on the edge but goes on at the window, so that it continues where the pointer
  // leaves the narrow edge.
  const point = (type: string, by: number, target: EventTarget = window) =>
    target.dispatchEvent(new PointerEvent(type, { clientX: x + 3 + by, clientY: y + 5, bubbles: true }));
  point('pointerdown', 0, edge);
  for (const by of [20, 50]) point('pointermove', by);
  point('pointerup', 50);
  // The column grows from 100 to 150 and the component by the same 50, from 886 to 936. Both moves
  // count as one step, so a single undo below restores the two sizes together.
  await expect.poll(() => [spreadsheet.document?.columnWidths, spreadsheet.width]).toEqual([{ 0: 150 }, 936]);
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => [spreadsheet.document?.columnWidths, spreadsheet.width]).toEqual([{}, 886]);
  // Alt with the arrow moves the first row below the second, and the selection goes with it. Ctrl
  // with Enter then adds a row beneath, which leaves the data in row 2 and makes 11 rows of 10.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}{Control>}{Enter}{/Control}');
  await expect.poll(() => [spreadsheet.document?.data, spreadsheet.document?.rows]).toEqual([{ A2: 'x', B2: 'y' }, 11]);
  all('td')[3]?.dispatchEvent(new WheelEvent('wheel', { deltaY: -100, ctrlKey: true, bubbles: true, cancelable: true }));
  await expect.poll(() => editor.SCALE).toBeGreaterThan(1);
});

// An undo takes back only what is still one's own. With 6.50, then 7, then 77 from the co-editor,
// it must neither restore 6.50 nor mix the numbers, and where the cell did not exist before it
// must not delete what stands there now.
test.each([
  ['another value', 'Tea', 'Coffee', 'Milk'],
  ['another number', '6.50', '7', '77'],
  ['nothing', 'Tea', '', 'Milk'],
  ['the first value', undefined, '7', '77'],
])('an undo of %s in a cell leaves what somebody else has written there since', async (_, before, mine, theirs) => {
  const { spreadsheet, fromPeer } = await openSheet({ data: before === undefined ? {} : { A1: before }, rows: 4, cols: 4 });
  const write = (value: string) => (sheet: Worksheet) => spreadsheetChanges.setcells(sheet, { values: { A1: value } });
  spreadsheet.change('setcells', { values: { A1: mine } });
  fromPeer(write(theirs));
  QZ_ChangeManager.execUndo();
  expect(spreadsheet.document?.data.A1).toBe(theirs);
});

test('where nobody can read it, strokes stand for the words of a sheet, until somebody comes near, works in it or changes it', async () => {
  const words = 'What the pilot team said of it';
  const { editor, spreadsheet, fromPeer } = await openSheet({ data: { A1: words, B2: '12' }, formatting: { A1: { textWrap: true } } });
  editor.start();
  // Tells whether there are cells and whether there are strokes, in this order, to be compared
  // with the two pairs below.
  const look = () => ['td', 'svg.sheet-afar'].map((shown) => spreadsheet.element.querySelector(shown) !== null);
  const [cells, distant] = [
    [true, false],
    [false, true],
  ];
  // Brings the sheet back freshly drawn at a small zoom. It has to be out of sight until its
  // drawing is dropped, since cells that are already there stay when one only zooms out. The jump
  // without animation makes sure that the view is at the top before the sheet is moved away.
  const leave = async () => {
    editor.zoomTo(1);
    editor.canvas.holder.scrollTo({ top: 0, left: 0, behavior: 'instant' });
    spreadsheet.y = 30_000;
    await expect.poll(() => spreadsheet.isDrawn).toBe(false);
    editor.zoomTo(0.1);
    spreadsheet.y = 0;
    await expect.poll(() => spreadsheet.isDrawn).toBe(true);
  };
  expect(look()).toEqual(cells);
  editor.zoomTo(0.1);
  await expect.poll(() => editor.page?.isBehind).toBe(false);
  // What is there is not made anew.
  expect(look()).toEqual(cells);
  const { height } = spreadsheet;

  await leave();
  // The strokes must not change the size of the component, or its surroundings would shift when
  // somebody comes near.
  expect([look(), spreadsheet.height]).toEqual([distant, height]);
  editor.zoomTo(1);
  await expect.poll(look).toEqual(cells);

  await leave();
  expect(look()).toEqual(distant);
  spreadsheet.openEditor();
  expect(look()).toEqual(cells);
  spreadsheet.closeEditor();

  // Large letters can be read from there.
  spreadsheet.fontSize = 60;
  await leave();
  expect(look()).toEqual(cells);
  spreadsheet.fontSize = 14;

  await leave();
  expect(look()).toEqual(distant);
  // The size follows what is written.
  fromPeer((sheet) => spreadsheetChanges.setcells(sheet, { values: { A1: `${words} `.repeat(9) } }));
  // The text in A1 wraps, so nine times the words need more lines. The zoom is still 0.1, so it is
  // the change alone that brings the cells back, and with them the new height.
  await expect.poll(() => [look(), spreadsheet.height > height]).toEqual([cells, true]);
});
