import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { type IconName, icon } from '#common/icons.ts';
import { webAddress } from '#common/utils/addresses.ts';
import { keyName } from '#common/utils/key-name.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { allItems, takeList } from '#common/utils/pasted-items.ts';
import { announce } from '#common/widgets/announce.ts';
import { initials } from '#common/widgets/avatar.ts';
import { focusCanvas, restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { Widget } from './Widget.ts';

/** A small button of a row. */
export const action = (label: string, name: IconName, press: () => unknown): TemplateResult =>
  html`<button class="widget-action" aria-label=${label} @click=${press}>${icon(name)}</button>`;

/** The handle by which a row is dragged; with the focus on it, Alt and an arrow key move the row. */
export const rowGrip = (label: string): TemplateResult =>
  html`<button class="widget-action widget-grip" aria-label=${label}>${icon('grip-vertical')}</button>`;
export const byGrip = { handle: '.widget-grip' };

/** The `dragstart` of a list: a label follows the pointer, as large as the board shows its letters. */
export const dragLabel =
  ({ editor }: Widget, textContent: string) =>
  ({ dataTransfer }: DragEvent): void => {
    if (!editor?.EDITOR) return;
    const label = Object.assign(document.createElement('div'), { className: 'widget-drag-label', textContent });
    label.style.zoom = String(editor.SCALE);
    document.body.append(label);
    dataTransfer?.setDragImage(label, 0, 0);
    setTimeout(() => label.remove());
  };

/** A field in which nothing is written leaves undo and redo to the board. */
export function leaveUndoToBoard(event: KeyboardEvent): void {
  const field = event.currentTarget as HTMLTextAreaElement;
  if (!field.value && /^Ctrl\+(?:z|y|Shift\+z)$/.test(keyName(event))) focusCanvas(field);
}

interface Writing {
  readonly label: string;
  /** Takes the trimmed text, unless it is empty or the one that the field began with. */
  readonly write: (text: string) => void;
  /** A field that changes a text takes the focus as it appears, and goes by `end`. Any other stays for the next text. */
  readonly changing?: {
    readonly text: string;
    /** Answers whether the text is still there. */
    readonly draw: () => boolean;
    readonly end: () => void;
    readonly next?: (() => void) | undefined;
  };
}

/** What each field began with: the text that it changes may be another one by now. */
const firstTexts = new WeakMap<Element, string>();
const latestTexts = new WeakMap<Element, string>();

/** Enter keeps the text, and goes on to the `next` as Tab does; Escape does not. Shift and Enter begin a line. Later drawings leave what is typed alone. */
export function writingField({ label, write, changing }: Writing): TemplateResult {
  const begin = (field?: Element) => {
    if (!changing || !(field instanceof HTMLTextAreaElement)) return;
    latestTexts.set(field, changing.text);
    if (firstTexts.has(field)) return;
    firstTexts.set(field, changing.text);
    field.value = changing.text;
    queueMicrotask(() => {
      field.focus({ preventScroll: true });
      field.select();
    });
  };
  const keep = (field: HTMLTextAreaElement) => {
    const [first = '', text] = [firstTexts.get(field), field.value.trim()];
    field.value = first;
    if (!text || text === first) return;
    // Others may have written in it since the field appeared, and after the last drawing.
    if (changing?.draw() === false) {
      keepLostWords(deletedByOthers, text);
      return;
    }
    write(mergePlainWords(first, text, latestTexts.get(field) ?? first));
  };
  const press = (event: KeyboardEvent) => {
    if (!changing) leaveUndoToBoard(event);
    const field = event.currentTarget as HTMLTextAreaElement;
    const isEnter = event.key === 'Enter' && !event.shiftKey;
    const next = (isEnter || (event.key === 'Tab' && !event.shiftKey)) && changing?.next;
    if (!(isEnter || next || event.key === 'Escape')) return;
    event.preventDefault();
    if (next) {
      keep(field);
      return next();
    }
    if (isEnter) keep(field);
    else field.value = firstTexts.get(field) ?? '';
    if (isEnter && !changing) return;
    field.blur();
    focusCanvas(field);
  };
  const leave = ({ currentTarget }: Event) => {
    wakeShortcuts();
    // The field may lose the focus because a drawing takes it away: that has to end before anything is written.
    queueMicrotask(() => {
      if (changing) keep(currentTarget as HTMLTextAreaElement);
      changing?.end();
    });
  };
  const paste = (event: ClipboardEvent) =>
    !changing && takeList(event, (items) => QZ_ChangeManager.edit(allItems(items), ({ text }) => write(text)));
  return html`<textarea
    class="widget-field"
    rows="1"
    dir="auto"
    maxlength="2000"
    aria-label=${label}
    placeholder=${label}
    ${ref(begin)}
    @keydown=${press}
    @paste=${paste}
    @focus=${restShortcuts}
    @blur=${leave}
  ></textarea>`;
}

export const addingField = (label: string, write: (text: string) => void): TemplateResult =>
  html`<div class="widget-adding">${icon('plus')}${writingField({ label, write: saying(write) })}</div>`;

/** The field is empty again, which says nothing to who cannot see the list. */
const saying = (write: (text: string) => void) => (text: string) => {
  announce(`Added ${text}`);
  write(text);
};

/** The row of a widget's list that the user is rewriting. */
export class Rewriting<Key extends string | number> {
  private key: Key | undefined;
  private isThere = false;

  constructor(private readonly widget: Widget) {}

  open(key: Key | undefined): void {
    this.key = key;
    this.widget.render();
    // The next key may come before the next frame.
    if (key !== undefined) this.widget.renderNow();
  }

  /** The text of a row. With `write` a double click turns it into a field, from which Tab and Enter lead to the `next`. */
  text(key: Key, text: string, label: string, write: ((text: string) => void) | false, next?: Key | (() => void)): TemplateResult {
    this.isThere ||= key === this.key;
    const draw = () => {
      this.isThere = false;
      this.widget.render();
      this.widget.renderNow();
      return this.isThere;
    };
    const end = () => this.key === key && this.open(undefined);
    const goOn = next === undefined || typeof next === 'function' ? next : () => this.open(next);
    if (write && key === this.key) return writingField({ label, write, changing: { text, draw, end, next: goOn } });
    return html`<span class="widget-text ${write ? 'is-control' : ''}" dir="auto" @dblclick=${write ? () => this.open(key) : nothing}>${text}</span>`;
  }
}

/** The user sees the address first. */
export function openWebPage(stored: string): void {
  const address = webAddress(stored);
  if (address) void qz_main.openURL?.(address, true);
}

export const badge = (text: string, isLive = false): TemplateResult =>
  html`<span class="widget-badge ${isLive ? 'is-live' : ''}">${text}</span>`;

/** The badge that shows the state of a voting. */
export const stateBadge = ({ startPoll, pollEnded }: { startPoll: boolean; pollEnded: boolean }): TemplateResult =>
  pollEnded ? badge('Ended') : badge(startPoll ? 'Live' : 'Draft', startPoll);

/** A picture over an initial, which shows where there is none. */
export function face(name: string, picture = ''): TemplateResult {
  return html`<span class="widget-face" title=${name || nothing}>${[...initials(name)][0]}${pictureIfAny(picture, { isEager: true })}</span>`;
}
