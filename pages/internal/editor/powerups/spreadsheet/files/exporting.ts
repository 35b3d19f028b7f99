/*
 * Hands the sheet to the user as CSV on the clipboard, as a CSV file or as an XLSX file. Where
 * results are needed, the formula code is loaded first, then the results take in the sheet, and
 * only then are single cells asked for. Without an open document nothing happens. Failures while
 * building or offering a file are logged and shown in an alert.
 */
import { problemText } from '#common/problems.ts';
import { isCopied } from '#common/utils/clipboard.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import { downloadText } from '../../base/PowerUpToolbar.ts';
import type { QZ_Spreadsheet_ID } from '../QZ_Spreadsheet_ID.ts';
import { loadFormulas } from '../Results.ts';
import { buildCSV } from './csv.ts';

/** Copies the results of the formulas as CSV, for a mail or another program. */
export async function handleCopyCSV(spreadsheet: QZ_Spreadsheet_ID): Promise<void> {
  const { document: sheet, results } = spreadsheet;
  if (!sheet) return;
  await loadFormulas();
  // Has to come after loading and before the first resultOf, which buildCSV calls for the cells
  // with formulas.
  results.takeIn(sheet, spreadsheet.field);
  const text = buildCSV(sheet.data, sheet.formulas, (id) => String(results.resultOf(id)));
  if (await isCopied(text)) display_ActionIndicator('CSV copied to clipboard!');
  else void alert('Failed to copy to clipboard. Please copy manually.');
}

/** Formulas stay formulas in it. */
export function handleExportCSV({ document: sheet }: QZ_Spreadsheet_ID, filename = 'spreadsheet.csv'): void {
  if (!sheet) return;
  try {
    // Without a third argument buildCSV writes the formulas themselves, so nothing has to be
    // loaded or calculated here.
    const text = buildCSV(sheet.data, sheet.formulas);
    download(() => downloadText(text, filename));
  } catch (error) {
    tellFailure('Error exporting spreadsheet to CSV format.', error);
  }
}

export async function handleExportXLSX(spreadsheet: QZ_Spreadsheet_ID, filename = 'spreadsheet.xlsx'): Promise<void> {
  const { document: sheet, results } = spreadsheet;
  if (!sheet) return;
  try {
    // The workbook writer is imported only when someone exports, and side by side with the
    // formulas to shorten the wait.
    const [{ writeWorkbook }] = await Promise.all([import('./workbook.ts'), loadFormulas()]);
    results.takeIn(sheet, spreadsheet.field);
    const file = await writeWorkbook(sheet, (id) => results.resultOf(id));
    download(() => downloadWithNotice(file, filename));
  } catch (error) {
    tellFailure('Error exporting spreadsheet to XLSX format.', error);
  }
}

/**
 * Catches what the offer throws itself, so the catch around the caller does not add a second alert
 * about exporting.
 */
function download(offer: () => void): void {
  try {
    offer();
  } catch (error) {
    tellFailure('Error downloading file. Please try again.', error);
  }
}

function tellFailure(sentence: string, error: unknown): void {
  console.error(error);
  void alert(sentence, { detail: problemText(error) });
}
