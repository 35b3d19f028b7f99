/*
 * Opens a page holding one spreadsheet and returns ways to look at its cells and to change its
 * text from outside. The given values pass through readSheet and sheetForm.write into the stored
 * text, which fromPeer later reads, changes and writes back whole.
 */
import { parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, sheetForm, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { QZ_Spreadsheet_ID } from '../powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { openPowerUp, storedPowerUp } from './open-power-up.ts';

/** Opens a page with one spreadsheet, for tests. */
export async function openSheet(sheet: Partial<Worksheet> = {}, role: 'Owner' | 'Reviewer' = 'Owner') {
  const stored = storedPowerUp('QZ_Spreadsheet_ID', 'spreadsheetData', sheetForm.write(readSheet(sheet)), { w: 886, h: 321 });
  const { editor, powerUp: spreadsheet, inside, all } = await openPowerUp<QZ_Spreadsheet_ID>(stored, role);
  /** Changes the sheet as a co-editor does: without an undo step. */
  const fromPeer = (change: (sheet: Worksheet) => unknown) => {
    const sheet = spreadsheet.readText(spreadsheet.spreadsheetData) as Worksheet;
    change(sheet);
    spreadsheet.spreadsheetData = sheetForm.write(sheet);
  };
  const cell = (id: string) => {
    // An id that can't be parsed leaves row and col undefined, so no cell matches and the result
    // is undefined.
    const { row, col } = parseCellId(id) ?? {};
    return all(`td[data-row="${row}"][data-col="${col}"]`)[0] as HTMLElement;
  };
  return { editor, spreadsheet, inside, all, fromPeer, cell };
}
