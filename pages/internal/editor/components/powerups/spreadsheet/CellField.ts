import { storingWhileWritten } from '../../../../common/utils/storing-while-written.ts';
import { pressKeyWhileWriting } from './keys.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** What somebody writes in the selected cell, until they leave it. All of it is one undo step. */
export class CellField {
  readonly element = Object.assign(document.createElement('textarea'), { className: 'sheet-field', rows: 1, ariaLabel: 'Cell' });
  private readonly end = new AbortController();
  private readonly first: string;
  /** What was written when it was last stored. */
  private stored: string;

  constructor(
    sheet: QZ_Spreadsheet_ID,
    text: string,
    /** Stores it in the cell, wherever that lies by now. */
    private readonly store: (text: string) => void,
  ) {
    const { element } = this;
    const { signal } = this.end;
    this.first = this.stored = element.value = text;
    const storeSoon = storingWhileWritten(() => this.keep(), signal);
    element.addEventListener('input', storeSoon, { signal });
    element.addEventListener('keydown', (event) => pressKeyWhileWriting(sheet, event), { signal });
    // A drawing that moves the field gives it the focus back.
    element.addEventListener('blur', () => queueMicrotask(() => document.activeElement !== element && sheet.endWriting()), { signal });
  }

  /** Takes the keys. With `isNew` the next letter is the first of a new text. */
  start(isNew: boolean): void {
    const { element } = this;
    element.focus({ preventScroll: true });
    if (isNew) element.select();
    else element.setSelectionRange(element.value.length, element.value.length);
  }

  /** With `isKept` the text stays, else the cell has its first one again. */
  close(isKept: boolean): void {
    if (this.end.signal.aborted) return;
    if (!isKept) this.element.value = this.first;
    this.end.abort();
    this.keep();
  }

  private keep(): void {
    const { value } = this.element;
    if (value === this.stored) return;
    this.stored = value;
    this.store(value);
  }
}
