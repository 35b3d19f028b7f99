import { Extension, type Extensions, Mark, Node } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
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
  addProseMirrorPlugins: () => [uniqueHeadings, copyButtons],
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

/** The stored form has only lines in items and quotes. What else is pasted there stands behind them at once, and not only for others. */
const stored: Readonly<Record<string, string>> = { listItem: 'paragraph (bulletList | orderedList)*', blockquote: 'paragraph+' };
const Kit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((each) => (stored[each.name] ? each.extend({ content: stored[each.name] }) : each));
  },
});

/** What any document can hold; whatever is loaded, pasted or previewed passes through these. Some know more. */
export const formatsWith = (more: Partial<StarterKitOptions> = {}): Extensions => [
  Kit.configure({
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
