/*
 * Drives the formula field of a sheet in a real browser, through the keys and clicks of a user.
 * Each test opens a sheet of its own with a few filled cells, writes a formula and then compares
 * the field, the shown cells and the stored document. Results are polled, since they may follow a
 * key or a co-editor's change only after a while.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { spreadsheetChanges } from '#contract/powerups/spreadsheet.ts';
import { openSheet } from '#editor/testing/open-sheet.ts';

test('a function is chosen by its first letters, a range is pointed at, and the sum follows each number', async () => {
  const { spreadsheet, cell } = await openSheet({ data: { A1: '1', A2: '2', A3: '3' } });
  spreadsheet.openEditor();
  await userEvent.click(cell('B1'));
  await userEvent.keyboard('=');
  const functions = page.getByRole('listbox', { name: 'Functions' });
  await expect.element(functions.getByRole('option')).toHaveLength(33);
  await userEvent.keyboard('su{Enter}');
  const field = page.getByRole('textbox', { name: 'Cell' });
  await expect.element(field).toHaveValue('=SUM');
  expect(functions.query()).toBeNull();
  await userEvent.keyboard('(');
  await userEvent.dragAndDrop(cell('A1'), cell('A3'));
  await expect.element(field).toHaveValue('=SUM(A1:A3');
  await expect.element(field).toHaveFocus();
  await expect.poll(() => getComputedStyle(cell('A2')).boxShadow).toContain('rgb(74, 134, 232)');
  await userEvent.keyboard(')+');
  await userEvent.click(cell('A1'));
  // A second click in a row takes the place of the reference that the first one wrote, so A1 is
  // gone from the text.
  await userEvent.click(cell('A2'));
  await expect.element(field).toHaveValue('=SUM(A1:A3)+A2');
  await userEvent.keyboard('{Enter}');
  // The range gives 1 + 2 + 3 = 6, and A2 adds 2 more.
  await expect.poll(() => cell('B1').textContent).toBe('8');
  await expect.poll(() => getComputedStyle(cell('A2')).boxShadow).toBe('none');
  await userEvent.click(cell('A1'));
  await userEvent.keyboard('10');
  // Enter has not been pressed yet: the sum already counts what is being typed, 10 + 2 + 3 + 2 =
  // 17.
  await expect.poll(() => cell('B1').textContent).toBe('17');
  await userEvent.keyboard('{Enter}');
  await userEvent.click(cell('B1'));
  // The toolbar too says where the sum stands.
  expect(spreadsheet.formatOfSelected.textAlign).toBe('right');
});

test('Escape closes the list before it gives up the text; a click after a whole formula leaves the cell', async () => {
  const { spreadsheet, cell } = await openSheet({ data: { A1: '1', B1: 'old' } });
  spreadsheet.openEditor();
  await userEvent.click(cell('B1'));
  await userEvent.keyboard('=a{Escape}');
  const field = page.getByRole('textbox', { name: 'Cell' });
  await expect.element(field).toHaveValue('=a');
  await userEvent.keyboard('1*2');
  // After "+" a click would add a reference, but "=a1*2" is complete, so this one ends the writing
  // and B1 shows 1 * 2.
  await userEvent.click(cell('A3'));
  await expect.poll(() => [cell('B1').textContent, field.query()]).toEqual(['2', null]);
  await userEvent.click(cell('B1'));
  // The first Escape only closes the list, the second drops "=a", and the earlier formula has to
  // be there again.
  await userEvent.keyboard('=a{Escape}{Escape}');
  await expect.poll(() => spreadsheet.document?.data.B1).toBe('=a1*2');
});

test('a formula that is being written names the same cells when a co-editor inserts a row', async () => {
  const { spreadsheet, cell, fromPeer } = await openSheet({ data: { A2: '5' } });
  spreadsheet.openEditor();
  await userEvent.click(cell('B3'));
  await userEvent.keyboard('=A2');
  await expect.poll(() => spreadsheet.document?.data.B3).toBe('=A2');
  // A row above all others moves the 5 to A3 and the cell being written to B4.
  fromPeer((sheet) => spreadsheetChanges.insertlines(sheet, { axis: 'rows', at: 0 }));
  await expect.element(page.getByRole('textbox', { name: 'Cell' })).toHaveValue('=A3');
  // What a co-editor writes in the same cell is no part of it.
  fromPeer((sheet) => spreadsheetChanges.setcells(sheet, { values: { B4: '=A3+A' } }));
  await userEvent.keyboard('+1{Enter}');
  await expect.poll(() => [spreadsheet.document?.data.B4, cell('B4').textContent]).toEqual(['=A3+1', '6']);
});
