/*
 * Writes editor nodes back as markdown, by way of an mdast tree that `toMarkdown` prints. `blocks`
 * walks the block nodes, and `phrasing` hands their inline content to `inline`, which turns flat
 * marks into nested nodes. Text nodes are trimmed and joined in place on the way; that is possible
 * because `leaf` and `wrapped` make new ones and the editor's own nodes stay untouched.
 * `markdownStyleOf` reads the preferred signs from a source, to be passed to `blockToMarkdown`.
 */
import type { Mark, Node } from '@tiptap/pm/model';
import type { BlockContent, ListItem, PhrasingContent, TableCell } from 'mdast';
import { gfmToMarkdown } from 'mdast-util-gfm';
import { type Options, toMarkdown } from 'mdast-util-to-markdown';

/** The marks that a source prefers where there are several for the same. */
export function markdownStyleOf(source: string): Options {
  // A source that opens its list with "* one" keeps the star. For emphasis, `snake_case` does not
  // count because a letter stands before the line, nor does `__bold__`, where two lines stand
  // together.
  return {
    bullet: (/^\s*([*+-]) /m.exec(source)?.[1] ?? '-') as '-',
    bulletOrdered: /^\s*\d+\) /m.test(source) ? ')' : '.',
    strong: /__\S/.test(source) ? '_' : '*',
    emphasis: /(?<![\w_])_[^\s_]/.test(source) ? '_' : '*',
    fence: /^\s*~~~/.test(source) ? '~' : '`',
  };
}

/** One block as markdown. Without a style always in the same form. */
export function blockToMarkdown(node: Node, style: Options = {}): string {
  // Only the first block is written. A node that yields none gives an empty string.
  const [block] = blocks([node]);
  const text = block ? toMarkdown(block, { ...options, ...style }) : '';
  return text.replace(/\n+$/, '');
}

/**
 * The gfm extension is needed for tables, strikethrough and task boxes, which the plain writer
 * does not know. `fences` keeps code without a language from being written by indentation.
 */
const options: Options = { bullet: '-', emphasis: '*', rule: '-', fences: true, listItemIndent: 'one', extensions: [gfmToMarkdown()] };

const childrenOf = (node: Node): Node[] => [...node.content.content];

function blocks(nodes: readonly Node[]): BlockContent[] {
  return nodes.flatMap((node): BlockContent[] => {
    const { attrs } = node;
    switch (node.type.name) {
      case 'paragraph':
        return [{ type: 'paragraph', children: phrasing(node) }];
      case 'heading':
        return [{ type: 'heading', depth: attrs.level, children: phrasing(node) }];
      case 'blockquote':
        return [{ type: 'blockquote', children: blocks(childrenOf(node)) }];
      case 'codeBlock':
        return [{ type: 'code', lang: attrs.language || null, value: node.textContent }];
      case 'horizontalRule':
        return [{ type: 'thematicBreak' }];
      case 'bulletList':
      case 'orderedList': {
        const ordered = node.type.name === 'orderedList';
        return [{ type: 'list', ordered, start: ordered ? attrs.start : null, spread: false, children: childrenOf(node).map(listItem) }];
      }
      case 'table': {
        const rows = childrenOf(node).map((row) => ({ type: 'tableRow' as const, children: childrenOf(row).map(tableCell) }));
        // Markdown aligns whole columns, so the first row decides. A table without rows falls back
        // to itself and gives an empty list.
        const align = childrenOf(node.firstChild ?? node).map((cell) => cell.attrs.align ?? null);
        return [{ type: 'table', align, children: rows }];
      }
      case 'source':
        // The `html` type is written without escaping, so definitions and notes above the text
        // come out to the letter as well.
        return [{ type: 'html', value: attrs.text }];
      default:
        // An unknown node gives way to the blocks within it.
        return blocks(childrenOf(node));
    }
  });
}

const listItem = (node: Node): ListItem => {
  const children = blocks(childrenOf(node));
  const paragraphs = children.filter(({ type }) => type === 'paragraph').length;
  // An item with one paragraph and a nested list stays close together; a second paragraph makes it
  // a loose one.
  return { type: 'listItem', checked: node.attrs.checked, spread: paragraphs > 1, children };
};

/** A line break would end the row. */
const tableCell = (cell: Node): TableCell => ({
  type: 'tableCell',
  children: childrenOf(cell).flatMap((paragraph) =>
    phrasing(paragraph).map((each): PhrasingContent => (each.type === 'break' ? { type: 'html', value: '<br>' } : each)),
  ),
});

/**
 * The marks stand beside the node because `inline` takes them off one by one, which the node
 * itself does not allow.
 */
interface Run {
  readonly node: Node;
  readonly marks: readonly Mark[];
}

/** Spaces at the ends of a block mean nothing, and would be written as signs. */
function phrasing(node: Node): PhrasingContent[] {
  const content = inline(childrenOf(node).map((child) => ({ node: child, marks: child.marks })));
  const [first, last] = [content[0], content.at(-1)];
  // `wrapped` has already moved spaces out of emphasis, so those of a bold "word " at the end are
  // trimmed here too. Texts that this empties are dropped below.
  if (first?.type === 'text') first.value = first.value.trimStart();
  if (last?.type === 'text') last.value = last.value.trimEnd();
  if (content.at(-1)?.type === 'break') content.pop();
  return content.filter((each) => each.type !== 'text' || each.value);
}

const wrappers: Readonly<Record<string, 'strong' | 'emphasis' | 'delete'>> = { bold: 'strong', italic: 'emphasis', strike: 'delete' };

/** Turns letters with marks into nested markdown: the mark that reaches furthest lies outside. */
function inline(runs: readonly Run[]): PhrasingContent[] {
  const result: PhrasingContent[] = [];
  for (let index = 0; index < runs.length; ) {
    const { node, marks } = runs[index] as Run;
    // Gives the index behind the last run in a row with this mark. `eq` compares attributes too,
    // so two neighbouring links with different addresses stay apart.
    const reach = (mark: Mark) => {
      let end = index;
      while (end < runs.length && runs[end]?.marks.some((other) => other.eq(mark))) end++;
      return end;
    };
    // `code` is left aside, since it cannot hold other nodes and becomes a leaf. With "a" in bold
    // and "b" in bold and italic, bold reaches 2 and italic is not there yet, which gives
    // strong(a, emphasis(b)).
    const [outer] = marks.filter(({ type }) => type.name !== 'code').sort((one, other) => reach(other) - reach(one));
    if (!outer) {
      result.push(leaf(node, marks));
      index++;
      continue;
    }
    const end = reach(outer);
    // The outer mark is taken off each run, so the recursion ends when none but `code` is left.
    const within = inline(runs.slice(index, end).map((run) => ({ ...run, marks: run.marks.filter((mark) => !mark.eq(outer)) })));
    result.push(...wrapped(outer, within));
    index = end;
  }
  return joined(result);
}

/** Emphasis neither begins nor ends with a space. */
function wrapped(mark: Mark, children: PhrasingContent[]): PhrasingContent[] {
  const wrapper = wrappers[mark.type.name];
  if (!wrapper) {
    const { href, title } = mark.attrs;
    // A mark that is neither a wrapper nor a link is dropped, and its content stays.
    return mark.type.name === 'link' ? [{ type: 'link', url: href, title: title ?? null, children: children as never }] : children;
  }
  const [first, last] = [children[0], children.at(-1)];
  const before = first?.type === 'text' ? (/^\s*/.exec(first.value)?.[0] ?? '') : '';
  // Cut before the end is measured, as first and last may be the same text. A bold "  " is then
  // empty, so its spaces are not counted twice, and no empty emphasis is written.
  if (first?.type === 'text') first.value = first.value.slice(before.length);
  const after = last?.type === 'text' ? (/\s*$/.exec(last.value)?.[0] ?? '') : '';
  if (last?.type === 'text') last.value = last.value.slice(0, last.value.length - after.length);
  const rest = children.filter((each) => each.type !== 'text' || each.value);
  const text = (value: string): PhrasingContent[] => (value ? [{ type: 'text', value }] : []);
  return [...text(before), ...(rest.length > 0 ? [{ type: wrapper, children: rest }] : []), ...text(after)];
}

function leaf({ type, attrs, text = '' }: Node, marks: readonly Mark[]): PhrasingContent {
  if (type.name === 'hardBreak') return { type: 'break' };
  if (type.name === 'image') return { type: 'image', url: attrs.address, alt: attrs.alt, title: attrs.title };
  if (type.name === 'markup') return { type: 'html', value: attrs.text };
  // mdast has no node for media, so the line is written raw. An address with spaces or round
  // brackets needs angle brackets: "a (1).mp4" becomes `!video[](<a (1).mp4>)`, which the reader
  // in `to-html.ts` understands.
  if (type.name === 'media')
    return { type: 'html', value: `!${attrs.kind}[](${/[()\s]/.test(attrs.address) ? `<${attrs.address}>` : attrs.address})` };
  // `inline` has taken off the other marks by now, so one that is left can only be `code`.
  return marks.length > 0 ? { type: 'inlineCode', value: text } : { type: 'text', value: text };
}

/**
 * Spaces moved out of emphasis can lie beside other text. As one node they are trimmed together in
 * `phrasing`, which looks only at the first and the last.
 */
function joined(content: readonly PhrasingContent[]): PhrasingContent[] {
  const result: PhrasingContent[] = [];
  for (const each of content) {
    const last = result.at(-1);
    if (each.type === 'text' && last?.type === 'text') last.value += each.value;
    else result.push(each);
  }
  return result;
}
