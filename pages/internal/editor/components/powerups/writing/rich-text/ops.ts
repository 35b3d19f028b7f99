/*
 * Converts between the stored list of ops and the editor's tree. `toTree` gathers inline pieces
 * until a line feed, whose formats then decide in `addLine` which block the line becomes. `toOps`
 * walks the tree the other way, passing the formats of the surrounding list or quote down to each
 * line, and joins the result. What has no counterpart in the tree is kept under `other` and spread
 * back into the ops on the way out.
 */
import type { JSONContent } from '@tiptap/core';
import { clamp } from '../../../../../../../contract/clamp.ts';
import { guidGenerator } from '../../../../../common/utils/ids.ts';

type Formats = Record<string, unknown>;

/** A stored document is a list of these. A line feed ends a line, and carries the formats of that line. */
export interface Op {
  insert: string | Formats;
  attributes?: Formats;
}

/**
 * Marks whose name is the same in the ops and in the tree, with no value beyond being on.
 */
const simpleMarks = ['bold', 'italic', 'underline', 'strike', 'code'];

/** The editor's tree of a stored content. Formats and objects that it does not know travel along as `other`. */
export function toTree(ops: readonly Op[]): JSONContent {
  const blocks: JSONContent[] = [];
  const headingIds = new Set<string>();
  let line: JSONContent[] = [];
  // Closes the current line. The array is replaced, not emptied, because the block now owns the
  // old one.
  const endLine = (formats: Formats = {}) => {
    addLine(blocks, line, formats, headingIds);
    line = [];
  };
  for (const { insert, attributes } of ops) {
    if (typeof insert === 'object' && insert) line.push({ ...embedOf(insert), marks: marksOf(attributes) });
    if (typeof insert !== 'string') continue;
    // Each line feed inside a text ends a line. "a\nb" puts "a" in the line, closes it at index 1
    // with this op's formats, and begins the next line with "b".
    for (const [index, text] of insert.split('\n').entries()) {
      if (index > 0) endLine(attributes);
      if (text) line.push({ type: 'text', text, marks: marksOf(attributes) });
    }
  }
  // Text after the last line feed still becomes a line, and an empty list of ops gives one empty
  // paragraph.
  if (line.length > 0 || blocks.length === 0) endLine();
  return { type: 'doc', content: blocks };
}

export function toOps(tree: JSONContent): Op[] {
  return joinOps(linesOf(tree, {}));
}

/** Neighbouring texts of the same formats become one. */
export function joinOps(ops: readonly Op[]): Op[] {
  const joined: Op[] = [];
  for (const { insert, attributes } of ops) {
    // A fresh object, so that appending to `insert` below leaves the caller's ops unchanged. Empty
    // formats are left out, which makes them equal to none.
    const op = attributes && Object.keys(attributes).length > 0 ? { insert, attributes } : { insert };
    const last = joined.at(-1);
    // Compared as JSON text, so the same formats in another key order count as different.
    const isSame = JSON.stringify(last?.attributes) === JSON.stringify(op.attributes);
    if (isSame && typeof last?.insert === 'string' && typeof insert === 'string') last.insert += insert;
    else if (insert) joined.push(op);
  }
  return joined;
}

/**
 * If a line has several block formats, the first of header, code, list and quote wins. A list of a
 * kind other than bullet or ordered becomes a paragraph that keeps the kind in `other`.
 */
function addLine(blocks: JSONContent[], content: JSONContent[], formats: Formats, headingIds: Set<string>): void {
  const { header, blockquote, list, 'code-block': code, ...other } = formats;
  const paragraph = (kept: Formats) => ({ type: 'paragraph', attrs: { other: kept }, content });
  const last = blocks.at(-1);
  if (header) blocks.push({ type: 'heading', attrs: { ...headingOf(header, headingIds), other }, content });
  else if (code) {
    const text = content.map((node) => node.text ?? '').join('');
    // Neighbouring code lines share one block, each later one with a line feed before it;
    // `linesOf` splits them again.
    if (last?.type === 'codeBlock') last.content?.push({ type: 'text', text: `\n${text}` });
    else blocks.push({ type: 'codeBlock', content: text ? [{ type: 'text', text }] : [] });
  } else if (list === 'bullet' || list === 'ordered') {
    const { indent = 0, ...kept } = other;
    let siblings = blocks;
    // Steps into the last item of the last list once per indent and stops where there is none. An
    // indent of 2 right after an item without a nested list thus lands one level down, and is
    // written back as 1.
    for (let depth = 0; depth < Number(indent) && siblings.at(-1)?.type?.endsWith('List'); depth++) {
      siblings = siblings.at(-1)?.content?.at(-1)?.content ?? siblings;
    }
    lastOf(siblings, `${list}List`).push({ type: 'listItem', content: [paragraph(kept)] });
  } else (blockquote ? lastOf(blocks, 'blockquote') : blocks).push(paragraph({ ...other, ...(list ? { list } : {}) }));
}

/** The content of the last block, which is a new one unless it is of this type. */
function lastOf(blocks: JSONContent[], type: string): JSONContent[] {
  if (blocks.at(-1)?.type !== type) blocks.push({ type, content: [] });
  // This is the block's own array, so what callers push lands in the tree.
  return blocks.at(-1)?.content ?? [];
}

/** Stored is a level, or the JSON text of an id and a level. */
function headingOf(header: unknown, ids: Set<string>): { level: number; id: string } {
  // `Object` wraps a plain level such as 2, which then has neither `id` nor `num`, and the level
  // is read from `header` itself.
  const stored = Object(typeof header === 'string' && header.startsWith('{') ? JSON.parse(header) : header);
  // A missing or repeated id is replaced, since links find headings by it.
  const id = typeof stored.id === 'string' && stored.id && !ids.has(stored.id) ? stored.id : guidGenerator();
  ids.add(id);
  // An unreadable level or 0 becomes 1, and a level of 5 becomes 3, the deepest that the editor
  // has.
  return { level: clamp(Number.parseInt(stored.num ?? header, 10) || 1, 1, 3), id };
}

function embedOf(insert: Formats): JSONContent {
  const { image } = insert;
  return image
    ? { type: 'image', attrs: typeof image === 'string' ? { url: image } : Object(image) }
    : { type: 'embed', attrs: { other: insert } };
}

function marksOf({ link, ...formats }: Formats = {}): JSONContent['marks'] {
  // The value of a picture is also listed among its formats, where it is no mark.
  const other = Object.entries(formats).filter(([name]) => !simpleMarks.includes(name) && name !== 'image');
  // A simple mark counts only if its value is truthy, and a link only if it is a string.
  return [
    ...simpleMarks.filter((type) => formats[type]).map((type) => ({ type })),
    ...(typeof link === 'string' ? [{ type: 'link', attrs: { href: link } }] : []),
    ...(other.length > 0 ? [{ type: 'other', attrs: { other: Object.fromEntries(other) } }] : []),
  ];
}

function linesOf({ type, attrs = {}, content = [] }: JSONContent, around: Formats): Op[] {
  // The formats of the line go on its line feed, where `toTree` looks for them; those from around
  // override `other`.
  const line = (formats: Formats) => [...content.map(opOf), { insert: '\n', attributes: { ...attrs.other, ...formats } }];
  const children = (formats: Formats) => content.flatMap((child) => linesOf(child, formats));
  switch (type) {
    case 'paragraph':
      return line(around);
    case 'heading':
      return line({ header: JSON.stringify({ id: attrs.id, num: String(attrs.level) }) });
    case 'codeBlock': {
      const lines = content
        .map(({ text }) => text)
        .join('')
        .split('\n');
      // An empty code block still yields one empty line, so it survives storing.
      return lines.flatMap((insert) => [{ insert }, { insert: '\n', attributes: { 'code-block': true } }]);
    }
    case 'blockquote':
      return children({ blockquote: true });
    case 'bulletList':
    case 'orderedList':
      // The outermost list has no indent, a list within it gets 1, the next 2.
      return children({ list: type.replace('List', ''), ...(around.list ? { indent: Number(around.indent ?? 0) + 1 } : {}) });
    default:
      return children(around);
  }
}

function opOf({ type, text, attrs = {}, marks = [] }: JSONContent): Op {
  // The `other` mark returns its stored formats as they were, a link its address, and the rest
  // `true`.
  const formats = marks.map(({ type, attrs }) => attrs?.other ?? { [type]: type === 'link' ? attrs?.href : true });
  const { width, ...image } = attrs;
  // Text comes first, then a picture, whose width is left out if unset, and otherwise the stored
  // object of an embed.
  const insert = text ?? (type === 'image' ? { image: { ...image, ...(width && { width }) } } : attrs.other);
  return { insert, attributes: Object.assign({}, ...formats) };
}
