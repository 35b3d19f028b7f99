import { type Command, Editor, Extension, type Extensions } from '@tiptap/core';
import { exitCode } from '@tiptap/pm/commands';
import { isHistoryTransaction, redo, undo, undoDepth } from '@tiptap/pm/history';
import type { Node, Schema } from '@tiptap/pm/model';
import { type EditorState, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import type { Transform } from '@tiptap/pm/transform';
import { Decoration, DecorationSet, type EditorProps, type EditorView } from '@tiptap/pm/view';
import { keyName } from '#common/utils/key-name.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import { caretElement, type PeerCaret, peerMark } from './PeerCarets.ts';
import { openBlockTypeMenu, RowHandle } from './RowHandle.ts';
import type { Replayed } from './SharedText.ts';
import { type MoreOffers, SlashMenu } from './SlashMenu.ts';
import { barHeight, filesOnly, type Hears, type OpenSurface } from './Writable.ts';

interface Parts {
  readonly extensions: Extensions;
  readonly props?: EditorProps;
  /** What a "/" offers besides the types of rows. */
  readonly offers: MoreOffers;
  /** The text that it begins with: one that is put in later would be drawn and gone through once more. */
  readonly begin?: (schema: Schema) => Node;
}

const fromOutside = 'fromOutside';

/** A text written as it looks: the editor holds a tree of its blocks. */
export abstract class TreeSurface implements OpenSurface {
  readonly element = Object.assign(document.createElement('div'), { className: 'written-view' });
  readonly editor: Editor;
  private readonly offers: SlashMenu;
  private peers: readonly PeerCaret[] = [];
  /** As the user's last step has left it. Once that was taken back, it is without what others have written. */
  private own: EditorState;
  /** How many steps can be taken back. */
  private steps = 0;

  constructor({ extensions, props, offers, begin }: Parts, { noteWritten, noteSelection, takeFiles }: Hears) {
    const attributes = { class: 'written-text', dir: 'auto', role: 'textbox', 'aria-label': 'Document', 'aria-multiline': 'true' };
    // Of a step whose words stand otherwise among those of others by now, the editor may know nothing any more.
    const orOwn =
      (replay: typeof undo) =>
      (): Command =>
      ({ state, dispatch, tr }) => {
        if (replay(state, dispatch) || !dispatch) return true;
        tr.setMeta('preventDispatch', true);
        const replayed = this.replayOwn(replay, this.editor.state.doc);
        if (replayed) noteWritten(replayed);
        return replayed !== undefined;
      };
    const ownSteps = Extension.create({ name: 'ownSteps', priority: 1, addCommands: () => ({ undo: orOwn(undo), redo: orOwn(redo) }) });
    this.editor = new Editor({
      element: this.element,
      extensions: [...extensions, ownSteps],
      // What cannot be read is an error. As an option, the editor would show nothing in its place, and that would be stored.
      onBeforeCreate: ({ editor }) => {
        if (begin) editor.options.content = begin(editor.schema) as never;
      },
      editorProps: {
        attributes,
        scrollMargin: barHeight,
        scrollThreshold: barHeight,
        decorations: ({ doc }) => DecorationSet.create(doc, this.carets(doc)),
        handleKeyDown: (view, event) =>
          this.offers.press(event) || this.pressLink(event) || endCode(view, event) || goToRowEnd(view, event),
        // If a paste has no text, the editor lets the browser paste into a field of its own, far outside the canvas.
        handlePaste(_view, event) {
          const files = filesOnly(event.clipboardData);
          if (files) takeFiles(files);
          return files !== undefined;
        },
        // The canvas would put them over the text.
        handleDrop: (_view, event) => {
          const files = filesOnly(event.dataTransfer);
          if (!files) return false;
          this.placeCaret({ x: event.clientX, y: event.clientY });
          this.focus();
          takeFiles(files);
          return true;
        },
        ...props,
        handleDOMEvents: {
          blur: () => this.offers.close(),
          // The editor would keep the key for itself; with it one leaves the document.
          keydown: (_view, { key }) => key === 'Escape' && !this.offers.isOpen,
          ...props?.handleDOMEvents,
        },
      },
    });
    const { editor, element } = this;
    this.offers = new SlashMenu(editor, offers);
    new RowHandle(editor, element);
    this.own = editor.state;
    const noteStep = (transaction: Transaction) => {
      const replayed = this.replayedBy(transaction);
      if (!replayed) this.own = editor.state;
      this.steps = undoDepth(editor.state);
      noteWritten(replayed);
    };
    editor.on('update', ({ transaction }) => {
      if (!transaction.getMeta(fromOutside) && !isHistoryTransaction(transaction)) noteStep(transaction);
    });
    editor.on('transaction', ({ transaction }) => {
      // It may change nothing, as where others have deleted what came of the step.
      if (isHistoryTransaction(transaction)) noteStep(transaction);
      this.offers.follow();
      noteSelection();
    });
  }

  /** The selected letters lead somewhere, or no more. */
  abstract readonly askLink: () => Promise<void>;
  abstract read(hasSigns?: boolean): string;
  abstract follow(text: string): void;
  abstract insert(text: string): void;
  protected abstract textOf(doc: Node): string;

  /** Nothing where nobody else has written since the user's last step. */
  private replayedBy(transaction: Transaction): Replayed | undefined {
    const { own, editor } = this;
    if (!isHistoryTransaction(transaction) || transaction.before === own.doc) return undefined;
    return this.replayOwn(undoDepth(editor.state) < this.steps ? undo : redo, transaction.before);
  }

  private replayOwn(replay: typeof undo, current: Node): Replayed | undefined {
    const { own } = this;
    const isReplayed = replay(own, (change) => {
      this.own = own.apply(change);
    });
    if (!isReplayed) return undefined;
    return { before: this.textOf(own.doc), after: this.textOf(this.own.doc), current: this.textOf(current) };
  }

  private pressLink(event: KeyboardEvent): boolean {
    const isLink = keyName(event) === 'Ctrl+k';
    if (isLink) void this.askLink();
    return isLink;
  }

  /** Key by key, so that marks such as "# " become what they stand for. */
  type(text: string): void {
    const { view } = this.editor;
    for (const letter of text) {
      const { from, to } = view.state.selection;
      const insert = () => view.state.tr.insertText(letter, from, to);
      const isTaken =
        letter === '\n'
          ? view.someProp('handleKeyDown', (handle) => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
          : view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert));
      if (!isTaken) view.dispatch(insert());
    }
  }

  /** The position in the tree of a place in the source. */
  protected abstract placeIn(doc: Node, place: number): number | undefined;

  get isComposing(): boolean {
    return this.editor.view.composing;
  }

  /** A change that is no step of the user's to take back. */
  protected outerChange({ tr }: EditorState): Transaction {
    return tr.setMeta(fromOutside, true).setMeta('addToHistory', false);
  }

  /** The document with a sign at each end of the selection; nothing where no text is selected. */
  protected get signed(): Node | undefined {
    noteCaret();
    const { selection, tr } = this.editor.state;
    if (!selection.$from.parent.isTextblock || !selection.$to.parent.isTextblock) return undefined;
    const [start, end] = caretSigns as unknown as [string, string];
    return tr.insertText(end, selection.to).insertText(start, selection.from).doc;
  }

  /** Takes the signs out of a text that came with them. The answer selects what lay between, in a change that leads to this text. */
  protected takeSigns(signed: Transform): (change: Transaction) => void {
    const [from, to] = [...caretSigns].map((sign) => takeSign(signed, sign));
    return (change) => {
      if (from !== undefined && to !== undefined) change.setSelection(TextSelection.create(change.doc, from, to));
    };
  }

  placeCaret(at?: { readonly x: number; readonly y: number }): void {
    const { view, state } = this.editor;
    const place = at && view.posAtCoords({ left: at.x, top: at.y })?.pos;
    const selection = place === undefined ? Selection.atEnd(state.doc) : Selection.near(state.doc.resolve(place));
    view.dispatch(state.tr.setSelection(selection));
  }

  focus(): void {
    this.editor.view.focus();
  }

  showPeers(peers: readonly PeerCaret[]): void {
    noteCaret();
    this.peers = peers;
    this.editor.view.dispatch(this.editor.state.tr.setMeta(fromOutside, true));
  }

  destroy(): void {
    this.offers.close();
    this.editor.destroy();
  }

  readonly chooseType = (anchor: HTMLElement): void => openBlockTypeMenu(anchor, this.editor);

  private carets(doc: Node): Decoration[] {
    return this.peers.flatMap((peer) => {
      const place = this.placeIn(doc, peer.place);
      if (place === undefined) return [];
      const { nodeBefore, nodeAfter } = doc.resolve(place);
      const isBehind = !nodeAfter?.isText;
      const text = (isBehind ? nodeBefore : nodeAfter)?.text ?? '';
      const mark = peerMark(peer, text, isBehind ? text.length : 0);
      const start = isBehind ? place - text.length : place;
      if (mark) return Decoration.inline(start + mark.from, start + mark.to, mark.attributes);
      return Decoration.widget(place, () => caretElement(peer), { side: 1, key: `${peer.name} ${peer.color}` });
    });
  }
}

/** The browser tells of a caret only some time after it has moved it: what is drawn meanwhile would put it back. */
const noteCaret = () => document.dispatchEvent(new Event('selectionchange'));

/** The End key. In a row that wraps, the end lies before the space there, as the next word begins behind it. */
function goToRowEnd(view: EditorView, { key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  const shown = (view.root as Document).getSelection();
  if (key !== 'End' || ctrlKey || metaKey || altKey || !shown?.focusNode) return false;
  shown.modify(shiftKey ? 'extend' : 'move', 'forward', 'lineboundary');
  // Whoever is at the end already would be left behind the space: to the editor, nothing has moved.
  noteCaret();
  const { doc, selection, tr } = view.state;
  const end = doc.resolve(view.posAtDOM(shown.focusNode, shown.focusOffset));
  // Lines of code end where they do, with all their spaces.
  const isBehindSpace = /^[^\n]/.test(end.nodeAfter?.text ?? '') && /[^\S\n]$/.test(end.nodeBefore?.text ?? '');
  const place = doc.resolve(isBehindSpace ? end.pos - 1 : end.pos);
  view.dispatch(tr.setSelection(TextSelection.between(shiftKey ? selection.$anchor : place, place)).scrollIntoView());
  return true;
}

/** Enter behind a closing fence, which goes: the next row is no code. */
function endCode(view: EditorView, event: KeyboardEvent): boolean {
  const { selection, tr } = view.state;
  const { parent, parentOffset, pos } = selection.$from;
  const [fence] = /(?:^|\n)(?:`{3,}|~{3,})$/.exec(parent.textContent) ?? [];
  const isAtEnd = selection.empty && parentOffset === parent.content.size;
  if (keyName(event) !== 'Enter' || !fence || !parent.type.spec.code || !isAtEnd) return false;
  view.dispatch(tr.delete(pos - fence.length, pos));
  return exitCode(view.state, view.dispatch);
}

/** Removes a sign of the caret, and answers where it stood. */
function takeSign(change: Transform, sign: string): number | undefined {
  let place: number | undefined;
  change.doc.descendants((node, pos) => {
    const index = place === undefined && node.text ? node.text.indexOf(sign) : -1;
    if (index >= 0) place = pos + index;
    return place === undefined;
  });
  if (place !== undefined) change.delete(place, place + 1);
  return place;
}
