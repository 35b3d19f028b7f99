import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, sheetForm } from '#contract/powerups/spreadsheet.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { loadPage } from '#editor/model/saved/load-page.ts';
import { applyChange } from '#editor/model/sharing/apply-change.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

/** An order in each row, with its sum, and the sum of all beside the first. */
function sheetOf(cid: string, rows: number): string {
  const cells = Array.from({ length: rows }, (_, row) => {
    const texts = [
      `Customer ${row}`,
      `${(row * 37) % 900}.50`,
      String(row % 12),
      `=B${row + 1}*C${row + 1}`,
      'May 2026',
      row % 3 ? 'open' : 'paid',
    ];
    return texts.map((text, col) => [getCellId(row, col), text]);
  });
  const sheet = readSheet({ data: { ...Object.fromEntries(cells.flat()), H1: `=SUM(D1:D${rows})` }, rows, cols: 8 });
  return `<component type="QZ_Spreadsheet_ID" eid="${cid}" cid="${cid}" x="0" y="0" w="886" h="521"><settings>
    <property name="autoSize" type="boolean">false</property>
    <property name="spreadsheetData" type="String">${sheetForm.write(sheet)}</property></settings></component>`;
}

const sheets = sheetOf('large', amount(10_000, 500)) + sheetOf('small', 100);
const page = `<component type="Page" w="0" h="0"><settings></settings><children>${sheets}</children></component>`;
const theirs = new QZ_Page();
await loadPage(theirs, page);
const editor = await openEditor();
await editor.show(page);
editor.showBox({ x: 0, y: 0, width: 1216, height: 600 });
await editor.whenLoaded(60_000);
const sent: string[] = [];
Object.assign(qz_main, { rtc: { changeSync: (change: object) => sent.push(JSON.stringify(change)) } });
let price = 100;

/** Writes a price, until it and the sums show, and a co-editor has it too. */
async function write(cid: string): Promise<number> {
  const spreadsheet = editor.page?.getComponentByCID(cid) as unknown as QZ_Spreadsheet_ID;
  spreadsheet.openEditor();
  await painted();
  return elapsed(async () => {
    spreadsheet.selection.selectCell({ row: 3, col: 1 });
    spreadsheet.enterEditMode(true);
    const field = spreadsheet.ground.querySelector('textarea') as HTMLTextAreaElement;
    field.value = `${price++}.50`;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    spreadsheet.endWriting();
    for (const change of sent.splice(0)) await applyChange(theirs, JSON.parse(change));
    await painted();
  }, 5);
}

/** A cell of a table of ten thousand rows against one of a hundred. */
export default { limit: 2.5, pairs: 5, ours: () => write('large'), bare: () => write('small') } satisfies Benchmark;
