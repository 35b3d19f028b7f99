import { type ListedKey, listKeys } from '#common/widgets/command.ts';
import type { Answered } from '#contract/ai/answers.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import type { QZ_Component, Resizes } from '../../model/QZ_Component.ts';
import './boardtable.css';
import './values.css';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { keepLostWords, offerLostWords } from '#common/widgets/lost-words.ts';
import { notice } from '#common/widgets/notice.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { isRecord } from '#contract/plain-data.ts';
import {
  fieldValueIn,
  findField,
  findRow,
  type MediaItem,
  type TableCellStyle,
  type TableField,
  type TableFieldType,
  type TableValue,
} from '#contract/powerups/boardtable/document.ts';
import { tableForMerging, tableFromMerged } from '#contract/powerups/boardtable/merging.ts';
import { type TableOp, tableAIFailure } from '#contract/powerups/boardtable/operations.ts';
import { readRevised } from '#contract/powerups/boardtable/revising.ts';
import { readSpec, strangersIn, toSpec, withAllNames } from '#contract/powerups/boardtable/spec.ts';
import { tableAfterVote } from '#contract/powerups/boardtable/votes.ts';
import {
  type BoardTable,
  boardTableChanges,
  type OfCell,
  readBoardTable,
  type TablePerson,
  tableForm,
} from '#contract/powerups/boardtable.ts';
import type { DocumentForm } from '#contract/powerups/document.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { SeenByWriters } from '#editor/model/sharing/merge.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { closeToolbarOf, convertPrompt, modifyPrompt } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { listenToClipboard } from '../base/clipboard-events.ts';
import { goOnAt, type LeftCell, leftCell } from '../base/left-cell.ts';
import { isLongRead, layCopy, paperFor } from '../base/on-paper.ts';
import { type ContentSize, PowerUp, powerUpFont } from '../base/PowerUp.ts';
import { downloadText } from '../base/PowerUpToolbar.ts';
import { picturesInStore } from '../base/pictures.ts';
import { elementAt } from '../base/places.ts';
import { projectMembers, signedInMember } from '../base/project.ts';
import { takeTableClipboard } from './clipboard.ts';
import { copyForSheets, copyMarkdown, csvOf, importCSV, replaceTable } from './data.ts';
import { drawBoardTable } from './draw-board-table.ts';
import { drawFromAfar } from './draw-from-afar.ts';
import { KeptTables } from './KeptTables.ts';
import { cellKeys, cellStyleCommands, pressTableKey, takesLetters } from './keys.ts';
import { cellAt, isSameCell } from './places.ts';
import { RowsInSight } from './RowsInSight.ts';
import { tableFromReply, withAddresses } from './read-answer.ts';
import { applySeen, lostBetween, type MergedTable, type SeenFields, seenIn, unfitIn } from './seen-fields.ts';
import { isTypedField, TableCellField } from './TableCellField.ts';
import { TableMenu } from './TableMenu.ts';
import { TableRequests, takeAskedTable } from './TableRequests.ts';

export { QZ_BoardTable_IDQuickSettings, QZ_BoardTable_IDSettings } from './panels.ts';

const boardtable = {
  // Every window begins with the same ids.
  tableData: tableForm.write(readBoardTable(undefined)),
  textAlign: 'left',
  fontColor: '#1f2733',
  fontWeight: 'normal',
  fontStyle: 'normal',
  textDecoration: 'none',
  esize: { width: 480, height: 140 },
};

/** How many pages are laid out at once: an even number, as every other row has a ground of its own. */
const mostOnPaper = 30;

/** What keys and controls are for: a cell, its row or its field. */
export interface TableSelection extends OfCell {
  readonly type: 'cell' | 'row' | 'field';
}

interface Writing {
  /** What is typed takes the place of the text. */
  readonly isNew: boolean;
  readonly noteId: string | undefined;
  readonly caret: number | undefined;
  /** The note has only just come: with its text it is one step. */
  readonly isAdded: boolean;
}

/** The cell or note in which the user was writing before the page was fetched anew. */
interface Left extends LeftCell {
  readonly selected: TableSelection;
  readonly noteId: string | undefined;
}

/** A table whose fields have types. */
export class QZ_BoardTable_ID extends withProperties(PowerUp<BoardTable, typeof boardTableChanges>, boardtable, powerUpFont()) {
  override takesLetters = false;
  override readonly kindTitle = 'Board table';
  override readonly kindIcon = 'table';
  readonly mergedTexts = ['tableData'] as const;
  readonly changes = boardTableChanges;
  override readonly hiddenControls = ['textAlign'];
  private readonly kept = new KeptTables((text) => (text === this.data ? this.document : undefined));
  override readonly partlyRead = this.kept;
  override readonly seenByWriters: SeenByWriters = {
    tell: (before, after, patch, isUndo) => seenIn(before as MergedTable, after as MergedTable, patch, () => this.people, isUndo),
    apply: (table, patch, seen) => applySeen(table as MergedTable, patch, seen as SeenFields),
  };
  protected override readonly form: DocumentForm = { read: tableForm.read, write: (table) => this.kept.write(table) };
  selected: TableSelection | undefined;
  /** The cell in which the user writes. */
  field: TableCellField | undefined;
  readonly menu = new TableMenu(this);
  readonly rows = new RowsInSight(this);
  /** How wide it is drawn while the edge of a field is dragged. */
  heldSheet: number | undefined;

  /** The handles: only the width has some while the height follows the rows. */
  override get resizes(): Resizes {
    return this.autoSize ? 'width' : 'both';
  }

  constructor() {
    super();
    listenToClipboard(this.ground, (event) => takeTableClipboard(this, event));
  }

  protected read(value: unknown): BoardTable {
    return readBoardTable(value);
  }

  protected override documentFor(name: string, fields: readonly unknown[]): BoardTable | undefined {
    return this.kept.draft(this.data, name, fields) ?? super.documentFor(name, fields);
  }

  protected override changedDocument(table: BoardTable, before: string, after: string): BoardTable | undefined {
    const next = this.kept.find(after);
    // It is compared with this one next.
    if (next && !this.kept.find(before)) this.kept.take(before, table);
    return next;
  }

  override withIds(value: unknown): unknown {
    if (!isRecord(value)) return tableForMerging(value);
    const known = merged.get(value) ?? tableForMerging(value);
    merged.set(value, known);
    return known;
  }

  override withoutIds(value: unknown): unknown {
    return tableFromMerged(value);
  }

  override textAfter(name: string, text: string, act: Act): string | undefined {
    return name === 'tableData' && act.type === 'vote' ? tableAfterVote(text, act) : undefined;
  }

  override watchWords(words: readonly string[]): (now: QZ_Component) => readonly string[] {
    const { document: before } = this;
    return (now) => (before && now instanceof QZ_BoardTable_ID && now.document ? lostBetween(before, now.document, words) : []);
  }

  override followUndo(patch: string): void {
    const words = this.document ? unfitIn(patch, this.document) : [];
    const offer = () => offerLostWords('Somebody else has changed the type of this field.', words.join('\n'));
    // An undo that has changed nothing says so first.
    if (words.length > 0) queueMicrotask(offer);
  }

  protected content(table: BoardTable): unknown {
    return drawBoardTable(this, table);
  }

  protected override distantLook(): unknown {
    return this.document && drawFromAfar(this, this.document);
  }

  // The size

  /** The table grows with its rows; otherwise it has a fixed size, in which they scroll. */
  get autoSize(): boolean {
    return this.document?.style.scroll !== true;
  }

  set autoSize(grows: boolean) {
    this.setScroll(!grows);
  }

  /** One of a fixed size is never higher than its rows. */
  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  /** How much wider its fields are drawn than they are stored: together they are as wide as the table. */
  get scale(): number {
    const widths = widthOf(this.document?.cols ?? []);
    return this.autoSize && widths > 0 ? this.width / widths : 1;
  }

  protected override measure(): ContentSize {
    const height = this.rows.isComplete ? (this.sheet?.offsetHeight ?? 0) : this.height;
    return { height: this.autoSize || height < this.height - 1 ? height : this.height };
  }

  override get isCut(): boolean {
    return isLongRead(this);
  }

  override followPrint(isPrinted: boolean): void {
    this.rows.followPrint(isPrinted);
    super.followPrint(isPrinted);
  }

  override layOnPaper(paper: HTMLElement, part: number): Required<ContentSize> | undefined {
    const size = paperFor(this);
    const { length } = this.document?.rows ?? [];
    // Rows that are alike fill all pages. One more than there are has the names of the fields.
    const perPage = Math.max(1, Math.floor((size.height * (length + 1)) / this.height) - 1);
    if (!this.rows.turnTo(part, perPage * mostOnPaper)) return undefined;
    layCopy(paper, this.drawnCopy(), this);
    return size;
  }

  override followEdit(changed: ReadonlySet<string>): void {
    const { esize } = this;
    super.followEdit(changed);
    if (this.isFitted && this.autoSize && changed.has('tableData')) this.rows.awaitRoom(esize);
  }

  /** What makes its fields wider makes the table wider. */
  protected override followChange(name: keyof typeof boardTableChanges, { cols, style }: BoardTable, before: BoardTable): void {
    if (style.scroll) return;
    const isWhole = name === 'replace' || name === 'fill' || name === 'setscroll';
    const [old, now] = [widthOf(before.cols), widthOf(cols)];
    if (isWhole) this.takeSize({ width: now });
    else if (old !== now && old > 0) this.takeSize({ width: Math.round((this.width * now) / old) });
  }

  get sheet(): HTMLElement | null {
    return this.ground.querySelector('.boardtable-sheet');
  }

  setScroll(on: boolean): void {
    if (this.isReadonly || on !== this.autoSize) return;
    this.change('setscroll', { on, scale: this.scale });
    display_ActionIndicator(on ? 'Fixed size on: content scrolls inside' : 'Auto size on: table grows with content');
  }

  // The selected cell, row or field

  protected override selectAt(at: ScreenPoint): boolean {
    const cell = cellAt(elementAt(this, at, 'td'));
    if (cell) this.select({ type: 'cell', ...cell });
    return cell !== undefined;
  }

  /** A double click begins to write in the cell that it meets. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    super.openEditor(editor, at);
    if (at && this.selected && isTypedField(this.fieldOf(this.selected))) this.write();
  }

  override beginWriting(): void {
    if (this.selectFree()) this.write();
  }

  /** A list comes into one column. Rows of several cells are a table of their own. */
  override takePaste(text: string): boolean {
    return !text.includes('\t') && this.selectFree() && super.takePaste(text);
  }

  /** Goes to the first row that has nothing there yet, or else to a new one. */
  private selectFree(): boolean {
    this.presence.enter();
    const { rows = [], cols = [] } = this.document ?? {};
    const field = cols.find(isTypedField);
    if (!field) return false;
    const free = rows.find((row) => !fieldValueIn(row, field));
    const rowId = free?.id ?? this.change('addrow', { at: rows.length });
    if (rowId) this.select({ type: 'cell', rowId, fieldId: field.id });
    return true;
  }

  override stopInteract(): void {
    this.endWriting();
    this.select(undefined);
  }

  override escape(): boolean {
    const wasUsed = this.field !== undefined || (this.selected !== undefined && this.selected.type !== 'cell');
    if (this.field) this.endWriting();
    else if (this.selected && wasUsed) this.select({ ...this.selected, type: 'cell' });
    return wasUsed;
  }

  override focusText(): boolean {
    this.field?.element.focus({ preventScroll: true });
    return this.field !== undefined;
  }

  override listKeys(): readonly ListedKey[] {
    return [...cellKeys, ...listKeys(cellStyleCommands, this)];
  }

  override pressKey(event: KeyboardEvent): void {
    if (!this.field) pressTableKey(this, event);
  }

  override handOver(): Left | undefined {
    const { field, selected } = this;
    return field && selected && { selected, noteId: field.noteId, ...leftCell(field.element) };
  }

  override continueWriting({ selected, noteId, ...left }: Left): void {
    this.presence.enter();
    this.select(selected);
    this.write({ noteId });
    if (this.field) goOnAt(this.field.element, left);
    else keepLostWords('Somebody else has deleted this cell.', left.words);
  }

  override get told(): Told | undefined {
    const { selected, document: table } = this;
    if (!selected || !table) return undefined;
    const [row, field] = [findRow(table, selected.rowId), this.fieldOf(selected)];
    if (!row || !field) return undefined;
    const { name, number } = this.placeWords(selected);
    const id = [selected.type, row.id, field.id].join(' ');
    if (selected.type === 'field') return { id, words: name, kind: 'field' };
    const [, values = []] = gridOfTable({ ...table, rows: [row] }, this.people);
    if (selected.type === 'row') return { id, words: [number, ...values.filter(Boolean)].join(', '), kind: 'row' };
    return { id, words: [values[table.cols.indexOf(field)] || 'empty', name, number].join(', '), kind: 'cell' };
  }

  /** Where a cell lies, for those who hear it: its field and "row 2". */
  placeWords(cell: OfCell): { readonly name: string; readonly number: string } {
    const at = this.document?.rows.findIndex(({ id }) => id === cell.rowId) ?? 0;
    return { name: this.fieldOf(cell)?.name || 'Unnamed', number: `row ${at + 1}` };
  }

  select(selected: TableSelection | undefined): void {
    // After a press on a button the keys belong to the cell again.
    if (selected && !this.field && this.presence.isInUse) this.presence.takeKeys();
    const isSame = isSameCell(selected, this.selected) && selected?.type === this.selected?.type;
    if (isSame) return;
    this.endWriting();
    this.selected = selected;
    this.takesLetters = selected !== undefined && takesLetters(this, selected);
    this.redraw();
    this.editor.updateQuickSettings();
  }

  /** Opens the selected cell for writing, or a note in it. */
  write({ isNew = false, noteId, caret, isAdded = false }: Partial<Writing> = {}): void {
    const { selected } = this;
    if (!selected || this.isReadonly) return;
    this.endWriting();
    const { rowId, fieldId } = selected;
    const field = TableCellField.open(this, { rowId, fieldId }, noteId, isAdded);
    if (!field) return;
    this.field = field;
    // The next letter belongs into the field already.
    this.redraw();
    this.redrawNow();
    field.start(isNew, caret);
  }

  /** The keys are those of the cell again, unless the user has gone elsewhere. */
  goOn(): void {
    if (!this.field && this.presence.isInUse && this.ground.contains(document.activeElement)) this.presence.takeKeys();
  }

  endWriting(): void {
    const { field } = this;
    if (!field) return;
    this.field = undefined;
    const hadKeys = document.activeElement === field.element;
    field.close();
    if (hadKeys) this.presence.takeKeys();
    this.redraw();
  }

  /** What somebody writes in may have gone. */
  override laidOut(): void {
    this.rows.settle();
    this.rows.makeRoom();
    if (this.field?.isLost) this.endWriting();
    // Somebody may have deleted its row or its field.
    if (this.selected && !this.told) this.select(undefined);
  }

  fieldOf({ fieldId }: Pick<OfCell, 'fieldId'>): TableField | undefined {
    return this.document && findField(this.document, fieldId);
  }

  valueAt({ rowId, fieldId }: OfCell): TableValue | undefined {
    const [row, field] = [this.document && findRow(this.document, rowId), this.fieldOf({ fieldId })];
    return row && field && fieldValueIn(row, field);
  }

  elementOf({ rowId, fieldId }: OfCell): HTMLElement | null {
    return this.ground.querySelector(`tr[data-row="${CSS.escape(rowId)}"] > td[data-field="${CSS.escape(fieldId)}"]`);
  }

  /** The people who work on the board; a file of this machine has only its user. */
  getMembers(): TablePerson[] {
    const members = qz_main.FILEMODE && QZ_UserSession.isSignedIn() ? [signedInMember()] : projectMembers();
    return members.map(({ name, email }) => ({ id: email, name: name || email }));
  }

  /** The members, and whoever else a cell names: in texts they are called as on the board. */
  get people(): TablePerson[] {
    const members = this.getMembers();
    const { cols = [], rows = [] } = this.document ?? {};
    const fields = cols.filter(({ type }) => type === 'person');
    const named = new Set(fields.flatMap((field) => rows.map((row) => fieldValueIn(row, field))));
    for (const { id } of members) named.delete(id);
    return [...[...named].flatMap((id) => (typeof id === 'string' ? { id, name: this.memberName(id) } : [])), ...members];
  }

  memberName(id: string): string {
    const { collaborators = [] } = this.editor?.projectObj ?? {};
    const known = this.getMembers().find((each) => each.id === id) ?? collaborators.find(({ userid }) => userid === id);
    return known?.name || id.replace(/@.*/, '');
  }

  // What leaves it, and what comes in

  /** The files of the project that the cells show. */
  getFileAssets(): string[] {
    const cells = this.document?.rows.flatMap((row) => Object.values(row.cells)) ?? [];
    const items = cells.flatMap((value) => (Array.isArray(value) ? (value as (string | MediaItem)[]) : []));
    return [...new Set(items.flatMap((item) => (isRecord(item) && typeof item.img === 'string' ? item.img : [])))];
  }

  getStoreExportData(data: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, data, storeTemplateID, false);
  }

  readonly exports = {
    CSV: () => this.export((read) => downloadText(csvOf(this, read), this.fileName('csv'))),
    'Copy for spreadsheets': () => this.export((read) => copyForSheets(this, read)),
    'Copy as Markdown': () => this.export((read) => copyMarkdown(this, read)),
    Picture: () => this.exportImage(),
  };

  /** Exports the table, as far as the owner lets anything be exported. */
  private async export(write: (read: BoardTable) => unknown): Promise<void> {
    const exports = await this.editor.use('exportController');
    const { document: read } = this;
    if (read && exports?.mayExport()) await write(read);
  }

  private fileName(ending: string): string {
    return sanitizeFilename(`${this.compname || 'Table'}.${ending}`, `Table.${ending}`);
  }

  private async exportImage(): Promise<void> {
    this.presence.leave();
    (await this.editor.use('exportController'))?.exportPictureOf(this);
  }

  /** What the menus name by a word. */
  async runAction(action: string): Promise<void> {
    const { CSV: exportcsv, 'Copy for spreadsheets': copysheets, 'Copy as Markdown': copymd, Picture: exportimage } = this.exports;
    const actions = { importcsv: () => importCSV(this), exportcsv, copysheets, copymd, exportimage };
    const name = /^tpl:(.*)$/.exec(action)?.[1];
    if (name !== undefined) {
      const next = (await import('./templates.ts')).template(name);
      if (next) await replaceTable(this, next);
    } else if (Object.hasOwn(actions, action)) await actions[action as keyof typeof actions]();
  }

  // What the AI makes of it

  readonly generating = { noun: 'table', hint: 'Prompt to generate a new table', changeHint: 'Prompt to change this table' };
  readonly asking = new TableRequests(this);

  /** How it looks is no matter of the AI. */
  override get generatedContent(): unknown {
    const { fields = [], rows = [] } = this.document ? toSpec(this.document, this.people) : {};
    return { fields: fields.map(({ width: _, ...field }) => field), rows };
  }

  /** Row by row, as it is read. */
  override getSaidContent(): unknown {
    return this.document && gridOfTable(this.document, this.people);
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'table', JSON.stringify(this.document && toSpec(this.document, this.people)));
  }

  override getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'table', JSON.stringify(this.generatedContent));
  }

  /** An agent answers an operation in its own time, and then names what it was about. */
  isMeantBy({ data }: { readonly data?: Readonly<Record<string, unknown>> }): boolean {
    const { id, row, col, rows } = Object(data?.tableOp) as { id?: string; row?: string; col?: string; rows?: readonly string[] };
    const read = this.document;
    if (!isRecord(data?.tableOp) || !read) return false;
    const isKnown = findRow(read, row ?? rows?.[0]) !== undefined || findField(read, col) !== undefined;
    return isKnown || this.asking.hasAsked(id) || this.editor.selectedItems.includes(this);
  }

  /** An answer for some of its cells is merged into it, any other one is a whole table. `changed` is there where the AI was to change it. */
  override sendGenText({ data }: Answered, _replace = true, changed?: unknown): void {
    const { tableOp, generatedboardtable: answer } = data ?? {};
    const { people } = this;
    const table = readSpec(answer);
    const given = typeof answer === 'string' && table ? JSON.parse(answer) : answer;
    const raw =
      table && !isRecord(tableOp)
        ? { ...given, fields: withAllNames(table, (changed ? this.document?.cols : undefined) ?? [], people) }
        : answer;
    this.tellStrangers(raw);
    if (isRecord(tableOp)) {
      const op = tableOp as unknown as TableOp;
      const told = raw ? this.change('answer', { op, reply: withAddresses(raw), asked: takeAskedTable(op.id), people }) : tableAIFailure;
      this.asking.release(op);
      if (told) display_ActionIndicator(told, 6000);
      return;
    }
    closeToolbarOf(this);
    const spec = changed ? readRevised(raw) : undefined;
    if (spec) {
      this.change('revise', { spec, people });
      return;
    }
    const next = tableFromReply(raw, this.document?.style, people);
    if (!next) display_ActionIndicator(tableAIFailure, 6000);
    else if (changed) this.change('rewrite', { table: next, people });
    else this.change('fill', { table: next, people });
  }

  private tellStrangers(answer: unknown): void {
    const spec = readSpec(answer);
    const names = spec ? strangersIn(spec, this.document?.cols ?? [], this.people) : [];
    if (names.length === 0) return;
    const list = new Intl.ListFormat('en').format(names.map((name) => `“${name}”`));
    notice(`${list} ${names.length === 1 ? 'is' : 'are'} not on this board, so no cell can name them.`, { time: 8000 });
  }

  // What is done to it

  setCell(cell: OfCell, value: TableValue | null | undefined): void {
    this.change('setcell', { ...cell, value });
  }

  /** Votes are given and taken back by whose they are. */
  clearCell(cell: OfCell): void {
    if (this.fieldOf(cell)?.type !== 'votes') this.setCell(cell, undefined);
  }

  setCellStyle(cell: OfCell, style: Partial<Record<keyof TableCellStyle, unknown>>): void {
    this.change('setcellstyle', { ...cell, style });
  }

  /** Turns a letter style of the selected cell on or off. */
  toggleCellStyle(key: 'b' | 'i' | 's'): void {
    const { selected, styleOfSelected: style } = this;
    if (selected && style) this.setCellStyle(selected, { [key]: style[key] ? null : 1 });
  }

  get styleOfSelected(): TableCellStyle | undefined {
    const { selected, document: table } = this;
    const row = selected && table && findRow(table, selected.rowId);
    return row && (row.st?.[selected.fieldId] ?? {});
  }

  /** Adds a row: before the one at `at`, or at the end. */
  addRow(at?: number): void {
    const rowId = this.change('addrow', { ...(at !== undefined && { at }) });
    const fieldId = this.document?.cols[0]?.id ?? '';
    if (!rowId) return;
    this.select({ type: 'cell', rowId, fieldId });
    this.reveal('td[aria-selected="true"]');
  }

  insertColumn(type: TableFieldType, at: number | undefined, name: string): void {
    const id = this.change('addfield', { type, at, name });
    const rowId = this.selected?.rowId ?? this.document?.rows[0]?.id ?? '';
    if (id) this.select({ type: 'cell', rowId, fieldId: id });
    // On the board its name may lie thousands of rows above what the user sees.
    if (id && (!this.autoSize || this.presence.isFocused)) this.reveal(`th[data-field="${CSS.escape(id)}"]`);
  }

  /** Answers how many values did not fit, and tells the user. */
  convertColumn(fieldId: string, type: TableFieldType, nameOfType: string): number {
    const lost = this.changeSoon('convertfield', { fieldId, type, people: this.people }) ?? 0;
    const [noun, them] = lost === 1 ? ['value', 'it'] : ['values', 'them'];
    if (lost > 0) display_ActionIndicator(`${lost} ${noun} didn't fit ${nameOfType}. Undo brings ${them} back.`, 6000);
    return lost;
  }

  /** Brings something of the table into sight: on the board too, as a table grows with its rows. */
  reveal(selector: string): void {
    this.redrawNow();
    this.ground.querySelector(selector)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }
}

/** Stored tables that were prepared for merging: each edit compares the text before it with the one after it, which is that before the next. */
const merged = new WeakMap<object, unknown>();

const widthOf = (cols: readonly TableField[]) => cols.reduce((all, { w }) => all + w, 0);
