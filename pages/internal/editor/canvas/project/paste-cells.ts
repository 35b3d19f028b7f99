import { fetchWeights, fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { fitColumns, growRows } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { parseDelimitedText } from '../../powerups/spreadsheet/delimited.ts';
import type { EditorController } from '../EditorController.ts';

/** What is longer, or calculates, is no table of a screen. */
const most = { rows: 40, columns: 12 };
const margin = 16;

const isSampleTable = (item: Owner | undefined): item is Table =>
  item !== undefined && 'NAME' in item && item.NAME === 'QZ_AdvancedDataGrid' && (item as Table).isBlankState();

/**
 * Makes a table of cells on a screen that somebody draws; `put` brings a new one onto the page. A table that still has the words it came
 * with takes them itself. False when they are for a spreadsheet.
 */
export async function pasteCells(editor: EditorController, text: string, put: (table: Table) => void): Promise<boolean> {
  const { page, selectedItems } = editor;
  const [selected, other] = selectedItems;
  const sample = !other && isSampleTable(selected) ? selected : null;
  const rows = parseDelimitedText(text).map((row) => row.map((cell) => cell.trim()));
  const isShort = rows.length <= most.rows && rows.every((row) => row.length <= most.columns && !row.some(isFormula));
  const isForSheet = selected && !other && 'isEmptySheet' in selected && selected.isEmptySheet;
  if (!isShort || isForSheet || (qz_main.IDEAMODE && !sample)) return false;
  if (sample) {
    QZ_ChangeManager.edit([sample], () => {
      const { width } = sample;
      sample.takeTexts(rows);
      fitColumns(sample, width);
      sample.width = width;
      growRows(sample, () => true);
    });
    return true;
  }
  const table = (await editor.newComponent('QZ_AdvancedDataGrid')) as Table | null;
  // Measured in other letters, its columns would break words.
  if (table) await fetchWeights(fontFamilyOf(table));
  if (!table || !editor.isEditing || editor.page !== page) return true;
  // Only what is drawn can be measured.
  editor.canvas.pages.append(table.element);
  table.takeTexts(rows);
  fitColumns(table, editor.pageSize.width - 2 * margin);
  growRows(table, () => true);
  table.element.remove();
  QZ_ChangeManager.edit([table], put);
  editor.selectItems([table]);
  return true;
}
