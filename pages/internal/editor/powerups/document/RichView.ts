import type { ChainedCommands, JSONContent } from '@tiptap/core';
import { type Attrs, Fragment, type Node, Slice } from '@tiptap/pm/model';
import { NodeSelection, Selection, type Transaction } from '@tiptap/pm/state';
import { Transform } from '@tiptap/pm/transform';
import { differences } from '#common/utils/differences.ts';
import type { Op } from '#contract/powerups/rich-text.ts';
import { replaceSmallest } from '../writing/replace-smallest.ts';
import type { MoreOffers } from '../writing/SlashMenu.ts';
import { TreeSurface } from '../writing/TreeSurface.ts';
import type { Hears } from '../writing/Writable.ts';
import { opsOfTree, treeOf } from './additions.ts';
import { documentExtensions, isLine } from './nodes.ts';
import { readDocumentSource, writeSource } from './source.ts';

/** Rich text written as it looks. Its source is the JSON text of the stored operations. */
export class RichView extends TreeSurface {
  /** The tree that the last source was read from: an unchanged one is not written anew. */
  private written: { readonly doc: Node; readonly source: string } | undefined;
  /** What it began with. */
  private readonly first: { readonly doc: Node; readonly source: string };

  constructor(
    source: string,
    offers: MoreOffers,
    hears: Hears,
    readonly askLink: () => Promise<void>,
  ) {
    super({ extensions: documentExtensions, offers, begin: (schema) => schema.nodeFromJSON(treeOf(readDocumentSource(source))) }, hears);
    this.first = { doc: this.editor.state.doc, source };
  }

  read(hasSigns = false): string {
    const signed = hasSigns ? this.signed : undefined;
    if (signed) return sourceOf(signed);
    const { doc } = this.editor.state;
    if (this.written?.doc !== doc) this.written = { doc, source: sourceOf(doc) };
    return this.written.source;
  }

  protected textOf(doc: Node): string {
    return sourceOf(doc);
  }

  follow(source: string): void {
    const { state, view } = this.editor;
    if (state.doc === this.first.doc && source === this.first.source) return;
    const change = this.outerChange(state);
    // The signs of the caret are taken out first: otherwise all from the other person's words to the caret would be replaced, and could not
    // be undone.
    const target = new Transform(this.treeOf(readDocumentSource(source)));
    const select = this.takeSigns(target);
    this.replace(change, target.doc);
    select(change);
    if (change.docChanged || change.selectionSet) view.dispatch(change);
  }

  /** Only what differs is replaced: the caret stays, and all that the user can take back. */
  private replace(change: Transaction, target: Node): void {
    joinLists(change);
    const [before, after] = [change.doc, target].map(({ content }) => content.content) as [readonly Node[], readonly Node[]];
    const texts = (blocks: readonly Node[]) => blocks.map((block) => JSON.stringify(block));
    const placeOf = (index: number) => before.slice(0, index).reduce((place, { nodeSize }) => place + nodeSize, 0);
    for (const { start, end, from, to } of differences(texts(before), texts(after)).toReversed())
      replaceSmallest(change, placeOf(start), placeOf(end), Fragment.from(after.slice(from, to)));
  }

  /** Changes the text where the caret is. There is always a line behind the last block. */
  edit(change: (chain: ChainedCommands) => ChainedCommands): boolean {
    const isDone = change(this.editor.chain().focus()).run();
    const { doc, tr, schema } = this.editor.state;
    if (!isLine(doc.lastChild)) this.editor.view.dispatch(tr.insert(doc.content.size, schema.node('paragraph')));
    return isDone;
  }

  /** Puts the caret behind what is selected, so that an insertion does not replace that. */
  readonly keepSelected = ({ tr }: { tr: Transaction }): boolean => {
    if (!tr.selection.empty) tr.setSelection(Selection.near(tr.selection.$from, -1));
    return true;
  };

  /** The picture or other object that is selected. */
  get selected(): Node | undefined {
    const { selection } = this.editor.state;
    return selection instanceof NodeSelection ? selection.node : undefined;
  }

  /** Changes the selected object, which stays selected. */
  changeSelected(attrs: Attrs): void {
    const { selected } = this;
    const { view, state } = this.editor;
    if (!selected) return;
    const { from } = state.selection;
    const change = state.tr.setNodeMarkup(from, undefined, { ...selected.attrs, ...attrs }, selected.marks);
    view.dispatch(change.setSelection(NodeSelection.create(change.doc, from)));
    view.focus();
  }

  insert(text: string): void {
    const { state, view } = this.editor;
    view.dispatch(state.tr.insertText(text).scrollIntoView());
    view.focus();
  }

  /** Puts others in the place of a part of the text, and leaves the caret where it is. */
  replaceRange(from: number, to: number, ops: readonly Op[]): void {
    const { state, view } = this.editor;
    view.dispatch(this.putInto(state.tr, from, to, ops));
  }

  /** Another tree with others in the place of a part of its text; this one stays as it is. */
  withRange(doc: Node, from: number, to: number, ops: readonly Op[]): Node {
    return this.putInto(new Transform(doc), from, to, ops).doc;
  }

  /** Puts content into the text. Within a line its first and last line join what stands there. */
  private putInto<Change extends Transform>(change: Change, from: number, to: number, ops: readonly Op[]): Change {
    const { content } = this.treeOf(ops);
    const isInLine = change.doc.resolve(from).parent.isTextblock;
    return change.replaceRange(from, to, isInLine ? Slice.maxOpen(content) : new Slice(content, 0, 0));
  }

  private treeOf(ops: readonly Op[]): Node {
    return this.editor.schema.nodeFromJSON(treeOf(ops));
  }

  protected placeIn(doc: Node, place: number): number | undefined {
    return place <= doc.content.size ? place : undefined;
  }
}

/** Lists that touch are one as stored. Otherwise they would be replaced together with a changed line above, and none of their steps could be redone. */
function joinLists(change: Transaction): void {
  const { doc } = change;
  doc.forEach(({ type }, place, index) => {
    if (/List$/.test(type.name) && doc.maybeChild(index - 1)?.type === type) change.join(change.mapping.map(place));
  });
}

const sourceOf = (doc: Node): string => writeSource(opsOfTree(doc.toJSON() as JSONContent));
