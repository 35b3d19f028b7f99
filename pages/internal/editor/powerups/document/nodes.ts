/*
 * Builds the schema in which documents are edited: blocks, inline objects, how they are turned
 * into HTML and read back, and the keys that go with them. Rendering goes through one shared table
 * of looks, while reading goes by data attributes and class names. Three extensions add behaviour
 * without a node of their own: one opens a line at the end, one holds Tab back and one keeps the
 * ids in tables unique. The exported list is what an editor or a schema is made from.
 */
import { Extension, type Extensions, Node } from '@tiptap/core';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import type { Node as TreeNode } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { guidGenerator } from '#common/utils/ids.ts';
import { formatsWith, unseen } from '../writing/rich-text/formats.ts';
import { additions } from './additions.ts';
import { ColumnWidths } from './columns.ts';
import { looks } from './looks.ts';

/**
 * The look is found by name on each rendering. A name without one becomes a span around its
 * content.
 */
const look =
  (name: string) =>
  ({ node }: { node: { attrs: Record<string, unknown> } }) =>
    looks[name]?.(node.attrs) ?? ['span', 0];

/** An object of which the text only knows its place. */
const objectNode = (name: string, isBlock = false) =>
  Node.create({
    name,
    ...(isBlock ? { group: 'block' } : { group: 'inline', inline: true }),
    atom: true,
    draggable: true,
    addAttributes: () => ({ value: unseen, formats: unseen }),
    // Priority 100 is above ProseMirror's default of 50, so this rule is tried before ordinary
    // rules that match the same element.
    parseHTML: () => [{ tag: `[data-object="${name}"]`, priority: 100, getAttrs: ({ dataset }) => readValue(dataset.value) }],
    renderHTML: look(name) as never,
  });

/**
 * Returning false tells the parser that the rule does not match. That happens for a missing value
 * too, since an empty text is not JSON.
 */
function readValue(stored = ''): false | Record<string, unknown> {
  try {
    const { value, formats } = JSON.parse(stored);
    return { value, formats };
  } catch {
    return false;
  }
}

const Callout = Node.create({
  name: 'callout',
  group: 'block',
  content: 'inline*',
  defining: true,
  addAttributes: () => ({ type: { default: 'info', parseHTML: ({ dataset }) => dataset.type }, other: unseen }),
  parseHTML: () => [{ tag: 'div.written-callout' }],
  renderHTML: look('callout') as never,
  // Enter breaks the line within the callout instead of splitting it. Outside a callout the result
  // is false, which leaves the key to other handlers.
  addKeyboardShortcuts() {
    return { Enter: ({ editor }) => editor.isActive(this.name) && editor.commands.setHardBreak() };
  },
});

/** Adds a line behind a table, a callout or another block at the end: there is no other way to go on. */
const LastLine = Extension.create({
  name: 'lastLine',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    ArrowDown({ editor }) {
      const { state, view } = editor;
      const { selection, doc } = state;
      // The depth is asked first because ProseMirror throws when asked for the position after the
      // document itself.
      const isInLast = selection.$to.depth > 0 && selection.$to.after(1) === doc.content.size;
      const isTable = doc.lastChild?.type.name === 'table';
      // The end of the last row lies one position before the end of the table, and the table ends
      // where the document does.
      const isInLastRow = !isTable || selection.$to.after(2) === doc.content.size - 1;
      // In a list only the very last line counts, so that the key still moves from item to item
      // above it.
      const isAboveItem = /List$/.test(doc.lastChild?.type.name ?? '') && selection.$to.parent !== lastLineOf(doc);
      if (!selection.empty || !isInLast || !isInLastRow || isAboveItem || isLine(doc.lastChild) || !view.endOfTextblock('down'))
        return false;
      return editor.chain().insertContentAt(doc.content.size, { type: 'paragraph' }).focus('end').run();
    },
  }),
});

/**
 * Stops at a text block, as the last child of that would be a piece of text and not a line.
 */
const lastLineOf = (node: TreeNode): TreeNode => (node.lastChild && !node.isTextblock ? lastLineOf(node.lastChild) : node);

/** Has Tab do nothing that nothing else takes: outside the text the next keys would do something else. Shift+Tab leads out. */
const StayInside = Extension.create({
  name: 'stayInside',
  priority: 1,
  addKeyboardShortcuts: () => ({ Tab: () => true }),
});

export const isLine = (node: TreeNode | null | undefined): boolean => /^(?:paragraph|heading)$/.test(node?.type.name ?? '');

const FlexTable = Node.create({
  name: 'flexTable',
  group: 'block',
  content: 'flexCell+',
  isolating: true,
  addAttributes: () => ({ other: unseen }),
  parseHTML: () => [{ tag: 'div.flex-table' }],
  renderHTML: look('flexTable') as never,
});

const FlexCell = Node.create({
  name: 'flexCell',
  content: 'inline*',
  isolating: true,
  parseHTML: () => [{ tag: 'div.flex-table > div' }],
  renderHTML: look('flexCell') as never,
  addKeyboardShortcuts() {
    return { Enter: ({ editor }) => editor.isActive(this.name) && editor.commands.insertContent({ type: 'hardBreak' }) };
  },
});

const id = { default: null, parseHTML: ({ dataset }: HTMLElement) => dataset.id ?? null };
const colwidth = {
  default: null,
  // "120,x,80" becomes [120, 0, 80]: what is not a number counts as 0, and the other widths keep
  // their columns.
  parseHTML: ({ dataset }: HTMLElement) => dataset.widths?.split(',').map((width) => Number(width) || 0) ?? null,
};
const cell = { addAttributes: () => ({ id, colspan: { default: 1 }, rowspan: { default: 1 }, colwidth }) };

/** What two people do in a table is joined by the ids of its rows and cells. */
const TableIds = Extension.create({
  name: 'tableIds',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(changes, _before, { doc, tr }) {
        if (!changes.some(({ docChanged }) => docChanged)) return null;
        const ids = new Set<string>();
        doc.descendants(({ type, attrs }, position) => {
          // Of two nodes with the same id, as after a row is pasted twice, the first in the
          // document keeps it. Setting an attribute moves nothing, so the positions from the walk
          // stay right.
          if (type.spec.tableRole && (!attrs.id || ids.has(attrs.id))) tr.setNodeAttribute(position, 'id', guidGenerator());
          ids.add(attrs.id);
          return type.name !== 'paragraph';
        });
        // Null ends the matter. ProseMirror asks again after an appended transaction, and by then
        // every id is there.
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});

/** All that a document component can hold. */
export const documentExtensions: Extensions = [
  ...formatsWith({ hardBreak: {} }),
  ...additions.objects.map((name) => objectNode(name)),
  objectNode('embedframe', true),
  Callout,
  FlexTable,
  FlexCell,
  TableIds,
  LastLine,
  StayInside,
  ColumnWidths,
  Table.extend({ addAttributes: () => ({ id }), renderHTML: look('table') as never }),
  TableRow.extend({ addAttributes: () => ({ id }), renderHTML: look('tableRow') as never }),
  TableHeader.extend({ ...cell, renderHTML: look('tableHeader') as never }),
  TableCell.extend({ ...cell, renderHTML: look('tableCell') as never }),
];
