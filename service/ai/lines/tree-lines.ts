import { isRecord } from '#contract/plain-data.ts';
import type { ContentLine } from '../writer.ts';
import { marksIn } from './lines.ts';
import type { LineWording } from './parts.ts';

export type AnyTreeNode = Record<string, unknown> & { children: AnyTreeNode[] };

/** A node of the tree that is there, and how deep it stands. */
interface Known {
  readonly node: Record<string, unknown>;
  readonly above: Known | undefined;
  readonly level: number;
}

type Words = LineWording<Record<string, unknown>>;

const lineOf = ({ node, level }: Known, { say }: Words) => '> '.repeat(level) + say(node);

/** The lines of a tree, with a mark for each level, as in "> > Tickets". */
export const treeLines = (root: unknown, wording: Words): ContentLine[] =>
  nodesIn(root).map((known) => ({ text: lineOf(known, wording), level: known.level, of: known }));

/** Builds a tree from its lines. What has not moved stays below what it was below. Undefined without a line. */
export function treeOfLines(lines: readonly ContentLine[], wording: Words): AnyTreeNode | undefined {
  const placed: { readonly level: number; readonly node: AnyTreeNode; readonly of: unknown }[] = [];
  for (const { text, of, hasMoved, level: beside } of lines) {
    const known = of as Known | undefined;
    const isSame = known !== undefined && lineOf(known, wording) === text;
    // A name may begin with a mark of its own.
    const ownMarks = known && text.startsWith(lineOf(known, wording).slice(0, 2 * known.level + 1)) ? marksIn(wording.say(known.node)) : 0;
    const said = text.replace(/^[>\s]*/, (marks) => '> '.repeat(Math.min(ownMarks, marksIn(marks))));
    const written = isSame ? {} : wording.hear(said, known?.node ?? {});
    const node = { ...(known?.node ?? { id: crypto.randomUUID() }), ...written, children: [] } as AnyTreeNode;
    // A line without marks stands where the old one did, or beside the one before it.
    const level = (!isSame && marksIn(text) - ownMarks) || known?.level || beside || placed.at(-1)?.level || 1;
    const isLeft = level === known?.level && !hasMoved;
    const above = placed.find((each) => isLeft && each.of === known.above) ?? placed.findLast((each) => each.level < level) ?? placed[0];
    above?.node.children.push(node);
    placed.push({ level: above ? above.level + 1 : 0, node, of: known });
  }
  return placed[0]?.node;
}

function nodesIn(node: unknown, above?: Known): Known[] {
  if (!isRecord(node)) return [];
  const known: Known = { node, above, level: above ? above.level + 1 : 0 };
  const children = Array.isArray(node.children) ? node.children : [];
  return [known, ...children.flatMap((child) => nodesIn(child, known))];
}
