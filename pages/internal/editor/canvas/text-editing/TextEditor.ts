import { focusedElement, selectionAt } from '#common/utils/focus.ts';
import type { Box } from '#common/utils/geometry.ts';
import { textToolbar } from './text-toolbar.ts';
import './text-editing.css';
import { wasStoredIn } from '#common/kept/typing.ts';
import { signOf } from '#common/utils/key-name.ts';
import { mergeWords } from '#common/utils/merge-words.ts';
import { sanitise } from '#common/utils/sanitise.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { WordGap } from '#common/utils/WordGap.ts';
import { WordInHand } from '#common/utils/WordInHand.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { wordsOf } from '../../components/base/box.ts';
import { growAroundText, wrapAtEdge } from '../../components/base/fitting-size.ts';
import { hasItems } from '../../components/base/items.ts';
import { outerBox } from '../../model/box-around.ts';
import { keepingCorner } from '../../model/fit.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { renderFollowers, renderSoon } from '../../model/render-queue.ts';
import { finish } from '../../model/sharing/in-steps.ts';
import { QZ_MetaUndo } from '../../model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '../../model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { EditorController } from '../EditorController.ts';
import { readWithCaret, takeCaret } from './caret.ts';
import { copyWords } from './copy-words.ts';
import { textKeys } from './text-commands.ts';
import { WritingHistory } from './WritingHistory.ts';
import { createWritingField, itemsField, type WritingField } from './writing-field.ts';

export type TextComponent = QZ_Component & {
  text: string;
  iconArray?: object;
  wordsWidth?: number;
  /**
   * Called when the component has grown while somebody writes: what it would cover moves away, in the same step. `before` is the box until
   * then.
   */
  makeRoom?(before: Readonly<Box>): void;
};

/** The text that a user has written in a component, to go on with where that was created anew. */
export interface StoredWriting {
  readonly cid: string;
  /** The text that was stored last, and with the signs of the caret what stands there now. */
  readonly stored: string;
  readonly written: string;
}

/**
 * A text while it is written where it stands. The browser's own editing does the work, with its own undo for the letters, until a
 * co-editor writes too.
 */
export class TextEditor {
  readonly field: HTMLElement;
  /** Items have no styles of their own. */
  readonly isPlain: boolean;
  /** The letters that commands change, also while a control of the toolbar has the focus. */
  readonly range = document.createRange();
  /** A colour that still changes in the picker; the letters take it when the text has the focus again. */
  private color = '';
  private readonly writing: WritingField;
  private readonly end = new AbortController();
  /** Aborted when the writing ends. */
  readonly ended = this.end.signal;
  /** The stored values without what the user has written. */
  private before: Readonly<Pick<TextComponent, 'text' | 'esize' | 'iconArray' | 'wordsWidth'>>;
  private start: string;
  /** What was written when it was last stored. */
  private stored: string;
  /** The text of the component when this editor last wrote or read it. */
  private known: string;
  private readonly history: WritingHistory;
  private readonly gap = new WordGap();
  private isShared = false;
  private isComposing = false;
  /** The undo step of what is stored so far. */
  private step?: QZ_UndoDAO;
  /** What has made room for the text meanwhile. */
  private followed: QZ_UndoDAO[] = [];
  private readonly hand = new WordInHand(() => this.store(), this.end.signal);
  private readonly storeSoon = storingWhileWritten(
    () => this.store(),
    this.end.signal,
    () => this.storeAll(),
  );
  private readonly states = new Map<string, boolean>();
  /** The commands whose state holds as long as one only types on: the browser takes longer to tell it than to write a letter. */
  private readonly asked = new Set<string>();
  /** In pixels; the command of the browser knows only seven sizes. */
  private fontSize = 0;

  constructor(
    readonly component: TextComponent,
    readonly editor: EditorController,
  ) {
    component.renderNow();
    this.isPlain = hasItems(component) || component.plainText !== undefined;
    this.writing = hasItems(component) ? itemsField(component) : createWritingField(component);
    this.field = this.writing.element;
    const { text, esize, iconArray, wordsWidth, ecoordinates, angle } = component;
    // A turned component also changes its place as it grows, so that its corner stays, and a centred text or a shape to keep its middle.
    const mayMove = angle !== 0 || wordsWidth || component.growsAroundText || component.keepsMiddle;
    this.before = { text, esize, ...(iconArray && { iconArray }), ...(wordsWidth && { wordsWidth }), ...(mayMove && { ecoordinates }) };
    const { field } = this;
    this.start = this.stored = this.writing.read();
    this.known = text;
    this.history = new WritingHistory(this.stored);
    field.role = 'textbox';
    field.ariaMultiLine = 'true';
    field.ariaLabel = 'Text';
    field.classList.add('editor-text');
    this.range.selectNodeContents(field);
    this.listen(this.end.signal);
    component.stayUntil(this.ended);
    field.focus({ preventScroll: true });
    // Ctrl+B and the like then write CSS declarations, as our own buttons do, and no <b>.
    document.execCommand('styleWithCSS', false, 'true');
  }

  /** Changes the chosen letters. */
  run(command: string, value?: string): void {
    this.field.focus({ preventScroll: true });
    // If no text is chosen, the browser leaves the caret at the beginning of a new list.
    const selection = selectionAt(this.field);
    const isCaretInList = command.endsWith('List') && selection?.isCollapsed;
    if (isCaretInList) selection.modify('extend', 'backward', 'lineboundary');
    document.execCommand(command, false, value);
    if (isCaretInList) selection.collapseToEnd();
    this.asked.clear();
    this.showState();
  }

  /** Whether the chosen letters are bold, and so on. */
  isOn(command: string): boolean {
    if (focusedElement() === this.field && !this.asked.has(command)) {
      this.states.set(command, document.queryCommandState(command));
      this.asked.add(command);
    }
    return this.states.get(command) ?? false;
  }

  setFontSize(size: number): void {
    this.fontSize = size;
    this.run('fontSize', '7');
  }

  showColor(color: string): void {
    this.color = color;
    this.field.style.setProperty('--chosen', color);
  }

  /** A co-editor has written in the same text: the words of both stay, and the caret where the user types. */
  follow(): void {
    const { component, known, stored, writing } = this;
    if (component.text === known) return;
    if (this.isComposing) this.hand.awaitSyllable();
    if (this.isComposing || component.text === this.known || this.hand.holds(this.readWithCaret())) return;
    this.join({ stored, written: this.readWithCaret() });
    // An undo takes back what this user has written, and nothing else.
    this.before = { ...this.before, text: mergeWords(known, this.before.text, component.text) };
    this.start = mergeWords(stored, this.start, this.stored);
    this.isShared = true;
    this.history.follow(writing.read());
    this.storeRest();
  }

  /** Shows what was written since it was last stored in the component's present text. */
  take(writing: Omit<StoredWriting, 'cid'>): void {
    this.join(writing);
    this.storeRest();
  }

  private join({ stored, written }: Omit<StoredWriting, 'cid'>): void {
    const { component, field, gap, range, writing } = this;
    this.known = component.text;
    writing.write(component.text);
    this.stored = writing.read();
    const merged = mergeWords(stored, written, this.stored);
    gap.follow(written, merged);
    writing.write(merged);
    takeCaret(field, range);
    if (document.activeElement === field) this.chooseAgain();
  }

  private storeRest(): void {
    if (this.writing.read() !== this.stored) this.storeSoon();
  }

  /** Stores what is written, and hands it over to the editor that comes after this one. */
  handOver(): StoredWriting {
    this.isComposing = false;
    this.storeAll();
    return { cid: this.component.cid, stored: this.stored, written: this.readWithCaret() };
  }

  private readWithCaret(): string {
    // The browser tells of a new place only after the letter that has led there.
    this.noteSelection();
    return readWithCaret(this.field, this.range, () => this.writing.read());
  }

  /** What stands there now, stored or not. */
  get written(): string {
    return this.writing.read();
  }

  /** The width of the component. A box that is as wide as its words has that of the words, before it follows them. */
  get width(): number {
    const { component, field } = this;
    const isBeyond = component.wordsWidth === component.width && field.offsetWidth > component.width;
    return isBeyond ? field.offsetWidth + 1 : component.width;
  }

  /** Keeps the text and gives the component back. */
  close(): void {
    this.takeColor();
    this.isComposing = false;
    this.storeAll();
    this.end.abort();
    const hadFocus = this.field.contains(focusedElement());
    this.writing.remove();
    CSS.highlights.delete(highlight);
    if (hadFocus) focusCanvas(this.editor.canvas.holder);
  }

  private listen(signal: AbortSignal): void {
    const { field } = this;
    const leave = ({ target }: Event) => {
      if (!this.isOwn(target as Element)) this.editor.stopEditingText();
    };
    document.addEventListener('pointerdown', leave, { signal, capture: true });
    document.addEventListener('focusin', leave, { signal });
    document.addEventListener('selectionchange', () => this.noteSelection(), { signal });
    field.addEventListener('keydown', (event) => this.press(event), { signal });
    if (!this.isPlain) field.addEventListener('beforeinput', insertHarmless, { signal });
    for (const type of ['copy', 'cut'] as const) field.addEventListener(type, (event) => copyWords(event, field), { signal });
    field.addEventListener('input', (event) => this.input(event as InputEvent), { signal });
    field.addEventListener('compositionstart', () => this.compose(true), { signal });
    field.addEventListener('compositionend', () => this.compose(false), { signal });
    field.addEventListener('focus', () => this.chooseAgain(), { signal });
    field.addEventListener('blur', () => CSS.highlights.set(highlight, new Highlight(this.range)), { signal });
  }

  /** The quick toolbar and what opens out of it belong to the text. The canvas would take the keys: they are the text's now. */
  private isOwn(target: Element): boolean {
    if (target.id === 'qzclipboard') this.field.focus({ preventScroll: true });
    return target.id === 'qzclipboard' || target.closest('.editor-text, .editor-quick-settings, [popover], dialog') !== null;
  }

  /** The browser forgets which letters were chosen when the focus leaves them. */
  private chooseAgain(): void {
    CSS.highlights.delete(highlight);
    const { startContainer, startOffset, endContainer, endOffset } = this.range;
    selectionAt(this.field)?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
    this.asked.clear();
    this.takeColor();
  }

  private takeColor(): void {
    const { color } = this;
    if (!color) return;
    this.color = '';
    this.field.style.removeProperty('--chosen');
    this.run('foreColor', color);
  }

  private noteSelection(): void {
    const selection = selectionAt(this.field);
    if (focusedElement() !== this.field || !selection?.rangeCount) return;
    const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
    // The caret goes on in the same letters.
    const isTyping = selection.isCollapsed && this.range.collapsed && startContainer === this.range.startContainer;
    if (!isTyping) this.asked.clear();
    this.range.setStart(startContainer, startOffset);
    this.range.setEnd(endContainer, endOffset);
    this.showState();
  }

  private showState(): void {
    if (this.editor.lastQuickSetting) renderSoon(this.editor.lastQuickSetting);
  }

  /** An input method would lose its letters if the text were another one. */
  private compose(isComposing: boolean): void {
    this.isComposing = isComposing;
    this.keepApart();
    this.follow();
  }

  /** The browser would take back what others have written, too. False while it is its own affair. */
  private replay({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    const isReplay = this.isShared && (ctrlKey || metaKey) && /^[zy]$/i.test(key);
    if (!isReplay) return false;
    const { field, gap, history, range, writing } = this;
    const present = this.readWithCaret();
    const text = shiftKey || /y/i.test(key) ? history.redo(present, gap.isWatched) : history.undo(present, gap.isWatched);
    if (text === undefined) return true;
    writing.write(text);
    takeCaret(field, range);
    this.chooseAgain();
    this.keepApart();
    history.follow(writing.read());
    this.storeSoon();
    return true;
  }

  private press(event: KeyboardEvent): void {
    if (this.replay(event)) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const { key, ctrlKey, metaKey, shiftKey } = event;
    // The browser's own keys for bold and the like may change nothing but the letters to come.
    if (ctrlKey || metaKey) this.asked.clear();
    const command = (ctrlKey || metaKey) && !this.isPlain ? textKeys[`Ctrl+${shiftKey ? 'Shift+' : ''}${signOf(event)}`] : undefined;
    const isTab = key === 'Tab' && !ctrlKey && !metaKey;
    const goesOn = (isTab || key === 'Enter') && !shiftKey && this.component.writeOn?.();
    if (isTab && !goesOn) this.editor.writeBeside(this.component, shiftKey ? -1 : 1);
    const ends = key === 'Escape' || (key === 'Enter' && (this.component.HVALUES || this.field.matches('.kind-label')));
    // Tab does nothing where no other text follows: outside the text the next keys would press buttons.
    if (!ends && !command && !goesOn && !isTab) return;
    event.preventDefault();
    event.stopPropagation();
    if (command) command(this);
    else if (ends) this.editor.stopEditingText();
  }

  private input({ inputType }: InputEvent): void {
    if (inputType !== 'insertText') this.asked.clear();
    for (const element of this.field.querySelectorAll<HTMLElement>('[style*="xxx-large"]')) {
      if (this.fontSize) element.style.fontSize = `${this.fontSize}px`;
    }
    this.keepApart();
    this.history.note(this.writing.read());
    this.hand.note();
    this.follow();
    this.storeSoon();
    if (this.width > this.component.width) renderFollowers(this.component);
  }

  /** What the user writes beside a word of somebody else becomes no part of that. */
  private keepApart(): void {
    if (!this.gap.isWatched || this.isComposing) return;
    const parted = this.gap.part(this.readWithCaret());
    if (parted === undefined) return;
    this.writing.write(parted);
    takeCaret(this.field, this.range);
    this.chooseAgain();
  }

  /** Stores the word that is being written, too. */
  private storeAll(): void {
    this.hand.leave();
    this.store();
  }

  /** Stores what is written so far: it is saved, and others see it. The whole edit stays one undo step. */
  private store(): void {
    this.follow();
    const { component, field, before, editor } = this;
    // What others have written cannot be joined yet, and must not be written over.
    if (component.text !== this.known || this.hand.keeps(this.readWithCaret())) return;
    const undo = editor.page?.undo;
    // A co-editor may have written since: whoever only leaves the text changes nothing.
    const written = this.writing.read();
    if (written === this.stored || !undo || !isPresent(component)) return;
    this.stored = written;
    const last = undo.at(-1);
    const text = written === this.start ? before.text : written;
    const box = outerBox(component);
    QZ_ChangeManager.edit([component], () => {
      component.text = text;
      wasStoredIn(field);
      keepingCorner(component, () => {
        const following = component.followText?.(before);
        if (following) finish(following);
        this.wrap();
        growAroundText(component);
        if (component.growsWithText && component.wordsWidth !== component.width)
          component.height = Math.max(component.height, field.scrollHeight);
      });
      if (component.height > box.height && qz_main.IDEAMODE) component.makeRoom?.(box);
    });
    this.known = component.text;
    const made = undo.at(-1);
    if (made === last) return;
    QZ_ChangeManager.delLastUndo();
    // One step takes back the whole edit, as it is by now.
    if (this.step && this.step === last) QZ_ChangeManager.delLastUndo();
    else this.followed = [];
    this.step = undefined;
    if (made instanceof QZ_MetaUndo) this.followed.push(...made.metaObj.filter(({ obj }) => obj !== component));
    if (component.text === before.text && component.esize === before.esize) return;
    const entryOf = ([name, value]: [string, unknown]) =>
      name === 'text'
        ? new QZ_PropUndo(component, component.plainText ?? name, value, component.text)
        : new QZ_PropUndo(component, name, value);
    this.step = new QZ_MetaUndo([...Object.entries(before).map(entryOf), ...this.followed]);
    QZ_ChangeManager.addUndo(this.step);
  }

  /** The field lies in the box as the drawn words do. */
  private wrap(): void {
    if (!wrapAtEdge(this.component)) return;
    this.component.renderNow();
    const drawn = wordsOf(this.component).style;
    for (const name of ['left', 'translate', 'width', 'min-width', 'white-space'])
      this.field.style.setProperty(name, drawn.getPropertyValue(name));
  }

  /** What the quick toolbar shows meanwhile. */
  toolbar(): unknown {
    return textToolbar(this);
  }
}

const highlight = 'editor-text';

/** What comes from outside brings neither scripts nor parts of other pages. */
function insertHarmless(event: InputEvent): void {
  const markup = event.dataTransfer?.getData('text/html');
  if (!markup) return;
  event.preventDefault();
  // The clipboard has weights as numbers; a change of the whole text's weight looks for the words.
  const named = sanitise(markup).replace(
    /font-weight: (400|700);/g,
    (_, weight) => `font-weight: ${weight === '700' ? 'bold' : 'normal'};`,
  );
  document.execCommand('insertHTML', false, named);
}
