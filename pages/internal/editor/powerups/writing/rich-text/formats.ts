import { Extension, type Extensions, Mark, Node } from '@tiptap/core';
import { NodeRange } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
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
 * The stored form has one line in an item, then perhaps items below it, and only lines in a quote. What else comes there stands behind at once,
 * and not only for others. The schema itself allows it, as commands for lists need that on their way.
 */
const onlyLines = new Plugin({
  appendTransaction(changes, _before, { doc, tr }) {
    if (!changes.some(({ docChanged }) => docChanged)) return null;
    const strangers: number[] = [];
    doc.descendants(({ type: { name }, isTextblock }, position, parent, index) => {
      const holder = parent?.type.name;
      if (holder === 'blockquote' ? name !== 'paragraph' : holder === 'listItem' && index > 0 && !name.endsWith('List'))
        strangers.push(position);
      return !isTextblock;
    });
    // From the last one on, so that the places of the others hold.
    for (const position of strangers.reverse()) {
      const $start = tr.doc.resolve(position);
      const { parent, nodeAfter } = $start;
      const end = position + (nodeAfter?.nodeSize ?? 0);
      const isQuoteInQuote = nodeAfter?.type === parent.type;
      const $from = isQuoteInQuote ? tr.doc.resolve(position + 1) : $start;
      // What follows it in an item goes with it.
      const $to = tr.doc.resolve(isQuoteInQuote ? end - 1 : parent.type.name === 'listItem' ? $start.end() : end);
      const range = new NodeRange($from, $to, $from.depth);
      const depth = liftTarget(range);
      if (depth !== null) tr.lift(range, depth);
    }
    return tr.docChanged ? tr : null;
  },
});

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
