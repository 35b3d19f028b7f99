/*
 * Defines the schema of the rich-text editor: which blocks, marks and objects a document may hold,
 * and how they become HTML. The node and mark names and the `other` attribute have to match those
 * that `toTree` and `toOps` in ops.ts use. Two plugins add behaviour on top: one gives headings
 * unique ids after each change, the other draws copy buttons that are not part of the document.
 */
import { Extension, Mark, Node } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import StarterKit from '@tiptap/starter-kit';
import { addressNow } from '../../../../../common/media/picture-address.ts';
import { copyToClipBoard4 } from '../../../../../common/utils/clipboard.ts';
import { guidGenerator } from '../../../../../common/utils/ids.ts';
import { display_ActionIndicator } from '../../../../../common/utils/notices.ts';

/** What another version has stored and this one does not show. */
const other = { default: null, rendered: false, parseHTML: () => null };

/**
 * `keepOnSplit: false` leaves the new half of a split heading without an id, which
 * `uniqueHeadings` then supplies.
 */
const Lines = Extension.create({
  name: 'lines',
  addGlobalAttributes: () => [
    { types: ['paragraph', 'heading'], attributes: { other } },
    {
      types: ['heading'],
      attributes: { id: { default: null, keepOnSplit: false, renderHTML: ({ id, level }) => ({ id, 'data-num': level }) } },
    },
  ],
  addProseMirrorPlugins: () => [uniqueHeadings, copyButtons],
});

/** Links and the table of contents find a heading by its id. */
const uniqueHeadings = new Plugin({
  appendTransaction(changes, _before, { doc, tr }) {
    if (!changes.some(({ docChanged }) => docChanged)) return null;
    const ids = new Set<string>();
    doc.descendants(({ type, attrs, isTextblock }, position) => {
      // The first heading keeps a repeated id and later ones get a new one. Setting an attribute
      // changes no sizes, so the positions of this walk remain valid.
      if (type.name === 'heading' && (!attrs.id || ids.has(attrs.id))) tr.setNodeAttribute(position, 'id', guidGenerator());
      ids.add(attrs.id);
      // Headings cannot lie inside a text block, so its inline content is skipped.
      return !isTextblock;
    });
    // Null when nothing was set; this ends the rounds in which ProseMirror asks plugins for
    // further transactions.
    return tr.docChanged ? tr : null;
  },
});

const copyButtons = new Plugin({
  props: {
    decorations({ doc }) {
      const buttons: Decoration[] = [];
      // `forEach` visits the top-level blocks only. Position + 1 lies inside the code block, which
      // makes its element the button's parent.
      doc.forEach(({ type }, position) => {
        if (type.name === 'codeBlock')
          buttons.push(Decoration.widget(position + 1, copyButton, { key: 'copy', side: -1, stopEvent: () => true }));
      });
      return DecorationSet.create(doc, buttons);
    },
  },
});

function copyButton(): HTMLElement {
  const button = Object.assign(document.createElement('button'), { className: 'qz-btn doc-copy', ariaLabel: 'Copy' });
  // The button has a label but no text, so the text of its parent is just the code.
  button.onclick = () => copyToClipBoard4(button.parentElement?.textContent ?? '').then(() => display_ActionIndicator('Copied code'));
  return button;
}

/**
 * Reads back from the inline style what the picture's `renderHTML` writes there, so a copied
 * picture keeps its shadow and border.
 */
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
    url: { default: '', parseHTML: (image) => image.getAttribute('src') },
    alt: { default: '' },
    annotated: { default: null, parseHTML: (image) => image.dataset.annotated ?? image.getAttribute('annotated') },
    width: { default: null, parseHTML: (image) => image.dataset.width },
    shadow: yesOrNo('boxShadow'),
    border: yesOrNo('border'),
  }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML({ node: { attrs } }) {
    // Only percentages pass: "50%" is kept, while "300px" or a missing width gives null and leaves
    // the picture at its own size.
    const width = /^[\d.]+%$/.test(attrs.width) ? attrs.width : null;
    const look = [
      width && `width: ${width}`,
      attrs.shadow === 'yes' && 'box-shadow: rgba(149, 157, 165, 0.2) 0px 8px 24px',
      attrs.border === 'yes' && 'border: 1px solid',
    ];
    // Null rather than an empty string, so that no style attribute is written.
    const style = look.filter(Boolean).join('; ') || null;
    return [
      'img',
      {
        src: addressNow(String(attrs.url)),
        alt: String(attrs.alt ?? ''),
        'data-annotated': attrs.annotated && String(attrs.annotated),
        'data-width': width,
        style,
      },
    ];
  },
});

/**
 * Holds an object that the editor cannot show. Its value stays in `other`, which is not rendered;
 * without a parse rule, pasted HTML never yields this node.
 */
const Embed = Node.create({
  name: 'embed',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ other }),
  renderHTML: () => ['span', { class: 'qz-tag' }, 'Embedded content'],
});

/**
 * Carries text formats without a mark of their own through the editor. It renders as a plain span,
 * where 0 marks the place of the text.
 */
const OtherFormats = Mark.create({ name: 'other', addAttributes: () => ({ other }), renderHTML: () => ['span', 0] });

/** Outside addresses, headings ("#") and components ("@"). */
export const isLink = (url: string): boolean => /^(https?:|mailto:|#|@)/i.test(url);

/** All that a document can hold; whatever is loaded, pasted or previewed passes through these. */
export const formats = [
  StarterKit.configure({
    heading: { levels: [1, 2, 3] },
    link: { openOnClick: false, defaultProtocol: 'https', isAllowedUri: (url) => isLink(url) || /^www\./.test(url) },
    // The stored form has no line break within a paragraph, and no rule.
    hardBreak: false,
    horizontalRule: false,
    trailingNode: false,
  }),
  Lines,
  Picture,
  Embed,
  OtherFormats,
];
