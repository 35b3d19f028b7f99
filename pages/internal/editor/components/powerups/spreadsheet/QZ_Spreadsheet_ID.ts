import { encodeDocument } from '../../../../../../contract/powerups/document.ts';
import './spreadsheet.css';
import { getCellId, type Place } from '../../../../../../contract/powerups/spreadsheet/cells.ts';
import { formulaFunctions } from '../../../../../../contract/powerups/spreadsheet/functions.ts';
import { lineNames, type NamedSheet, nameLines, placeLines } from '../../../../../../contract/powerups/spreadsheet/lines.ts';
import {
  type Axis,
  changes,
  emptySheet,
  fromSeed,
  isSheetSeed,
  readSheet,
  type Sheet,
  type SheetSeed,
  sheetForm,
} from '../../../../../../contract/powerups/spreadsheet.ts';
import { tellProblem } from '../../../../common/problems.ts';
import { keepLostWords } from '../../../../common/widgets/lost-words.ts';
import { notice } from '../../../../common/widgets/notice.ts';
import type { EditorController } from '../../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { OneStep } from '../../../model/undo/OneStep.ts';
import { closeToolbarOf, convertPrompt } from '../../base/GeneratingToolbar.ts';
import { withProperties } from '../../base/kind.ts';
import { PowerUp, powerUpFont, type Size } from '../base/PowerUp.ts';
import { CellField } from './CellField.ts';
import { cellAt, drawGrid, shownText } from './draw-grid.ts';
import { pressKey } from './keys.ts';
import { Selection } from './Selection.ts';

export { QZ_Spreadsheet_IDQuickSettings, QZ_Spreadsheet_IDSettings } from './panels.ts';

const spreadsheet = {
  spreadsheetData: sheetForm.write(emptySheet()),
  spreadsheetTheme: 'light',
  autoSize: true,
  esize: { width: 886, height: 321 },
};

/** Rows and columns of cells. Several people can write in it at once, also while others insert rows. */
export class QZ_Spreadsheet_ID extends withProperties(PowerUp<Sheet, typeof changes>, spreadsheet, powerUpFont(13)) {
  override readonly kindTitle = 'Spreadsheet';
  readonly kindIcon = 'table';
  readonly mergedTexts = ['spreadsheetData'] as const;
  readonly changes = changes;
  protected override readonly form = sheetForm;
  readonly selection = new Selection(this);
  /** What is written in, by the lasting names of its row and column. */
  private written: { readonly field: CellField; readonly row: string; readonly col: string } | undefined;

  protected read(value: unknown): Sheet {
    return readSheet(value);
  }

  protected content(sheet: Sheet): unknown {
    return drawGrid(this, sheet);
  }

  override withIds(value: unknown): unknown {
    return value === undefined ? undefined : named(value as object);
  }

  override withoutIds(value: unknown): unknown {
    return placeLines(value as NamedSheet);
  }

  protected override measure(): Size {
    const table = this.ground.querySelector<HTMLElement>('.sheet-table');
    const room = 46;
    return {
      width: Math.max(400, Math.ceil(table?.offsetWidth ?? 0) + room),
      height: Math.max(300, Math.ceil(table?.offsetHeight ?? 0) + room),
    };
  }

  /** A double click selects the cell that it meets. */
  override openEditor(editor?: EditorController, event?: MouseEvent): void {
    const cell = event && cellAt(this, event);
    if (cell) this.selection.selectCell(cell);
    super.openEditor(editor, event);
  }

  override startInteract(): void {
    if (this.selection.isEmpty) this.selection.selectCell({ row: 0, col: 0 });
  }

  override stopInteract(): void {
    this.endWriting();
    this.selection.selectCell(undefined);
  }

  override escape(): boolean {
    if (!this.written) return false;
    this.endWriting(false);
    return true;
  }

  override pressKey(event: KeyboardEvent): void {
    if (!this.written) pressKey(this, event);
  }

  selectionChanged(): void {
    this.redraw();
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  get field(): CellField | undefined {
    return this.written?.field;
  }

  /** Opens the selected cell for writing; with `isNew` the text that it has gives way to what is typed. */
  enterEditMode(isNew = false): void {
    const { document: sheet, selection } = this;
    const cell = selection.selectedCell;
    if (!sheet || !cell || this.written || this.isReadonly) return;
    selection.selectCell(cell, selection.rowStart);
    const { rows, cols } = lineNames(sheet);
    const [row = '', col = ''] = [rows[cell.row], cols[cell.col]];
    const step = new OneStep();
    const store = (text: string) => {
      const at = this.placeOf(row, col);
      const undo = this.onPage?.undo;
      if (at && undo) step.add(undo, () => this.change('setcells', { values: { [getCellId(at.row, at.col)]: text } }));
    };
    const field = new CellField(this, shownText(sheet, getCellId(cell.row, cell.col)), store);
    this.written = { field, row, col };
    this.redraw();
    // The next letter belongs into the field already.
    this.redrawNow();
    field.start(isNew);
  }

  /** Without `isKept` the cell has its old text again. */
  endWriting(isKept = true): void {
    const { written } = this;
    if (!written) return;
    this.written = undefined;
    const hadKeys = document.activeElement === written.field.element;
    written.field.close(isKept);
    if (hadKeys) this.presence.takeKeys();
    this.redraw();
  }

  /** A co-editor has deleted the row or column in which the user writes. */
  override laidOut(): void {
    const { written } = this;
    if (!written || this.placeOf(written.row, written.col)) return;
    const { value } = written.field.element;
    this.endWriting();
    keepLostWords('Somebody else has deleted this cell.', value);
  }

  // What the AI makes of it

  readonly generating = { noun: 'Spreadsheet', fields: { availableFormulas: formulaFunctions } };

  get generatedContent(): unknown {
    return this.document;
  }

  async generateAI(prompt: string): Promise<void> {
    await qz_main.rtc?.generateAIComp({ prompt, ...this.generating.fields }, this.eid, this.NAME).catch(tellProblem);
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'spreadsheet', this.json);
  }

  getModifyPrompt(prompt: string): string {
    return `${prompt}\nApply this to the existing spreadsheet data, and keep all else as it is: '${this.json}'`;
  }

  /** Takes the AI's answer as its sheet. One that is none changes nothing, and the user hears of it. */
  sendGenText(gentext: { readonly data?: { readonly generatedtext?: unknown } }): void {
    const sheet = readAnswer(gentext.data?.generatedtext);
    if (!sheet) {
      notice("The model's answer could not be used. Try again, or take a larger model.", { time: 6000 });
      return;
    }
    closeToolbarOf(this);
    this.loadSpreadsheetData(sheet);
  }

  /** Puts another sheet in the place of this one. */
  loadSpreadsheetData(sheet: SheetSeed): void {
    this.endWriting();
    if (!this.isReadonly)
      QZ_ChangeManager.edit([this], () => {
        this.spreadsheetData = encodeDocument(fromSeed(sheet));
      });
  }

  private get json(): string {
    return JSON.stringify(this.document ?? {});
  }

  insertLines(axis: Axis, at: number, count: number): void {
    this.endWriting();
    this.change('insertlines', { axis, at, count });
  }

  private placeOf(row: string, col: string): Place | undefined {
    const { rows, cols } = this.document ? lineNames(this.document) : { rows: [], cols: [] };
    const place = { row: rows.indexOf(row), col: cols.indexOf(col) };
    return place.row < 0 || place.col < 0 ? undefined : place;
  }
}

function readAnswer(answer: unknown): SheetSeed | undefined {
  try {
    const sheet: unknown = typeof answer === 'string' ? JSON.parse(answer) : answer;
    return isSheetSeed(sheet) ? sheet : undefined;
  } catch {
    return undefined;
  }
}

/** The same texts are compared again and again. */
const namedSheets = new WeakMap<object, NamedSheet>();

function named(value: object): NamedSheet {
  const known = namedSheets.get(value) ?? nameLines(readSheet(value));
  namedSheets.set(value, known);
  return known;
}
