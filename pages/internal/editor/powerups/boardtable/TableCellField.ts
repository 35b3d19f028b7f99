import { giveUpIn } from '#common/kept/typing.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { keepLostWords, offerLostWords } from '#common/widgets/lost-words.ts';
import { typedNumber } from '#contract/numbers.ts';
import type { Sticky, TableField, TableFieldType } from '#contract/powerups/boardtable/document.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { localCell } from '#contract/settle-cells.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { joinedCell } from '../base/joined-cell.ts';
import { pasteAt } from './clipboard.ts';
import { pressTableKeyWhileWriting } from './keys.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { settleFor } from './settling.ts';

/** Whether one types into the cells of a field. */
export const isTypedField = (field: TableField | undefined): boolean => field !== undefined && /^(?:text|number|url)$/.test(field.type);

/** What somebody writes in a cell, or on a note in it, until they leave it. All of it is one undo step. */
export class TableCellField {
  readonly element = Object.assign(document.createElement('textarea'), {
    className: 'boardtable-field',
    rows: 1,
    dir: 'auto',
  });
  private readonly end = new AbortController();
  private readonly step: OneStep;
  /** What was written when it was last stored: others may have gone on from there. */
  private stored: string;
  private readonly first: string;
  private readonly type: TableFieldType | undefined;

  /** Nothing where no text can be written. */
  static open(table: QZ_BoardTable_ID, cell: OfCell, noteId?: string, isAdded = false): TableCellField | undefined {
    const field = table.fieldOf(cell);
    return noteId || isTypedField(field) ? new TableCellField(table, cell, noteId, isAdded) : undefined;
  }

  private constructor(
    private readonly table: QZ_BoardTable_ID,
    readonly cell: OfCell,
    readonly noteId: string | undefined,
    isAdded: boolean,
  ) {
    this.step = new OneStep(isAdded ? table.onPage?.undo.at(-1) : undefined);
    const { element } = this;
    const { signal } = this.end;
    const { name, number } = table.placeWords(cell);
    element.ariaLabel = `${noteId ? 'Note' : 'Cell'} ${name}, ${number}`;
    // A number stands with all its digits, however it is shown.
    this.first = this.stored = element.value = this.present.trim() === '' ? '' : this.present;
    this.type = table.fieldOf(cell)?.type;
    // A number is none before it is whole, and waits until the user leaves the cell or the project.
    const store = () => this.store();
    const join = () => joinUnfinished({ store }, signal);
    const storeLast = () => (this.isShared ? table.endWriting() : store());
    element.addEventListener('input', this.isText ? storingWhileWritten(store, signal, storeLast) : join, { signal, once: !this.isText });
    element.addEventListener('input', () => table.fitWhileWritten(), { signal });
    element.addEventListener('keydown', (event) => pressTableKeyWhileWriting(table, event), { signal });
    element.addEventListener('paste', (event) => !noteId && pasteAt(table, cell, event), { signal });
    // Only another place in the table ends it: a drawing that moves the field gives it the focus back, and so do controls beside the table.
    const leave = () => {
      const { activeElement } = document;
      if (activeElement !== element && table.ground.contains(activeElement) && table.field === this) table.endWriting();
    };
    element.addEventListener('blur', () => queueMicrotask(leave), { signal });
  }

  /** Takes the keys. With `isNew` the next letter is the first of a new text. */
  start(isNew: boolean, caret = this.element.value.length): void {
    const { element } = this;
    element.focus({ preventScroll: true });
    if (isNew) element.select();
    else element.setSelectionRange(caret, caret);
  }

  close(): void {
    if (this.end.signal.aborted) return;
    this.end.abort();
    if (this.isLost) this.keep('Somebody else has deleted this cell.');
    else if (this.isConverted) this.convert();
    else this.store(true);
    const { isUnread, element } = this;
    if (isUnread) offerLostWords('What you wrote is no number.', element.value);
    // A number may be stored otherwise than it was typed, as 1.50.
    if (isUnread || (this.type === 'number' && this.typed === this.table.valueAt(this.cell))) giveUpIn(element);
  }

  /** Somebody else has given the field another type meanwhile. */
  private get isConverted(): boolean {
    const { table, cell, type, noteId } = this;
    return !this.isLost && noteId === undefined && table.fieldOf(cell)?.type !== type;
  }

  /** What was written becomes a value of the new type, as the other cells have. */
  private convert(): void {
    const { table, cell, first, element } = this;
    const { value: text } = element;
    const undo = table.onPage?.undo;
    if (!undo || text === first) return;
    const [[settled = text] = []] = settleFor([table.fieldOf(cell)], [[text]]);
    this.step.add(undo, () => table.change('settext', { ...cell, text: settled, people: table.people }));
    if (text.trim() && table.valueAt(cell) === undefined) this.keep('Somebody else has changed the type of this field.');
  }

  /** Somebody else has deleted what it stands in. */
  get isLost(): boolean {
    const { table, cell, noteId } = this;
    const isThere = table.fieldOf(cell) !== undefined && table.document?.rows.some(({ id }) => id === cell.rowId);
    return !isThere || (noteId !== undefined && !this.note);
  }

  /** Keeps what was typed, unless the user has only looked at the text. */
  private keep(reason: string): void {
    const { value } = this.element;
    keepLostWords(reason, value === this.first ? '' : value);
  }

  private get isText(): boolean {
    return this.noteId !== undefined || this.table.fieldOf(this.cell)?.type === 'text';
  }

  private get note(): Sticky | undefined {
    const notes = this.table.valueAt(this.cell);
    return Array.isArray(notes) ? (notes as Sticky[]).find(({ id }) => id === this.noteId) : undefined;
  }

  /** What stands there by now. */
  private get present(): string {
    if (this.noteId !== undefined) return this.note?.t ?? '';
    const value = this.table.valueAt(this.cell) ?? '';
    return typeof value === 'number' ? localCell(String(value)) : String(value);
  }

  /** The number that was typed. */
  private get typed(): number | undefined {
    return this.numberOf(this.element.value);
  }

  private numberOf(text: string): number | undefined {
    const [[settled = ''] = []] = settleFor([this.table.fieldOf(this.cell)], [[text]]);
    return typedNumber(settled);
  }

  /** Words where a number belongs, which the cell cannot hold. */
  private get isUnread(): boolean {
    const { table, cell, type, element, first } = this;
    const isOfNumbers = type === 'number' && table.fieldOf(cell)?.type === type && !this.isLost;
    return isOfNumbers && element.value !== first && element.value.trim() !== '' && this.typed === undefined;
  }

  /** Somebody else has written in the same text since this user did: what they type waits until they leave it. */
  private get isShared(): boolean {
    return this.isText && this.present.trim() !== this.stored.trim();
  }

  private store(isEnd = false): void {
    const { table, cell, noteId, present, stored, first, isShared } = this;
    const { value } = this.element;
    const undo = table.onPage?.undo;
    const isGone = noteId !== undefined && isEnd && !isShared && !value.trim();
    if (!undo || this.isConverted || (isShared ? !isEnd || value === first : value === stored && !isGone)) return;
    // The number of somebody else stays, and the old one until its user has left the cell.
    if (this.isUnread && (!isEnd || table.valueAt(cell) !== this.numberOf(stored))) return;
    const text = isShared && present.trim() ? joinedCell({ first, stored, value }, present) : value;
    if (isShared && text === present) return;
    this.stored = value;
    const write = () => {
      if (isGone) table.change('deletenote', { ...cell, noteId });
      else if (noteId !== undefined) table.change('updatenote', { ...cell, noteId, note: { t: text } });
      else table.setCell(cell, this.isText ? text : table.fieldOf(cell)?.type === 'number' ? this.typed : text.trim());
    };
    this.step.add(undo, write);
  }
}
