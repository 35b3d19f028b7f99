import { html } from 'lit';
import { OfferList } from '#common/widgets/OfferList.ts';
import { type CellPlace, getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { formulaFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { functionHints } from './hints.ts';
import { placeForReference, referencesIn } from './references.ts';

type Name = (typeof formulaFunctions)[number];

/** The beginning of a function's name, where one may stand. */
const word = /(?:^=|[=(,+\-*/^&<>%]\s*)([a-z]+)$/i;

/** Helps to write a formula: offers functions, colours the cells that it names, and takes the ranges that one points at. */
export class FormulaEntry {
  /** What the formula names by now. */
  references = referencesIn('');
  private readonly list = new OfferList<Name>(
    'Functions',
    (name) => html`<span class="sheet-function">${name}</span><span class="qz-quiet qz-clip">${functionHints[name]}</span>`,
    (name) => this.complete(name),
  );
  /** The text for which the user needs no list any more. */
  private dismissed: string | undefined;
  private pointed: { readonly start: CellPlace; readonly from: number; to: number } | undefined;

  constructor(private readonly field: HTMLTextAreaElement) {}

  /** Follows each change of the text. */
  follow(): void {
    const { field, list, pointed } = this;
    this.references = referencesIn(field.value);
    const isKnown = field.value === this.dismissed || pointed !== undefined;
    list.show(isKnown ? [] : this.functions, field.getBoundingClientRect());
  }

  /** Shows the colours of a formula that was there, and waits for a letter before it offers more. */
  begin(): void {
    this.dismissed = this.field.value;
    this.follow();
  }

  close(): void {
    this.list.close();
  }

  /** True for a key that the list has used. */
  press(event: KeyboardEvent): boolean {
    const isUsed = this.list.press(event);
    if (isUsed && event.key === 'Escape') this.dismissed = this.field.value;
    return isUsed;
  }

  get canPoint(): boolean {
    return this.place !== undefined;
  }

  /** Writes the cell into the formula; false where none may stand. */
  startRangeSelection(start: CellPlace): boolean {
    const { place } = this;
    if (!place) return false;
    const [from, to] = place;
    this.pointed = { start, from, to };
    this.updateRangeSelection(start);
    return true;
  }

  /** The range reaches this cell now. */
  updateRangeSelection(end: CellPlace): void {
    const { pointed } = this;
    if (!pointed) return;
    const { start, from, to } = pointed;
    const [top, left] = [Math.min(start.row, end.row), Math.min(start.col, end.col)];
    const [first, last] = [getCellId(top, left), getCellId(Math.max(start.row, end.row), Math.max(start.col, end.col))];
    const text = first === last ? first : `${first}:${last}`;
    if (this.field.value.slice(from, to) === text) return;
    pointed.to = from + text.length;
    this.write(text, from, to);
  }

  endRangeSelection(): void {
    this.pointed = undefined;
  }

  private get place() {
    const { value, selectionStart, selectionEnd } = this.field;
    return selectionStart === selectionEnd ? placeForReference(value, selectionStart) : undefined;
  }

  private get functions(): readonly Name[] {
    const { value, selectionStart } = this.field;
    if (value === '=') return formulaFunctions;
    const typed = value.startsWith('=') ? word.exec(value.slice(0, selectionStart))?.[1]?.toUpperCase() : undefined;
    const found = typed ? formulaFunctions.filter((name) => name.startsWith(typed)) : [];
    // There is nothing left to offer when the only match is typed in full.
    return found.length === 1 && found[0] === typed ? [] : found;
  }

  private complete(name: Name): void {
    const { value, selectionStart } = this.field;
    const [, typed = ''] = word.exec(value.slice(0, selectionStart)) ?? [];
    const from = selectionStart - typed.length;
    this.dismissed = value.slice(0, from) + name + value.slice(selectionStart);
    this.write(name, from, selectionStart);
    this.list.close();
  }

  /** Writes text as typing does, so that the field can undo it. */
  private write(text: string, from: number, to: number): void {
    this.field.setSelectionRange(from, to);
    document.execCommand('insertText', false, text);
  }
}
