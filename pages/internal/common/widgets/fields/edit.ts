import { noChange } from 'lit';
import { Directive, directive, type PropertyPart } from 'lit/directive.js';
import { userLocale } from '#contract/locale.ts';
import { takeShown } from '../../kept/fields.ts';
import { isInApplication } from '../../shell.ts';
import { joinUnfinished } from '../../unfinished.ts';
import { focusedElement } from '../../utils/focus.ts';
import { signOf } from '../../utils/key-name.ts';
import { mergePlainWords } from '../../utils/merge-words.ts';
import { fillPanelsNow, focusCanvas, restShortcuts, wakeShortcuts } from '../canvas-focus.ts';
import { followClick } from './choose-whole.ts';
import type { Property } from './property.ts';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** The notation of a value in a field. */
export interface Notation<Value> {
  readonly toText: (value: Value) => string;
  /** `undefined` for a text that is no value: nothing is written, and the last value comes back. */
  readonly toValue: (text: string) => Value | undefined;
  /** Half a word is a text, half a number is another number: only the first is previewed. */
  readonly isPreviewedTyping?: boolean;
  /** People write it: what others have written meanwhile stays. */
  readonly isWords?: boolean;
  /** A click chooses all of it, and typing replaces it: nobody goes on with the digits of another number. */
  readonly isChosenWhole?: boolean;
}

/**
 * The one of a field for numbers, which in any other browser goes by that browser's own language. Asked for when one is typed: the browser takes
 * long to load what it knows of regions, and every window starts with this file.
 */
const decimalMark = () => (0.5).toLocaleString(isInApplication ? userLocale() : undefined).charAt(1);
const stepKeys = new Set(['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'PageUp', 'PageDown', 'Home', 'End']);

/**
 * The change of one property in one field, from focus to blur. Typing, spinning, dragging and turning the wheel only change
 * the field; what comes of it is written once: on Enter, when the button or key is released, or when the user goes elsewhere.
 */
class Edit<Value> {
  /** The text that was shown or written last. */
  private settledText: string;
  /** What others have made of it since. */
  private othersText: string | undefined;
  private readonly end = new AbortController();
  private isStepped = false;
  private isPreviewed = false;
  private isKeyDown = false;
  /** A field of numbers holds a text that is none. */
  private isTypedFreely = false;
  /** The spin buttons go by ten steps with Shift. */
  private isShiftDown = false;
  private lastNumber = 0;
  private pause = 0;
  private hasJoined = false;

  constructor(
    readonly field: Field,
    private property: Property<Value>,
    private notation: Notation<Value>,
  ) {
    this.settledText = field.value;
    const { signal } = this.end;
    const note = (event: Event) => {
      this.isShiftDown = (event as PointerEvent).shiftKey;
      this.lastNumber = Number(field.value);
    };
    field.addEventListener('pointerdown', note, { signal });
    if (notation.isChosenWhole) followClick(field, signal);
    restShortcuts();
    field.addEventListener(
      'beforeinput',
      (event) => {
        if (insertAsTyped(event as InputEvent)) this.isTypedFreely = true;
      },
      { signal },
    );
    field.addEventListener('input', (event) => this.input(event), { signal });
    field.addEventListener('change', () => this.release(), { signal });
    field.addEventListener('keydown', (event) => this.press(event as KeyboardEvent), { signal });
    field.addEventListener('keyup', () => this.lift(), { signal });
    field.addEventListener('wheel', (event) => this.turn(event as WheelEvent), { signal, passive: false });
    field.addEventListener('blur', () => this.finish(), { signal });
    // A press on the canvas selects another component before this field loses the focus.
    window.addEventListener('pointerdown', ({ target }) => target !== field && this.commit(), { signal, capture: true });
  }

  /** The panel was filled again. What the user is typing meanwhile stays, and belongs to what it was typed for. */
  follow(property: Property<Value>, notation: Notation<Value>): void {
    if (this.isUnsettled) {
      if (notation.isWords && !this.isPreviewed) this.othersText = textOf(property, notation);
      return;
    }
    this.property = property;
    this.notation = notation;
    this.othersText = undefined;
    this.settle(textOf(property, notation));
  }

  private get isUnsettled(): boolean {
    return this.field.value !== this.settledText || this.field.validity.badInput;
  }

  /** Numbers and sliders go up and down. */
  private get hasSteps(): boolean {
    return this.field.type === 'number' || this.field.type === 'range';
  }

  /** A slider moves the text to its next step. */
  private settle(text: string): void {
    this.takeNumbers();
    if (this.isUnsettled || this.field.value !== text) {
      this.field.value = text;
      this.chooseAll();
    }
    this.settledText = this.field.value;
  }

  private chooseAll(): void {
    if (this.notation.isChosenWhole && this.field.matches(':focus')) this.field.select();
  }

  private takeNumbers(): void {
    if (this.isTypedFreely) (this.field as HTMLInputElement).type = 'number';
    this.isTypedFreely = false;
  }

  private input(event: Event): void {
    // One that goes with its dialog is not told.
    if (!this.hasJoined) joinUnfinished({ store: () => this.field.isConnected && this.commit() }, this.end.signal);
    this.hasJoined = true;
    this.isStepped = this.hasSteps && !(event instanceof InputEvent);
    const { field, isShiftDown, lastNumber } = this;
    if (this.isStepped && isShiftDown && field instanceof HTMLInputElement && field.type === 'number') {
      if (Number(field.value) > lastNumber) field.stepUp(9);
      else if (Number(field.value) < lastNumber) field.stepDown(9);
    }
    this.lastNumber = Number(field.value);
    if (this.isStepped || this.notation.isPreviewedTyping) this.preview();
  }

  /** The browser reports a change when a spin button or slider is released, and at each key that moves a slider or part of a date. */
  private release(): void {
    if (this.isKeyDown || !this.isStepped) return;
    this.commit();
    focusCanvas(this.field);
  }

  private press(event: KeyboardEvent): void {
    const { field } = this;
    if (this.hasSteps && !this.isUnsettled && (event.ctrlKey || event.metaKey) && /^[zy]$/.test(signOf(event))) {
      // What was stepped is written already: the editor takes it back, and the next step finds the field again.
      focusCanvas(field);
      const comeBack = () => {
        fillPanelsNow();
        field.focus({ preventScroll: true });
      };
      addEventListener('keydown', comeBack, { once: true });
    } else if (event.key === 'Enter' && field instanceof HTMLInputElement) {
      this.commit();
      // What was written has led to a question, which the same key would answer.
      if (document.activeElement instanceof HTMLButtonElement) event.preventDefault();
      focusCanvas(this.field);
      // The focus may be back in a text on the canvas, where this Enter would begin a new line.
      if (focusedElement()?.matches('textarea:not(#qzclipboard), [contenteditable]:not(#qzclipboard)')) event.preventDefault();
    } else if (event.key === 'Escape' && this.isUnsettled) {
      event.stopPropagation();
      event.preventDefault();
      // Several lines are more than a slip: they stay.
      if (field instanceof HTMLInputElement) field.value = this.settledText;
      this.chooseAll();
      this.commit();
    } else if (event.key === 'Escape') {
      focusCanvas(field);
    } else if (stepKeys.has(event.key) && this.hasSteps) {
      this.isKeyDown = true;
      if (field.type !== 'number' || !/Up|Down/.test(event.key)) return;
      event.preventDefault();
      this.step(event.key.endsWith('Up'), event.shiftKey ? 10 : 1);
    }
  }

  private lift(): void {
    this.isKeyDown = false;
    if (this.isStepped) this.commit();
  }

  private turn(event: WheelEvent): void {
    if (this.field.type !== 'number' || !event.deltaY) return;
    event.preventDefault();
    this.step(event.deltaY < 0, event.shiftKey ? 10 : 1);
    clearTimeout(this.pause);
    this.pause = window.setTimeout(() => this.commit(), 300);
  }

  private step(isUp: boolean, times: number): void {
    const field = this.field as HTMLInputElement;
    const { value } = field;
    // An empty box goes on from the last number, not from 0.
    if (value === '') field.value = this.settledText;
    if (isUp) field.stepUp(times);
    else field.stepDown(times);
    this.chooseAll();
    if (field.value === value) return;
    this.isStepped = true;
    this.preview();
  }

  private preview(): void {
    const value = this.notation.toValue(this.field.value);
    if (value === undefined || !this.property.preview) return;
    this.isPreviewed = true;
    this.property.preview(value);
  }

  private commit(): void {
    clearTimeout(this.pause);
    if (!this.isUnsettled && !this.isPreviewed) {
      this.takeNumbers();
      return;
    }
    const { toText, toValue } = this.notation;
    if (this.notation.isWords) this.takeOthers();
    // A text that is no number, or half a date, looks empty from here.
    const { badInput } = this.field.validity;
    const entered = badInput ? undefined : toValue(this.field.value);
    markRefused(this.field, entered === undefined && (badInput || this.field.value !== ''));
    const text = entered === undefined ? this.settledText : toText(entered);
    const value = entered ?? toValue(text);
    const isChange = this.isPreviewed || text !== this.settledText;
    this.isStepped = this.isPreviewed = false;
    this.settle(text);
    if (isChange && value !== undefined) this.property.write(value);
  }

  private takeOthers(): void {
    const { field, settledText, property, notation } = this;
    const stored = property.stored?.();
    const othersText = stored === undefined ? this.othersText : notation.toText(stored);
    this.othersText = undefined;
    if (othersText !== undefined) field.value = mergePlainWords(settledText, field.value, othersText);
  }

  private finish(): void {
    this.commit();
    this.end.abort();
    wakeShortcuts();
    current = undefined;
  }
}

/** The last value comes back, and for a moment the field says that it has not taken what was typed, or until it takes something. */
function markRefused(field: Field, isRefused: boolean): void {
  const clear = () => {
    clearTimeout(refusals.get(field));
    if (refusals.delete(field)) field.removeAttribute('aria-invalid');
  };
  clear();
  if (!isRefused) return;
  field.ariaInvalid = 'true';
  refusals.set(field, window.setTimeout(clear, refusalTime));
}

/** What ends the moment of each field that has refused something. */
const refusals = new WeakMap<Field, number>();

/** In milliseconds. */
const refusalTime = 3000;

/**
 * The `beforeinput` listener of a field for a number. Point and comma both part the decimals; the browser would drop the one that its
 * region does not use. It would also drop what belongs to no number, and make "300/2" another one: such a text shows as it was typed, in a
 * field of type `text` from then on, and is read as a whole. True if it has begun.
 */
export function insertAsTyped(event: InputEvent): boolean {
  const field = event.currentTarget;
  const text = (event.data?.trim() || event.data)?.replace(/[.,](?!\d{3})/, decimalMark);
  if (!(field instanceof HTMLInputElement) || field.type !== 'number' || text === undefined) return false;
  const isOther = /[^\p{Nd}.,e+-]/iu.test(text);
  if (text === event.data && !isOther) return false;
  event.preventDefault();
  if (isOther) {
    const isAllChosen = getSelection()?.toString().replace(',', '.') === field.value;
    field.type = 'text';
    field.setSelectionRange(isAllChosen ? 0 : field.value.length, field.value.length);
  }
  document.execCommand('insertText', false, text);
  return isOther;
}

/** The edit of the field with the focus. */
let current: Pick<Edit<unknown>, 'field'> | undefined;

/** The `focus` listener of a field that edits a property. */
export function edits<Value>(property: Property<Value>, notation: Notation<Value>): (event: Event) => void {
  return ({ currentTarget }) => {
    current = new Edit(currentTarget as Field, property, notation);
  };
}

/** The `value` of such a field. */
export const settled = <Value>(property: Property<Value>, notation: Notation<Value>): unknown =>
  fills((field) => {
    const text = textOf(property, notation);
    takeShown(field, (words) => {
      const value = notation.toValue(words);
      if (value !== undefined) property.write(value);
    });
    // A field has one kind of value as long as it stands.
    if (current?.field === field) (current as Edit<Value>).follow(property, notation);
    else if (field.value !== text) field.value = text;
  });

class Fills extends Directive {
  render(_fill: (field: Field) => void): unknown {
    return noChange;
  }

  override update({ element }: PropertyPart, [fill]: Parameters<this['render']>): unknown {
    fill(element as Field);
    return noChange;
  }
}

const fills = directive(Fills);

/** Nothing where components differ. */
const textOf = <Value>({ value }: Property<Value>, { toText }: Notation<Value>) => (value === undefined ? '' : toText(value));
