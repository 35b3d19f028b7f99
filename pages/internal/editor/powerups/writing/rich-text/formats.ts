import { Extension, type Extensions, Mark, Node } from '@tiptap/core';
import { NodeRange, type Node as TreeNode } from '@tiptap/pm/model';
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state';
import { liftTarget } from '@tiptap/pm/transform';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import StarterKit, { type StarterKitOptions } from '@tiptap/starter-kit';
import { guidGenerator } from '#common/utils/ids.ts';
import { isLink } from './links.ts';
import { copyButton, embedLook, otherLook, ownDirection, textPictureLook } from './looks.ts';

/** An attribute that another version has stored and this one does not show. */
export const unseen = { default: null, rendered: false, parseHTML: () => null };
const other = unseen;

const Lines = Extension.create({
  name: 'lines',
  addGlobalAttributes: () => [
    { types: ['paragraph', 'heading'], attributes: { other } },
    {
      types: ['heading'],
      attributes: {
        id: {
          default: null,
          keepOnSplit: false,
          parseHTML: (heading: HTMLElement) => heading.dataset.id ?? (heading.id || null),
          // No element of the window takes its name from a document.
          renderHTML: ({ id, level }: Record<string, unknown>) => ({ 'data-id': id, 'data-num': level }),
        },
      },
    },
  ],
  addKeyboardShortcuts: () => ({
    /** What is selected over several lines goes first, and leaves the line it began in: otherwise that could go too, and could not be split. */
    Enter({ editor }) {
      const { selection } = editor.state;
      if (!(selection instanceof TextSelection) || selection.$from.sameParent(selection.$to)) return false;
      editor.commands.deleteRange(selection);
      // Without words it is the new line already. The key would take it out of its list or quote.
      const { $from } = editor.state.selection;
      return $from.parent.content.size === 0 && /^(?:listItem|blockquote)$/.test($from.node(-1).type.name);
    },
  }),
  addProseMirrorPlugins: () => [onlyLines, uniqueHeadings, copyButtons],
});

/** Links and the table of contents find a heading by its id. A copy gets one of its own, wherever it stands. */
const uniqueHeadings = new Plugin({
  appendTransaction(changes, { doc: before }, { doc, tr }) {
    if (!changes.some(({ docChanged }) => docChanged)) return null;
    /** The position of each heading that was there before. */
    const places = new Map<string, number>();
    before.descendants(({ type, attrs, isTextblock }, position) => {
      if (type.name !== 'heading' || !attrs.id || places.has(attrs.id)) return !isTextblock;
      const now = changes.reduce((at, { mapping }) => mapping.map(at), position);
      if (doc.nodeAt(now)?.attrs.id === attrs.id) places.set(attrs.id, now);
      return false;
    });
    const ids = new Set<string>();
    doc.descendants(({ type, attrs, isTextblock }, position) => {
      if (type.name !== 'heading') return !isTextblock;
      const isCopy = ids.has(attrs.id) || (places.get(attrs.id) ?? position) !== position;
      if (!attrs.id || isCopy) tr.setNodeAttribute(position, 'id', guidGenerator());
      else ids.add(attrs.id);
      return false;
    });
    return tr.docChanged ? tr : null;
  },
});

/**
 * The stored form has one line in an item, then perhaps items below it, and only lines in a quote. A further line of an item becomes an item, and
 * what else comes there stands behind at once, and not only for others. The schema itself allows it, as commands for lists need that on their way.
 */
const onlyLines = new Plugin({
  appendTransaction(changes, _before, { tr }) {
    if (!changes.some(({ docChanged }) => docChanged)) return null;
    // What leaves an inner item may come into an outer one.
    for (let place = strangerIn(tr.doc); place !== undefined && putRight(tr, place); ) place = strangerIn(tr.doc);
    return tr.docChanged ? tr : null;
  },
});

/** The position of the first block that does not belong where it is. */
function strangerIn(doc: TreeNode): number | undefined {
  let place: number | undefined;
  doc.descendants(({ type: { name }, isTextblock }, position, parent, index) => {
    const holder = parent?.type.name;
    const isStranger = holder === 'blockquote' ? name !== 'paragraph' : holder === 'listItem' && index > 0 && !name.endsWith('List');
    if (isStranger) place ??= position;
    return place === undefined && !isTextblock;
  });
  return place;
}

function putRight(change: Transaction, place: number): boolean {
  const $start = change.doc.resolve(place);
  const { parent, nodeAfter } = $start;
  const isInItem = parent.type.name === 'listItem';
  if (isInItem && nodeAfter?.type.name === 'paragraph') {
    change.split(place);
    return true;
  }
  const end = place + (nodeAfter?.nodeSize ?? 0);
  const isQuoteInQuote = nodeAfter?.type === parent.type;
  const $from = isQuoteInQuote ? change.doc.resolve(place + 1) : $start;
  // What follows it in an item goes with it.
  const $to = change.doc.resolve(isQuoteInQuote ? end - 1 : isInItem ? $start.end() : end);
  const range = new NodeRange($from, $to, $from.depth);
  const depth = liftTarget(range);
  if (depth !== null) change.lift(range, depth);
  return depth !== null;
}

const copyButtons = new Plugin({
  props: {
    decorations({ doc }) {
      const buttons: Decoration[] = [];
      doc.forEach(({ type }, position) => {
        if (type.name === 'codeBlock')
          buttons.push(Decoration.widget(position + 1, copyButton, { key: 'copy', side: -1, stopEvent: () => true }));
      });
      return DecorationSet.create(doc, buttons);
    },
  },
});

const yesOrNo = (style: 'boxShadow' | 'border') => ({
  default: 'no',
  parseHTML: (image: HTMLElement) => (image.style[style] ? 'yes' : 'no'),
});

const Picture = Node.create({
  name: 'image',
  group: 'inline',
  inline: true,
  draggable: true,
  addAttributes: () => ({
    url: { default: '', parseHTML: (image) => image.dataset.address ?? image.getAttribute('src') },
    alt: { default: '' },
    annotated: { default: null, parseHTML: (image) => image.dataset.annotated ?? image.getAttribute('annotated') },
    width: { default: null, parseHTML: (image) => image.dataset.width },
    shadow: yesOrNo('boxShadow'),
    border: yesOrNo('border'),
  }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ node }) => textPictureLook(node.attrs),
});

const Embed = Node.create({
  name: 'embed',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ other }),
  renderHTML: embedLook,
});

const OtherFormats = Mark.create({ name: 'other', addAttributes: () => ({ other }), renderHTML: ({ mark }) => otherLook(mark.attrs) });

/** What a link says besides its address. */
const LinkDetails = Extension.create({
  name: 'linkDetails',
  addGlobalAttributes: () => [{ types: ['link'], attributes: { internal: unseen, design: unseen } }],
});

/** What any document can hold; whatever is loaded, pasted or previewed passes through these. Some know more. */
export const formatsWith = (more: Partial<StarterKitOptions> = {}): Extensions => [
  StarterKit.configure({
    heading: { levels: [1, 2, 3] },
    link: { openOnClick: false, defaultProtocol: 'https', isAllowedUri: (url) => isLink(url) || /^www\./.test(url) },
    // The stored form has no line break within a paragraph, and no rule.
    hardBreak: false,
    horizontalRule: false,
    trailingNode: false,
    bulletList: { HTMLAttributes: ownDirection },
    orderedList: { HTMLAttributes: ownDirection },
    ...more,
  }),
  Lines,
  LinkDetails,
  Picture,
  Embed,
  OtherFormats,
];

export const richTextFormats = formatsWith();
