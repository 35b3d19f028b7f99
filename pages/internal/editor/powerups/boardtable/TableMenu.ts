import './menu.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { closeWithThing } from '#common/widgets/lost-words.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { findRow, type TableField, type TableFieldType, type TableRow } from '#contract/powerups/boardtable/document.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { type Follower, followers } from '#editor/model/render-queue.ts';
import { openInFront } from '#editor/model/undo/front.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** What a menu is about. It goes on to the menus that it leads to. */
export interface TableMenuContext extends Partial<OfCell> {
  /** What the field holds: a menu of choices is none for a field of dates. */
  readonly type?: TableFieldType;
  readonly noteId?: string | undefined;
  readonly optionId?: string | undefined;
  /** Which colour of a cell. */
  readonly prop?: 'c' | 'bg';
  /** What is typed takes the place of the value. */
  readonly isNew?: boolean;
  /** The index of a new field; where it is missing, it comes last. */
  readonly at?: number | undefined;
  /** What was typed in the menu before. */
  readonly ask?: string;
}

/** Draws a menu anew whenever the table changes. Nothing once what it is about has gone. */
export type TableMenuBuilder = (menu: TableMenu, context: TableMenuContext) => TemplateResult | undefined;

interface Entry {
  readonly icon?: IconName;
  /** A second, quieter line. */
  readonly hint?: string | undefined;
  readonly checked?: boolean;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** The menu stays open. */
  readonly keeps?: boolean;
  readonly run: () => unknown;
}

interface Writing {
  readonly value?: string;
  readonly enter?: (text: string, field: HTMLInputElement) => void;
  readonly write?: (text: string) => unknown;
  /** What is typed is `sought` among the entries. */
  readonly finds?: boolean;
  /** The words only find something, and are no work. */
  readonly isPassing?: boolean;
}

interface Step {
  readonly build: TableMenuBuilder;
  readonly context: TableMenuContext;
}

/** The menus of a table. One is open at a time; it may lead on to another one in its place. */
export class TableMenu implements Follower {
  private opened: { readonly element: HTMLElement; readonly anchor: HTMLElement } | undefined;
  private present: Step | undefined;
  /** The menus that have led here. */
  private trail: Step[] = [];
  /** What is typed into a field that finds something in the menu. */
  sought = '';
  /** What is typed into a field that writes when it is left. */
  private pending: (() => void) | undefined;

  constructor(readonly table: QZ_BoardTable_ID) {}

  get followed() {
    return [this.table];
  }

  open(build: TableMenuBuilder, anchor: HTMLElement, context: TableMenuContext): void {
    this.close();
    const element = Object.assign(document.createElement('div'), { className: 'qz-menu boardtable-menu', role: 'dialog' });
    this.opened = { element, anchor };
    this.present = { build, context };
    this.trail = [];
    this.sought = '';
    this.renderNow();
    if (!this.opened) return;
    element.addEventListener('keydown', (event) => this.pressKey(event), { capture: true });
    const lifetime = openPopover(anchor, element);
    followers.add(this);
    openInFront(() => this.opened?.element === element);
    lifetime?.addEventListener('abort', () => {
      followers.delete(this);
      if (this.opened?.element !== element) return;
      this.opened = undefined;
      this.settle();
      // The button that has opened it would have the keys.
      queueMicrotask(() => this.table.goOn());
    });
    this.focusField();
  }

  /** Another menu in the place of this one, which leads back here. */
  go(build: TableMenuBuilder, context: TableMenuContext = {}): void {
    if (this.present) this.trail.push(this.present);
    this.show({ build, context: { ...this.present?.context, ...context } });
  }

  goBack(context: TableMenuContext = {}): void {
    const last = this.trail.pop();
    if (last) this.show({ ...last, context: { ...last.context, ...context } });
  }

  private show(step: Step): void {
    this.settle();
    this.present = step;
    this.sought = '';
    // The fields of another menu are others.
    if (this.opened) render(nothing, this.opened.element);
    this.renderNow();
    this.opened?.element.scrollTo({ top: 0 });
    this.focusField();
  }

  close(): void {
    if (this.opened) closePopover(this.opened.anchor);
  }

  renderNow(): void {
    const { opened, present, table } = this;
    const rows = table.isReadonly ? undefined : present?.build(this, present.context);
    if (!opened) return;
    if (rows) render(html`<div class="boardtable-menu-back" @pointerdown=${this.pressBeside}></div>${rows}`, opened.element);
    else if (!opened.element.isConnected) this.opened = undefined;
    else if (table.isReadonly) this.close();
    else closeWithThing(() => this.close());
  }

  // What menus are made of

  head(text: string): TemplateResult {
    return html`<h3 class="qz-group-head"><span class="qz-clip">${text}</span></h3>`;
  }

  readonly line = html`<div class="qz-menu-line" role="separator"></div>`;

  note(text: string): TemplateResult {
    return html`<p class="boardtable-menu-note">${text}</p>`;
  }

  entry(label: unknown, { icon: name, hint, checked, danger = false, disabled = false, keeps = false, run }: Entry): TemplateResult {
    const choose = () => {
      if (!keeps) this.close();
      run();
    };
    return html`<button class="qz-row ${danger ? 'is-danger' : ''} ${hint ? 'has-hint' : ''}" ?disabled=${disabled} aria-pressed=${checked ?? nothing} @click=${choose}>
      ${name ? icon(name) : nothing}<span class="qz-clip">${label}${hint ? html`<small class="qz-menu-hint">${hint}</small>` : nothing}</span>${checked ? icon('check') : nothing}
    </button>`;
  }

  /** `context` tells the earlier menu what has been typed since. */
  back(context?: () => TableMenuContext): TemplateResult {
    return this.entry('Back', { icon: 'chevron-left', keeps: true, run: () => this.goBack(context?.()) });
  }

  tool(label: string, name: IconName, run: () => void): TemplateResult {
    return html`<button class="qz-tool is-small" aria-label=${label} @click=${run}>${icon(name)}</button>`;
  }

  /** The row and the field that it is about; nothing once one of them has gone, or the field has another type. */
  subject({ rowId, fieldId = '' }: TableMenuContext): { row: TableRow; field: TableField } | undefined {
    const { table } = this;
    const [row, field] = [table.document && findRow(table.document, rowId), table.fieldOf({ fieldId })];
    const { type = field?.type } = this.present?.context ?? {};
    return row && field && field.type === type ? { row, field } : undefined;
  }

  /** A field that Enter takes. With `write` the text is written also when the user leaves it. */
  field(label: string, { value = '', enter, write, finds = false, isPassing = false }: Writing): TemplateResult {
    const press = (event: KeyboardEvent) => {
      const field = event.currentTarget as HTMLInputElement;
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.settle();
      if (enter) enter(field.value.trim(), field);
      else this.close();
    };
    const type = ({ currentTarget }: Event) => {
      const { value: typed } = currentTarget as HTMLInputElement;
      if (write) this.pending = () => write(typed.trim());
      if (!finds) return;
      this.sought = typed.trim().toLowerCase();
      this.renderNow();
    };
    return html`<label class="qz-field"><input aria-label=${label} placeholder=${label} value=${value} autocomplete="off"
      ?data-passing=${isPassing} @keydown=${press} @input=${type} @change=${() => this.settle()} /></label>`;
  }

  get firstField(): HTMLInputElement | null {
    return this.opened?.element.querySelector('input') ?? null;
  }

  /** The words in it. */
  get typed(): string {
    return this.firstField?.value.trim() ?? '';
  }

  /** Colours to take with one press, by their names. */
  swatches(
    colors: Readonly<Record<string, string>>,
    present: string | undefined,
    pick: (color: string, index: number) => void,
  ): TemplateResult {
    const swatch = ([name, color]: [string, string], index: number) => {
      const choose = () => {
        this.close();
        pick(color, index);
      };
      const isPresent = color.toLowerCase() === present?.toLowerCase();
      return html`<button class="qz-swatch" aria-label=${name} title=${name} aria-pressed=${isPresent} style="--color: ${color}" @click=${choose}></button>`;
    };
    return html`<div class="qz-swatches" role="group">${Object.entries(colors).map(swatch)}</div>`;
  }

  private settle(): void {
    const { pending } = this;
    this.pending = undefined;
    pending?.();
  }

  private focusField(): void {
    const field = this.firstField;
    field?.focus({ preventScroll: true });
    field?.select();
    if (!field) this.opened?.element.focus({ preventScroll: true });
  }

  /** The press that closes a menu does nothing else. */
  private readonly pressBeside = (event: PointerEvent): void => {
    const { left, right, top, bottom } = (this.opened?.element ?? document.body).getBoundingClientRect();
    const isWithin = event.clientX >= left && event.clientX <= right && event.clientY >= top && event.clientY <= bottom;
    event.preventDefault();
    event.stopPropagation();
    if (!isWithin) this.close();
  };

  private pressKey(event: KeyboardEvent): void {
    if (event.key === 'Escape') this.pending = undefined;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const rows = [...(this.opened?.element.querySelectorAll<HTMLElement>('.qz-row:not(:disabled)') ?? [])];
    if (!step || rows.length === 0) return;
    event.preventDefault();
    const at = rows.indexOf(event.target as HTMLElement);
    rows.at(at < 0 ? Math.min(0, step) : (at + step) % rows.length)?.focus();
  }
}
