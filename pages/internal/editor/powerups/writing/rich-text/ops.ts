import type { JSONContent } from '@tiptap/core';
import { guidGenerator } from '#common/utils/ids.ts';
import { clamp } from '#contract/clamp.ts';
import { type Formats, joinOps, type Op } from '#contract/powerups/rich-text.ts';
import { readLink, writeLink } from './links.ts';

/** Turns a line with a format, or an object that is a block, into a node and back. */
export interface BlockForm {
  /** The type of the node. */
  readonly type: string;
  toNode(stored: unknown, content: JSONContent[], formats: Formats): JSONContent;
  toOps(node: JSONContent, write: (content: readonly JSONContent[]) => Op[]): Op[];
}

/** What some documents hold besides what all can. */
export interface Additions {
  /** Objects within a line. The node has the name under which the object is stored, and its `value`. */
  readonly objects: readonly string[];
  /** The forms of lines by their format. */
  readonly lines: Readonly<Record<string, BlockForm>>;
  /** The forms of objects by their name. */
  readonly blocks: Readonly<Record<string, BlockForm>>;
}

const simpleMarks = ['bold', 'italic', 'underline', 'strike', 'code'];
/** The sign that the stored form has for a break within a line. */
const lineBreak = '\u2028';

/** The editor's tree of a stored content. Formats and objects that it does not know travel along as `other`. */
export function toTree(ops: readonly Op[], additions?: Additions): JSONContent {
  const blocks: JSONContent[] = [];
  const headingIds = new Set<string>();
  let line: JSONContent[] = [];
  const endLine = (formats: Formats = {}) => {
    const [name = ''] = additions ? Object.keys(formats).filter((name) => Object.hasOwn(additions.lines, name)) : [];
    const { [name]: stored, ...others } = formats;
    const form = stored ? additions?.lines[name] : undefined;
    if (form) blocks.push(form.toNode(stored, line, others));
    else addLine(blocks, line, formats, headingIds);
    line = [];
  };
  for (const { insert, attributes } of ops) {
    if (typeof insert === 'object' && insert) {
      const [name = '', value] = Object.entries(insert)[0] ?? [];
      const form = additions && Object.hasOwn(additions.blocks, name) ? additions.blocks[name] : undefined;
      if (form && line.length > 0) endLine();
      if (form) blocks.push(form.toNode(value, [], attributes ?? {}));
      else if (additions?.objects.includes(name)) line.push({ type: name, attrs: { value, formats: attributes ?? {} } });
      else line.push({ ...embedOf(insert), marks: marksOf(attributes) });
    }
    if (typeof insert !== 'string') continue;
    for (const [index, text] of insert.split('\n').entries()) {
      if (index > 0) endLine(attributes);
      if (text) line.push(...textsOf(text, marksOf(attributes), additions !== undefined));
    }
  }
  if (line.length > 0 || blocks.length === 0) endLine();
  return { type: 'doc', content: blocks };
}

export function toOps(tree: JSONContent, additions?: Additions): Op[] {
  return joinOps(linesOf(tree, {}, additions));
}

function textsOf(text: string, marks: JSONContent['marks'], hasBreaks: boolean): JSONContent[] {
  if (!hasBreaks) return [{ type: 'text', text, marks }];
  return text
    .split(lineBreak)
    .flatMap((part, index) => [...(index > 0 ? [{ type: 'hardBreak' }] : []), ...(part ? [{ type: 'text', text: part, marks }] : [])]);
}

function addLine(blocks: JSONContent[], content: JSONContent[], formats: Formats, headingIds: Set<string>): void {
  const { header, blockquote, list, 'code-block': code, ...other } = formats;
  const paragraph = (kept: Formats) => ({ type: 'paragraph', attrs: { other: unlessNone(kept) }, content });
  const last = blocks.at(-1);
  if (header) blocks.push({ type: 'heading', attrs: { ...headingOf(header, headingIds), other: unlessNone(other) }, content });
  else if (code) {
    const text = content.map((node) => node.text ?? '').join('');
    if (last?.type === 'codeBlock') last.content?.push({ type: 'text', text: `\n${text}` });
    else blocks.push({ type: 'codeBlock', content: text ? [{ type: 'text', text }] : [] });
  } else if (list === 'bullet' || list === 'ordered') {
    const { indent = 0, ...kept } = other;
    let siblings = blocks;
    for (let depth = 0; depth < Number(indent) && siblings.at(-1)?.type?.endsWith('List'); depth++) {
      siblings = siblings.at(-1)?.content?.at(-1)?.content ?? siblings;
    }
    lastOf(siblings, `${list}List`).push({ type: 'listItem', content: [paragraph(kept)] });
  } else (blockquote ? lastOf(blocks, 'blockquote') : blocks).push(paragraph({ ...other, ...(list ? { list } : {}) }));
}

/** A line without other formats is the same as one that has just been begun: it is not replaced by what others write in it. */
const unlessNone = (formats: Formats): Formats | null => (Object.keys(formats).length > 0 ? formats : null);

/** The content of the last block, which is a new one unless it is of this type. */
function lastOf(blocks: JSONContent[], type: string): JSONContent[] {
  if (blocks.at(-1)?.type !== type) blocks.push({ type, content: [] });
  return blocks.at(-1)?.content ?? [];
}

/** Stored is a level, or the JSON text of an id and a level. */
function headingOf(header: unknown, ids: Set<string>): { level: number; id: string } {
  const stored = Object(typeof header === 'string' && header.startsWith('{') ? JSON.parse(header) : header);
  const id = typeof stored.id === 'string' && stored.id && !ids.has(stored.id) ? stored.id : guidGenerator();
  ids.add(id);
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
  return [
    ...simpleMarks.filter((type) => formats[type]).map((type) => ({ type })),
    ...(typeof link === 'string' ? [{ type: 'link', attrs: readLink(link) }] : []),
    ...(other.length > 0 ? [{ type: 'other', attrs: { other: Object.fromEntries(other) } }] : []),
  ];
}

function linesOf(node: JSONContent, around: Formats, additions?: Additions): Op[] {
  const { type = '', attrs = {}, content = [] } = node;
  const write = (nodes: readonly JSONContent[]) => nodes.map((each) => opOf(each, additions));
  const line = (formats: Formats) => [...write(content), { insert: '\n', attributes: { ...attrs.other, ...formats } }];
  const children = (formats: Formats) => content.flatMap((child) => linesOf(child, formats, additions));
  const own = additions && [...Object.values(additions.lines), ...Object.values(additions.blocks)].find((form) => form.type === type);
  if (own) return own.toOps(node, write);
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
      return lines.flatMap((insert) => [{ insert }, { insert: '\n', attributes: { 'code-block': true } }]);
    }
    case 'blockquote':
      return children({ blockquote: true });
    case 'bulletList':
    case 'orderedList':
      return children({ list: type.replace('List', ''), ...(around.list ? { indent: Number(around.indent ?? 0) + 1 } : {}) });
    default:
      return children(around);
  }
}

function opOf({ type = '', text, attrs = {}, marks = [] }: JSONContent, additions?: Additions): Op {
  if (additions?.objects.includes(type)) return { insert: { [type]: attrs.value }, attributes: attrs.formats };
  const formats = marks.map(({ type, attrs }) => attrs?.other ?? { [type]: type === 'link' ? writeLink(attrs ?? {}, !additions) : true });
  const { width, ...image } = attrs;
  const object = type === 'image' ? { image: { ...image, ...(width && { width }) } } : attrs.other;
  return { insert: text ?? (type === 'hardBreak' ? lineBreak : object), attributes: Object.assign({}, ...formats) };
}
