/*
 * Prints a sheet that was never drawn and reads its first row straight after the `beforeprint`
 * event. One sum over 4000 formulas shows that the calculation is complete by then, not just
 * begun.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { readSheet, sheetForm } from '#contract/powerups/spreadsheet.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { followPrinting } from '#editor/window/printing.ts';
import { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

test('cells that this window has never shown are printed with what their formulas come to', async () => {
  const { editor, pageOf } = await openTestEditor({ page: '<component type="Page" w="0" h="0"><settings></settings></component>' });
  editor.start();
  followPrinting(editor);
  const column = Object.fromEntries(Array.from({ length: 4000 }, (_, row) => [`E${row + 1}`, `=${row}+1`]));
  const spreadsheetData = sheetForm.write(readSheet({ data: { A1: '2', B1: '=A1*21', C1: '=SUM(E1:E4000)', ...column } }));
  const sheet = Object.assign(new QZ_Spreadsheet_ID(), { eid: 'k', cid: 'k', x: 60_000, spreadsheetData });
  pageOf('page').addComponent(sheet);
  // The cells are read in the same turn as the event, with no wait in between, so the modules that
  // calculate have to be loaded beforehand.
  await Promise.all([import('./formulas/Calculation.ts'), import('./formulas/values.ts')]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(sheet.isDrawn).toBe(false);
  dispatchEvent(new Event('beforeprint'));
  const cells = [...sheet.ground.querySelectorAll('tr[data-row="0"] td')].map(({ textContent }) => textContent);
  dispatchEvent(new Event('afterprint'));
  // A1 * 21 is 42, and the column holds 1 to 4000, so its sum is 4000 * 4001 / 2 = 8002000.
  expect(cells.slice(0, 3)).toEqual(['2', '42', '8002000']);
});
