import { compactBox, type HierarchyNode } from '@antv/hierarchy';
import type { Box, Point } from '#common/utils/geometry.ts';
import { type BranchSide, branchSides, type TopicArrow, type TopicSummary } from '#contract/powerups/mind-map.ts';
import { type Branch, nodesOf } from '#contract/powerups/tree.ts';
import { boxAround } from '#stage/boxes.ts';

/** Which way the main branches grow; "center" is to both sides. */
export type Direction = 'right' | 'left' | 'top' | 'center';

export const mapDirection = (stored: unknown): Direction =>
  stored === 'right' || stored === 'left' || stored === 'top' ? stored : 'center';

export interface TopicSize {
  readonly width: number;
  readonly height: number;
}

export interface PlacedArrow {
  /** The curve with its heads. */
  readonly line: string;
  readonly label: Box;
  /** The points that the curve is drawn towards, and where it begins and ends. */
  readonly handles: readonly [Point, Point];
  readonly ends: readonly [Point, Point];
}

export interface PlacedSummary {
  readonly bracket: string;
  readonly label: Box;
}

/** A mind map with everything in its place. All places count from the middle of the root. */
export interface PlacedMap {
  readonly topics: ReadonlyMap<string, Box>;
  /** The line to each topic from its parent. */
  readonly branches: ReadonlyMap<string, string>;
  readonly summaries: ReadonlyMap<string, PlacedSummary>;
  readonly arrows: ReadonlyMap<string, PlacedArrow>;
  /** The box around everything. */
  readonly box: Box;
}

interface Drawing<Node> {
  readonly root: Node;
  readonly folded: ReadonlySet<string>;
  readonly direction: Direction;
  /** The side of each main branch. */
  readonly sides: ReadonlyMap<string, BranchSide>;
  readonly summaries: readonly TopicSummary[];
  readonly arrows: readonly TopicArrow[];
  /** The size of a topic, or of the label of a summary or an arrow. */
  readonly sizeOf: (id: string) => TopicSize;
}

/** Half the room between a topic and the next level, and between neighbours. */
const [levelGap, siblingGap] = [24, 6];
/** The distances between what a summary covers and its bracket, and from there to the label. */
const [bracketGap, bracketDepth, labelGap] = [8, 8, 6];

/** Places a mind map, which comes out alike in every window. */
export function placeMap<Node extends Branch<Node>>(drawing: Drawing<Node>): PlacedMap {
  const { root, folded, direction, sides: sideOf, summaries, arrows, sizeOf } = drawing;
  const isTopDown = direction === 'top';
  interface Shown extends Branch<Shown> {}
  // The library would take further fields, such as `x`, for its own.
  const show = ({ id, children }: Node): Shown => ({ id, children: folded.has(id) ? [] : children.map(show) });
  const shown = show(root);
  const layout = compactBox(shown as never, {
    direction: ({ right: 'LR', left: 'RL', top: 'TB', center: 'H' } as const)[direction],
    getId: ({ id = '' }) => id,
    getWidth: ({ id = '' }) => sizeOf(id).width,
    getHeight: ({ id = '' }) => sizeOf(id).height,
    getHGap: () => (isTopDown ? siblingGap : levelGap),
    getVGap: () => (isTopDown ? levelGap : siblingGap),
    getSide: ({ id }) => (sideOf.get(id) === branchSides.left ? 'left' : 'right'),
  });

  const topics = new Map<string, Box>();
  const branches = new Map<string, string>();
  /** Left of the root it is -1. */
  const ways = new Map<string, number>();
  const left: [HierarchyNode, HierarchyNode?][] = [[layout]];
  for (let next = left.pop(); next; next = left.pop()) {
    const [{ id, x, y, hgap, vgap, width, height, children }, parent] = next;
    const box = { x: x + hgap, y: y + vgap, width: width - 2 * hgap, height: height - 2 * vgap };
    const above = topics.get(parent?.id ?? '');
    const way = above && above.x > box.x && !isTopDown ? -1 : 1;
    topics.set(id, box);
    ways.set(id, way);
    if (above) branches.set(id, isTopDown ? lineDown(above, box) : lineAcross(above, box, way));
    for (const child of children) left.push([child, next[0]]);
  }

  const taken = [...topics.values()];
  const placedSummaries = new Map<string, PlacedSummary>();
  const all = nodesOf(shown);
  const levelOf = ({ parent }: TopicSummary) => all.findIndex(({ id }) => id === parent);
  // The summaries of lower levels come first, and the others lie beyond them.
  const inner = [...summaries].sort((one, other) => levelOf(other) - levelOf(one) || one.end - one.start - (other.end - other.start));
  for (const summary of inner) {
    const children = all[levelOf(summary)]?.children.slice(summary.start, summary.end + 1) ?? [];
    const way = ways.get(children[0]?.id ?? '') ?? 1;
    const covered = children
      .filter(({ id }) => ways.get(id) === way)
      .flatMap((child) => nodesOf(child).flatMap(({ id }) => topics.get(id) ?? []));
    if (covered.length === 0) continue;
    const placed = placeSummary(boxAround(covered), taken, sizeOf(summary.id), isTopDown, way);
    taken.push(placed.label);
    placedSummaries.set(summary.id, placed);
  }

  const placedArrows = new Map<string, PlacedArrow>();
  for (const arrow of arrows) {
    const [from, to] = [topics.get(arrow.from), topics.get(arrow.to)];
    if (from && to) placedArrows.set(arrow.id, placeArrow(arrow, from, to, sizeOf(arrow.id)));
  }
  const curves = [...placedArrows.values()].flatMap(({ label, ends: [a, d], handles: [b, c] }) => [label, ...pointsOn(a, b, c, d)]);
  return { topics, branches, summaries: placedSummaries, arrows: placedArrows, box: boxAround([...taken, ...curves]) };
}

const middleOf = ({ x, y, width, height }: Box): Point => ({ x: x + width / 2, y: y + height / 2 });

const round = (value: number) => Math.round(value * 10) / 10;
const at = ({ x, y }: Point) => `${round(x)} ${round(y)}`;

function lineAcross(parent: Box, child: Box, way: number): string {
  const from = { x: way < 0 ? parent.x : parent.x + parent.width, y: middleOf(parent).y };
  const to = { x: way < 0 ? child.x + child.width : child.x, y: middleOf(child).y };
  const turn = (from.x + to.x) / 2;
  return `M${at(from)}C${at({ x: turn, y: from.y })} ${at({ x: turn, y: to.y })} ${at(to)}`;
}

function lineDown(parent: Box, child: Box): string {
  const [from, to] = [
    { x: middleOf(parent).x, y: parent.y + parent.height },
    { x: middleOf(child).x, y: child.y },
  ];
  const turn = (from.y + to.y) / 2;
  return `M${at(from)}C${at({ x: from.x, y: turn })} ${at({ x: to.x, y: turn })} ${at(to)}`;
}

/** A bracket along the outer edge of what it covers, beyond all that stands in the way of it and its label. */
function placeSummary(covered: Box, taken: readonly Box[], size: TopicSize, isTopDown: boolean, way: number): PlacedSummary {
  const [along, across, length, depth] = isTopDown ? (['x', 'y', 'width', 'height'] as const) : (['y', 'x', 'height', 'width'] as const);
  const start = Math.min(covered[along], covered[along] + covered[length] / 2 - size[length] / 2) - siblingGap;
  const end = Math.max(covered[along] + covered[length], covered[along] + covered[length] / 2 + size[length] / 2) + siblingGap;
  const beside = taken.filter((box) => box[along] < end && box[along] + box[length] > start);
  const edges = beside.map((box) => (way < 0 ? -box[across] : box[across] + box[depth]));
  const edge = Math.max(...edges) + bracketGap;
  // Measured outwards from the root.
  const point = (out: number, along: number): Point => (isTopDown ? { x: along, y: out } : { x: way * out, y: along });
  const [first, last, middle] = [covered[along], covered[along] + covered[length], covered[along] + covered[length] / 2];
  const back = edge + bracketDepth;
  const bracket = `M${at(point(edge, first))}Q${at(point(back, first))} ${at(point(back, first + 8))}L${at(point(back, last - 8))}Q${at(point(back, last))} ${at(point(edge, last))}M${at(point(back, middle))}L${at(point(back + labelGap, middle))}`;
  const from = back + labelGap;
  const corner = point(way < 0 && !isTopDown ? from + size.width : from, middle - size[length] / 2);
  return { bracket, label: { ...corner, ...size } };
}

/** Draws an arrow from the edge of one topic to that of the other, towards the two points that it names. */
function placeArrow({ delta1, delta2, bidirectional }: TopicArrow, from: Box, to: Box, size: TopicSize): PlacedArrow {
  const [start, end] = [middleOf(from), middleOf(to)];
  const handles = [plus(start, delta1), plus(end, delta2)] as const;
  const ends = [edgeTowards(from, handles[0], end), edgeTowards(to, handles[1], start)] as const;
  const [a, b, c, d] = [ends[0], handles[0], handles[1], ends[1]];
  const heads = headAt(d, c) + (bidirectional ? headAt(a, b) : '');
  const middle = pointOn(a, b, c, d, 0.5);
  const label = { x: middle.x - size.width / 2, y: middle.y - size.height / 2, ...size };
  return { line: `M${at(a)}C${at(b)} ${at(c)} ${at(d)}${heads}`, label, handles, ends };
}

const plus = (point: Point, offset: Point): Point => ({ x: point.x + offset.x, y: point.y + offset.y });

/**
 * The point at which the line from the middle of a box to a point leaves it. If the point lies within the box, `other` gives the direction.
 */
function edgeTowards(box: Box, point: Point, other: Point): Point {
  const middle = middleOf(box);
  const isInside = (at: Point) => Math.abs(at.x - middle.x) <= box.width / 2 && Math.abs(at.y - middle.y) <= box.height / 2;
  const aim = isInside(point) ? other : point;
  const [dx, dy] = [aim.x - middle.x, aim.y - middle.y];
  const share = Math.min(box.width / 2 / Math.abs(dx || 1e-9), box.height / 2 / Math.abs(dy || 1e-9), 1);
  return { x: middle.x + dx * share, y: middle.y + dy * share };
}

function headAt(tip: Point, from: Point): string {
  const turn = Math.atan2(tip.y - from.y, tip.x - from.x);
  const wing = (by: number): Point => ({ x: tip.x - 9 * Math.cos(turn + by), y: tip.y - 9 * Math.sin(turn + by) });
  return `M${at(wing(0.45))}L${at(tip)}L${at(wing(-0.45))}`;
}

function pointOn(a: Point, b: Point, c: Point, d: Point, share: number): Point {
  const rest = 1 - share;
  const mix = (axis: 'x' | 'y') =>
    rest ** 3 * a[axis] + 3 * rest ** 2 * share * b[axis] + 3 * rest * share ** 2 * c[axis] + share ** 3 * d[axis];
  return { x: mix('x'), y: mix('y') };
}

const pointsOn = (a: Point, b: Point, c: Point, d: Point): Box[] =>
  Array.from({ length: 11 }, (_, index) => ({ ...pointOn(a, b, c, d, index / 10), width: 0, height: 0 }));
