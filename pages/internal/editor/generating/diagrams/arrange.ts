import type { ELK, ElkExtendedEdge, ElkNode, ElkPort } from 'elkjs/lib/elk-api.js';
import type { Box, Point } from '#common/utils/geometry.ts';
import { boxThrough } from '#common/utils/points.ts';
import { boxAround } from '#stage/boxes.ts';
import { type End, elbowRoute } from '../../components/paths/route.ts';

/** Something that is to be placed. */
export interface Block {
  readonly key: string;
  readonly width: number;
  readonly height: number;
  /** The key of the group that it lies in. */
  readonly group?: string | undefined;
  /** The block holds others, and is as large as they need; at least as wide as its title. */
  readonly isGroup?: boolean;
  /** The room that its caption takes below it. */
  readonly caption?: { readonly width: number; readonly height: number } | undefined;
}

export interface BlockLink {
  readonly from: string;
  readonly to: string;
  readonly label?: { readonly width: number; readonly height: number } | undefined;
  /** Both where a shape is to be met in the middle of its sides. */
  readonly fromSide?: BlockSide | undefined;
  readonly toSide?: BlockSide | undefined;
}

export type BlockSide = 'top' | 'right' | 'bottom' | 'left';

export interface ArrangedDiagram {
  readonly boxes: ReadonlyMap<string, Box>;
  readonly ways: readonly Way[];
}

export interface Way {
  /** The sides where the link ends. */
  readonly from: string;
  readonly to: string;
  /** The position on the line at which the label has room, in per cent. */
  readonly percent: number;
  /** The room that it takes with its label. */
  readonly box: Box;
  /** A route past all shapes and labels between its ends; nothing where the connector finds such a one itself. */
  readonly points?: readonly Point[];
}

const titleHeight = 56;
const padding = 28;

const options = {
  'elk.algorithm': 'layered',
  'elk.hierarchyHandling': 'INCLUDE_CHILDREN',
  'elk.edgeRouting': 'ORTHOGONAL',
  'elk.json.shapeCoords': 'ROOT',
  'elk.json.edgeCoords': 'ROOT',
  // Within groups the engine cannot do it.
  'elk.layered.considerModelOrder.strategy': 'NODES_AND_EDGES',
};

/** What leads back to an earlier step runs upward, though links may then cross more. */
const fromTheTop = { 'elk.layered.cycleBreaking.strategy': 'DEPTH_FIRST' };

/** Each group needs them too. */
const spacing = {
  'elk.layered.nodePlacement.strategy': 'NETWORK_SIMPLEX',
  'elk.layered.nodePlacement.favorStraightEdges': 'true',
  'elk.layered.spacing.nodeNodeBetweenLayers': '64',
  'elk.spacing.nodeNode': '44',
  'elk.layered.spacing.edgeNodeBetweenLayers': '24',
  'elk.spacing.edgeNode': '24',
  'elk.spacing.edgeEdge': '16',
  'elk.spacing.edgeLabel': '4',
  'elk.spacing.componentComponent': '60',
};

/** Finds places in which nothing covers anything else and links cross little. A worker does it. */
export async function arrangeDiagram(
  blocks: readonly Block[],
  links: readonly BlockLink[],
  direction: 'DOWN' | 'RIGHT',
): Promise<ArrangedDiagram> {
  const within = (key: string | undefined) => blocks.filter(({ group }) => group === key);
  const nodeOf = ({ key, width, height, isGroup, caption }: Block): ElkNode => {
    const children = isGroup ? within(key).map(nodeOf) : [];
    const inner = { ...spacing, 'elk.padding': `[top=${titleHeight},left=${padding},bottom=${padding},right=${padding}]` };
    const least = { 'elk.nodeSize.constraints': 'MINIMUM_SIZE', 'elk.nodeSize.minimum': `(${width},${height})` };
    if (children.length > 0) return { id: key, children, layoutOptions: { ...inner, ...least } };
    const below = { 'elk.nodeLabels.placement': '[OUTSIDE, V_BOTTOM, H_CENTER]' };
    const sides = new Set(links.flatMap(({ from, to, fromSide, toSide }) => [from === key && fromSide, to === key && toSide]));
    const ports = (Object.keys(middles) as BlockSide[])
      .filter((side) => sides.has(side))
      .map((side) => portOf(key, side, { width, height }));
    if (ports.length > 0) return { id: key, width, height, ports, layoutOptions: { 'elk.portConstraints': 'FIXED_POS' } };
    return { id: key, width, height, ...(caption && { labels: [{ text: '-', ...caption }], layoutOptions: below }) };
  };
  const graph = {
    id: 'root',
    layoutOptions: { ...options, ...spacing, 'elk.direction': direction, ...(direction === 'DOWN' && fromTheTop) },
    children: within(undefined).map(nodeOf),
    edges: links.map(
      ({ from, to, label, fromSide, toSide }, index): ElkExtendedEdge => ({
        id: `link ${index}`,
        sources: [fromSide ? `${from} ${fromSide}` : from],
        targets: [toSide ? `${to} ${toSide}` : to],
        ...(label && {
          labels: [{ text: '-', ...label, layoutOptions: { 'elk.edgeLabels.placement': 'CENTER', 'elk.edgeLabels.inline': 'true' } }],
        }),
      }),
    ),
  };
  const elk = await engine();
  const laid = await elk.layout(graph);
  const boxes = new Map<string, Box>();
  const read = ({ id, x = 0, y = 0, width = 0, height = 0, children = [] }: ElkNode) => {
    if (id !== 'root') boxes.set(id, { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) });
    for (const child of children) read(child);
  };
  read(laid);
  const edges = new Map(laid.edges?.map((edge) => [edge.id, edge]));
  // Lines may cross a group, but not its title.
  const solid = blocks.map(({ key, width, isGroup }) => {
    const box = boxes.get(key) as Box;
    return { key, box: isGroup ? { ...box, width: Math.min(width, box.width), height: titleHeight - padding / 2 } : box };
  });
  const labels = links.map((_, index) => {
    const [label] = edges.get(`link ${index}`)?.labels ?? [];
    return label && { x: label.x ?? 0, y: label.y ?? 0, width: label.width ?? 0, height: label.height ?? 0 };
  });
  const ways = links.map(({ from, to, fromSide, toSide }, index): Way => {
    const { sections: [section] = [] } = edges.get(`link ${index}`) ?? {};
    const label = labels[index];
    if (!section) return { from: 'right', to: 'left', percent: 50, box: { x: 0, y: 0, width: 0, height: 0 } };
    const points = [section.startPoint, ...(section.bendPoints ?? []), section.endPoint];
    const [start, end] = [section.startPoint, section.endPoint];
    const middle = label && { x: label.x + label.width / 2, y: label.y + label.height / 2 };
    const sides = { from: fromSide ?? spotOn(boxes.get(from), start), to: toSide ?? spotOn(boxes.get(to), end) };
    const ends = [endAt(start, sides.from, boxes.get(from)), endAt(end, sides.to, boxes.get(to))] as const;
    const between = solid.flatMap(({ key, box }) => (key === from || key === to ? [] : box));
    const words = labels.flatMap((other) => (other && other !== label ? other : []));
    const route = elbowRoute(...ends);
    const isBlocked = [...between, ...words].some((box) => runsThrough(route, box));
    const box = boxAround([boxThrough(points), ...(label ? [label] : [])]);
    return { ...sides, box, percent: middle ? 100 * fractionAlong(points, middle) : 50, ...(isBlocked && { points }) };
  });
  return { boxes, ways };
}

const middles = { top: [0.5, 0, 'NORTH'], right: [1, 0.5, 'EAST'], bottom: [0.5, 1, 'SOUTH'], left: [0, 0.5, 'WEST'] } as const;

function portOf(key: string, side: BlockSide, { width, height }: Pick<Box, 'width' | 'height'>): ElkPort {
  const [across, down, name] = middles[side];
  return { id: `${key} ${side}`, x: across * width, y: down * height, width: 0, height: 0, layoutOptions: { 'elk.port.side': name } };
}

function endAt(point: Point, spot: string, box: Box = { ...point, width: 0, height: 0 }): End {
  const isLevel = /left|right/.test(spot);
  return { point, axis: isLevel ? 'x' : 'y', way: /left|top/.test(spot) ? -1 : 1, box };
}

/** Whether a route of right angles runs through a box. */
export const runsThrough = (points: readonly Readonly<Point>[], { x, y, width, height }: Box) =>
  points.slice(1).some((end, index) => {
    const start = points[index] as Point;
    const [left, right] = [Math.min(start.x, end.x), Math.max(start.x, end.x)];
    const [top, bottom] = [Math.min(start.y, end.y), Math.max(start.y, end.y)];
    return left < x + width && right > x && top < y + height && bottom > y;
  });

let started: Promise<ELK> | undefined;

/** Loads at the first diagram, and stays. */
function engine(): Promise<ELK> {
  started ??= Promise.all([import('elkjs/lib/elk-api.js'), import('elkjs/lib/elk-worker.min.js?url')]).then(
    ([{ default: Engine }, { default: address }]) => new Engine({ workerFactory: () => new Worker(address) }),
  );
  started.catch(() => {
    started = undefined;
  });
  return started;
}

/** The side of a box on which a point lies, and where along it, as connectors store it. */
export function spotOn(box: Box | undefined, { x, y }: Readonly<Point>): string {
  if (!box) return 'right';
  const beyond = { left: box.x - x, right: x - box.x - box.width, top: box.y - y, bottom: y - box.y - box.height };
  const [side = 'right'] = Object.entries(beyond).sort(([, one], [, other]) => other - one)[0] ?? [];
  const along = side === 'left' || side === 'right' ? (y - box.y) / box.height : (x - box.x) / box.width;
  const percent = Math.min(98, Math.max(2, Math.round(along * 1000) / 10));
  return Number.isFinite(percent) && Math.abs(percent - 50) > 1 ? `${side}_${percent}%` : side;
}

/** The position along a route of right angles that is nearest to a point, from 0.05 to 0.95. */
export function fractionAlong(points: readonly Readonly<Point>[], { x, y }: Readonly<Point>): number {
  let [whole, best] = [0, { away: Number.POSITIVE_INFINITY, length: 0 }];
  for (const [index, end] of points.slice(1).entries()) {
    const start = points[index] as Point;
    const length = Math.abs(end.x - start.x) + Math.abs(end.y - start.y);
    if (length === 0) continue;
    const along = ((x - start.x) * (end.x - start.x) + (y - start.y) * (end.y - start.y)) / length ** 2;
    const part = Math.min(1, Math.max(0, along));
    const away = Math.hypot(x - start.x - part * (end.x - start.x), y - start.y - part * (end.y - start.y));
    if (away < best.away) best = { away, length: whole + part * length };
    whole += length;
  }
  return whole === 0 ? 0.5 : Math.round(100 * Math.min(0.95, Math.max(0.05, best.length / whole))) / 100;
}
