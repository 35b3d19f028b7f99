import { indentOf, type ListItem, type ListLine, listFrom, listLines, withoutBullet } from '#common/utils/pasted-items.ts';
import type { Seed } from '#contract/powerups/tree-diagram.ts';
import { type ImportedTree, TreeImportProblem } from './imported.ts';

/** Reads a tree from lines that are indented under one another, with bullets or without. */
export const parseOutline = (text: string, title = ''): ImportedTree => ({ root: nest(listLines(text), title) });

/** Reads a tree from headings, with lists beneath them. Other paragraphs become the note of what they stand under. */
export function parseMarkdownOutline(text: string, title = ''): ImportedTree {
  const lines: ListLine[] = [];
  let level = 0;
  for (const line of text.split(/\r\n?|\n/)) {
    const [, marks, heading] = /^(#{1,6})\s+(.*?)(?:\s+#+)?\s*$/.exec(line) ?? [];
    const item = line.trim().replace(/^>\s*/, '');
    if (marks) {
      level = marks.length;
      lines.push({ indent: level, text: heading ?? '' });
    } else if (withoutBullet(item) !== item)
      lines.push({ indent: 10 + indentOf(line), text: withoutBullet(item).replace(/^\[[ x]\]\s+/i, '') });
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

function nest(lines: readonly ListLine[], title: string): Seed {
  if (lines.length === 0) throw new TreeImportProblem('There is nothing to read here yet.');
  const [only, ...others] = listFrom(lines).map(seedFrom);
  return only && others.length === 0 ? only : { name: title || 'Tree', children: only ? [only, ...others] : [] };
}

const seedFrom = ({ text, items }: ListItem): Seed => ({ name: text, children: items.map(seedFrom) });
