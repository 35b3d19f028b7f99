import type { Box, Point } from '#common/utils/geometry.ts';
import type { KnowledgeTopic, Relationship } from '#contract/powerups/knowledge-graph.ts';
import { boxAround } from '#stage/boxes.ts';
import type { Ruler } from './Ruler.ts';

/** The room that is kept free between topics. */
export const NODE_GAP = 26;
export const EDGE_LABEL_HEIGHT = 20;
const [widestLabel, mostLines, widestChip] = [150, 3, 160];

export const radius = (weight: number): number => 16 + 6 * weight;

export interface LabelLayout {
  readonly lines: readonly string[];
  readonly fontSize: number;
  readonly width: number;
  readonly height: number;
  /** The label stands under the bubble, not in it. */
  readonly below: boolean;
  readonly gap: number;
  readonly truncated: boolean;
}

/** The label stands in the bubble where it fits, above the number. */
export function labelLayout({ label, weight }: Pick<KnowledgeTopic, 'label' | 'weight'>, fontSize: number, ruler: Ruler): LabelLayout {
  const [round, lineHeight] = [radius(weight) - 5, fontSize * 1.2];
  const inside = ruler.wrapText(label, fontSize, 1.5 * round);
  const height = inside.lines.length * lineHeight;
  // The number takes as much as another line.
  const fits = inside.lines.length <= mostLines && Math.hypot(inside.width / 2, (height + lineHeight) / 2) <= round;
  if (fits) return { lines: inside.lines, fontSize, width: inside.width, height, below: false, gap: 0, truncated: false };
  const all = ruler.wrapText(label, fontSize, widestLabel).lines;
  const last = all.slice(mostLines - 1).join(' ');
  const lines = [...all.slice(0, mostLines - 1), ...(last ? [last] : [])].map((line) => ruler.ellipsize(line, fontSize, widestLabel));
  const width = Math.max(...lines.map((line) => ruler.measureText(line, fontSize)));
  return { lines, fontSize, width, height: lines.length * lineHeight, below: true, gap: 4, truncated: lines.join(' ') !== all.join(' ') };
}

export const edgeLabel = ({ label }: Pick<Relationship, 'label'>, ruler: Ruler): string => ruler.ellipsize(label, 12, widestChip, 400);
export const edgeLabelWidth = (edge: Pick<Relationship, 'label'>, ruler: Ruler): number =>
  Math.ceil(ruler.measureText(edgeLabel(edge, ruler), 12, 400)) + 12;

/** The neighbours of each topic. Several relationships between two are one. */
export function buildAdjacency(nodes: readonly { readonly id: string }[], edges: readonly Relationship[]): Map<string, string[]> {
  const neighbours = new Map<string, string[]>(nodes.map(({ id }) => [id, []]));
  for (const { from, to } of edges) {
    const [ofFrom, ofTo] = [neighbours.get(from), neighbours.get(to)];
    if (!ofFrom || !ofTo || from === to) continue;
    if (!ofFrom.includes(to)) ofFrom.push(to);
    if (!ofTo.includes(from)) ofTo.push(from);
  }
  return neighbours;
}

/** The room between two linked bubbles along a spoke at this angle. Only half of a label counts: one that finds no room moves aside. */
export function spokeGap(labelWidth: number, angle: number): number {
  if (labelWidth === 0) return NODE_GAP;
  return Math.abs(0.5 * labelWidth * Math.cos(angle)) + Math.abs(EDGE_LABEL_HEIGHT * Math.sin(angle)) + NODE_GAP;
}

/** How far two boxes come closer than the gap; 0 or less when they do not. */
export function rectOverlap(one: Box, other: Box, gap: number): number {
  const across = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x) + gap;
  const down = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y) + gap;
  return Math.min(across, down);
}

/** What stands at a place: its box from there. */
export interface GraphBody {
  readonly at: Point;
  readonly reach: Box;
}

/** The room that two linked topics keep, where their relationship has a label. */
type Spokes = ReadonlyMap<GraphBody, ReadonlyMap<GraphBody, (angle: number) => number>>;

/** `rectOverlap` of what stands there, without making boxes: it is asked of all pairs, over and over. */
function overlapOf({ at: a, reach: r }: GraphBody, { at: b, reach: s }: GraphBody): number {
  const across = Math.min(a.x + r.x + r.width, b.x + s.x + s.width) - Math.max(a.x + r.x, b.x + s.x);
  if (across <= -NODE_GAP) return 0;
  const down = Math.min(a.y + r.y + r.height, b.y + s.y + s.height) - Math.max(a.y + r.y, b.y + s.y);
  return Math.min(across, down) + NODE_GAP;
}

/** Pushes apart what comes too close; linked ones keep the room of their spoke. Answers whether all of it had room in the end. */
export function relaxPositions(bodies: readonly GraphBody[], spokes?: Spokes): boolean {
  for (let pass = 0; pass < 60; pass++) {
    let hasMoved = false;
    for (let i = 0; i < bodies.length; i++) {
      const one = bodies[i] as GraphBody;
      const ofOne = spokes?.get(one);
      for (let j = i + 1; j < bodies.length; j++) {
        const other = bodies[j] as GraphBody;
        const spoke = ofOne?.get(other);
        const close = overlapOf(one, other);
        if (close <= 0 && !spoke) continue;
        const way = { x: one.at.x - other.at.x, y: one.at.y - other.at.y };
        const overlap = Math.max(close, spoke ? spoke(Math.atan2(way.y, way.x)) - Math.hypot(way.x, way.y) : 0);
        if (overlap <= 0) continue;
        const { x, y } = Math.hypot(way.x, way.y) < 1 ? { x: i - j, y: 1 } : way;
        const [push, length] = [overlap / 2 + 1, Math.hypot(x, y)];
        shift(one, (x / length) * push, (y / length) * push);
        shift(other, (-x / length) * push, (-y / length) * push);
        hasMoved = true;
      }
    }
    if (!hasMoved) return true;
  }
  return false;
}

function shift({ at }: GraphBody, x: number, y: number): void {
  at.x += x;
  at.y += y;
}

/** A usual topic with its label, by which places are found: so a topic that grows does not send others to another side. */
const usualSize = 96;
const usualLength = 84;
const directions = 20;
/** How much further out a topic goes where its lines run through others. */
const furtherRings = 3;

/**
 * Each topic stands near the first of its neighbours that has a place, in the order of the document, and then all make room for each
 * other. So a new one, which comes last, moves hardly anything, and every window finds the same places.
 */
export function placeGraph(
  nodes: readonly KnowledgeTopic[],
  edges: readonly Relationship[],
  reachOf: (node: KnowledgeTopic) => Box,
  labelWidthOf: (edge: Relationship) => number,
): Map<string, Point> {
  const neighbours = buildAdjacency(nodes, edges);
  const labels = new Map<string, number>();
  for (const edge of edges) {
    const width = edge.label ? labelWidthOf(edge) : 0;
    for (const key of [`${edge.from} ${edge.to}`, `${edge.to} ${edge.from}`]) labels.set(key, Math.max(width, labels.get(key) ?? 0));
  }
  const places = new Map<string, Point>();
  const lines: Line[] = [];
  for (const { id } of nodes) {
    const linked = (neighbours.get(id) ?? []).flatMap((each) => places.get(each) ?? []);
    const [first] = (neighbours.get(id) ?? []).filter((each) => places.has(each));
    const place = first ? placeNodeNear(linked, labels.get(`${first} ${id}`) ?? 0, places, lines) : placeApart(places);
    places.set(id, place);
    for (const other of linked) lines.push([other, place]);
  }
  const bodies = new Map(nodes.map((node) => [node.id, { node, at: { ...(places.get(node.id) as Point) }, reach: reachOf(node) }]));
  const spokes = new Map(
    Array.from(bodies.values(), (body) => {
      const ofBody = (neighbours.get(body.node.id) ?? []).flatMap((id) => {
        const [label, other] = [labels.get(`${body.node.id} ${id}`), bodies.get(id)];
        const round = radius(body.node.weight) + radius(other?.node.weight ?? 0);
        return label && other ? [[other, (angle: number) => round + spokeGap(label, angle)] as const] : [];
      });
      return [body, new Map<GraphBody, (angle: number) => number>(ofBody)];
    }),
  );
  // In a crowded graph the whole drawing grows until each topic has its room.
  const all = [...bodies.values()];
  while (!relaxPositions(all, spokes)) for (const { at } of all) Object.assign(at, { x: at.x * 1.15, y: at.y * 1.15 });
  return new Map(Array.from(bodies, ([id, { at }]) => [id, at]));
}

type Line = readonly [Point, Point];

/**
 * Places a node around the first of its neighbours, where its lines cross little and it comes near the others too. It goes further out
 * before a line runs through a topic.
 */
function placeNodeNear(linked: readonly Point[], labelWidth: number, places: ReadonlyMap<string, Point>, lines: readonly Line[]): Point {
  const [anchor = { x: 0, y: 0 }, ...others] = linked;
  const taken = [...places.values()];
  // Away from the middle of the drawing there is more room.
  const outwards = Math.atan2(anchor.y, anchor.x);
  let best: { readonly place: Point; readonly covered: number; readonly cost: number } | undefined;
  for (let [ring, last] = [0, Number.POSITIVE_INFINITY]; ring <= last; ring++) {
    const ways = directions * Math.min(ring + 1, 3);
    for (let step = 0; step < ways; step++) {
      const angle = outwards + ((step % 2 ? 1 : -1) * Math.ceil(step / 2) * 2 * Math.PI) / ways;
      const length = usualLength + spokeGap(labelWidth, angle) + ring * 90;
      const place = { x: anchor.x + length * Math.cos(angle), y: anchor.y + length * Math.sin(angle) };
      if (taken.some((other) => isTaken(place, other))) continue;
      const covered =
        lines.filter((line) => isNear(place, line)).length +
        taken.filter((other) => linked.some((end) => end !== other && isNear(other, [end, place]))).length;
      if (best && covered > best.covered) continue;
      const crossings = lines.filter((line) => linked.some((end) => areCrossing([end, place], line))).length;
      const detour = others.reduce((sum, other) => sum + distance(place, other), 0);
      const cost = 150 * crossings + detour + 0.3 * Math.hypot(place.x, place.y) + step;
      if (!best || covered < best.covered || (covered === best.covered && cost < best.cost)) best = { place, covered, cost };
    }
    if (best) last = best.covered === 0 ? ring : Math.min(last, ring + furtherRings);
  }
  return best?.place ?? anchor;
}

const isTaken = (place: Point, other: Point) =>
  Math.abs(place.x - other.x) < usualSize + NODE_GAP && Math.abs(place.y - other.y) < usualSize + NODE_GAP;

/** A topic without neighbours begins a group: with room around it, as near to the middle as there is some. */
function placeApart(places: ReadonlyMap<string, Point>): Point {
  const taken = [...places.values()];
  for (let step = 0; ; step++) {
    const [away, angle] = [40 * Math.sqrt(step), step * 2.399963];
    const place = { x: 1.4 * away * Math.cos(angle), y: away * Math.sin(angle) };
    if (taken.every((other) => distance(place, other) > 210)) return place;
  }
}

const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);

/** Whether a line between two others would run through a topic. */
function isNear(place: Point, [from, to]: Line): boolean {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const share = ((place.x - from.x) * dx + (place.y - from.y) * dy) / (dx * dx + dy * dy || 1);
  return share > 0.05 && share < 0.95 && distance(place, { x: from.x + share * dx, y: from.y + share * dy }) < 46;
}

function areCrossing([a, b]: Line, [c, d]: Line): boolean {
  if (a === c || a === d || b === c || b === d) return false;
  const side = (from: Point, to: Point, point: Point) =>
    Math.sign((to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x));
  return side(a, b, c) !== side(a, b, d) && side(c, d, a) !== side(c, d, b);
}

/** A box with a radius: what a bubble takes, its label below it included. */
export function reachOf({ weight }: Pick<KnowledgeTopic, 'weight'>, { below, width, height, gap }: LabelLayout): Box {
  const round = radius(weight);
  const half = below ? Math.max(round, width / 2) : round;
  return { x: -half, y: -round, width: 2 * half, height: 2 * round + (below ? gap + height : 0) };
}

/** Places the labels of relationships: in the middle of the free part of each line, or aside where that is taken. */
export function placeChips(
  edges: readonly {
    readonly id: string;
    readonly width: number;
    readonly ends: readonly [Point & { round: number }, Point & { round: number }];
  }[],
  topics: readonly Box[],
): Map<string, Box> {
  const chips = new Map<string, Box>();
  for (const { id, width, ends } of edges) {
    const [from, to] = ends;
    const length = distance(from, to) || 1;
    const [dx, dy] = [(to.x - from.x) / length, (to.y - from.y) / length];
    const [start, end] = [from.round, Math.max(from.round, length - to.round)];
    const chipAt = (share: number, aside: number): Box => {
      const along = start + share * (end - start);
      const middle = { x: from.x + dx * along - dy * aside, y: from.y + dy * along + dx * aside };
      return { x: middle.x - width / 2, y: middle.y - EDGE_LABEL_HEIGHT / 2, width, height: EDGE_LABEL_HEIGHT };
    };
    const isFree = (chip: Box) => [...topics, ...chips.values()].every((box) => rectOverlap(chip, box, 1) <= 0);
    const away = Math.abs(dy) * (width / 2) + Math.abs(dx) * (EDGE_LABEL_HEIGHT / 2) + 3;
    const tries = [0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5].flatMap((aside) =>
      [0.5, 0.35, 0.65, 0.2, 0.8].map((share) => chipAt(share, aside * away)),
    );
    chips.set(id, tries.find(isFree) ?? chipAt(0.5, 0));
  }
  return chips;
}

export const drawingBox = (boxes: readonly Box[]): Box => (boxes.length > 0 ? boxAround(boxes) : { x: 0, y: 0, width: 0, height: 0 });
