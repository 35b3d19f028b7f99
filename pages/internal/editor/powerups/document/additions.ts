/*
 * Translates between the stored run of rich-text ops and the node tree of the editor for the
 * blocks that a document has beyond the common ones. Each block form pairs a toNode with a toOps,
 * and the two must agree on what is stored, or a visit to the editor would change the document.
 * The table of forms goes into toTree and toOps with each call. Cells of a full table hold ops of
 * their own, so cellNode and rowOf call the same converters again, and a cell can hold what the
 * document can. The plain text is read from the ops directly, without a tree.
 */
import type { JSONContent } from '@tiptap/core';
import { guidGenerator } from '#common/utils/ids.ts';
import { isRecord } from '#contract/plain-data.ts';
import { joinOps, type Op } from '#contract/powerups/rich-text.ts';
import { type Additions, type BlockForm, toOps, toTree } from '../writing/rich-text/ops.ts';

/** A note that stands out, of one of several types. */
const callout: BlockForm = {
  type: 'callout',
  // The stored value may be an object or a bare word: { type: 'info' } and 'info' both give
  // 'info'. The formats in `other` are carried along untouched, so that toOps can put them back on
  // the line.
  toNode: (stored, content, other) => ({ type: 'callout', attrs: { type: String(Object(stored).type ?? stored), other }, content }),
  toOps: ({ attrs = {}, content = [] }, write) => [
    ...write(content),
    { insert: '\n', attributes: { ...attrs.other, qzcallout: { type: attrs.type } } },
  ],
};

/** Nine cells in three rows, stored as one line with a tab between them. */
const flexTable: BlockForm = {
  type: 'flexTable',
  // Each tab within a text opens a new cell: 'One\tTwo' leaves 'One' in the current cell and puts
  // 'Two' into the next. A node without text goes whole into the current cell. Empty pieces are
  // skipped, because ProseMirror allows no empty text node.
  toNode(_stored, content, other) {
    const cells: JSONContent[][] = [[]];
    for (const node of content) {
      for (const [index, text] of (node.text?.split('\t') ?? [undefined]).entries()) {
        if (index > 0) cells.push([]);
        if (text !== '') cells.at(-1)?.push(text === undefined ? node : { ...node, text });
      }
    }
    // This only fills up: a line with more than eight tabs keeps its further cells.
    while (cells.length < 9) cells.push([]);
    return { type: 'flexTable', attrs: { other }, content: cells.map((content) => ({ type: 'flexCell', content })) };
  },
  // A tab goes before each cell but the first, empty ones included, so nine cells give eight tabs
  // and the words return to the same cells.
  toOps: ({ attrs = {}, content = [] }, write) => [
    ...content.flatMap(({ content = [] }, index) => [...(index > 0 ? [{ insert: '\t' }] : []), ...write(content)]),
    { insert: '\n', attributes: { ...attrs.other, 'flex-table': true } },
  ],
};

interface StoredCell {
  readonly id?: string;
  readonly ops?: readonly Op[];
  readonly isHead?: boolean;
  readonly colspan?: number;
  readonly rowspan?: number;
  /** The width of each column that the cell takes, in pixels; 0 for one that fits its content. */
  readonly colwidth?: readonly number[];
}

interface StoredTable {
  readonly id?: string;
  readonly rows?: readonly { readonly id?: string; readonly cells?: readonly StoredCell[] }[];
}

const table: BlockForm = {
  type: 'table',
  toNode(stored) {
    const { id, rows = [] } = Object(stored) as StoredTable;
    // Counts columns, not cells: a cell with colspan 2 beside a plain one makes 3.
    const widths = rows.map(({ cells = [] }) => cells.reduce((sum, { colspan = 1 }) => sum + colspan, 0));
    // With a rowspan somewhere, a row may rightly hold fewer cells, as one from above reaches into
    // it, so nothing is filled in. Otherwise a row of 2 columns below one of 3 gets one empty
    // cell.
    const isSpanned = rows.some(({ cells = [] }) => cells.some(({ rowspan = 1 }) => rowspan > 1));
    // A cell is missing when two people have added a row and a column at once.
    const gap = (index: number) => (isSpanned ? 0 : Math.max(...widths) - (widths[index] ?? 0));
    // A filled-in cell starts as {} and takes its defaults and a new id in cellNode.
    const content = rows.map(({ id, cells = [] }, index) => ({
      type: 'tableRow',
      attrs: { id: id ?? guidGenerator() },
      content: [...cells, ...Array.from({ length: gap(index) }, () => ({}))].map(cellNode),
    }));
    return {
      type: 'table',
      attrs: { id: id ?? guidGenerator(), widths: columnWidths(rows[0]?.cells) },
      content: content.length > 0 ? content : emptyRows,
    };
  },
  toOps: ({ attrs = {}, content = [] }) => [{ insert: { qztable: { id: attrs.id, rows: content.map(rowOf) } } }],
};

/**
 * One number per column, taken from the first row: a cell without stored widths that spans two
 * columns gives 0, 0.
 */
const columnWidths = (cells: readonly StoredCell[] = []) =>
  cells.flatMap(({ colspan = 1, colwidth }) => colwidth ?? Array.from({ length: colspan }, () => 0));

const emptyRows = [{ type: 'tableRow', content: [{ type: 'tableCell', content: [{ type: 'paragraph' }] }] }];

const cellNode = ({ id, ops = [], isHead, colspan = 1, rowspan = 1, colwidth }: StoredCell): JSONContent => ({
  type: isHead ? 'tableHeader' : 'tableCell',
  attrs: { id: id ?? guidGenerator(), colspan, rowspan, colwidth: colwidth ?? null },
  content: toTree(ops, additions).content,
});

/**
 * Defaults are left out of what is stored: no isHead for a plain cell, no spans of 1, no colwidth
 * of null.
 */
const rowOf = ({ attrs, content = [] }: JSONContent) => ({
  id: attrs?.id,
  cells: content.map(({ type, attrs: { id, colspan, rowspan, colwidth } = {}, content }) => ({
    id,
    ops: toOps({ type: 'doc', content }, additions),
    ...(type === 'tableHeader' && { isHead: true }),
    ...(colspan > 1 && { colspan }),
    ...(rowspan > 1 && { rowspan }),
    ...(colwidth && { colwidth }),
  })),
});

/** Another web page. */
const webPage: BlockForm = {
  type: 'embedframe',
  toNode: (value, _content, formats) => ({ type: 'embedframe', attrs: { value, formats } }),
  toOps: ({ attrs = {} }) => [{ insert: { embedframe: attrs.value }, attributes: attrs.formats }],
};

/** What a document component holds besides what every document can. */
export const additions: Additions = {
  objects: ['qzlabel', 'qznumbering', 'qzbutton', 'qzhtmlframe'],
  lines: { qzcallout: callout, 'flex-table': flexTable },
  blocks: { qztable: table, embedframe: webPage },
};

export const treeOf = (ops: readonly Op[]): JSONContent => toTree(ops, additions);
export const opsOfTree = (tree: JSONContent): Op[] => toOps(tree, additions);

/** The words of a document, with a line feed between its lines. */
export function plainDocumentText(ops: readonly Op[]): string {
  // An object counts by the value under its first key. A table gives its cells with tabs between
  // them and a line feed after each row; a value that is no record, such as the address of a web
  // page, gives nothing.
  const words = ({ insert }: Op): string => {
    if (typeof insert === 'string') return insert.replaceAll('\u2028', '\n');
    const [value] = Object.values(insert);
    if (!isRecord(value)) return '';
    const { rows = [] } = value as StoredTable;
    if (rows.length > 0)
      return `${rows.map(({ cells = [] }) => cells.map(({ ops = [] }) => plainDocumentText(ops).trim()).join('\t')).join('\n')}\n`;
    return String(value.text ?? value.label ?? '');
  };
  return joinOps(ops).map(words).join('');
}
