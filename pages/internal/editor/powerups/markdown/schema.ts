/*
 * Defines what the markdown editor's document can hold, as tiptap nodes on top of StarterKit.
 * Content comes in as HTML: the parse rules read attributes such as `data-address`, `data-source`
 * and `data-checked`, and the render rules write them again, so nothing is lost on the way through
 * the DOM. Text that the editor cannot format is kept in attributes of atoms and goes back
 * unchanged. Input rules turn typed signs into links, list items and tasks.
 */
import { Extension, type Extensions, InputRule, Node } from '@tiptap/core';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import StarterKit from '@tiptap/starter-kit';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow } from '#common/media/picture-address.ts';
import { ownDirection } from '../writing/rich-text/looks.ts';
import { MarkdownSource } from './MarkdownSource.ts';

/**
 * The address as the source has it. `src` may hold a derived one, which must not get into the
 * markdown, so it counts only where `data-address` is absent, as in a pasted picture.
 */
const address = { default: '', parseHTML: (element: HTMLElement) => element.dataset.address ?? element.getAttribute('src') };

const Picture = Node.create({
  name: 'image',
  group: 'inline',
  inline: true,
  draggable: true,
  // A title of null leaves the attribute out of the element.
  addAttributes: () => ({ address, alt: { default: '' }, title: { default: null } }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ node: { attrs } }) => [
    'img',
    {
      src: seenThroughService(addressNow(attrs.address) || attrs.address),
      'data-address': attrs.address,
      alt: attrs.alt,
      title: attrs.title,
    },
  ],
});

const Media = Node.create({
  name: 'media',
  group: 'inline',
  inline: true,
  draggable: true,
  // The tag name doubles as the kind, and `to-markdown.ts` writes it behind the "!" again, as in
  // `!audio[](address)`.
  addAttributes: () => ({ address, kind: { default: 'video', parseHTML: (element) => element.localName } }),
  parseHTML: () => [{ tag: 'video' }, { tag: 'audio' }],
  renderHTML: ({ node: { attrs } }) => [
    attrs.kind === 'audio' ? 'audio' : 'video',
    { src: addressNow(attrs.address) || attrs.address, 'data-address': attrs.address, controls: '', preload: 'none' },
  ],
});

/** Markup in a line, which shows as it was typed. */
const Markup = Node.create({
  name: 'markup',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ text: { default: '', parseHTML: (element) => element.textContent } }),
  // The priority lies above ProseMirror's default of 50. Otherwise the `code` mark would take the
  // element first, and the markup would become ordinary code.
  parseHTML: () => [{ tag: 'code[data-markup]', priority: 100 }],
  renderHTML: ({ node }) => ['code', { 'data-markup': '' }, node.attrs.text],
});

/** Lines that only the source can show: markup, and what links elsewhere refer to. */
const Source = Node.create({
  name: 'source',
  group: 'block',
  atom: true,
  addAttributes: () => ({
    text: { default: '', parseHTML: (element) => element.dataset.source },
    isHidden: { default: false, parseHTML: (element) => element.hidden },
  }),
  parseHTML: () => [{ tag: 'div[data-source]' }],
  // The text goes in as a text child, so markup is displayed and not run. A hidden one has an
  // empty body and lives on in `data-source` alone.
  renderHTML: ({ node: { attrs } }) => [
    'div',
    { 'data-source': attrs.text, hidden: attrs.isHidden ? '' : null },
    attrs.isHidden ? '' : attrs.text,
  ],
});

/**
 * A row of a markdown table is one line, so a cell holds a single paragraph. These attributes
 * replace those of the extended cell, so the spans and the width, which the table commands read,
 * are declared again.
 */
const cell = {
  content: 'paragraph',
  addAttributes: () => ({
    colspan: { default: 1, rendered: false },
    rowspan: { default: 1, rendered: false },
    colwidth: { default: null, rendered: false },
    align: {
      default: null,
      // An element without alignment gives an empty string, which becomes null: the value for a
      // column without one.
      parseHTML: (element: HTMLElement) => element.style.textAlign || null,
      renderHTML: ({ align }: { align?: string }) => (align ? { style: `text-align: ${align}` } : {}),
    },
  }),
};

/** Links, pictures and the like become what they are with their last sign. */
const Typed = Extension.create({
  name: 'typed',
  addInputRules: () => [
    new InputRule({
      find: /(?:!(?:video|audio)?\[[^\]]*\]|\[[^\]]+\])\([^()\s]+\)$/,
      // The last sign is part of the match but not yet in the document. If the match gives no text
      // block, nothing is replaced and the sign is typed as usual.
      handler({ state, range, match }) {
        const [block] = new MarkdownSource(state.schema).parse(match[0]);
        const { link } = state.schema.marks;
        if (block?.isTextblock) state.tr.replaceWith(range.from, range.to, block.content);
        // Without this, the letters typed next would go on as part of the link.
        if (link) state.tr.removeStoredMark(link);
      },
    }),
  ],
});

/** All that a document can hold. */
export const markdownExtensions: Extensions = [
  StarterKit.configure({
    underline: false,
    trailingNode: false,
    listItem: false,
    bulletList: { HTMLAttributes: ownDirection },
    orderedList: { HTMLAttributes: ownDirection },
    link: { openOnClick: false, defaultProtocol: 'https', HTMLAttributes: { target: null, rel: null, class: null } },
  }),
  Node.create({
    name: 'listItem',
    content: 'paragraph block*',
    defining: true,
    addAttributes: () => ({
      /** Whether a task is done; null for any other item. */
      checked: {
        default: null,
        parseHTML: ({ dataset }) => (dataset.checked ? dataset.checked === 'true' : null),
        // Tested by type, because false has to be written too: it is an open task, while null is
        // no task.
        renderHTML: ({ checked }) => (typeof checked === 'boolean' ? { 'data-checked': String(checked) } : {}),
      },
    }),
    parseHTML: () => [{ tag: 'li' }],
    renderHTML: ({ HTMLAttributes }) => ['li', HTMLAttributes, 0],
    addInputRules: () => [
      // The next item is there already when its sign is typed, too. Spaces before that lead one level down, another sign begins a new list.
      new InputRule({
        find: /^(\s*)(?:[-+*]|(\d+)[.)])\s$/,
        // In a list the cursor's paragraph lies in an item (-1) and that in a list (-2). Anywhere
        // but in the first paragraph of an item this changes nothing, so the other input rules get
        // their turn.
        handler({ state, range, match, chain }) {
          const [, indent = '', number] = match;
          const { $from } = state.selection;
          if ($from.node(-1)?.type.name !== 'listItem' || $from.index(-1) > 0) return;
          const list = number ? 'orderedList' : 'bulletList';
          const isOther = $from.node(-2)?.type.name !== list;
          // Going up or down fails where the sign has gone in the same change before.
          const change = chain();
          if (isOther) change.liftListItem('listItem');
          else if (indent.length >= $from.depth - 1) change.sinkListItem('listItem');
          // Lifting or sinking has moved the text, so the old range is mapped through the steps
          // taken so far.
          change.command(({ tr }) => Boolean(tr.delete(tr.mapping.map(range.from), tr.mapping.map(range.to))));
          if (isOther) change.wrapInList(list);
          change.run();
        },
      }),
      // "[ ] " begins a task.
      new InputRule({
        find: /^\[([ x]?)\]\s$/i,
        // In an item only the box is set; a plain paragraph becomes a bullet list first, so that
        // there is an item to carry `checked`. "[x] " and "[X] " give true, "[ ] " and "[] " give
        // false.
        handler({ state, range, match, chain }) {
          const { $from } = state.selection;
          if ($from.parent.type.name !== 'paragraph') return;
          const isItem = $from.node(-1)?.type.name === 'listItem';
          const change = isItem ? chain().deleteRange(range) : chain().deleteRange(range).toggleBulletList();
          change.updateAttributes('listItem', { checked: /x/i.test(match[1] ?? '') }).run();
        },
      }),
    ],
    addKeyboardShortcuts() {
      return {
        Enter: () => {
          // A split copies the attributes of the item, so behind a finished task the new one would
          // be finished as well; the override leaves it open.
          const isTask = typeof this.editor.getAttributes(this.name).checked === 'boolean';
          return this.editor.commands.splitListItem(this.name, isTask ? { checked: false } : {});
        },
        // Never out of the text, where the next keys would do something else.
        Tab: () => this.editor.commands.sinkListItem(this.name) || true,
        'Shift-Tab': () => this.editor.commands.liftListItem(this.name),
      };
    },
  }),
  Table.extend({ renderHTML: () => ['table', ['tbody', 0]] }),
  TableRow,
  TableHeader.extend(cell),
  TableCell.extend(cell),
  Picture,
  Media,
  Markup,
  Source,
  Typed,
];
