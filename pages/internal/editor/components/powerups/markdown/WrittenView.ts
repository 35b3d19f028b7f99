/*
 * Shows a markdown text as an editable document and turns what is written there back into
 * markdown. A MarkdownSource stands between the two: follow() brings a text from outside into the
 * document, read() gives the text of the document, and the places of other writers are translated
 * through it. Transactions that follow() and showPeers() make carry the fromOutside mark, so that
 * they are not reported as written. A text can hold two signs for the ends of the selection, which
 * read() puts in and follow() takes out again.
 */
import { Editor } from '@tiptap/core';
import type { Node, Slice } from '@tiptap/pm/model';
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { caretSigns } from '../../../../common/utils/merge-words.ts';
import { askText } from '../../../../common/widgets/questions.ts';
import { caretElement, type PeerCaret, peerMark } from '../writing/PeerCarets.ts';
import { openBlockTypeMenu, RowHandle } from '../writing/RowHandle.ts';
import { SlashMenu } from '../writing/SlashMenu.ts';
import { barHeight, type Hears, type OpenSurface } from '../writing/Writable.ts';
import { keepStructure, sliceOf, sliceToMarkdown } from './clipboard.ts';
import { MarkdownSource } from './MarkdownSource.ts';
import { extensions } from './schema.ts';

interface HearsMore extends Hears {
  /** The user asks for a file of the library. */
  addMedia(): void;
}

/** Markdown written as it looks. */
export class WrittenView implements OpenSurface {
  readonly element = Object.assign(document.createElement('div'), { className: 'written-view' });
  readonly editor: Editor;
  private readonly source: MarkdownSource;
  private readonly offers: SlashMenu;
  private peers: readonly PeerCaret[] = [];

  constructor(text: string, { noteWritten, noteSelection, addMedia }: HearsMore) {
    const attributes = { class: 'written-text', role: 'textbox', 'aria-label': 'Document', 'aria-multiline': 'true' };
    // The callbacks below reach source and offers through this, since both need the finished
    // editor and are set only after it. Decorations asked for before that touch neither, because
    // peers is still empty.
    this.editor = new Editor({
      element: this.element,
      extensions: [...extensions],
      editorProps: {
        attributes,
        scrollMargin: barHeight,
        scrollThreshold: barHeight,
        clipboardTextSerializer: (slice: Slice) => sliceToMarkdown(slice, this.editor.schema),
        // For a paste as plain text nothing is returned, and ProseMirror then falls back to its
        // own reading of the text.
        clipboardTextParser: (text, _context, isPlain) => (isPlain ? (undefined as never) : sliceOf(this.source.parse(text))),
        decorations: ({ doc }) => DecorationSet.create(doc, this.carets(doc)),
        handleKeyDown: (view, event) => this.offers.press(event) || goToRowEnd(view, event),
        handleDOMEvents: {
          mousedown: (_view, event) => this.toggleTask(event),
          blur: () => this.offers.close(),
          // The editor would keep the key for itself; with it one leaves the document.
          keydown: (_view, { key }) => key === 'Escape' && !this.offers.isOpen,
        },
      },
    });
    const { editor, element } = this;
    this.source = new MarkdownSource(editor.schema);
    this.offers = new SlashMenu(editor, addMedia);
    // Comes before the listeners are added, so that loading the first text reports neither writing
    // nor a selection.
    this.follow(text);
    keepStructure(editor.view, element);
    new RowHandle(editor, element);
    editor.on('update', ({ transaction }) => transaction.getMeta(fromOutside) || noteWritten());
    editor.on('transaction', () => {
      this.offers.follow();
      noteSelection();
    });
  }

  get isComposing(): boolean {
    return this.editor.view.composing;
  }

  read(hasSigns = false): string {
    const { doc, selection, tr } = this.editor.state;
    const text = this.source.read(doc);
    if (!hasSigns || !selection.$from.parent.isTextblock || !selection.$to.parent.isTextblock) return text;
    const [start, end] = caretSigns as unknown as [string, string];
    // The end goes in first, because an insertion moves all that lies behind it: with a selection
    // from 3 to 7, a sign put in at 3 would have moved the end to 8. The transaction is never
    // dispatched, so the signs are not seen in the editor.
    return this.source.peek(tr.insertText(end, selection.to).insertText(start, selection.from).doc);
  }

  follow(text: string): void {
    const { state, view } = this.editor;
    this.source.read(state.doc);
    // A text from outside stays out of the undo history, so that undo takes back only what was
    // written here.
    const change = state.tr.setMeta(fromOutside, true).setMeta('addToHistory', false);
    this.source.follow(change, text);
    // One sign after the other, each removed before the next is sought. With signs at 3 and 8 the
    // first leaves, the second is then found at 7, and 3 to 7 is the selection without signs.
    const places = [...caretSigns].map((sign) => takeSign(change, sign));
    this.source.forgetSigns(change.doc);
    const [from, to] = places;
    if (from !== undefined && to !== undefined) change.setSelection(TextSelection.create(change.doc, from, to));
    if (change.docChanged) view.dispatch(change);
  }

  focus(at?: { readonly x: number; readonly y: number }): void {
    const { view, state } = this.editor;
    // Without a point, or with one outside the text, the place is undefined and the caret goes to
    // the end.
    const place = at && view.posAtCoords({ left: at.x, top: at.y })?.pos;
    const selection = place === undefined ? Selection.atEnd(state.doc) : Selection.near(state.doc.resolve(place));
    view.dispatch(state.tr.setSelection(selection));
    view.focus();
  }

  /** A markdown text, in the place of what is selected. What the user has only typed stays as it is. */
  insert(text: string, isTyped = false): void {
    const { state, view } = this.editor;
    const change = isTyped ? state.tr.insertText(text) : state.tr.replaceSelection(sliceOf(this.source.parse(text)));
    view.dispatch(change.scrollIntoView());
    view.focus();
  }

  showPeers(peers: readonly PeerCaret[]): void {
    this.peers = peers;
    this.source.read(this.editor.state.doc);
    // A transaction without steps is enough to have the decorations computed again from the new
    // peers.
    this.editor.view.dispatch(this.editor.state.tr.setMeta(fromOutside, true));
  }

  private carets(doc: Node): Decoration[] {
    return this.peers.flatMap((peer) => {
      const place = this.source.placeIn(doc, peer.place);
      if (place === undefined) return [];
      // Inside a text, nodeAfter is only the part from the caret on, so it starts at place. Where
      // no text follows, the text before is used with the caret at its end: behind "Hello" at
      // place 6, start is 1 and the offset 5.
      const { nodeBefore, nodeAfter } = doc.resolve(place);
      const isBehind = !nodeAfter?.isText;
      const text = (isBehind ? nodeBefore : nodeAfter)?.text ?? '';
      const mark = peerMark(peer, text, isBehind ? text.length : 0);
      const start = isBehind ? place - text.length : place;
      if (mark) return Decoration.inline(start + mark.from, start + mark.to, mark.attributes);
      return Decoration.widget(place, () => caretElement(peer), { side: 1, key: `${peer.name} ${peer.color}` });
    });
  }

  destroy(): void {
    this.offers.close();
    this.editor.destroy();
  }

  readonly chooseType = (anchor: HTMLElement): void => openBlockTypeMenu(anchor, this.editor);

  /** The selected letters lead somewhere, or no more. */
  readonly askLink = async (): Promise<void> => {
    const { editor } = this;
    if (editor.isActive('link')) {
      editor.chain().focus().extendMarkRange('link').unsetLink().run();
      return;
    }
    const typed = await askText('Add a link', { label: 'Address', value: 'https://', action: 'Add' });
    const href = typed && (/^(?:https?|mailto):/i.test(typed) ? typed : `https://${typed}`);
    if (!href || editor.isDestroyed) return;
    if (!editor.state.selection.empty) editor.chain().focus().setLink({ href }).run();
    else
      editor
        .chain()
        .focus()
        .insertContent({ type: 'text', text: href, marks: [{ type: 'link', attrs: { href } }] })
        .run();
  };

  /** The box of a task stands before its text. */
  private toggleTask({ target, offsetX }: MouseEvent): boolean {
    const item = target instanceof HTMLElement && target.matches('li[data-checked]') && offsetX < 0 ? target : undefined;
    if (!item) return false;
    const { state, view } = this.editor;
    // posAtDOM gives the first place inside the item, and the attribute is set by the place before
    // the item itself: content that starts at 5 belongs to an item at 4.
    const place = view.posAtDOM(item, 0) - 1;
    view.dispatch(state.tr.setNodeAttribute(place, 'checked', item.dataset.checked !== 'true'));
    return true;
  }
}

const fromOutside = 'fromOutside';

/** Where a row wraps, its end lies before the space there: behind it the next word begins. */
function goToRowEnd(view: EditorView, { key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  const shown = (view.root as Document).getSelection();
  if (key !== 'End' || ctrlKey || metaKey || altKey || !shown?.focusNode) return false;
  // Only the browser knows where a row wraps, so it moves its own selection first and the place is
  // read back from there.
  shown.modify(shiftKey ? 'extend' : 'move', 'forward', 'lineboundary');
  const { doc, selection, tr } = view.state;
  const end = doc.resolve(view.posAtDOM(shown.focusNode, shown.focusOffset));
  const isBehindSpace = end.nodeAfter?.isText && /\s$/.test(end.nodeBefore?.text ?? '');
  const place = doc.resolve(isBehindSpace ? end.pos - 1 : end.pos);
  view.dispatch(tr.setSelection(TextSelection.between(shiftKey ? selection.$anchor : place, place)).scrollIntoView());
  return true;
}

/** Where a sign of the caret stood, which is gone then. */
function takeSign(change: Transaction, sign: string): number | undefined {
  let place: number | undefined;
  change.doc.descendants((node, pos) => {
    // Returning false below only keeps the walk out of a node's children; siblings are still
    // visited, so the check of place keeps the first find. The deletion counts on a sign that is
    // one UTF-16 unit long.
    const index = place === undefined && node.text ? node.text.indexOf(sign) : -1;
    if (index >= 0) place = pos + index;
    return place === undefined;
  });
  if (place !== undefined) change.delete(place, place + 1);
  return place;
}
