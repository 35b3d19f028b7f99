import type { Point } from '#common/utils/geometry.ts';
import { hasCells } from '#common/utils/has-cells.ts';
import { indentSelected } from '#common/utils/indenting.ts';
import { keyName } from '#common/utils/key-name.ts';
import { mergeWords } from '#common/utils/merge-words.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { Scene, Turn, Words } from './Scene.ts';
import type { Stage } from './Stage.ts';
import { styleKeys } from './style-commands.ts';

/** Text that somebody was writing in a drawing whose place another one takes. */
export interface LeftText<Document> {
  readonly id: string;
  readonly scene: Scene<Document>;
  /** What they have written; empty where the text is as it was. */
  readonly words: string;
  readonly before: string;
  readonly letters: readonly Node[];
  readonly selected: readonly [anchor: Node | null, start: number, focus: Node | null, end: number];
}

/** Writes the words of one thing where they stand. What is typed outlasts every change from outside, unless the thing has gone. */
export class Writing<Document> {
  id: string | undefined;
  /** Lies over the drawing, in its units. */
  readonly field = Object.assign(document.createElement('div'), { className: 'stage-words', contentEditable: 'plaintext-only' });
  /** What is written from one text of a thing to the next is one undo step. */
  join: (edit: () => void) => void = (edit) => edit();
  private before = '';
  /** The words are those that each such thing comes with. */
  private isNew = false;

  constructor(private readonly stage: Stage<Document>) {
    const { field } = this;
    Object.assign(field, { role: 'textbox', ariaMultiLine: 'true', ariaLabel: 'Text' });
    const options = { signal: stage.lifetime };
    field.addEventListener('keydown', (event) => this.press(event), options);
    field.addEventListener('focusout', (event) => this.leave(event), options);
    field.addEventListener('paste', (event) => this.paste(event), options);
    const grow = () => {
      this.isNew = false;
      stage.redraw();
    };
    field.addEventListener('input', grow, options);
    const keepSelected = (event: MouseEvent) => {
      if (!this.isNew) return;
      event.preventDefault();
      getSelection()?.selectAllChildren(field);
    };
    field.addEventListener('mousedown', keepSelected, options);
    document.addEventListener('selectionchange', () => this.id !== undefined && stage.redraw(), options);
    // A letter goes on to the text, but not the Enter that has ended a control.
    let isEnter = false;
    const note = ({ type, key }: KeyboardEvent) => {
      isEnter = type === 'keydown' && key === 'Enter';
    };
    for (const type of ['keydown', 'keyup'] as const) addEventListener(type, note, { ...options, capture: true });
    stage.element.addEventListener('focus', () => (isEnter ? setTimeout(() => this.goOn()) : this.goOn()), options);
  }

  has(target: EventTarget | null): boolean {
    return this.id !== undefined && target instanceof Node && this.field.contains(target);
  }

  /** False for a thing that has no words. Of several texts, the one that is nearest to `at` is written. */
  start(id: string, at?: Point): boolean {
    if (this.id === id && !at) return true;
    this.end();
    this.join = this.stage.work.oneStep?.() ?? this.join;
    return this.open(id, at);
  }

  /** Writes a thing that has just come. What is typed takes the place of its words, also after a press in them. */
  startNew(id: string): void {
    this.isNew = this.start(id);
  }

  private open(id: string, at?: Point): boolean {
    const { stage, field } = this;
    this.isNew = false;
    const words = stage.scene.wordsOf?.(id, at);
    if (!words) return false;
    this.id = stage.scene.written = id;
    this.before = words.text;
    field.contentEditable = words.form ? 'true' : 'plaintext-only';
    if (words.form) words.form.fill(field, words.text);
    else field.textContent = words.text;
    field.style.cssText = words.style;
    stage.scene.show(stage.work.document);
    stage.drawNow();
    restShortcuts();
    field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(field);
    return true;
  }

  /** The words that are being written. */
  get words(): Words | undefined {
    return this.id === undefined ? undefined : this.stage.scene.wordsOf?.(this.id);
  }

  /** The drawing is about to go: what was typed is stored from the one that comes. */
  handOver(): LeftText<Document> | undefined {
    const { id, stage, field, before, words } = this;
    if (id === undefined) return undefined;
    const typed = typedIn(field, words);
    const { anchorNode = null, anchorOffset = 0, focusNode = null, focusOffset = 0 } = getSelection() ?? {};
    this.id = undefined;
    wakeShortcuts();
    const selected = [anchorNode, anchorOffset, focusNode, focusOffset] as const;
    return { id, scene: stage.scene, words: typed === before ? '' : typed, before, letters: [...field.childNodes], selected };
  }

  /** Goes on where the user wrote in another drawing. */
  take({ id, scene, words, before, letters, selected: [anchor, start, focus, end] }: LeftText<Document>): void {
    const { stage, field } = this;
    stage.scene.takeWords?.(scene);
    stage.selection.select([id]);
    if (!this.start(id)) {
      keepLostWords(deleted, words);
      return;
    }
    this.before = before;
    field.replaceChildren(...letters);
    const placeOf = (node: Node | null) => (node && field.contains(node) ? node : field);
    getSelection()?.setBaseAndExtent(placeOf(anchor), start, placeOf(focus), end);
    stage.redraw();
  }

  /** Keeps what was typed, unless that is taken back. */
  end(isKept = true): void {
    const { id, stage, field, before } = this;
    if (id === undefined) return;
    // What others have done since the last frame may have moved the text.
    stage.scene.show(stage.work.document);
    const words = stage.scene.wordsOf?.(id);
    const present = words?.text;
    this.id = stage.scene.written = undefined;
    wakeShortcuts();
    const typed = isKept ? typedIn(field, words) : before;
    const text = words?.isLine && typed !== before ? typed.replace(/\s*\n\s*/g, ' ') : typed;
    // The field goes, and with it the keys would go to the page.
    if (field.contains(document.activeElement)) stage.focus();
    const obstacle = present === undefined ? deleted : stage.work.obstacle;
    if (obstacle) keepLostWords(obstacle, text === before ? '' : text);
    // Somebody else may have written in it meanwhile.
    else if (text !== before) {
      const merged = mergeWords(before, text, present ?? '');
      this.join(() => stage.change('write', { id, text: merged, ...words?.fields, ...words?.fieldsOf?.(merged) }));
    }
    stage.scene.show(stage.work.document);
    stage.redraw();
  }

  /** The thing may look another way now, or have gone. */
  follow(): void {
    if (this.id === undefined) return;
    const words = this.stage.scene.wordsOf?.(this.id);
    if (words) this.field.style.cssText = words.style;
    else this.end();
  }

  /** A control around the stage gives the keys back. */
  private goOn(): void {
    if (this.id === undefined || document.activeElement !== this.stage.element) return;
    this.field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(this.field);
    getSelection()?.collapseToEnd();
  }

  private press(event: KeyboardEvent): void {
    if (this.id === undefined) return;
    const use = this.useOf(event);
    if (!use) return;
    event.preventDefault();
    event.stopPropagation();
    use();
  }

  private useOf(event: KeyboardEvent): (() => void) | undefined {
    const { words, field } = this;
    const { key, shiftKey } = event;
    const style = words?.form && styleKeys[keyName(event)];
    if (style) return () => style(this);
    if (key === 'Escape') return () => this.end(!words?.isTakenBack);
    if (key === 'Tab' && words?.isCode) return () => indentSelected(field, shiftKey);
    if (key === 'Tab' && this.stage.scene.turnWords) return () => this.turn(shiftKey ? 'previous' : 'next');
    if (key === 'Enter' && words?.isCell) return () => this.turn(shiftKey ? 'above' : 'below');
    return key === 'Enter' && words?.isLine ? () => this.end() : undefined;
  }

  /** Words come without what they looked like elsewhere. */
  private paste(event: ClipboardEvent): void {
    const { id, words, stage } = this;
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const isBlock = words?.isCell === true && stage.scene.pasteCells !== undefined && hasCells(text);
    if (id === undefined || !(isBlock || words?.form)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isBlock) {
      document.execCommand('insertText', false, text);
      return;
    }
    this.end();
    stage.scene.pasteCells?.(id, text, stage);
    this.open(id);
  }

  private turn(turn: Turn): void {
    const { id, stage } = this;
    this.end();
    if (id !== undefined && stage.scene.turnWords?.(id, turn, stage)) this.open(id);
  }

  /** The controls around the stage belong to the text. */
  private leave({ relatedTarget }: FocusEvent): void {
    const isControl = relatedTarget instanceof Element && relatedTarget.closest('[data-stage], [popover]');
    // The field keeps the focus while the user is in another window, unless the editor stores all that is written.
    if (!isControl && document.activeElement !== this.field) this.end();
  }
}

const deleted = 'This text was deleted.';

// biome-ignore lint/performance/useDomNodeTextContent: the browser may end a line with an element.
const typedIn = (field: HTMLElement, words?: Words) => words?.form?.read(field) ?? field.innerText.replace(/\n$/, '');
