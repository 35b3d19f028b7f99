import type { Seed } from '#contract/powerups/tree-diagram.ts';
import { type ImportedTree, TreeImportProblem } from './imported.ts';

type Node = Seed & { children: Node[] };

/** A line's depth and its text. */
interface Line {
  readonly indent: number;
  readonly text: string;
}

const bullet = /^(?:[-*+•]|\d+[.)])\s+/;

/** Reads a tree from lines that are indented under one another, with bullets or without. */
export function parseOutline(text: string, title = ''): ImportedTree {
  const lines = text.split(/\r\n?|\n/).filter((line) => line.trim());
  return {
    root: nest(
      lines.map((line) => ({ indent: indentOf(line), text: line.trim().replace(bullet, '') })),
      title,
    ),
  };
}

/** Reads a tree from headings, with lists beneath them. Other paragraphs become the note of what they stand under. */
export function parseMarkdownOutline(text: string, title = ''): ImportedTree {
  const lines: Line[] = [];
  let level = 0;
  for (const line of text.split(/\r\n?|\n/)) {
    const [, marks, heading] = /^(#{1,6})\s+(.*?)(?:\s+#+)?\s*$/.exec(line) ?? [];
    const item = line.trim().replace(/^>\s*/, '');
    if (marks) {
      level = marks.length;
      lines.push({ indent: level, text: heading ?? '' });
    } else if (bullet.test(item)) lines.push({ indent: 10 + indentOf(line), text: item.replace(bullet, '').replace(/^\[[ x]\]\s+/i, '') });
  }
  if (lines.length === 0) return parseOutline(text, title);
  const read = (node: Seed): Seed => ({ ...node, ...readInline(node.name ?? ''), children: (node.children ?? []).map(read) });
  const root = read(nest(lines, title));
  return { root };
}

/** The text without its marks, and the address of a link. */
function readInline(text: string): Pick<Seed, 'name' | 'url'> {
  const [, label = text, url] = /^\[((?:\\.|[^\]\\])*)\]\(<?([^)>]*)>?\)$/.exec(text) ?? [];
  const name = label.replace(/\\([!-/:-@[-`{-~])|\*\*|__|`/g, (_, letter = '') => letter);
  return url ? { name, url } : { name };
}

const indentOf = (line: string) => (/^\s*/.exec(line)?.[0] ?? '').replaceAll('\t', '    ').length;

function nest(lines: readonly Line[], title: string): Seed {
  if (lines.length === 0) throw new TreeImportProblem('There is nothing to read here yet.');
  const top: Node = { name: title || 'Tree', children: [] };
  const open = [{ indent: -1, node: top }];
  for (const { indent, text } of lines) {
    const node: Node = { name: text, children: [] };
    while ((open.at(-1)?.indent ?? -1) >= indent) open.pop();
    open.at(-1)?.node.children.push(node);
    open.push({ indent, node });
  }
  const [only, other] = top.children;
  return only && !other ? only : top;
}
