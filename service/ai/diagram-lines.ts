import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import { marksIn } from './lines.ts';
import type { Line, Lines } from './writer.ts';

// A cloud or a sequence as numbered lines: first what there is, with a mark for each area that it lies in, then what leads where.
// "> Web server", "Web server -> Database: Orders"; an answer has a longer arrow, "Bank --> Shop: Agrees".

export function linesOfDiagram({ title, nodeDataArray: nodes, linkDataArray: links }: Diagram): Lines {
  const nameOf = (key: string) => plain(nodes.find((node) => node.key === key)?.text ?? '');
  const within = (group: string | undefined, level: number): Line[] =>
    nodes
      .filter((node) => node.group === group)
      .flatMap((node) => [{ text: '> '.repeat(level) + plain(node.text), level, of: node }, ...within(node.key, level + 1)]);
  const lineOf = (link: DiagramLink): Line => ({
    text: `${nameOf(link.from)} ${link.isAnswer ? '-->' : '->'} ${nameOf(link.to)}${link.text && `: ${link.text}`}`,
    level: 0,
    of: link,
  });
  return { title, lines: [...within(undefined, 0), ...links.map(lineOf)] };
}

/** What was not touched lies where it did and leads where it did. */
export function diagramOfLines({ title, lines }: Lines, before: Diagram): Diagram {
  const unchanged = new Map(linesOfDiagram(before).lines.map(({ text, of }) => [idOf(of), text]));
  const rows = lines.map(({ text, of, hasMoved = false }) => ({
    node: isNode(of) ? of : undefined,
    link: isNode(of) ? undefined : (of as DiagramLink | undefined),
    text,
    hasMoved,
    isSame: unchanged.get(idOf(of)) === text,
    way: unchanged.get(idOf(of)) === text ? undefined : readWay(text),
  }));
  const nodes = nodesOf(rows.filter(({ node, link, way }) => node || !(link || way)));
  const keys = new Map([...before.nodeDataArray, ...nodes].map(({ key, text }) => [plain(text).toLowerCase(), key]));
  /** One that no line speaks of stands beside the other end of its link. */
  const keyOf = (name: string, other: string): string => {
    const known = keys.get(plain(name).toLowerCase());
    if (known !== undefined) return known;
    const group = nodes.find(({ key }) => key === keys.get(plain(other).toLowerCase()))?.group;
    const key = `new ${name}`;
    nodes.push({ key, text: name, ...(group && { group }) });
    keys.set(plain(name).toLowerCase(), key);
    return key;
  };
  const isCalled = (key: string, name: string) =>
    [...before.nodeDataArray, ...nodes].some((node) => node.key === key && plain(node.text).toLowerCase() === plain(name).toLowerCase());
  const links = rows.flatMap(({ link, way, text, node, isSame }): DiagramLink[] => {
    if (way) {
      // Several may have one name: what it led from and to stays, as long as the line calls it so.
      const endOf = (end: 'from' | 'to', other: string) => (link && isCalled(link[end], way[end]) ? link[end] : keyOf(way[end], other));
      return [{ ...way, from: endOf('from', way.to), to: endOf('to', way.from) }];
    }
    // Only other words for it.
    return link && !node ? [isSame ? link : { ...link, text }] : [];
  });
  const standing = new Set(nodes.map(({ key }) => key));
  /** The way past what is gone, but in a sequence, where others do not take its messages over. */
  const reached = (key: string, seen = new Set<string>()): string[] => {
    if (standing.has(key)) return [key];
    if (before.diagramType === 'sequence' || seen.has(key)) return [];
    seen.add(key);
    return before.linkDataArray.filter(({ from }) => from === key).flatMap(({ to }) => reached(to, seen));
  };
  const led = links.filter(({ from }) => standing.has(from)).flatMap((link) => reached(link.to).map((to) => ({ ...link, to })));
  return { ...before, title, nodeDataArray: inOldOrder(nodes, before), linkDataArray: led };
}

/** Lines go by what lies in what. Unless something has moved, all keeps the order in which it was; what is new follows what it stood behind. */
function inOldOrder(nodes: readonly DiagramNode[], before: Diagram): DiagramNode[] {
  const told = linesOfDiagram(before).lines.flatMap(({ of }) => (isNode(of) ? of.key : []));
  const known = nodes.filter(({ key }) => told.includes(key));
  const hasMoved = told.filter((key) => known.some((node) => node.key === key)).some((key, index) => known[index]?.key !== key);
  if (hasMoved) return [...nodes];
  const sorted = before.nodeDataArray.flatMap(({ key }) => known.find((node) => node.key === key) ?? []);
  for (const [index, node] of nodes.entries())
    if (!known.includes(node)) sorted.splice(index === 0 ? 0 : sorted.indexOf(nodes[index - 1] as DiagramNode) + 1, 0, node);
  return sorted;
}

interface Row {
  readonly text: string;
  readonly node: DiagramNode | undefined;
  readonly way: unknown;
  readonly isSame: boolean;
  readonly hasMoved: boolean;
}

function nodesOf(rows: readonly Row[]): DiagramNode[] {
  const placed: { node: DiagramNode; level: number; canHold: boolean }[] = [];
  for (const [index, { text, node, way, isSame, hasMoved }] of rows.entries()) {
    const name = text.replace(/^[>\s]*/, '').trim();
    const level = marksIn(text);
    const inside = placed.findLast((each) => each.level < level && each.canHold);
    const stays = node && !hasMoved && (!node.group || placed.some((each) => each.node.key === node.group));
    const group = stays ? node.group : inside?.node.key;
    const { group: _, ...own } = node ?? { key: `new ${index + 1}`, text: name };
    const isRenamed = name && !way && !isSame && name !== plain(own.text);
    placed.push({
      node: { ...own, ...(isRenamed && { text: name }), ...(group && { group }) },
      level,
      canHold: !node || node.isGroup === true,
    });
  }
  const holding = new Set(placed.map(({ node }) => node.group));
  return placed.map(({ node }) => (holding.has(node.key) ? { ...node, isGroup: true } : node));
}

/** Whoever reads the diagram anew has other objects for the same things. */
const idOf = (of: unknown) => (isNode(of) ? of.key : of && JSON.stringify(of));

const isNode = (of: unknown): of is DiagramNode => of !== undefined && 'key' in Object(of);

/** Without what parts a line. */
const plain = (text: string) => text.replaceAll(/\s*(?:-+>|[:>])\s*|\s+/g, ' ').trim();

function readWay(line: string): DiagramLink | undefined {
  const [, from, arrow, to, text = ''] = /^[>\s]*(\S.*?)\s*(--?>)\s*([^:]+?)\s*(?::\s*(.*))?$/.exec(line) ?? [];
  return from && to ? { from, to, text, ...(arrow === '-->' && { isAnswer: true }) } : undefined;
}
