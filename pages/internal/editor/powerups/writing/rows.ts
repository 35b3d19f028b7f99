/*
 * Finds the text blocks that a selection touches and turns them into another type with a single
 * dispatched transaction. `turnRowsInto` runs several ProseMirror commands against a state that
 * the view does not see yet; their steps gather in one change, and the range is mapped along, so
 * that each command starts from the result of the one before. The order counts: blank ends are
 * trimmed, rows leave their lists and quotes, and only then are they typed, wrapped and joined to
 * neighbours.
 */
import { lift, setBlockType, wrapIn } from '@tiptap/pm/commands';
import type { Node, NodeType } from '@tiptap/pm/model';
import { liftListItem, wrapInList } from '@tiptap/pm/schema-list';
import { type Command, type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { canJoin } from '@tiptap/pm/transform';
import type { EditorView } from '@tiptap/pm/view';

/** A stretch of the document. A row is a block that holds text, wherever it lies. */
export interface RowRange {
  readonly from: number;
  readonly to: number;
}

export type RowType =
  'paragraph' | `heading${1 | 2 | 3 | 4 | 5 | 6}` | 'bulletList' | 'orderedList' | 'taskList' | 'blockquote' | 'codeBlock';

interface Row {
  readonly node: Node;
  readonly pos: number;
  readonly isNested: boolean;
}

function rowsIn(doc: Node, { from, to }: RowRange): Row[] {
  const rows: Row[] = [];
  doc.nodesBetween(from, to, (node, pos, parent) => {
    if (node.isTextblock) rows.push({ node, pos, isNested: parent !== doc });
    return !node.isTextblock;
  });
  return rows;
}

/** What is selected, when that is more than one row. */
export function readSelectedRows({ doc, selection }: EditorState): RowRange | undefined {
  // A selection that ends just before the first letter of a row counts that row too.
  const { from, to, empty } = selection;
  return !empty && rowsIn(doc, selection).length > 1 ? { from, to } : undefined;
}

/** Rows without the blank ones at both ends; of rows that are all blank the last one stays. */
export function trimBlankRows(doc: Node, rows: RowRange): RowRange {
  const all = rowsIn(doc, rows);
  if (all.length < 2) return rows;
  const isBlank = ({ node }: Row) => node.content.size === 0;
  const first = all.find((row) => !isBlank(row)) ?? all.at(-1);
  const last = all.findLast((row) => !isBlank(row)) ?? all.at(-1);
  if (!first || !last) return rows;
  // The bounds lie inside the outer rows, where their text begins and ends. With a blank row at 0,
  // "ab" at 2 and a blank row at 6, the range 1 to 7 becomes 3 to 5.
  return { from: Math.max(rows.from, first.pos + 1), to: Math.min(rows.to, last.pos + last.node.nodeSize - 1) };
}

/** Gives rows another type, as one step. Those that lie in a list or a quote leave it first. */
export function turnRowsInto(view: EditorView, selected: RowRange, type: RowType): void {
  const change = view.state.tr;
  let { state } = view;
  let rows = trimBlankRows(state.doc, selected);
  const run = (command: Command): boolean => {
    let hasRun = false;
    command(state, (step: Transaction) => {
      for (const each of step.steps) change.step(each);
      // The bounds lean outwards, so that what a step inserts at either end stays within the
      // range.
      rows = { from: step.mapping.map(rows.from, -1), to: step.mapping.map(rows.to, 1) };
      state = state.apply(step);
      hasRun = true;
    });
    return hasRun;
  };
  const choose = ({ from, to }: RowRange) => {
    state = state.apply(state.tr.setSelection(TextSelection.between(state.doc.resolve(from), state.doc.resolve(to))));
  };
  const { nodes } = state.schema as unknown as { nodes: Record<string, NodeType> };
  for (;;) {
    const nested = rowsIn(state.doc, rows).find(({ isNested }) => isNested);
    if (!nested) break;
    choose({ from: nested.pos + 1, to: nested.pos + 1 });
    // A round lifts by one level, so deeper rows take several. Where neither command applies the
    // loop has to stop, as the same row would be found again for ever.
    if (!run(liftListItem(nodes.listItem as NodeType)) && !run(lift)) break;
  }
  choose(rows);
  // "heading2" gives the kind "heading" and the level "2"; "blockquote" does not match, so the
  // kind falls back to the type itself.
  const [, kind = type, level] = /^(heading)(\d)$/.exec(type) ?? [];
  if (kind === 'heading' || kind === 'paragraph') run(setBlockType(nodes[kind] as NodeType, level ? { level: Number(level) } : null));
  else if (kind === 'codeBlock') run(intoCode(nodes.codeBlock as NodeType, rows));
  else {
    run(setBlockType(nodes.paragraph as NodeType));
    choose(rows);
    if (kind === 'blockquote') run(wrapIn(nodes.blockquote as NodeType));
    else run(wrapInList(nodes[kind === 'orderedList' ? 'orderedList' : 'bulletList'] as NodeType));
    // A task list is a bullet list whose items have `checked` set, so this needs the items that
    // the wrapping has just made.
    if (kind === 'taskList') run(intoTasks(rows));
    run(joinNeighbours(rows));
  }
  const { doc } = change;
  change.setSelection(TextSelection.between(doc.resolve(rows.from), doc.resolve(rows.to)));
  view.dispatch(change.scrollIntoView());
  view.focus();
}

/** All rows become the lines of one block. */
const intoCode =
  (type: NodeType, range: RowRange): Command =>
  (state, dispatch) => {
    const rows = rowsIn(state.doc, range);
    const [first, last] = [rows[0], rows.at(-1)];
    if (!first || !last) return false;
    const text = rows.map(({ node }) => node.textBetween(0, node.content.size, undefined, '\n')).join('\n');
    // ProseMirror refuses empty text nodes, so a single blank row gives a block without content.
    const block = type.create(null, text ? state.schema.text(text) : null);
    dispatch?.(state.tr.replaceWith(first.pos, last.pos + last.node.nodeSize, block));
    return true;
  };

const intoTasks =
  (range: RowRange): Command =>
  (state, dispatch) => {
    const { tr } = state;
    state.doc.nodesBetween(range.from, range.to, (node, pos) => {
      // Setting an attribute moves nothing, so positions found in the old document stay valid.
      if (node.type.name === 'listItem') tr.setNodeAttribute(pos, 'checked', false);
    });
    dispatch?.(tr);
    return true;
  };

/** Items that come to stand beside a list of their own type go into it. */
const joinNeighbours =
  (range: RowRange): Command =>
  (state, dispatch) => {
    const { doc, tr } = state;
    // The end comes first: a join there leaves earlier positions alone, while one at the start
    // would shift the end.
    const ends = [doc.resolve(range.to).after(1), doc.resolve(range.from).before(1)];
    for (const place of ends) {
      const { nodeBefore, nodeAfter } = doc.resolve(place);
      const isSame = nodeBefore?.type === nodeAfter?.type && /List$/.test(nodeBefore?.type.name ?? '');
      if (isSame && canJoin(tr.doc, place)) tr.join(place);
    }
    if (tr.docChanged) dispatch?.(tr);
    return tr.docChanged;
  };
