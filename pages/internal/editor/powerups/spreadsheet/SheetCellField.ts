import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { type CellPlace, getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import type { CopiedCell, Worksheet } from '#contract/powerups/spreadsheet.ts';
import { customsIn } from '#contract/settle-cells.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { joinedCell } from '../base/joined-cell.ts';
import { aroundCell } from './around-cell.ts';
import { pasteWhileWriting } from './clipboard.ts';
import { cellsFrom } from './delimited.ts';
import { FormulaEntry } from './formulas/FormulaEntry.ts';
import { settleFormula } from './formulas/settle-formula.ts';
import { pressSheetKeyWhileWriting } from './keys.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import { hasSameLines } from './SheetSelection.ts';
import { nameOfField } from './telling.ts';

/** What somebody writes in a cell, until they leave it. All of it is one undo step. */
export class SheetCellField {
  readonly element = Object.assign(document.createElement('textarea'), { className: 'sheet-field', rows: 1 });
  readonly entry = new FormulaEntry(this.element);
  private readonly end = new AbortController();
  private readonly step = new OneStep();
  private first: string;
  /** What was written when it was last stored. */
  private stored: string;
  /** The lasting names of its row and column. */
  readonly row: string;
  readonly col: string;
  private lines: ReturnType<typeof lineNames>;

  constructor(
    private readonly spreadsheet: QZ_Spreadsheet_ID,
    sheet: Worksheet,
    { row, col }: CellPlace,
  ) {
    const { element } = this;
    const { signal } = this.end;
    element.ariaLabel = nameOfField(spreadsheet, sheet, { row, col });
    this.lines = lineNames(sheet);
    [this.row, this.col] = [this.lines.rows[row] ?? '', this.lines.cols[col] ?? ''];
    this.first = this.stored = element.value = String(sheet.data[getCellId(row, col)] ?? '');
    const keepLast = () => (this.present === this.stored ? this.keep() : spreadsheet.endWriting());
    const storeSoon = storingWhileWritten(() => this.keep(), signal, keepLast);
    element.addEventListener('input', storeSoon, { signal });
    // A text that wraps may have begun another line.
    const fit = () => element.closest('.is-wrapped') && spreadsheet.fitWhileWritten();
    element.addEventListener('input', fit, { signal });
    element.addEventListener('input', () => this.entry.follow(), { signal });
    element.addEventListener('input', () => spreadsheet.results.dependOn(this) && spreadsheet.redraw(), { signal });
    const press = (event: KeyboardEvent) => {
      if (!this.entry.press(event)) return pressSheetKeyWhileWriting(spreadsheet, event);
      event.preventDefault();
      event.stopPropagation();
    };
    element.addEventListener('keydown', press, { signal });
    element.addEventListener('paste', (event) => pasteWhileWriting(spreadsheet, element, event), { signal });
    // Only another place in the sheet ends it: a drawing that moves the field gives it the focus back, and so do controls beside the sheet.
    const leave = () => {
      const { activeElement } = document;
      if (activeElement !== element && spreadsheet.ground.contains(activeElement)) spreadsheet.endWriting();
    };
    element.addEventListener('blur', () => queueMicrotask(leave), { signal });
  }

  /** Takes the keys. With `isNew` the next letter is the first of a new text. */
  start(isNew: boolean): void {
    const { element } = this;
    element.focus({ preventScroll: true });
    if (isNew) element.select();
    else element.setSelectionRange(element.value.length, element.value.length);
    this.entry.begin();
    if (this.entry.references.length > 0) this.spreadsheet.redraw();
  }

  /** The present position of the cell; nothing once somebody has deleted its row or column. */
  get place(): CellPlace | undefined {
    const { document: sheet } = this.spreadsheet;
    const { rows, cols } = sheet ? lineNames(sheet) : { rows: [], cols: [] };
    const [row, col] = [rows.indexOf(this.row), cols.indexOf(this.col)];
    return row < 0 || col < 0 ? undefined : { row, col };
  }

  /** Ends the writing. With `isKept` the text stays, else the cell has its first one again. */
  close(isKept: boolean): void {
    if (this.end.signal.aborted) return;
    this.end.abort();
    this.entry.close();
    // Only now: until then the references in it follow the rows.
    if (isKept) this.store(isFormula(this.joined) && this.joined !== this.first ? settleFormula(this.joined) : this.joined);
    else if (this.present === this.stored) this.store(this.first);
  }

  /** Gives the cells in a formula their new names after somebody has moved rows or columns. What was typed since stays behind it. */
  followSheet(): void {
    const { element, present: now, stored, lines, spreadsheet } = this;
    this.lines = spreadsheet.document ? lineNames(spreadsheet.document) : lines;
    if (now === stored || hasSameLines(lines, this.lines) || !isFormula(now) || !isFormula(stored) || !element.value.startsWith(stored))
      return;
    const behind = element.value.length - element.selectionStart;
    element.value = now + element.value.slice(stored.length);
    element.setSelectionRange(element.value.length - behind, element.value.length - behind);
    if (stored === this.first) this.first = now;
    this.stored = now;
    this.entry.begin();
  }

  /** What the cell holds by now. */
  private get present(): string {
    const { place, spreadsheet } = this;
    return String((place && spreadsheet.document?.data[getCellId(place.row, place.col)]) ?? '');
  }

  /** An input method writes the sign that begins a formula as wide as its letters. */
  private get value(): string {
    return this.element.value.replace(/^＝/, '=');
  }

  private get joined(): string {
    const { present, stored, first, value } = this;
    return joinedCell({ first, stored, value }, present);
  }

  /** What the cell is to hold: the text as it was typed, unless others would read it otherwise. */
  get kept(): CopiedCell {
    const { value } = this;
    return isFormula(value) ? { data: settleFormula(value) } : this.settled(value);
  }

  private settled(text: string): CopiedCell {
    const { place, first } = this;
    const { document: sheet } = this.spreadsheet;
    if (!place || !sheet || text === first || isFormula(text)) return { data: text };
    return cellsFrom([[text]], { ...aroundCell(sheet, place), source: customsIn([first]) })[0]?.[0] ?? { data: text };
  }

  /** Stores the text, unless somebody else writes in the cell, too: then it waits until the user leaves the cell or the project. */
  private keep(): void {
    if (this.present === this.stored) this.store(this.value);
  }

  private store(text: string): void {
    const { spreadsheet, place, present } = this;
    const undo = spreadsheet.onPage?.undo;
    if (!place || !undo || text === present) return;
    const cell = this.settled(text);
    if (cell.data === present) return;
    this.stored = String(cell.data);
    const write = () =>
      cell.cellFormats
        ? spreadsheet.change('pastecells', { at: place, rows: [[cell]] })
        : spreadsheet.change('setcells', { values: { [getCellId(place.row, place.col)]: cell.data } });
    this.step.add(undo, write);
  }
}
