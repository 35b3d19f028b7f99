/*
 * Gives the formats of a rich text their DOM shape and draws a whole document tree without an
 * editor. A look turns the attributes of a node or mark into a ProseMirror output spec.
 * `drawRichText` walks the tree, prefers the caller's own looks to the common ones, and hands each
 * spec to `build` together with the children that are already drawn. Nothing is remembered between
 * calls.
 */
import './rich-text.css';
import type { JSONContent } from '@tiptap/core';
import type { DOMOutputSpec } from '@tiptap/pm/model';
import { shownAddress } from '#common/media/picture-address.ts';
import { colorOr } from '#common/utils/colours.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import type { Formats } from '#contract/powerups/rich-text.ts';

/** The element of a node or mark, by its name: in the editor and at rest alike. */
export type FormatLooks = Readonly<Record<string, (attributes: Formats) => DOMOutputSpec>>;

export function textPictureLook({ url, alt, annotated, width: stored, shadow, border }: Formats): DOMOutputSpec {
  // Only a percentage such as "45%" counts. "200px" or a missing value gives null, and then
  // neither a width rule nor `data-width` is written.
  const width = /^[\d.]+%$/.test(String(stored)) ? String(stored) : null;
  const look = [
    width && `width: ${width}`,
    shadow === 'yes' && 'box-shadow: rgba(149, 157, 165, 0.2) 0px 8px 24px',
    border === 'yes' && 'border: 1px solid',
  ];
  // Rules that do not apply are null or false and drop out; with none left the style is null,
  // which `build` skips.
  const style = look.filter(Boolean).join('; ') || null;
  const src = shownAddress(String(url));
  return [
    'img',
    {
      src,
      'data-address': String(url),
      alt: String(alt ?? ''),
      'data-annotated': annotated && String(annotated),
      'data-width': width,
      style,
    },
  ];
}

/** The look of a format that cannot be given here, as far as that says how words look. */
export function otherLook({ other }: Formats): DOMOutputSpec {
  // `Object` turns null or undefined into an empty object, so that a mark without formats can
  // still be taken apart.
  const { color, background } = Object(other);
  const colors = [color && `color: ${colorOr(color, 'inherit')}`, background && `background: ${colorOr(background, 'none')}`];
  return ['span', { style: colors.filter(Boolean).join('; ') || null }, 0];
}

export const embedLook = (): DOMOutputSpec => ['span', { class: 'qz-tag' }, 'Embedded content'];

/** A list has its signs on the side on which its words begin. */
export const ownDirection = { dir: 'auto' };

/** What any document can hold. */
const looks: FormatLooks = {
  paragraph: () => ['p', 0],
  heading: ({ id, level }) => [`h${level}`, { 'data-id': id, 'data-num': level }, 0],
  bulletList: () => ['ul', ownDirection, 0],
  orderedList: () => ['ol', ownDirection, 0],
  listItem: () => ['li', 0],
  blockquote: () => ['blockquote', 0],
  codeBlock: () => ['pre', ['code', 0]],
  hardBreak: () => ['br'],
  image: textPictureLook,
  embed: embedLook,
  bold: () => ['strong', 0],
  italic: () => ['em', 0],
  underline: () => ['u', 0],
  strike: () => ['s', 0],
  code: () => ['code', 0],
  link: ({ href }) => ['a', { href }, 0],
  other: otherLook,
};

/** Draws a tree without an editor. */
export function drawRichText({ type = '', text, attrs = {}, marks = [], content = [] }: JSONContent, own: FormatLooks = {}): Node {
  if (text !== undefined || marks.length > 0) {
    // The first mark ends up outermost: "a" with bold and italic becomes strong, within it em,
    // within that the text. Each call takes one mark off and passes the others on.
    const [outer, ...others] = marks;
    if (!outer) return document.createTextNode(text ?? '');
    const inner = drawRichText({ type, attrs, content, marks: others, ...(text !== undefined && { text }) }, own);
    // A mark that nobody knows still shows its words, in a plain span.
    return build((own[outer.type] ?? looks[outer.type] ?? (() => ['span', 0]))(outer.attrs ?? {}), [inner]);
  }
  const children = content.map((child) => drawRichText(child, own));
  if (type === 'doc') {
    const root = new DocumentFragment();
    root.append(...children);
    return root;
  }
  const element = build((own[type] ?? looks[type] ?? (() => ['div', 0]))(attrs), children);
  if (type === 'codeBlock') (element as Element).prepend(copyButton());
  // An empty line is as high as any other.
  if (children.length === 0 && /^(?:paragraph|heading|callout)$/.test(type)) element.appendChild(document.createElement('br'));
  return element;
}

function build(spec: DOMOutputSpec, children: readonly Node[]): Node {
  if (typeof spec === 'string') return document.createTextNode(spec);
  if (!Array.isArray(spec)) return 'dom' in spec ? spec.dom : (spec as Node);
  const [tag, first, ...rest] = spec as [string, unknown, ...unknown[]];
  const element = document.createElement(tag);
  // The second place holds attributes only if it is a plain object. In ['pre', ['code', 0]] it is
  // an array, and so a child.
  const hasAttributes = typeof first === 'object' && first !== null && !Array.isArray(first) && !(first instanceof Node);
  if (hasAttributes) {
    for (const [name, value] of Object.entries(first)) if (value !== null && value !== undefined) element.setAttribute(name, String(value));
  }
  for (const part of hasAttributes || first === undefined ? rest : [first, ...rest]) {
    // 0 is the place for the children. Appending moves nodes, so a look with two such places would
    // fill only the last.
    if (part === 0) element.append(...children);
    else element.append(build(part as DOMOutputSpec, children));
  }
  return element;
}

/** The copy button in a block of code, which is no part of its text. */
export function copyButton(): HTMLElement {
  const button = Object.assign(document.createElement('button'), { className: 'qz-btn doc-copy', ariaLabel: 'Copy' });
  // The label of the button is an attribute, so the text of the block is the code alone. Visible
  // words in the button would be copied too.
  button.onclick = () => copyText(button.parentElement?.textContent ?? '', 'Copied code');
  return button;
}
