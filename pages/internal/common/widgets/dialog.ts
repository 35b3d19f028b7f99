import { html, nothing, render } from 'lit';
import { icon } from '../icons.ts';
import { giveUpIn, noteGone } from '../kept/typing.ts';
import { joinUnfinished, type Unfinished } from '../unfinished.ts';
import { focusedElement, selectionAt, targetOf } from '../utils/focus.ts';
import { isWithinWords } from '../utils/in-words.ts';
import { inNextFrame, notInNextFrame } from '../utils/next-frame.ts';
import { focusCanvas } from './canvas-focus.ts';
import { withQuotedNames } from './quoted-names.ts';

export interface DialogOptions<Result> {
  title: string;
  /** The name with which the title ends: what somebody has written runs in the direction of its own letters. */
  named?: string | undefined;
  /** Drawn when the dialog opens and at each `redraw()`. */
  body?: (dialog: Dialog<Result>) => unknown;
  /** The buttons, the `is-main` one last: Enter in a field presses it. */
  footer?: (dialog: Dialog<Result>) => unknown;
  /** The id of the one thing that it is on, as a component: what is cut off in a field here is offered for no other. */
  about?: string | undefined;
  /** In pixels. */
  width?: number;
  /** Makes the dialog as large as the window, and draws what stands beside its title. */
  bar?: (dialog: Dialog<Result>) => unknown;
  /** Asked when the user leaves by Escape or the close button: they stay where it answers false. */
  mayLeave?: (byEscape: boolean) => boolean | Promise<boolean>;
  /** What would be lost if the window closed now, as a sentence; empty when nothing would. */
  loss?: () => string;
  /** Puts that into the drawer when nobody can be asked. */
  aside?: Unfinished['aside'];
  /** Presses its own "Save": whoever closes a project file may want all of it saved. */
  save?: (dialog: Dialog<Result>) => unknown;
  /** Only its own buttons end it: neither Escape nor `closeDialogs()` does. */
  stays?: boolean;
  /** A click beside it ends it too. */
  closesOutside?: boolean;
  /** A question may lie over an open dialog; other dialogs wait until the page is free. */
  isQuestion?: boolean;
  /** The dialog itself has the focus at first, and none of its buttons. */
  hasFocus?: boolean;
  /** Ends the dialog, without an answer, when what it is about is over. */
  until?: AbortSignal | undefined;
}

type Turn = Pick<Dialog<never>, 'name' | 'isOver' | 'isQuestion' | 'stays' | 'show' | 'close' | 'redraw'>;

const open: Turn[] = [];
const waiting: Turn[] = [];
/** What had the focus before the first dialog; the browser loses it when dialogs end out of order. */
let focusBefore: Element | null = null;
/** What was marked in it, where that is a text that the page itself keeps: the end of a dialog leaves the caret elsewhere. */
let markedBefore: Range | null = null;

/**
 * Opens a dialog. Resolves to what `close()` is given, or to `undefined` when the user leaves by Escape or the close button. Who presses its
 * button again before it has come gets it once: the second resolves to `undefined` at once.
 */
export function openDialog<Result = void>(options: DialogOptions<Result>): Promise<Result | undefined> {
  const dialog = new Dialog(options);
  const same = dialog.isQuestion ? undefined : [...open, ...waiting].find(({ name, isOver }) => name === dialog.name && !isOver);
  if (same) {
    // What is asked for twice may have been prepared anew.
    same.redraw();
    return Promise.resolve(undefined);
  }
  waiting.push(dialog);
  showNext();
  return dialog.result;
}

/** Ends the open dialog; questions and dialogs that stay remain. */
export function closeDialogs(): void {
  for (const dialog of [...open]) if (!dialog.isQuestion && !dialog.stays) dialog.close();
}

/** Whether a dialog is open. Meanwhile the keyboard shortcuts of the page rest. */
export const isDialogOpen = (): boolean => document.querySelector('dialog:modal') !== null;

/** The parent that a floating element needs to be usable: the page behind an open dialog is inert. */
export const floatingParent = (): Element => [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;

export class Dialog<Result> {
  /** Tells it from others. */
  readonly name: string;
  readonly isQuestion: boolean;
  readonly stays: boolean;
  readonly result: Promise<Result | undefined>;
  readonly #options: DialogOptions<Result>;
  readonly #element = document.createElement('dialog');
  readonly #end = new AbortController();
  #answer: Result | undefined;
  readonly #drawDue = () => this.#draw();
  /** What had the focus has gone from the dialog, and nothing has taken its place yet. */
  #isFocusLost = false;

  constructor(options: DialogOptions<Result>) {
    this.#options = options;
    const { title, named, about } = options;
    this.name = JSON.stringify([title, named, about]);
    this.isQuestion = options.isQuestion ?? false;
    this.stays = options.stays ?? false;
    this.result = new Promise((resolve) => this.lifetime.addEventListener('abort', () => resolve(this.#answer), { once: true }));
  }

  /** The browser has closed it, and tells so a little later. */
  get isOver(): boolean {
    return this.#element.isConnected && !this.#element.open;
  }

  /** Ends when the dialog has gone. */
  get lifetime(): AbortSignal {
    return this.#end.signal;
  }

  close(answer?: Result): void {
    this.#answer = answer;
    if (!this.#element.open) return;
    this.#element.close();
    // The browser tells of the end a frame later, and what the user does next would still meet the dialog.
    this.#element.dispatchEvent(new Event('close'));
  }

  /** Draws body and footer again with the next frame. */
  redraw(): void {
    inNextFrame(this.#drawDue);
  }

  show(): void {
    const { title, named = '', width, bar, loss, aside, save, hasFocus = false, until } = this.#options;
    if (loss || save) joinUnfinished({ ...(loss && { loss }), aside, save: save && (() => save(this)) }, this.lifetime);
    this.#element.className = bar ? 'qz-dialog is-full' : 'qz-dialog';
    this.#element.setAttribute('closedby', this.stays ? 'none' : this.#options.closesOutside ? 'any' : 'closerequest');
    this.#element.ariaLabel = title + named;
    if (this.isQuestion) this.#element.role = 'alertdialog';
    if (width) this.#element.style.width = `${width}px`;
    this.#element.addEventListener('close', () => this.#leave(), { signal: this.lifetime });
    this.#element.addEventListener('cancel', (event) => this.#cancel(event), { signal: this.lifetime });
    this.#element.addEventListener('keydown', (event) => this.#ignoreUnmeant(event), { signal: this.lifetime });
    this.#element.addEventListener('keydown', (event) => this.#pressMainButton(event), { signal: this.lifetime });
    until?.addEventListener('abort', () => this.close(), { signal: this.lifetime });
    this.#draw();
    document.body.append(this.#element);
    this.#element.showModal();
    // Its time may have ended while it waited for its turn.
    if (until?.aborted) {
      this.close();
      return;
    }
    if (hasFocus) {
      this.#element.tabIndex = -1;
      this.#element.focus();
    }
    // One that scrolls takes the focus itself.
    const body = this.#element.querySelector('.qz-dialog-body');
    if (!body || document.activeElement !== body) return;
    const field = body.querySelector<HTMLElement>(':is(input, textarea):enabled');
    if (field) field.focus();
    // What is only there to be read would else be its own name, and be read in one go.
    else Object.assign(body, { role: 'document', ariaLabel: title + named });
  }

  #draw(): void {
    notInNextFrame(this.#drawDue);
    const { title, named, about, bar, body, footer } = this.#options;
    const hadFocus = this.#element.contains(document.activeElement);
    const closeButton = html`<button class="qz-tool" aria-label="Close" @click=${() => this.#askToLeave()}>${icon('x')}</button>`;
    // The close button comes last, so that the focus starts in the content.
    render(
      html`<h2 class="qz-dialog-title">${withQuotedNames(title)}${named ? html`<bdi>${named}</bdi>` : nothing}</h2>
        ${bar ? html`<div class="qz-dialog-bar">${bar(this)}</div>` : nothing}
        ${body ? html`<div class="qz-dialog-body qz-scroll" data-about=${about ?? nothing}>${body(this)}</div>` : nothing}
        ${footer ? html`<div class="qz-dialog-footer">${footer(this)}</div>` : nothing}
        ${this.stays || this.isQuestion ? nothing : closeButton}`,
      this.#element,
    );
    // What takes the whole window is a place to work in and has no steps: a field there may begin something else.
    const isLost = () => !bar && (this.#isFocusLost || hadFocus) && document.activeElement === document.body;
    if (isLost()) this.#focusNextStep();
    this.#isFocusLost = isLost();
  }

  /** Moves the focus to the first field that shows now, or to the main button, or to what the dialog offers. */
  #focusNextStep(): void {
    const [body, footer] = ['.qz-dialog-body', '.qz-dialog-footer'].map((part) => this.#element.querySelector(part));
    const field = body?.querySelector<HTMLElement>(':is(input, textarea):enabled:not([readonly])');
    const main = footer?.querySelector<HTMLElement>('.is-main:enabled');
    (field ?? main ?? body?.querySelector<HTMLElement>(':is(button, textarea):enabled'))?.focus();
  }

  /** Closes the dialog by Escape or a click beside it. */
  #cancel(event: Event): void {
    // The choice of a file in the dialog can be cancelled too.
    if (event.target !== this.#element) return;
    event.preventDefault();
    this.#askToLeave(true);
  }

  #askToLeave(byEscape = false): void {
    const { mayLeave } = this.#options;
    if (!mayLeave) this.close();
    else
      void Promise.resolve(mayLeave(byEscape)).then((isFree) => {
        if (!isFree || this.lifetime.aborted) return;
        giveUpIn(this.#element);
        this.close();
      });
  }

  /**
   * The Enter that ended one dialog does not answer the next, and a user who is asked in the middle of typing has not read the question
   * yet.
   */
  #ignoreUnmeant(event: KeyboardEvent): void {
    const target = targetOf(event);
    const isHeld = event.key === 'Enter' && event.repeat && (target instanceof HTMLButtonElement || target instanceof HTMLInputElement);
    if (isHeld || (this.isQuestion && target instanceof HTMLButtonElement && isWithinWords())) event.preventDefault();
  }

  /**
   * Presses the main button by Enter in a field, which first reports its change, or on what is chosen in a list; the button may depend on
   * it.
   */
  #pressMainButton(event: KeyboardEvent): void {
    const field = targetOf(event);
    const isForDialog = field instanceof HTMLInputElement || field?.role === 'tree';
    if (event.key !== 'Enter' || event.defaultPrevented || !isForDialog) return;
    setTimeout(() => {
      if (notInNextFrame(this.#drawDue)) this.#draw();
      this.#element.querySelector<HTMLButtonElement>('.qz-dialog-footer :is(.is-main, .is-danger)')?.click();
    });
  }

  #leave(): void {
    notInNextFrame(this.#drawDue);
    this.#element.remove();
    // The same dialog may wait for its turn, and goes on with the words.
    noteGone();
    open.splice(open.indexOf(this), 1);
    // A user who has clicked into a text meanwhile goes on typing there.
    const isFocusLost = () => open.length === 0 && document.activeElement === document.body;
    if (isFocusLost() && focusBefore instanceof HTMLElement) focusBefore.focus({ preventScroll: true });
    giveCaretBack();
    if (open.length === 0 && focusBefore && focusedElement() === focusBefore) markAgain(focusBefore);
    // What the dialog was opened from may have been deleted in it.
    if (isFocusLost()) focusCanvas(document.body);
    this.#end.abort();
    showNext();
  }
}

function showNext(): void {
  const questionIsOpen = open.some((dialog) => dialog.isQuestion);
  const next = waiting.findIndex((dialog) => open.length === 0 || (dialog.isQuestion && !questionIsOpen));
  const [dialog] = next < 0 ? [] : waiting.splice(next, 1);
  if (!dialog) return;
  if (open.length === 0) {
    focusBefore = focusedElement();
    const marked = focusBefore && selectionAt(focusBefore);
    markedBefore = marked && marked.rangeCount > 0 ? marked.getRangeAt(0).cloneRange() : null;
  }
  open.push(dialog);
  dialog.show();
}

/** The browser gives a field its focus back without the caret, and what is typed then would be lost. */
function giveCaretBack(): void {
  const field = focusedElement();
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  field.blur();
  field.focus({ preventScroll: true });
}

function markAgain(field: Element): void {
  if (!markedBefore || !field.contains(markedBefore.commonAncestorContainer)) return;
  const { startContainer, startOffset, endContainer, endOffset } = markedBefore;
  selectionAt(field)?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}
