/*
 * Holds a spreadsheet on the board: its stored text is read into a sheet, drawGrid draws that
 * sheet, and edits go back as named changes. The selection says which cells a change is about, and
 * at most one CellField is open for writing at a time. That field is bound to the names of its row
 * and column, not to their numbers, so its text finds the right cell after others have inserted or
 * deleted lines. Whatever replaces the sheet or alters its lines from here calls endWriting first,
 * so that the text being written is stored before the cells move.
 */
import { encodeDocument, type FieldsOf } from '../../../../../../contract/powerups/document.ts';
import './spreadsheet.css';
import { getCellId, type Place } from '../../../../../../contract/powerups/spreadsheet/cells.ts';
import { formulaFunctions } from '../../../../../../contract/powerups/spreadsheet/functions.ts';
import { lineNames, type NamedSheet, nameLines, placeLines } from '../../../../../../contract/powerups/spreadsheet/lines.ts';
import {
  type Axis,
  type CellFormatting,
  changes,
  emptySheet,
  endOf,
  fromSeed,
  getCellFormatting,
  isSheetSeed,
  readSheet,
  type Sheet,
  type SheetSeed,
  sheetForm,
} from '../../../../../../contract/powerups/spreadsheet.ts';
import { tellProblem } from '../../../../common/problems.ts';
import { keepLostWords } from '../../../../common/widgets/lost-words.ts';
import type { MenuItem } from '../../../../common/widgets/menu.ts';
import { notice } from '../../../../common/widgets/notice.ts';
import type { EditorController } from '../../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { OneStep } from '../../../model/undo/OneStep.ts';
import { closeToolbarOf, convertPrompt } from '../../base/GeneratingToolbar.ts';
import { withProperties } from '../../base/kind.ts';
import { PowerUp, powerUpFont, type Size } from '../base/PowerUp.ts';
import { revealInside } from '../tree/reveal.ts';
import { CellField } from './CellField.ts';
import { copyCells, followClipboard, pasteCells } from './clipboard.ts';
import { parseDelimitedText, rowsToSpreadsheetData } from './delimited.ts';
import { drawGrid, shownText } from './draw-grid.ts';
import { pressKey } from './keys.ts';
import { lineItems } from './panels.ts';
import { metAt } from './pointer.ts';
import { Selection } from './Selection.ts';
import { SheetView } from './SheetView.ts';
import { sheetSize, sizeAround } from './sizes.ts';

export { QZ_Spreadsheet_IDQuickSettings, QZ_Spreadsheet_IDSettings } from './panels.ts';

/**
 * The text and the size both start from the same empty sheet, so a new spreadsheet has a size that
 * belongs to its content.
 */
const spreadsheet = {
  spreadsheetData: sheetForm.write(emptySheet()),
  spreadsheetTheme: 'light',
  autoSize: true,
  esize: sheetSize(emptySheet()),
};

/** It shows for two seconds, and fades. */
const feedbackTime = 2300;

/** Rows and columns of cells. Several people can write in it at once, also while others insert rows. */
export class QZ_Spreadsheet_ID extends withProperties(PowerUp<Sheet, typeof changes>, spreadsheet, powerUpFont(13)) {
  override readonly kindTitle = 'Spreadsheet';
  readonly kindIcon = 'table';
  readonly mergedTexts = ['spreadsheetData'] as const;
  readonly changes = changes;
  protected override readonly form = sheetForm;
  readonly selection = new Selection(this);
  readonly view = new SheetView(this);
  /** What is written in, by the lasting names of its row and column. */
  private written: { readonly field: CellField; readonly row: string; readonly col: string } | undefined;

  /** What the clipboard has just done, and the cells that it has taken. */
  feedback: { readonly text: string; readonly cells: ReadonlySet<string> } | undefined;

  constructor() {
    super();
    const { ground } = this;
    // An aborted controller cannot be used again, so each focus makes a new one. This first one
    // only gives a blur something to abort.
    let end = new AbortController();
    ground.addEventListener('focus', () => {
      end = new AbortController();
      followClipboard(this, end.signal);
    });
    // Focus and blur do not bubble. When the focus goes from the ground into the field of a cell,
    // that is a blur here too, and the signal given to followClipboard ends.
    ground.addEventListener('blur', () => end.abort());
  }

  protected read(value: unknown): Sheet {
    return readSheet(value);
  }

  protected content(sheet: Sheet): unknown {
    return drawGrid(this, sheet);
  }

  override withIds(value: unknown): unknown {
    // Undefined must pass by, since named uses the value as the key of a WeakMap, which takes no
    // undefined.
    return value === undefined ? undefined : named(value as object);
  }

  override withoutIds(value: unknown): unknown {
    return placeLines(value as NamedSheet);
  }

  protected override measure(): Size {
    const table = this.ground.querySelector<HTMLElement>('.sheet-table');
    // The table is measured and not the scrolling box around it, so cells that are scrolled out of
    // sight count too. Before the first drawing there is no table, and both lengths are 0.
    return sizeAround(table?.offsetWidth ?? 0, table?.offsetHeight ?? 0);
  }

  /** A double click selects the cell that it meets. */
  override openEditor(editor?: EditorController, event?: MouseEvent): void {
    const { row, col } = (event && metAt(this, event)) ?? {};
    // Row 0 and column 0 are real places, so the test is for undefined and not for a falsy value.
    // Without a cell the selection stays as it was.
    if (row !== undefined && col !== undefined) this.selection.selectCell({ row, col });
    super.openEditor(editor, event);
  }

  override startInteract(): void {
    // Keys need a cell to act on, so the first one is chosen unless something is selected already.
    if (this.selection.isEmpty) this.selection.selectCell({ row: 0, col: 0 });
  }

  override stopInteract(): void {
    // What has been written so far is kept; only escape gives it up.
    this.endWriting();
    this.selection.selectCell(undefined);
  }

  override escape(): boolean {
    // The answer says whether the key was used up here. With no open field it is false, and the
    // caller may do something else with Escape.
    if (!this.written) return false;
    this.endWriting(false);
    return true;
  }

  override pressKey(event: KeyboardEvent): void {
    // An open field has its own keydown listener, so the keys of the grid rest meanwhile.
    // Otherwise one press would be handled twice.
    if (!this.written) pressKey(this, event);
  }

  selectionChanged(): void {
    // The marks of chosen and selected cells are worked out while drawing, so a new selection
    // needs a new drawing.
    this.redraw();
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  /** The selected cell comes into view, here and on the board. */
  revealCell(): void {
    const { selectedCell: cell } = this.selection;
    if (!cell) return;
    this.redrawNow();
    this.view.show(cell);
    this.redrawNow();
    const element = this.ground.querySelector<HTMLElement>(`td[data-row="${cell.row}"][data-col="${cell.col}"]`);
    if (element && !this.presence.isFocused) revealInside(this, element);
  }

  get field(): CellField | undefined {
    return this.written?.field;
  }

  /** Opens the selected cell for writing; with `isNew` the text that it has gives way to what is typed. */
  enterEditMode(isNew = false): void {
    const { document: sheet, selection } = this;
    const cell = selection.selectedCell;
    // Nothing happens without a sheet or a selected cell, in a read-only sheet, or while a field
    // is open already. A second field would replace the first in written without closing it.
    if (!sheet || !cell || this.written || this.isReadonly) return;
    selection.selectCell(cell, selection.rowStart);
    // The names are taken once, at the start. If somebody writes in row 2 and a co-editor inserts
    // a row above it, placeOf finds the same name at row 3, and the text goes there.
    const { rows, cols } = lineNames(sheet);
    const [row = '', col = ''] = [rows[cell.row], cols[cell.col]];
    // One step serves all the stores of this field, however often the text is saved while it is
    // written.
    const step = new OneStep();
    const store = (text: string) => {
      // The place is looked up anew at every store. If the row or column is gone, or the
      // spreadsheet is on no page, nothing is stored.
      const at = this.placeOf(row, col);
      const undo = this.onPage?.undo;
      if (at && undo) step.add(undo, () => this.change('setcells', { values: { [getCellId(at.row, at.col)]: text } }));
    };
    // The field gets the content as it is held in the data, not the formatted text that the cell
    // shows otherwise.
    const field = new CellField(this, shownText(sheet, getCellId(cell.row, cell.col)), store);
    // This must be set before the drawing, because drawCell asks for the field and puts its
    // element into the chosen cell.
    this.written = { field, row, col };
    this.redraw();
    // The next letter belongs into the field already.
    this.redrawNow();
    // An element takes the focus only once it is in the document, so this comes after the drawing.
    field.start(isNew);
  }

  /** Without `isKept` the cell has its old text again. */
  endWriting(isKept = true): void {
    const { written } = this;
    if (!written) return;
    // Cleared before the field closes, so that a further call, such as one from a waiting blur,
    // finds nothing to end and returns.
    this.written = undefined;
    // Asked before the redraw takes the field out of its cell, as the focus would be lost by then.
    // The keys go back to the spreadsheet only if the field had them, so a click elsewhere keeps
    // its focus.
    const hadKeys = document.activeElement === written.field.element;
    // Giving up may store once more: if the cell began with "a" and "ab" was saved meanwhile,
    // close puts "a" back and stores that.
    written.field.close(isKept);
    if (hadKeys) this.presence.takeKeys();
    this.redraw();
  }

  override getPlace(): unknown {
    return this.view.place;
  }

  override goToPlace(place: SheetView['place']): void {
    this.view.place = place;
  }

  override laidOut(): void {
    const { written } = this;
    this.view.settle();
    // A co-editor has deleted the row or column in which the user writes.
    if (!written || this.placeOf(written.row, written.col)) return;
    // The cell has no place any more, so the store that endWriting sets off writes nothing. The
    // words are taken from the field and handed on, or they would be gone.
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
    // Without a connection in rtc the whole chain is skipped and the promise just resolves. A
    // failed request is told to the user and does not reject.
    await qz_main.rtc?.generateAIComp({ prompt, ...this.generating.fields }, this.eid, this.NAME).catch(tellProblem);
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'spreadsheet', this.json);
  }

  getModifyPrompt(prompt: string): string {
    // The whole sheet goes along, so that the model has the cells it is to leave alone.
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
    // An open field would otherwise store its old text later, into a cell of the new sheet.
    this.endWriting();
    if (!this.isReadonly)
      QZ_ChangeManager.edit([this], () => {
        // The whole text is replaced here, unlike the single changes that go through change.
        this.spreadsheetData = encodeDocument(fromSeed(sheet));
      });
  }

  /** Nothing stands in it yet, so that a pasted table may. */
  get isEmptySheet(): boolean {
    // A sheet that has not been read yet counts as empty. A read-only one never does, even without
    // content, since nothing may be pasted into it.
    return !this.isReadonly && endOf(this.document?.data ?? {}).row < 0;
  }

  readonly parseDelimitedText = parseDelimitedText;
  readonly rowsToSpreadsheetData = rowsToSpreadsheetData;

  private get json(): string {
    // The stored text is read and written out again, so the prompts get the plain sheet and not
    // its stored form.
    return JSON.stringify(sheetForm.read(this.spreadsheetData));
  }

  showClipboardFeedback(action: 'copy' | 'cut' | 'paste', cells: readonly string[] = []): void {
    const feedback = { text: action.replace(/^./, (letter) => letter.toUpperCase()), cells: new Set(cells) };
    this.feedback = feedback;
    this.redraw();
    setTimeout(() => {
      // A later feedback is another object and must outlive this timer. If a paste follows a copy
      // after one second, the copy's timer leaves "Paste" alone, and the paste's own timer removes
      // it.
      if (this.feedback !== feedback) return;
      this.feedback = undefined;
      this.redraw();
    }, feedbackTime);
  }

  /** Does one of the changes to the selected cells. */
  ofCells<Name extends OnCells>(name: Name, fields?: Omit<FieldsOf<(typeof changes)[Name]>[0], 'cells'>): void {
    const { cells } = this.selection;
    // The cast is needed because the compiler cannot tell, for a name still open, that the fields
    // and the cells together make up what the change takes. With nothing selected no change is
    // made.
    if (cells.length > 0) this.change(name, ...([{ ...fields, cells }] as unknown as FieldsOf<(typeof changes)[Name]>));
  }

  /** Of the cell that the keys are about. */
  get formatOfSelected(): CellFormatting {
    const { selectedCell: cell } = this.selection;
    // Without a selected cell it asks with no sheet and an empty id, and still gets a formatting,
    // so callers need no test of their own.
    return getCellFormatting(cell && this.document, cell ? getCellId(cell.row, cell.col) : '');
  }

  /** For the selected cells, or with an axis for rows or columns alone. */
  menu(axis?: Axis): MenuItem[] {
    if (this.isReadonly) return [{ label: 'Copy', shortcut: 'Ctrl C', run: () => copyCells(this) }];
    // Without an axis each one is compared with itself, so both stay; with "rows" only the rows
    // do. Each group ends in a line that parts it from what follows.
    const ofLines = (['rows', 'cols'] as const)
      .filter((each) => each === (axis ?? each))
      .flatMap((each) => [...lineItems(this, each), 'line' as const]);
    const ofCells = [
      { label: 'Cut', shortcut: 'Ctrl X', run: () => copyCells(this, true) },
      { label: 'Copy', shortcut: 'Ctrl C', run: () => copyCells(this) },
      { label: 'Paste', shortcut: 'Ctrl V', run: () => void pasteCells(this) },
      'line' as const,
    ];
    return [...ofCells, ...ofLines, { label: 'Clear format', icon: 'eraser', run: () => this.ofCells('clearFormat') }];
  }

  /** Rows or columns, which are then selected. */
  insertLines(axis: Axis, at: number, count: number): void {
    this.endWriting();
    this.change('insertlines', { axis, at, count });
    // Inserting 2 rows at 3 selects row 3 and then extends the selection to 3 + 2 - 1 = 4.
    this.selection.selectLines(axis, at);
    if (count > 1) this.selection.selectLines(axis, at + count - 1, true);
  }

  /** Those in which something is selected. */
  deleteLines(axis: Axis): void {
    this.endWriting();
    const [from, to] = this.selection.linesOf(axis) ?? [];
    if (from !== undefined && to !== undefined) this.change('deletelines', { axis, at: from, count: to - from + 1 });
  }

  private placeOf(row: string, col: string): Place | undefined {
    // A name that is gone has the index -1, and one missing name is enough for no place at all.
    // Without a sheet the lists are empty, which comes to the same.
    const { rows, cols } = this.document ? lineNames(this.document) : { rows: [], cols: [] };
    const place = { row: rows.indexOf(row), col: cols.indexOf(col) };
    return place.row < 0 || place.col < 0 ? undefined : place;
  }
}

function readAnswer(answer: unknown): SheetSeed | undefined {
  try {
    // The answer may be JSON text or an object already. Text that does not parse and a value of
    // the wrong shape both end as undefined.
    const sheet: unknown = typeof answer === 'string' ? JSON.parse(answer) : answer;
    return isSheetSeed(sheet) ? sheet : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The names of the changes that take a list of cells. The others become never and drop out of the
 * union, so ofCells accepts "clearFormat" but not "insertlines".
 */
type OnCells = {
  [Name in keyof typeof changes]: FieldsOf<(typeof changes)[Name]>[0] extends { readonly cells: readonly string[] } ? Name : never;
}[keyof typeof changes];

/** The same texts are compared again and again. */
const namedSheets = new WeakMap<object, NamedSheet>();

function named(value: object): NamedSheet {
  // The result is remembered by the identity of the object, so a value must not be altered in
  // place after this: it would keep its old names. The entry goes when the object itself is
  // collected.
  const known = namedSheets.get(value) ?? nameLines(readSheet(value));
  namedSheets.set(value, known);
  return known;
}
