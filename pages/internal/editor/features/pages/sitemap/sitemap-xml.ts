/*
 * Builds the sitemap tree from a project's pages and converts it to and from XML text. Inside the
 * tree, names and addresses are HTML-escaped; in the XML they are plain text with only attribute
 * escaping. Each way in must therefore escape once and each way out unescape once, or names would
 * change with every round trip.
 */
import { htmlEscape, htmlUnescape, hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_Node, sitemapSize } from './QZ_Node.ts';

/** The sitemap of a project with these pages at its top. */
export function sitemapOf(project: { readonly id: string; readonly title: string }, pages: Iterable<QZ_Page>): QZ_Node {
  const root = Object.assign(new QZ_Node(), { id: project.id, name: htmlEscape(project.title), status: 'none', thumbnailType: 'project' });
  appendPages(root, pages);
  return root;
}

/** The children of a hidden page stand in its place. */
function appendPages(parent: QZ_Node, pages: Iterable<QZ_Page>): void {
  for (const { eid: id, pageName, folder, navHide, children } of pages) {
    if (navHide) {
      // The same parent is passed on, so with a hidden page between a and d, its children b and c
      // give the order a, b, c, d, at any depth of hiding.
      appendPages(parent, children);
      continue;
    }
    const kind = {
      status: 'none',
      thumbnail: 'img',
      thumbnailType: folder ? 'folder' : 'page',
      height: sitemapSize.NODE_HEIGHT_with_THUMB,
    };
    const node = Object.assign(new QZ_Node(), { id, name: htmlEscape(pageName), ...kind });
    parent.append(node);
    appendPages(node, children);
  }
}

/** Half of a character is none in XML. */
const attribute = (text: string) => hvoEscapeXMLAttr(text.replace(/\p{Surrogate}/gu, '\ufffd'));

/** A node with all beneath it, folded or not. */
export function GenerateXML(node: QZ_Node): string {
  // `allChildren` rather than `children`, which lacks what is folded away.
  const { status, id, icon, thumbnail, backgroundColor, fontColor, allChildren } = node;
  // The type is written empty where there is no thumbnail. Colours that are not set are left out
  // altogether, because spreading an empty string adds no entry.
  const values = {
    status,
    name: htmlUnescape(node.name),
    id,
    url: htmlUnescape(node.url),
    icon,
    thumbnail,
    thumbnailType: thumbnail && node.thumbnailType,
    ...(backgroundColor && { 'background-color': backgroundColor }),
    ...(fontColor && { 'font-color': fontColor }),
  };
  const attributes = Object.entries(values).map(([name, value]) => ` ${name}='${attribute(value)}'`);
  const children = allChildren.length > 0 ? `<children>${allChildren.map(GenerateXML).join('')}</children>` : '';
  return `<node ${attributes.join('')}>${children}</node>`;
}

/** The root of the tree that a text describes. */
export function parseXML(text: string): QZ_Node {
  const root = new DOMParser().parseFromString(text, 'application/xml').querySelector('node');
  // A text in which no `node` element is found gives a new, empty node instead of an error.
  return root ? readNode(root) : new QZ_Node();
}

function readNode(element: Element): QZ_Node {
  const node = new QZ_Node();
  // A missing attribute reads as an empty string, which is how the omitted colours come back.
  const read = (name: string) => element.getAttribute(name) ?? '';
  node.id = read('id');
  node.name = htmlEscape(read('name'));
  node.url = htmlEscape(read('url'));
  node.status = read('status');
  node.icon = read('icon');
  node.thumbnail = read('thumbnail');
  node.thumbnailType = read('thumbnailType');
  node.backgroundColor = read('background-color');
  node.fontColor = read('font-color');
  if (node.thumbnail) node.height = sitemapSize.NODE_HEIGHT_with_THUMB;
  // The first child element is the `children` wrapper; a leaf has none and the loop is skipped.
  // Whether a node was folded is not in the text, so everything returns open.
  for (const child of element.firstElementChild?.children ?? []) node.append(readNode(child));
  return node;
}
