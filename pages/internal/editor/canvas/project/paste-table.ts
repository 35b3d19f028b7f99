import type { Point } from '#common/utils/geometry.ts';
import { notice } from '#common/widgets/notice.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { fromSeed, mostLines, type SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { readSheetCells, sheetOf } from '../../powerups/spreadsheet/delimited.ts';
import type { QZ_Spreadsheet_ID } from '../../powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { fewestColumns, sheetSize } from '../../powerups/spreadsheet/sizes.ts';
import type { EditorController } from '../EditorController.ts';

/** A longer table does not spread over the page, but scrolls. */
const mostRows = 60;

/** The middle of what comes, or of its upper edge. */
export type SheetPlace = Readonly<Point> & { readonly isBelow?: boolean };

/** Fills the empty spreadsheet that is selected, or else makes a new one around this place. */
export async function pasteTable(editor: EditorController, text: string, place: SheetPlace): Promise<void> {
  const rows = readSheetCells(text);
  if (rows.length > mostLines.rows)
    notice(`A spreadsheet holds ${mostLines.rows} rows. The others of this table are left out.`, { time: 6000 });
  const cells = sheetOf(rows.slice(0, mostLines.rows));
  // Columns without a word would only take room from what stands there.
  const sheet = { ...cells, cols: Math.max(fewestColumns, ...rows.map(({ length }) => length)) };
  const [selected, other] = editor.selectedItems;
  if (selected && !other && 'isEmptySheet' in selected && selected.isEmptySheet) {
    (selected as unknown as QZ_Spreadsheet_ID).loadSpreadsheetData(sheet);
    return;
  }
  await placeSheet(editor, sheet, place);
}

/** Makes a spreadsheet of it. */
export async function placeSheet(editor: EditorController, sheet: SheetSeed, place: SheetPlace): Promise<void> {
  const autoSize = sheet.rows <= mostRows;
  const esize = autoSize ? sheetSize(sheet) : { width: Math.min(1200, sheetSize(sheet).width), height: 600 };
  const { x, y } = editor.keepOnPage({ x: place.x - esize.width / 2, y: place.isBelow ? place.y : place.y - esize.height / 2 });
  const values = { spreadsheetData: encodeDocument(fromSeed(sheet)), autoSize, esize };
  await editor.invokeComponent('QZ_Spreadsheet_ID', 'new', Math.round(x), Math.round(y), { values });
}
