import { type Diagram, type DiagramLink, type DiagramNode, readDiagram } from '#contract/diagram.ts';
import type { Changing, ContentLine, ContentLines } from '../writer.ts';
import { marksIn, WrongForm } from './lines.ts';
import { type LineWording, marked, unmarked } from './parts.ts';

// A diagram as numbered lines: first what there is, with a mark for each area that it lies in, then what leads where. "> Web server",
// "from 3 to 5: Orders"; an answer in a sequence is "answer from 5 to 3: Agrees". Things are called by their numbers: several have one name.

export const aboutDiagrams = [
  'A line such as "from 2 to 5: Yes" leads from line 2 to line 5. "+1" in place of a number is the first line that you add, "+2" the second.',
  'What leads to something that you remove goes with it.',
].join(' ');

type Words = LineWording<DiagramNode>;

const plainWords: Words = { say: ({ text }) => marked(text), hear: (text, node) => ({ ...node, text: unmarked(text) }) };

interface Told extends ContentLine {
  readonly level: number;
  readonly node?: DiagramNode;
  readonly link?: DiagramLink;
}

function tellDiagram({ nodeDataArray: nodes, linkDataArray: links }: Diagram, { say }: Words): Told[] {
  const within = (group: string | undefined, level: number): Told[] =>
    nodes
      .filter((node) => node.group === group)
      .flatMap((node) => [{ text: '> '.repeat(level) + wordsOf(say(node)), level, node }, ...within(node.key, level + 1)]);
  const told = within(undefined, 0);
  const numberOf = (key: string) => told.findIndex(({ node }) => node?.key === key) + 1;
  const ways = links.map((link): Told => {
    const words = marked(link.text);
    const way = `${link.isAnswer ? 'answer ' : ''}from ${numberOf(link.from)} to ${numberOf(link.to)}`;
    return { text: words ? `${way}: ${words}` : way, level: 0, link };
  });
  return [...told, ...ways].map((line, of) => ({ ...line, of }));
}

/** A mark at the beginning would say where it lies. */
const wordsOf = (text: string) => text.replace(/^[>\s]+/, '');

export const linesOfDiagram = (diagram: Diagram, words = plainWords): ContentLines => ({
  title: diagram.title,
  lines: tellDiagram(diagram, words).map(({ text, level, of }) => ({ text, level, of })),
});

/** What no line says otherwise stays as it is. */
export function diagramOfLines({ title, lines }: ContentLines, before: Diagram, words = plainWords): Diagram {
  const told = tellDiagram(before, words);
  const rows = lines.map((line): Row => {
    const known = typeof line.of === 'number' ? told[line.of] : undefined;
    const way = known?.node ? undefined : wayIn(line.text);
    if (known?.link && !way) throw new WrongForm(`“${line.text}” does not say what leads where, as in “from 2 to 5: Yes”.`);
    return { ...line, known, way, isSame: known?.text === line.text };
  });
  const placed = placeNodes(
    rows.filter(({ way }) => !way),
    words,
  );
  const nodes = inOldOrder(placed, before);
  const standing = new Set(nodes.map(({ key }) => key));
  const keyOf = (end: string): string => {
    const row = end.startsWith('+') ? rows.find(({ added }) => added === Number(end)) : rows.find(({ of }) => of === Number(end) - 1);
    const found = row && placed.find((each) => each.row === row);
    if (!found) throw new WrongForm(`Nothing stands in line ${end} that something could lead from or to.`);
    return found.node.key;
  };
  const links = rows.flatMap(({ known, way, isSame }): DiagramLink[] => {
    if (known?.link && isSame) return standing.has(known.link.from) && standing.has(known.link.to) ? [known.link] : [];
    if (!way) return [];
    const { isAnswer: _, ...own } = known?.link ?? {};
    return [{ ...own, ...way, from: keyOf(way.from), to: keyOf(way.to) }];
  });
  return { ...before, title, nodeDataArray: nodes, linkDataArray: links };
}

interface Row extends ContentLine {
  readonly known: Told | undefined;
  readonly way: DiagramLink | undefined;
  readonly isSame: boolean;
}

interface Placed {
  readonly row: Row;
  readonly node: DiagramNode;
  readonly level: number;
}

/** What has neither moved nor other marks stays in its area. All else lies in the last thing above it with fewer marks. */
function placeNodes(rows: readonly Row[], { hear }: Words): Placed[] {
  const placed: Placed[] = [];
  for (const row of rows) {
    const { known, text, added, hasMoved, isSame } = row;
    const level = marksIn(text);
    const before = known?.node;
    const stays = before && !hasMoved && level === known.level && (!before.group || placed.some(({ node }) => node.key === before.group));
    const group = stays ? before.group : placed.findLast((each) => each.level < level)?.node.key;
    const { group: _, ...own } = before ?? { key: `new ${added}`, text: '' };
    placed.push({ row, level, node: { ...(isSame ? own : hear(wordsOf(text).trim(), own)), ...(group && { group }) } });
  }
  const holding = new Set(placed.map(({ node }) => node.group));
  return placed.map((each) => (holding.has(each.node.key) ? { ...each, node: { ...each.node, isGroup: true } } : each));
}

/** Lines go by what lies in what. Unless something has moved, all keeps its order, and what is new follows what it stands behind. */
function inOldOrder(placed: readonly Placed[], before: Diagram): DiagramNode[] {
  const nodes = placed.map(({ node }) => node);
  if (placed.some(({ row }) => row.hasMoved)) return nodes;
  const sorted = before.nodeDataArray.flatMap(({ key }) => nodes.find((node) => node.key === key) ?? []);
  for (const [index, node] of nodes.entries())
    if (!sorted.includes(node)) sorted.splice(index === 0 ? 0 : sorted.indexOf(nodes[index - 1] as DiagramNode) + 1, 0, node);
  return sorted;
}

/** A link from its line, in which the two ends are numbers of other lines. */
function wayIn(line: string): DiagramLink | undefined {
  const [, answer, from, to, text = ''] = /^(answer )?from (\+?\d+) to (\+?\d+)(?::\s*(.*))?$/s.exec(line.trim()) ?? [];
  return from && to ? { from, to, text: unmarked(text), ...(answer && { isAnswer: true }) } : undefined;
}

/** What a window reads. */
export const diagramReply = (diagram: Diagram): Record<string, unknown> => ({ generateddiagram: JSON.stringify(diagram) });

/** How a diagram is changed. Where its nodes are told in words of their own, the model reads `about` them too. */
export const diagramChanges = (words = plainWords, about = '') =>
  ({
    as: 'lines',
    read: (present) => linesOfDiagram(readDiagram(present), words),
    hint: () => `${aboutDiagrams} ${about}`.trim(),
    write: (changed, present) => diagramReply(diagramOfLines(changed, readDiagram(present), words)),
  }) as const satisfies Changing<unknown>;
