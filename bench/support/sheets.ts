import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, sheetForm } from '#contract/powerups/spreadsheet.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { loadPage } from '#editor/model/saved/load-page.ts';
import { applyChange } from '#editor/model/sharing/apply-change.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { openEditor, painted, until } from './editor.ts';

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

/** A page with sheets of orders, and the same page in the window of a co-editor. */
export async function openSheets(rows: Readonly<Record<string, number>>) {
  const sheets = Object.entries(rows).map(([cid, count]) => sheetOf(cid, count));
  const page = `<component type="Page" w="0" h="0"><settings></settings><children>${sheets.join('')}</children></component>`;
  const theirs = new QZ_Page();
  await loadPage(theirs, page);
  const editor = await openEditor();
  await editor.show(page);
  editor.showBox({ x: 0, y: 0, width: 1216, height: 600 });
  await editor.whenLoaded(60_000);
  const sent: string[] = [];
  Object.assign(qz_main, { rtc: { changeSync: (change: object) => sent.push(JSON.stringify(change)) } });
  return {
    async enter(cid: string): Promise<QZ_Spreadsheet_ID> {
      const spreadsheet = editor.page?.getComponentByCID(cid) as unknown as QZ_Spreadsheet_ID;
      spreadsheet.openEditor();
      await painted();
      return spreadsheet;
    },
    /**
     * Until what was done shows, and the co-editor has it too: a large sheet works it out in turns before it sends it. The service leaves out
     * the text where the patch suffices.
     */
    async share(): Promise<void> {
      await until(() => sent.length > 0, 'Nothing was sent');
      for (const text of sent.splice(0)) {
        const change: Change = JSON.parse(text);
        const isShort = change.type === 'propSingle' && change.patchSuffices;
        await applyChange(theirs, isShort ? { ...change, propValue: undefined } : change);
      }
      await painted();
    },
  };
}
