/*
 * Opens a stored spreadsheet in the editor, types into it as a user would, and lets another
 * person's change come in while a cell is still being written. The helper hands back ways to reach
 * the component and its cells, so that the test can compare the stored data, the undo steps and
 * what the grid shows.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { changes, readSheet, type Sheet, sheetForm } from '../../../../../../contract/powerups/spreadsheet.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

async function open(sheet: Partial<Sheet> = {}, role: 'Owner' | 'Reviewer' = 'Owner') {
  const stored = storedPowerUp('QZ_Spreadsheet_ID', 'spreadsheetData', sheetForm.write(readSheet(sheet)), { w: 886, h: 321 });
  const { editor, powerUp: spreadsheet, inside, all } = await openPowerUp<QZ_Spreadsheet_ID>(stored, role);
  /** As a co-editor's change arrives: without an undo step. */
  const fromPeer = (change: (sheet: Sheet) => unknown) => {
    const sheet = spreadsheet.readText(spreadsheet.spreadsheetData) as Sheet;
    change(sheet);
    spreadsheet.spreadsheetData = sheetForm.write(sheet);
  };
  const cell = (id: string) => inside.getByRole('grid').element().querySelector(`[data-cell="${id}"]`) as HTMLElement;
  return { editor, spreadsheet, inside, all, fromPeer, cell };
}

test('a small budget is typed with Tab and Enter, and a co-editor’s new row moves what is written', async () => {
  const { spreadsheet, editor, cell, fromPeer } = await open();
  await userEvent.dblClick(spreadsheet.element, { position: { x: 100, y: 60 } });
  await userEvent.keyboard('Rent{Tab}1200{Enter}Food{Tab}300');
  // The row goes in between rows 1 and 2 while B2 holds an unfinished 300, so that cell becomes B3
  // and the 5 typed next makes it 3005.
  fromPeer((sheet) => changes.insertlines(sheet, { axis: 'rows', at: 1 }));
  await userEvent.keyboard('5{Enter}');
  await expect.poll(() => spreadsheet.document?.data).toEqual({ A1: 'Rent', B1: '1200', A3: 'Food', B3: '3005' });
  // Rent, 1200, Food and 3005 make one step each, and the inserted row makes none.
  expect(editor.page?.undo).toHaveLength(4);
  expect(cell('A3').textContent).toBe('Food');
});
