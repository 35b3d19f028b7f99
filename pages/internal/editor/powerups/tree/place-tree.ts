import type { Box } from '#common/utils/geometry.ts';
import type { Branch } from '#contract/powerups/tree.ts';

/** A node that is drawn. */
export interface Listed<Node> {
  readonly node: Node;
  /** 0 for the root. */
  readonly depth: number;
  /** A number like 1.2.3; empty for the root. */
  readonly number: string;
  /** None of its children is drawn. */
  readonly isLeaf: boolean;
}

/** The nodes that show, each before its children. What lies in a folded one is left out, and the numbers of the others stay. */
export function collect<Node extends Branch<Node>>(root: Node, folded: ReadonlySet<string>): Listed<Node>[] {
  const listed: Listed<Node>[] = [];
  const list = (node: Node, depth: number, number: string) => {
    const isLeaf = node.children.length === 0 || folded.has(node.id);
    listed.push({ node, depth, number, isLeaf });
    if (isLeaf) return;
    for (const [index, child] of node.children.entries()) list(child, depth + 1, `${number && `${number}.`}${index + 1}`);
  };
  list(root, 0, '');
  return listed;
}

export const nodeWidth = 188;
/** The distances between neighbours, below a level, and around and between stacked nodes. */
const [siblingSeparation, levelGap, stackIndent, stackGap] = [20, 40, 22, 10];

/** The box of a node. A stacked one hangs in a column with others, and its neighbours lie above and below it. */
export interface NodePlace extends Box {
  readonly isStacked: boolean;
}

export interface PlacedTree {
  readonly places: ReadonlyMap<string, NodePlace>;
  readonly width: number;
  readonly height: number;
  /** The lines from each node to its children, as an SVG path. */
  readonly lines: string;
}

/**
 * Places a tree from its root down: each level in a row of its own, each node over the middle of what hangs from it. Where one node has
 * `stackLeaves` leaves or more, all leaves that share a parent stand under one another. The same nodes always come out alike.
 */
export function placeTree<Node extends Branch<Node>>(
  root: Node,
  listed: readonly Listed<Node>[],
  heightOf: (id: string) => number,
  stackLeaves: number,
): PlacedTree {
  const byId = new Map(listed.map((each) => [each.node.id, each]));
  const isLeaf = ({ id }: Node) => byId.get(id)?.isLeaf !== false;
  const isListed = listed.some((each) => !each.isLeaf && each.node.children.filter(isLeaf).length >= stackLeaves);
  const bands = new Map(listed.map(({ node }) => [node.id, isLeaf(node) ? [] : bandsFor(node, isListed, isLeaf)]));

  const widths = new Map<string, number>();
  const widthOfBand = (band: readonly Node[]) => (band.length > 1 ? stackIndent + nodeWidth : (widths.get(band[0]?.id ?? '') ?? nodeWidth));
  const widthOfBands = (all: readonly (readonly Node[])[]) =>
    all.reduce((width, band) => width + widthOfBand(band), siblingSeparation * Math.max(0, all.length - 1));
  // Children come after their parents in the list.
  for (const { node } of listed.toReversed()) widths.set(node.id, Math.max(nodeWidth, widthOfBands(bands.get(node.id) ?? [])));

  const highest: number[] = [];
  for (const { node, depth } of listed) highest[depth] = Math.max(highest[depth] ?? 0, heightOf(node.id));
  const tops = highest.map((_, depth) => highest.slice(0, depth).reduce((top, height) => top + height + levelGap, 0));

  const places = new Map<string, NodePlace>();
  const lines: string[] = [];
  const place = (node: Node, left: number, depth: number) => {
    const width = widths.get(node.id) ?? nodeWidth;
    const [x, y, height] = [left + (width - nodeWidth) / 2, tops[depth] ?? 0, heightOf(node.id)];
    const bottom = y + height;
    places.set(node.id, { x, y, width: nodeWidth, height, isStacked: false });
    const own = bands.get(node.id) ?? [];
    const below = tops[depth + 1] ?? 0;
    const [from, turn] = [x + nodeWidth / 2, below - levelGap / 2];
    let start = left + (width - widthOfBands(own)) / 2;
    for (const band of own) {
      const [only, other] = band;
      if (other) {
        let top = below;
        for (const stacked of band) {
          const height = heightOf(stacked.id);
          places.set(stacked.id, { x: start + stackIndent, y: top, width: nodeWidth, height, isStacked: true });
          lines.push(`M${from} ${bottom}V${turn}H${start + stackIndent / 2}V${top + height / 2}H${start + stackIndent}`);
          top += height + stackGap;
        }
      } else if (only) {
        place(only, start, depth + 1);
        lines.push(`M${from} ${bottom}V${turn}H${start + widthOfBand(band) / 2}V${below}`);
      }
      start += widthOfBand(band) + siblingSeparation;
    }
  };
  place(root, 0, 0);
  const height = Math.max(...Array.from(places.values(), (each) => each.y + each.height));
  return { places, width: widths.get(root.id) ?? nodeWidth, height, lines: lines.join('') };
}

/** What stands side by side beneath a node. In a listed tree its leaves share the place of the first of them. */
function bandsFor<Node extends Branch<Node>>({ children }: Node, isListed: boolean, isLeaf: (node: Node) => boolean): Node[][] {
  const leaves: Node[] = [];
  const bands: Node[][] = [];
  for (const child of children) {
    if (!isListed || !isLeaf(child)) bands.push([child]);
    else if (leaves.push(child) === 1) bands.push(leaves);
  }
  return bands;
}
