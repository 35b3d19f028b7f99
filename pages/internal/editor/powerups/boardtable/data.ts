/*
 * Brings files into tables and writes tables out as text for other programs. An import picks a
 * file, splits it into rows, settles their texts, builds a table and hands it to the step that
 * replaces the contents, which may ask the user and can end without a change. The ways out, as
 * comma-separated text, spreadsheet copy or Markdown, work on the table content they are given and
 * need only the people from the component.
 */
import { delimiterOf, escapeCSV } from '#common/utils/csv.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { readTextFile } from '#common/utils/read-text-file.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { plainDecimal } from '#contract/powerups/boardtable/converting.ts';
import { fieldAlign, fieldValueIn } from '#contract/powerups/boardtable/document.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import { keepFormats } from '#contract/powerups/boardtable/match-table.ts';
import { displayText } from '#contract/powerups/boardtable/values.ts';
import { type BoardTable, type TextGrid, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { copyOfRows, readPastedRows } from './clipboard.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { settleTable } from './settling.ts';

/** How many rows of a file are imported. */
const mostRows = 500;

/** Writes the table as text. The first line has the names of the fields. */
export const writeTable = (grid: TextGrid): string => grid.map((row) => row.map(escapeCSV).join()).join('\n');

/**
 * A name ending in .tsv, in upper or lower case, decides for tabs; otherwise the text itself is
 * examined.
 */
const delimiterIn = (text: string, name: string) => (/\.tsv$/i.test(name) ? '\t' : delimiterOf(text));

/**
 * Rows with nothing but blanks are dropped here, even between filled ones, whereas pasted rows
 * keep them.
 */
export const readTableFile = (text: string, name: string): string[][] =>
  readPastedRows(text, delimiterIn(text, name)).filter((row) => row.some((cell) => cell.trim()));

/** Takes the place of what is there, after a question where that is something. False when that stays. */
export async function replaceTable(table: QZ_BoardTable_ID, next: BoardTable): Promise<boolean> {
  if (table.isReadonly) return false;
  // Field names alone don't bring up the question: a table whose rows have no entries is replaced
  // at once.
  if (table.document && hasContent(table.document) && !(await confirm('Replace the contents of this table?', { action: 'Replace' })))
    return false;
  table.endWriting();
  table.change('replace', { table: next });
  return true;
}

const hasContent = ({ rows }: BoardTable) => rows.some(({ cells }) => Object.keys(cells).length > 0);

export async function importCSV(table: QZ_BoardTable_ID): Promise<void> {
  const [file] = await pickFiles({ accept: '.csv,.tsv,text/csv,text/tab-separated-values' });
  if (!file) return;
  const text = await readTextFile(file);
  const grid = settleTable(readTableFile(text, file.name), delimiterIn(text, file.name));
  if (grid.length === 0) {
    await alert('That file has no rows to import');
    return;
  }
  // The first row holds the field names, so one more is let through: of 601 rows in the grid, the
  // names and 500 rows are taken and 100 are left out.
  const next = tableFromGrid(grid.slice(0, mostRows + 1), table.document?.style, table.people);
  // Has to come before the replacement, while table.document is still the old table.
  if (table.document) keepFormats(table.document, next);
  const isReplaced = await replaceTable(table, next);
  if (isReplaced && grid.length > mostRows + 1) display_ActionIndicator(`Imported the first ${mostRows} rows`);
}

/**
 * The byte order mark at the start lets spreadsheet programs recognise UTF-8. A single number
 * column goes through plainDecimal, except for its name in the first row.
 */
export function csvOf(table: Pick<QZ_BoardTable_ID, 'people'>, read: BoardTable): string {
  const grid = gridOfTable(read, table.people);
  const [field, other] = read.cols;
  // Beside no comma, nothing tells how a single column is meant.
  const isAlone = field?.type === 'number' && !other;
  return `\uFEFF${writeTable(isAlone ? grid.map((row, index) => (index > 0 ? row.map(plainDecimal) : row)) : grid)}`;
}

/** Copies the table for a spreadsheet, which puts each text into a cell. */
export function copyForSheets({ people }: QZ_BoardTable_ID, read: BoardTable): Promise<void> {
  // The row of field names stays in, whereas a copied selection leaves it out.
  const { text, markup } = copyOfRows(read.cols, gridOfTable(read, people));
  return copyText(text, 'Copied for spreadsheets', undefined, markup);
}

export const copyMarkdown = (table: QZ_BoardTable_ID, read: BoardTable): Promise<void> =>
  copyText(markdownOf(read, table), 'Copied as a Markdown table');

export function markdownOf(read: BoardTable, table: Pick<QZ_BoardTable_ID, 'people'>): string {
  const { cols, rows } = read;
  const { people } = table;
  // A bare pipe would end the cell, and a line break would end the row.
  const escaped = (text: string) => text.replaceAll('|', '\\|').replaceAll('\n', '<br>');
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`;
  const marks = { left: '---', center: ':---:', right: '---:' };
  const body = rows.map((row) =>
    line(
      cols.map((field) => {
        const text = escaped(displayText(fieldValueIn(row, field), field, people));
        const { b, i, s } = row.st?.[field.id] ?? {};
        // The order decides the nesting, with bold innermost: x with all three becomes
        // ~~_**x**_~~. Empty signs add nothing, and an empty text gets none.
        const signs = [b ? '**' : '', i ? '_' : '', s ? '~~' : ''];
        return text && signs.reduce((marked, sign) => `${sign}${marked}${sign}`, text);
      }),
    ),
  );
  return [line(cols.map(({ name }) => escaped(name))), line(cols.map((field) => marks[fieldAlign(field)])), ...body].join('\n');
}

/** What a table can start from. */
export const tableTemplateNames = { tasks: 'Tasks', content: 'Content plan', decisions: 'Decisions', research: 'Research notes' } as const;
