/*
 * Edits markdown as a ProseMirror tree and turns it back into text through a `MarkdownSource`,
 * which keeps the spelling of whatever was not touched. Text from outside enters by `follow`, also
 * the first time, and `read` gives the current text. The source has to be level with the tree
 * before others' changes or carets are placed, so `follow` and `showPeers` read the tree first.
 * Pasted and inserted markdown is parsed by the same source.
 */
import type { Editor } from '@tiptap/core';
import type { Node, NodeType, Slice } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { EditorProps } from '@tiptap/pm/view';
import { askText } from '#common/widgets/questions.ts';
import type { PeerCaret } from '../writing/PeerCarets.ts';
import type { Offer } from '../writing/SlashMenu.ts';
import { TreeSurface } from '../writing/TreeSurface.ts';
import type { Hears } from '../writing/Writable.ts';
import { keepStructure, sliceOf, sliceToMarkdown } from './clipboard.ts';
import { MarkdownSource } from './MarkdownSource.ts';
import { markdownExtensions } from './schema.ts';

interface HearsMore extends Hears {
  /** The user asks for a file of the library. */
  addMedia(): void;
}

/** Markdown written as it looks. */
export class WrittenView extends TreeSurface {
  private readonly source: MarkdownSource;

  constructor(text: string, { addMedia, ...hears }: HearsMore) {
    // These functions use `this` before `super` has run, which is allowed only because they are
    // called later, when the editor and the source exist.
    const props: EditorProps = {
      clipboardTextSerializer: (slice: Slice) => sliceToMarkdown(slice, this.editor.schema),
      // A plain paste returns undefined, which makes ProseMirror fall back to its own splitting
      // into paragraphs, so signs such as `#` stay as text.
      clipboardTextParser: (text, _context, isPlain) => (isPlain ? (undefined as never) : sliceOf(this.source.parse(text))),
      handleDOMEvents: { mousedown: (_view, event) => this.toggleTask(event) },
    };
    super({ extensions: markdownExtensions, props, offers: (editor) => offersOf(editor, addMedia) }, hears);
    // The order is fixed: `super` builds the editor, the source needs its schema, and `follow`
    // needs the source.
    this.source = new MarkdownSource(this.editor.schema);
    this.follow(text);
    keepStructure(this.editor.view, this.element);
  }

  read(hasSigns = false): string {
    // The tree is read in both cases, so the source is up to date before `peek` looks at the
    // signed tree.
    const text = this.source.read(this.editor.state.doc);
    const signed = hasSigns ? this.signed : undefined;
    return signed ? this.source.peek(signed) : text;
  }

  protected textOf(doc: Node): string {
    return this.source.peek(doc);
  }

  follow(text: string): void {
    const { state, view } = this.editor;
    const change = this.outerChange(state);
    // The result is dropped on purpose. The call takes in what was typed since the last reading,
    // before the text from outside is worked into `change`.
    this.source.read(state.doc);
    this.source.follow(change, text);
    this.takeSigns(change)(change);
    this.source.forgetSigns(change.doc);
    // A text that brings nothing new leaves the transaction empty, and then nothing is dispatched.
    if (change.docChanged || change.selectionSet) view.dispatch(change);
  }

  /** A markdown text, in a row of its own. What the user has only typed stays as it is, and so does all in code. */
  insert(text: string): void {
    const { state, view } = this.editor;
    const change = state.tr;
    // In a row of code the text goes in letter by letter, since a parsed block would break the
    // code apart.
    if (state.selection.$from.parent.type.spec.code) change.insertText(text);
    else {
      // With the caret behind `One` in `One two`, the first call splits the row in two. A picture
      // then arrives in a paragraph that joins the row after it, and the second call parts them
      // again.
      beginRow(change.deleteSelection());
      change.replaceSelection(sliceOf(this.source.parse(text)));
      beginRow(change);
    }
    view.dispatch(change.scrollIntoView());
    view.focus();
  }

  override showPeers(peers: readonly PeerCaret[]): void {
    this.source.read(this.editor.state.doc);
    super.showPeers(peers);
  }

  protected placeIn(doc: Node, place: number): number | undefined {
    return this.source.placeIn(doc, place);
  }

  readonly askLink = async (): Promise<void> => {
    const { editor } = this;
    // On an existing link the command takes the link away, over its whole length and not just the
    // selected part.
    if (editor.isActive('link')) {
      editor.chain().focus().extendMarkRange('link').unsetLink().run();
      return;
    }
    const typed = await askText('Add a link', { label: 'Address', value: 'https://', action: 'Add' });
    const href = typed && (/^(?:https?|mailto):/i.test(typed) ? typed : `https://${typed}`);
    // The question is awaited, so the editor may have been closed in the meantime.
    if (!href || editor.isDestroyed) return;
    // Selected words become the link; with only a caret there are none, so the address itself is
    // written as the linked text.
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
    // The box lies left of the item, where `offsetX` is negative. A press on the text itself is
    // left to the editor.
    const item = target instanceof HTMLElement && target.matches('li[data-checked]') && offsetX < 0 ? target : undefined;
    if (!item) return false;
    const { state, view } = this.editor;
    // `posAtDOM` gives the first place inside the item, and the node itself starts one place
    // before that.
    const place = view.posAtDOM(item, 0) - 1;
    view.dispatch(state.tr.setNodeAttribute(place, 'checked', item.dataset.checked !== 'true'));
    return true;
  }
}

/** Lists and tables keep what comes into one of their rows there. */
function beginRow(change: Transaction): void {
  const { pos, depth, parentOffset } = change.selection.$from;
  // Only a row directly under the document is split, and only behind its start, so no empty row
  // appears. The second half becomes a paragraph even when a heading is split.
  if (depth === 1 && parentOffset > 0) change.split(pos, 1, [{ type: change.doc.type.schema.nodes.paragraph as NodeType }]);
}

const offersOf = (editor: Editor, addMedia: () => void): readonly Offer[] => [
  {
    label: 'Table',
    icon: 'table',
    words: 'grid rows columns',
    run: () => editor.chain().focus().insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run(),
  },
  {
    label: 'Divider',
    icon: 'separator',
    words: 'rule line',
    typed: '---',
    run: () => editor.chain().focus().setHorizontalRule().run(),
  },
  { label: 'Picture, video or sound', icon: 'photo', words: 'image media audio file', run: addMedia },
];
