/*
 * Turns a tree into the content of a file. buildExport looks up the format and calls its writer,
 * which gets the root and the flavour, answers one string and keeps nothing between calls. Names
 * go through nameOf first, so that each fits on one line and none is empty. The import has to find
 * the same names and nesting in a table, Markdown or outline, so a change to one of these writers
 * concerns the reader, too.
 */
import { writeCSV } from '#common/utils/csv.ts';
import { hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { nodesOf } from '#contract/powerups/tree.ts';
import type { TreeNode } from '#contract/powerups/tree-diagram.ts';
import type { Flavour } from '#contract/powerups/tree-flavours.ts';
import { collect } from '../../tree/place-tree.ts';
import { nodeLink, siteOrigin } from '../links.ts';

export interface TreeFile {
  readonly formatLabel: string;
  readonly content: string;
  readonly filename: string;
  readonly mime: string;
}

interface Format {
  readonly label: string;
  readonly hint: string;
  readonly ending: string;
  readonly mime: string;
  write(root: TreeNode, flavour: Flavour): string;
}

/** The formats of the export. The import reads them, too, with every node in its place. */
export const treeFormats = {
  table: { label: 'Table', hint: 'For spreadsheets, with all fields', ending: 'csv', mime: 'text/csv', write: writeTable },
  markdown: { label: 'Markdown', hint: 'A heading and nested lists', ending: 'md', mime: 'text/markdown', write: writeMarkdown },
  text: { label: 'Outline', hint: 'Indented lines of plain text', ending: 'txt', mime: 'text/plain', write: writeOutline },
  sitemap: {
    label: 'Site map XML',
    hint: 'The addresses, as search engines read them',
    ending: 'xml',
    mime: 'application/xml',
    write: writeSiteMap,
  },
} as const satisfies Readonly<Record<string, Format>>;

export type FormatKey = keyof typeof treeFormats;

export function buildExport(key: FormatKey, root: TreeNode, flavour: Flavour): TreeFile {
  const { label, ending, mime, write } = treeFormats[key];
  return { formatLabel: label, content: write(root, flavour), filename: `${flavour.fileBase}.${ending}`, mime };
}

/** Outline codes for work, else the numbers of those above. */
function writeTable(root: TreeNode, flavour: Flavour): string {
  // The empty set means that nothing is folded, so hidden branches are exported as well.
  const listed = collect(root, new Set());
  // Maps each child to the row of its parent, counted from 1 like the ID column. For a root with
  // two children the IDs are 1, 2 and 3, and both children get 1; the root has no entry and an
  // empty parent.
  const parents = new Map(listed.flatMap(({ node }, index) => node.children.map((child) => [child.id, String(index + 1)] as const)));
  type Row = (typeof listed)[number];
  const place: Record<string, (row: Row) => string | undefined> = flavour.isNumbered
    ? { WBS: ({ number }) => number || '0' }
    : { ID: (row) => String(listed.indexOf(row) + 1), 'Parent ID': ({ node }) => parents.get(node.id) };
  const names = { role: 'Role', department: 'Department', owner: 'Owner', url: 'Address', note: 'Note' } as const;
  // A field that the flavour doesn't use still gets a column if some node has a value in it, so
  // nothing is lost.
  const fields = (Object.keys(names) as (keyof typeof names)[]).filter(
    (name) => flavour.fields[name] || listed.some(({ node }) => node[name]),
  );
  return writeCSV<Row>(
    {
      ...place,
      Name: ({ node }) => nameOf(node, flavour),
      ...Object.fromEntries(fields.map((name) => [names[name], ({ node }: Row) => node[name]])),
      Status: ({ node }) => (node.status === 'none' ? '' : node.status),
    },
    listed,
  );
}

const nameOf = ({ name }: TreeNode, { defaultNodeName }: Flavour) => name.replace(/\s+/g, ' ').trim() || defaultNodeName;

function writeMarkdown(root: TreeNode, flavour: Flavour): string {
  const plain = (text: string) => text.replace(/[\\`*_[\]#<>]/g, '\\$&');
  const origin = siteOrigin(root);
  const title = (node: TreeNode) => {
    const [name, link] = [plain(nameOf(node, flavour)), nodeLink(node, origin)];
    // The angle brackets let an address contain blanks and round brackets; a closing one inside
    // would end it early and is therefore encoded.
    return link ? `[${name}](<${link.replaceAll('>', '%3E')}>)` : name;
  };
  // Two blanks are the width of the mark and its space, which is what nests a list in the item
  // above.
  const lines = (node: TreeNode, indent: string): string[] =>
    node.children.flatMap((child) => [`${indent}- ${title(child)}`, ...lines(child, `${indent}  `)]);
  return [`# ${title(root)}`, '', ...lines(root, ''), ''].join('\n');
}

/** A name that looks like an item of a list gets a mark of its own, which reading takes off again. */
function writeOutline(root: TreeNode, flavour: Flavour): string {
  const lines = (node: TreeNode, indent: string): string[] => [
    `${indent}- ${nameOf(node, flavour)}`,
    ...node.children.flatMap((child) => lines(child, `${indent}\t`)),
  ];
  return `${lines(root, '').join('\n')}\n`;
}

/** A page without an address gets one beneath that of its parent. */
function writeSiteMap(root: TreeNode, flavour: Flavour): string {
  const origin = siteOrigin(root) || 'https://example.com';
  // Addresses that pages already have are reserved before any is made, so a made one can't take
  // that of a page further down.
  const taken = new Set(nodesOf(root).map((node) => nodeLink(node, origin)));
  const addresses: string[] = [];
  const list = (node: TreeNode, above: string) => {
    // "About us" becomes about-us. A name of dots alone would be read as a step in the path, and
    // encodeURIComponent throws on half a surrogate pair, hence the last two replacements.
    const slug = encodeURIComponent(
      nameOf(node, flavour)
        .toLowerCase()
        .replace(/[\s/]+/g, '-')
        .replace(/^\.+$/, 'page')
        .toWellFormed(),
    );
    let address = nodeLink(node, origin);
    // Counts up until an address is free: a second "Team" under the same parent ends in team-2. A
    // page with its own address skips the loop.
    for (let count = 1; !address; count++) {
      const made = node.root ? `${origin}/` : `${above.replace(/[?#].*|\/$/g, '')}/${slug}${count > 1 ? `-${count}` : ''}`;
      // The root takes its address even if it is taken. It would be the same in each round, and
      // the loop would not end.
      if (node.root || !taken.has(made)) address = made;
    }
    taken.add(address);
    addresses.push(address);
    // The children come after their parent, because their addresses are built on the one it has
    // just got.
    for (const child of node.children) list(child, address);
  };
  list(root, '');
  const entries = addresses.map((address) => `  <url><loc>${hvoEscapeXMLText(address)}</loc></url>`);
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">',
    ...entries,
    '</urlset>',
    '',
  ].join('\n');
}
