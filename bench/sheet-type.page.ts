/*
 * Times typing into one cell of a full spreadsheet, letter by letter, against a plain textarea in
 * an HTML table with the same texts. Both are built once at import and share the typing routine,
 * which sums the time from each letter to its paint. The table lies over the whole window, so the
 * sides take turns in showing it.
 */
import { getCellRange } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, sheetForm } from '#contract/powerups/spreadsheet.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

const cells = getCellRange({ row: 0, col: 0 }, { row: 99, col: 25 });
const sheet = readSheet({ data: Object.fromEntries(cells.map((id) => [id, `Text ${id}`])), rows: 100, cols: 26 });
const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_Spreadsheet_ID" eid="k" cid="k" x="0" y="0" w="2686" h="2571"><settings>
  <property name="spreadsheetData" type="String">${sheetForm.write(sheet)}</property></settings></component></children></component>`);
editor.showBox({ x: 0, y: 0, width: 1216, height: 600 });
await editor.whenLoaded(60_000);
const spreadsheet = editor.page?.getComponentByCID('k') as unknown as QZ_Spreadsheet_ID;
spreadsheet.openEditor();
await painted();

const bare = Object.assign(document.createElement('div'), { style: 'position: fixed; inset: 0; overflow: hidden', hidden: true });
const table = bare.appendChild(document.createElement('table'));
for (let row = 0; row < 100; row++) {
  const line = table.insertRow();
  // Counts on the ids coming row by row, 26 to each: row 2 takes those from 52 to 77.
  for (const id of cells.slice(row * 26, row * 26 + 26)) line.insertCell().textContent = `Text ${id}`;
}
const bareField = document.createElement('textarea');
// The same cell that ours selects, row 3 and column 2 counted from 0. The field takes the place of
// its text.
table.rows[3]?.cells[2]?.replaceChildren(bareField);
document.body.append(bare);

/** Letter by letter, until each is painted. */
async function type(field: HTMLTextAreaElement): Promise<number> {
  // Both sides start from an empty field, so that a run does not write on after the text of the
  // one before.
  field.value = '';
  field.focus();
  let time = 0;
  for (const letter of 'A long remark on this')
    time += await elapsed(async () => {
      field.value += letter;
      // A value set by script raises no input event, so the editor would not hear of the letter
      // without this.
      field.dispatchEvent(new InputEvent('input', { bubbles: true, data: letter }));
      await painted();
    });
  return time;
}

/** Writing in a cell of a filled sheet of 100 by 26, each letter until it shows, against a bare field in a table of the same cells. */
export default {
  limit: 2,
  pairs: 5,
  ours: async () => {
    bare.hidden = true;
    spreadsheet.selection.selectCell({ row: 3, col: 2 });
    spreadsheet.enterEditMode();
    await painted();
    const time = await type(spreadsheet.ground.querySelector('textarea') as HTMLTextAreaElement);
    // Ends the writing outside the measured time, so that the next run enters the cell anew.
    spreadsheet.endWriting();
    return time;
  },
  bare: async () => {
    // A hidden field cannot take the focus, so the table has to show before the typing starts.
    bare.hidden = false;
    await painted();
    return type(bareField);
  },
} satisfies Benchmark;
