import { type ListedKey, listKeys } from '#common/widgets/command.ts';
import type { Answered } from '#contract/ai/answers.ts';
import { encodeDocument, type FieldsOf } from '#contract/powerups/document.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import './spreadsheet.css';
import { tellProblem } from '#common/problems.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { formulaFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { lineNames, type NamedSheet, nameLines, type ofCells, placeLines } from '#contract/powerups/spreadsheet/lines.ts';
import {
  type CellFormatting,
  emptySheet,
  endOfContent,
  fromSeed,
  getCellFormatting,
  isSheetSeed,
  readSheet,
  type SheetAxis,
  type SheetSeed,
  sheetForm,
  spreadsheetChanges,
  type Worksheet,
} from '#contract/powerups/spreadsheet.ts';
import type { Texts } from '#editor/generating/changing.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { closeToolbarOf, readGenerated } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { listenToClipboard } from '../base/clipboard-events.ts';
import { goOnAt, type LeftCell, leftCell } from '../base/left-cell.ts';
import { type ContentSize, PowerUp, powerUpFont } from '../base/PowerUp.ts';
import { revealInside } from '../tree/reveal.ts';
import { arrangedBetween, arrangedBy, arranging, exchangeArranged, longSteps, longText, type Shown, sheetsOf } from './arranging.ts';
import { changeSoon } from './change-soon.ts';
import { takeSheetClipboard } from './clipboard.ts';
import { parseDelimitedText, rowsToSpreadsheetData } from './delimited.ts';
import { drawFromAfar } from './draw-from-afar.ts';
import { drawGrid } from './draw-grid.ts';
import { handleCopyCSV, handleExportCSV, handleExportXLSX } from './files/exporting.ts';
import { exchangeFilled } from './filling.ts';
import { pressSheetKey, sheetKeys } from './keys.ts';
import { readPartly, writing, writtenBy } from './partly-read.ts';
import { metAt } from './pointer.ts';
import { loadFormulas, Results } from './Results.ts';
import { SheetCellField } from './SheetCellField.ts';
import { SheetSelection } from './SheetSelection.ts';
import { SheetText } from './SheetText.ts';
import { SheetView } from './SheetView.ts';
import { columnWidth, headWidth, isDrawnWhole, sheetSize, sizeAround } from './sizes.ts';
import { toldCells } from './telling.ts';
import { asWritten, noteStrayed, writeCell } from './text-order.ts';

export { QZ_Spreadsheet_IDQuickSettings, QZ_Spreadsheet_IDSettings } from './panels.ts';

const spreadsheet = {
  spreadsheetData: sheetForm.write(emptySheet()),
  spreadsheetTheme: 'light',
  autoSize: true,
  esize: sheetSize(emptySheet()),
};

/** So many cells are changed in a task of their own. */
const many = 1000;

/** How long a message shows, in milliseconds: two seconds, and the time to fade. */
const feedbackTime = 2300;

/** The cell in which the user was writing before the page was fetched anew, by the lasting names of its row and column. */
interface Left extends LeftCell {
  readonly row: string;
  readonly col: string;
}

/** Rows and columns of cells. Several people can write in it at once, also while others insert rows. */
export class QZ_Spreadsheet_ID extends withProperties(PowerUp<Worksheet, typeof spreadsheetChanges>, spreadsheet, powerUpFont(13)) {
  override readonly takesLetters = true;
  override readonly kindTitle = 'Spreadsheet';
  override readonly kindIcon = 'table';
  readonly mergedTexts = ['spreadsheetData'] as const;
  readonly changes = spreadsheetChanges;
  protected override readonly form = sheetForm;
  readonly selection = new SheetSelection(this);
  readonly view = new SheetView(this);
  readonly results = new Results();
  /** The cell in which the user writes. */
  field: SheetCellField | undefined;

  /** The window is being printed: no later drawing goes on with this one. */
  isPrinted = false;

  /** What the clipboard has just done, and the cells that it has taken. */
  feedback: { readonly text: string; readonly cells: ReadonlySet<string> } | undefined;

  constructor() {
    super();
    listenToClipboard(this.ground, (event) => takeSheetClipboard(this, event));
  }

  override get hasOwnColors(): boolean {
    return this.spreadsheetTheme !== 'light';
  }

  protected read(value: unknown): Worksheet {
    return readSheet(value);
  }

  protected content(sheet: Worksheet): unknown {
    if (this.results.takeIn(sheet, this.field)) this.wait(loadFormulas());
    return drawGrid(this, sheet);
  }

  override enter(layer: HTMLElement): void {
    // A print waits for nothing, and has all cells, also those that this window has never drawn.
    void loadFormulas();
    super.enter(layer);
  }

  protected override distantLook(): unknown {
    return this.document && drawFromAfar(this, this.document);
  }

  private readonly lastShown = (text: string): Shown | undefined => {
    const sheet = text === this.data ? this.document : undefined;
    return sheet ? { text, sheet } : this.lastRead && { text: this.lastRead.text, sheet: this.lastRead.document };
  };
  override readonly partlyRead = readPartly(this.lastShown);

  override changedText(name: keyof typeof spreadsheetChanges, fields: readonly unknown[]): string | undefined {
    const { document: sheet } = this;
    const change = spreadsheetChanges[name] as (sheet: Worksheet, ...fields: readonly unknown[]) => unknown;
    const make = (draft: Worksheet) => change(draft, ...fields);
    return sheet && (isArranging(name) ? arrangedBy(make, asWritten(sheet, this.data), this.data) : writtenBy(make, sheet, this.data));
  }

  /** The same in steps. */
  changingText(name: keyof typeof spreadsheetChanges, fields: readonly unknown[]): InSteps<string | undefined> {
    const change = spreadsheetChanges[name] as (sheet: Worksheet, ...fields: readonly unknown[]) => void;
    const { data: text } = this;
    const { sheetOf } = sheetsOf(text, this.lastShown);
    const make = (draft: Worksheet) => {
      change(draft, ...fields);
      return undefined;
    };
    return isArranging(name) ? arranging(make, sheetOf, text) : writing(make, sheetOf, text);
  }

  /** Only sizes are previewed, while one drags them. */
  protected override draftFor(): Worksheet | undefined {
    const { document: sheet } = this;
    return sheet && { ...sheet, rowHeights: { ...sheet.rowHeights }, columnWidths: { ...sheet.columnWidths } };
  }

  protected override changedDocument(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
    return this.exchanged(sheet, before, after) ?? this.written(sheet, before, after) ?? this.changedAround(sheet, before, after);
  }

  /** A change of very many cells or of lines, which was worked out here, or is taken back. */
  private exchanged(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
    const [filled, cells = []] = exchangeFilled(sheet, before, after) ?? [];
    if (filled) {
      this.results.followAll(cells);
      return filled;
    }
    const arranged = exchangeArranged(sheet, before, after);
    const difference = arranged && arrangedBetween(before, after);
    if (difference) this.results.carry(sheet, arranged, [difference[0].cells, difference[1].cells]);
    return arranged;
  }

  /** A change of few cells. */
  private written(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
    const [old, now, strayed = []] = SheetText.difference(before, after) ?? [];
    if (!old || !now) return undefined;
    noteStrayed(sheet, strayed);
    for (const [key, value] of Object.entries(now)) {
      const [kind, id] = key.split(' ') as [(typeof ofCells)[number], string];
      writeCell(sheet, kind, id, value);
    }
    this.results.follow(old, now);
    return { ...sheet, ...SheetText.of(after)?.extent };
  }

  /** Somebody has written in a few cells while somebody else has changed very much of the sheet. */
  private changedAround(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
    const isNear = (one: string, other: string) => SheetText.difference(one, other) !== undefined;
    const [from, to] = longSteps().find(([from, to]) => isNear(before, from) && isNear(to, after)) ?? [];
    if (from === undefined || to === undefined) return undefined;
    const first = this.written(sheet, before, from);
    const next = first && this.exchanged(first, from, to);
    return next && this.written(next, to, after);
  }

  override withIds(value: unknown): unknown {
    return value === undefined ? undefined : named(value as object);
  }

  override withoutIds(value: unknown): unknown {
    return placeLines(value as NamedSheet);
  }

  override get isFitted(): boolean {
    return super.isFitted && this.document !== undefined && isDrawnWhole(this.document);
  }

  protected override get isDrawnLater(): boolean {
    return this.data.length > longText;
  }

  override get isCut(): boolean {
    const { document: sheet } = this;
    return super.isFitted && sheet !== undefined && !isDrawnWhole(sheet) && this.view.isCut(sheet);
  }

  override followPrint(isPrinted: boolean): void {
    this.isPrinted = isPrinted;
    if (isPrinted && this.results.endDrawing()) this.redraw();
    super.followPrint(isPrinted);
  }

  override layOnPaper(paper: HTMLElement, part: number): Required<ContentSize> | undefined {
    const page = this.document && this.view.turnTo(part, this.document);
    if (page) paper.append(this.drawnCopy());
    return page;
  }

  protected override measure(): ContentSize {
    const table = this.ground.querySelector<HTMLElement>('.sheet-table');
    return sizeAround(table?.offsetWidth ?? 0, table?.offsetHeight ?? 0);
  }

  protected override selectAt(at: ScreenPoint): boolean {
    const { row, col } = metAt(this, at) ?? {};
    const isCell = row !== undefined && col !== undefined;
    if (isCell) this.selection.selectCell({ row, col });
    return isCell;
  }

  override startInteract(): void {
    if (this.selection.isEmpty) this.selection.selectCell({ row: 0, col: 0 });
  }

  /** Begins to write in the first row whose first cell is free, or else in a new one. */
  override beginWriting(): void {
    const { data = {}, rows = 0 } = this.document ?? {};
    let row = 0;
    while (row < rows && data[getCellId(row, 0)]) row++;
    this.presence.enter();
    if (row === rows) this.change('insertlines', { axis: 'rows', at: row });
    this.selection.selectCell({ row, col: 0 });
    this.enterEditMode();
  }

  override stopInteract(): void {
    this.endWriting();
    this.selection.selectCell(undefined);
  }

  override escape(): boolean {
    if (!this.field) return false;
    this.endWriting(false);
    return true;
  }

  override focusText(): boolean {
    this.field?.element.focus({ preventScroll: true });
    return this.field !== undefined;
  }

  override listKeys(): readonly ListedKey[] {
    return listKeys(sheetKeys, this);
  }

  override pressKey(event: KeyboardEvent): void {
    if (!this.field) pressSheetKey(this, event);
  }

  override handOver(): Left | undefined {
    const { field } = this;
    return field && { row: field.row, col: field.col, ...leftCell(field.element) };
  }

  override continueWriting({ row, col, ...left }: Left): void {
    const { rows, cols } = this.document ? lineNames(this.document) : { rows: [], cols: [] };
    const cell = { row: rows.indexOf(row), col: cols.indexOf(col) };
    if (cell.row < 0 || cell.col < 0) {
      keepLostWords('Somebody else has deleted this cell.', left.words);
      return;
    }
    this.presence.enter();
    this.selection.selectCell(cell);
    this.enterEditMode();
    if (this.field) goOnAt(this.field.element, left);
  }

  selectionChanged(): void {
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

  override get told(): Told | undefined {
    return toldCells(this);
  }

  override get selectedElement(): Element | null {
    return this.ground.querySelector('td.is-chosen');
  }

  /** Opens the selected cell for writing; with `isNew` the text that it has gives way to what is typed. */
  enterEditMode(isNew = false): void {
    const { document: sheet, selection } = this;
    const cell = selection.selectedCell;
    if (!sheet || !cell || this.field || this.isReadonly) return;
    selection.selectCell(cell, selection.rowStart);
    this.field = new SheetCellField(this, sheet, cell);
    this.redraw();
    // The next letter belongs into the field already.
    this.redrawNow();
    this.field.start(isNew);
  }

  /** Ends the writing. Without `isKept` the cell has its old text again. */
  endWriting(isKept = true): void {
    const { field } = this;
    if (!field) return;
    this.field = undefined;
    const hadKeys = document.activeElement === field.element;
    field.close(isKept);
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
    const { field } = this;
    if (this.results.endDrawing()) this.redraw();
    this.view.settle();
    field?.followSheet();
    if (!field || field.place) return;
    this.endWriting();
    keepLostWords('Somebody else has deleted this cell.', field.element.value);
  }

  // What leaves it

  readonly exports = {
    'Copy as CSV': () => handleCopyCSV(this),
    CSV: () => handleExportCSV(this),
    XLSX: () => handleExportXLSX(this),
  };

  // What the AI makes of it

  readonly generating = { noun: 'Spreadsheet', fields: { availableFormulas: formulaFunctions } };

  override get generatedContent(): unknown {
    return this.document;
  }

  /** Row by row what the cells come to. */
  override getSaidContent(): unknown {
    const sheet = this.document;
    if (!sheet) return undefined;
    this.results.takeIn(sheet, this.field);
    const end = endOfContent(sheet.data);
    const rows = Array.from({ length: end.row + 1 }, (_, row) => row);
    return rows.map((row) => Array.from({ length: end.col + 1 }, (_, col) => String(this.results.resultOf(getCellId(row, col)))));
  }

  async generateAI(prompt: string): Promise<void> {
    await aiSource()
      ?.generateAIComp({ prompt, ...this.generating.fields }, this.eid, this.NAME)
      .catch(tellProblem);
  }

  protected override get subject(): string {
    return 'spreadsheet';
  }

  protected override get toldContent(): string {
    return this.json;
  }

  /** Takes the AI's answer as its sheet. One that is none changes nothing. */
  override sendGenText(gentext: Answered, _replace = true, changed?: Texts): boolean {
    const sheet = readGenerated(gentext.data?.generatedtext, 'spreadsheet');
    if (!isSheetSeed(sheet)) return false;
    closeToolbarOf(this);
    if (changed) this.takeChanged(sheet);
    else this.loadSpreadsheetData(sheet);
    return true;
  }

  /** Rows and columns keep their sizes and their lasting names, without which others would write in the wrong ones. */
  private takeChanged(sheet: SheetSeed): void {
    const { columnWidths, rowHeights } = this.document ?? emptySheet();
    this.storeDocument(readSheet({ columnWidths, rowHeights, ...sheet }));
  }

  /** Puts another sheet in the place of this one. */
  loadSpreadsheetData(sheet: SheetSeed): void {
    this.endWriting();
    if (!this.isReadonly)
      QZ_ChangeManager.edit([this], () => {
        this.spreadsheetData = encodeDocument(fromSeed(sheet));
      });
  }

  /** Nothing stands in it yet, so that a pasted table may. */
  get isEmptySheet(): boolean {
    return !this.isReadonly && endOfContent(this.document?.data ?? {}).row < 0;
  }

  readonly parseDelimitedText = parseDelimitedText;
  readonly rowsToSpreadsheetData = rowsToSpreadsheetData;

  private get json(): string {
    return JSON.stringify(sheetForm.read(this.spreadsheetData));
  }

  showClipboardFeedback(action: 'copy' | 'cut' | 'paste', cells: readonly string[] = []): void {
    const feedback = { text: action.replace(/^./, (letter) => letter.toUpperCase()), cells: new Set(cells) };
    this.feedback = feedback;
    this.redraw();
    setTimeout(() => {
      if (this.feedback !== feedback) return;
      this.feedback = undefined;
      this.redraw();
    }, feedbackTime);
  }

  /** Does one of the changes to the selected cells. */
  ofCells<Name extends OnCells>(name: Name, fields?: Omit<FieldsOf<(typeof spreadsheetChanges)[Name]>[0], 'cells'>): void {
    const { cells } = this.selection;
    const all = [{ ...fields, cells }] as unknown as FieldsOf<(typeof spreadsheetChanges)[Name]>;
    if (cells.length > many) changeSoon(this, name, all);
    else if (cells.length > 0) this.change(name, ...all);
  }

  /** The format of the selected cell. */
  get formatOfSelected(): CellFormatting {
    const { selectedCell: cell } = this.selection;
    const id = cell ? getCellId(cell.row, cell.col) : '';
    return getCellFormatting(cell && this.document, id, this.results.resultOf(id));
  }

  /** Rows or columns, which are then selected. */
  insertLines(axis: SheetAxis, at: number, count: number): void {
    if (this.isReadonly) return;
    this.endWriting();
    changeSoon(this, 'insertlines', [{ axis, at, count }], () => {
      this.selection.selectLines(axis, at);
      if (count > 1) this.selection.selectLines(axis, at + count - 1, true);
      this.revealCell();
    });
  }

  /** Spreads the room that a sheet of a fixed size has beside its columns. */
  fitColumnsToWidth(): void {
    const { document: sheet } = this;
    // Beside the numbers of the rows some room stays for a scrollbar.
    const room = (this.ground.querySelector('.sheet-scroll')?.clientWidth ?? 0) - headWidth - 6;
    const widths = Array.from({ length: sheet?.cols ?? 0 }, (_, col) => sheet?.columnWidths[col] ?? columnWidth);
    this.change('fitcolumns', { widths, room });
  }

  /** Deletes the rows or columns in which something is selected. */
  deleteLines(axis: SheetAxis): void {
    this.endWriting();
    const [from, to] = this.selection.linesOf(axis) ?? [];
    if (from !== undefined && to !== undefined) changeSoon(this, 'deletelines', [{ axis, at: from, count: to - from + 1 }]);
  }
}

type OnCells = {
  [Name in keyof typeof spreadsheetChanges]: FieldsOf<(typeof spreadsheetChanges)[Name]>[0] extends { readonly cells: readonly string[] }
    ? Name
    : never;
}[keyof typeof spreadsheetChanges];

/** The same texts are compared again and again. */
const isArranging = (name: keyof typeof spreadsheetChanges) => /^(?:insert|delete|move)lines$/.test(name);

const namedSheets = new WeakMap<object, NamedSheet>();

function named(value: object): NamedSheet {
  const known = namedSheets.get(value) ?? nameLines(readSheet(value));
  namedSheets.set(value, known);
  return known;
}
