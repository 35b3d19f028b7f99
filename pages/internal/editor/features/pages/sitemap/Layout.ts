import type { QZ_Node } from './QZ_Node.ts';

export const config = { iLevelSeparation: 56, iSiblingSeparation: 24, iSubtreeSeparation: 48 };

/** The space around the drawing. */
const margin = 48;

/** Lays out the sitemap top-down by Walker's algorithm: parents over the middle of their children, no subtree in another. */
export class Layout {
  /** Each before those beneath it. */
  readonly nodes: QZ_Node[] = [];
  readonly width: number;
  readonly height: number;
  private readonly maxLevelHeight: number[] = [];
  private readonly lastOfLevel: QZ_Node[] = [];

  constructor(root: QZ_Node) {
    this.firstWalk(root, 0, null);
    this.SecondWalk(root, 0, margin);
    // A subtree may reach further left than the first node of its level.
    const shift = margin - this.nodes.reduce((least, { XPos }) => Math.min(least, XPos), root.XPos);
    for (const node of this.nodes) node.XPos += shift;
    this.width = this.nodes.reduce((most, { XPos, width }) => Math.max(most, XPos + width), 0) + margin;
    this.height = this.nodes.reduce((most, { YPos, height }) => Math.max(most, YPos + height), 0) + margin;
  }

  /** The lines from each node to its children, as the data of a path. */
  get links(): string {
    return this.nodes.map(linksOf).join('');
  }

  /** The first node that has this point in the gap beside its top right corner. */
  ComputeNearestNode(x: number, y: number): QZ_Node | undefined {
    return this.nodes.find((node) => {
      const reach = (node.getChildrenCount() > 0 ? config.iSubtreeSeparation : config.iSiblingSeparation) / 2;
      return (
        Math.abs(x - (node.XPos + node.width + reach)) < (reach * 5) / 3 && Math.abs(y - node.YPos) < (config.iLevelSeparation * 2) / 3
      );
    });
  }

  private firstWalk(node: QZ_Node, level: number, leftSibling: QZ_Node | null): void {
    node.level = level;
    node.modifier = 0;
    node.rightNeighbor = null;
    node.leftNeighbor = this.lastOfLevel[level] ?? null;
    if (node.leftNeighbor) node.leftNeighbor.rightNeighbor = node;
    this.lastOfLevel[level] = node;
    this.maxLevelHeight[level] = Math.max(this.maxLevelHeight[level] ?? 0, node.height);

    let before: QZ_Node | null = null;
    for (const child of node.children) {
      this.firstWalk(child, level + 1, before);
      before = child;
    }
    const midpoint = before ? node.getChildrenCenter() - node.width / 2 : 0;
    node.prelim = leftSibling ? leftSibling.prelim + leftSibling.width + config.iSiblingSeparation : midpoint;
    if (!leftSibling || !before) return;
    node.modifier = node.prelim - midpoint;
    Apportion(node);
  }

  private SecondWalk(node: QZ_Node, shift: number, y: number): void {
    node.XPos = node.prelim + shift;
    node.YPos = y;
    this.nodes.push(node);
    const below = y + (this.maxLevelHeight[node.level] ?? 0) + config.iLevelSeparation;
    for (const child of node.children) this.SecondWalk(child, shift + node.modifier, below);
  }
}

/** Moves a subtree clear of those on its left, level by level, and spreads the siblings between them evenly. */
function Apportion(node: QZ_Node): void {
  let first = node.getFirstChild();
  for (let depth = 1; first?.leftNeighbor; depth++) {
    const left = first.leftNeighbor;
    let [above, leftAncestor] = [first, left];
    let gap = left.prelim + left.width + config.iSubtreeSeparation - first.prelim;
    for (let step = 0; step < depth; step++) {
      [above, leftAncestor] = [above.parent as QZ_Node, leftAncestor.parent as QZ_Node];
      gap += leftAncestor.modifier - above.modifier;
    }
    // Only siblings are spread here. For nodes of different parents that happens when an ancestor is laid out.
    if (gap > 0 && leftAncestor.parent === node.parent) {
      const siblings = node.parent?.children.data ?? [];
      const moved = siblings.slice(siblings.indexOf(leftAncestor) + 1, siblings.indexOf(node) + 1);
      for (const [index, sibling] of moved.entries()) {
        sibling.prelim += (gap * (index + 1)) / moved.length;
        sibling.modifier += (gap * (index + 1)) / moved.length;
      }
    }
    first = first.getFirstChild() ?? getLeftMost(node, depth + 1);
  }
}

/** The first node that lies so many levels beneath this one. */
function getLeftMost(node: QZ_Node, depth: number): QZ_Node | null {
  if (depth === 0) return node;
  for (const child of node.children) {
    const found = getLeftMost(child, depth - 1);
    if (found) return found;
  }
  return null;
}

/** Down from the node to a bar, and from the bar down to each child. */
function linksOf({ XPos, YPos, width, height, children: { data: children } }: QZ_Node): string {
  const [first, last] = [children[0], children.at(-1)];
  if (!first || !last) return '';
  const middleOf = (child: QZ_Node) => child.XPos + child.width / 2;
  const bottom = YPos + height;
  const gap = first.YPos - bottom;
  const bar = bottom + (gap > config.iLevelSeparation ? (gap * 2) / 3 : gap / 2);
  const drops = children.map((child) => `M${middleOf(child)} ${bar}V${child.YPos}`);
  return `M${XPos + width / 2} ${bottom}V${bar}M${middleOf(first)} ${bar}H${middleOf(last)}${drops.join('')}`;
}
