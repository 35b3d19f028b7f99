import { fontFamilyOf, isFontThere } from '#common/fonts/local-fonts.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import type { KnowledgeGraph, KnowledgeTopic } from '#contract/powerups/knowledge-graph.ts';
import { middleOf } from '#stage/boxes.ts';

import { drawingBox, edgeLabelWidth, type LabelLayout, labelLayout, placeChips, placeGraph, radius, reachOf } from './place-graph.ts';
import type { QZ_KnowledgeGraph_ID } from './QZ_KnowledgeGraph_ID.ts';
import { Ruler } from './Ruler.ts';

/** The space around the drawing, and its least size. */
const [margin, narrowest, lowest] = [28, 400, 250];

export interface PlacedGraph {
  readonly labels: ReadonlyMap<string, LabelLayout>;
  /** Counted from the middle of the drawing. */
  readonly places: ReadonlyMap<string, Point>;
  /** The labels of relationships. */
  readonly chips: ReadonlyMap<string, Box>;
  readonly size: Pick<Box, 'width' | 'height'>;
}

/**
 * The positions of topics and relationships. They follow from the document and the font alone, and are found again only when these change.
 */
export class GraphLayout {
  private key = '';
  /** The graph as it was drawn last. */
  placed: PlacedGraph | undefined;

  constructor(private readonly graph: QZ_KnowledgeGraph_ID) {}

  of(document: KnowledgeGraph): PlacedGraph {
    const family = fontFamilyOf(this.graph);
    const { nodes, edges } = document;
    const { fontSize } = this.graph;
    // Before the font has arrived, all is measured in another one.
    const isLoaded = isFontThere(family, 600);
    const key = JSON.stringify([nodes, edges, family, fontSize, isLoaded]);
    if (this.placed && key === this.key) return this.placed;
    this.key = key;
    this.placed = this.place(document, new Ruler(family), fontSize);
    return this.placed;
  }

  get size(): PlacedGraph['size'] {
    const { document } = this.graph;
    return document ? this.of(document).size : { width: narrowest, height: lowest };
  }

  private place({ nodes, edges }: KnowledgeGraph, ruler: Ruler, fontSize: number): PlacedGraph {
    const labels = new Map(nodes.map((node) => [node.id, labelLayout(node, fontSize, ruler)]));
    const chipWidths = new Map(edges.filter(({ label }) => label).map((edge) => [edge.id, edgeLabelWidth(edge, ruler)]));
    const reach = (node: KnowledgeTopic) => reachOf(node, labels.get(node.id) as LabelLayout);
    const found = placeGraph(nodes, edges, reach, ({ id }) => chipWidths.get(id) ?? 0);
    const boxes = boxesOf(nodes, found, labels);
    const chips = chipsOf({ nodes, edges }, found, labels, chipWidths);
    const box = drawingBox([...boxes, ...chips.values()]);
    const middle = middleOf(box);
    const places = new Map(Array.from(found, ([id, { x, y }]) => [id, { x: Math.round(x - middle.x), y: Math.round(y - middle.y) }]));
    const size = {
      width: Math.max(narrowest, Math.round(box.width) + 2 * margin),
      height: Math.max(lowest, Math.round(box.height) + 2 * margin),
    };
    const moved = (chip: Box): Box => ({ ...chip, x: chip.x - middle.x, y: chip.y - middle.y });
    return { labels, places, chips: new Map(Array.from(chips, ([id, chip]) => [id, moved(chip)])), size };
  }

  /** The nearest topic in the direction of an arrow key. */
  neighbour(id: string, key: string): string | undefined {
    const places = this.placed?.places;
    const from = places?.get(id);
    const way = { ArrowLeft: { x: -1, y: 0 }, ArrowRight: { x: 1, y: 0 }, ArrowUp: { x: 0, y: -1 }, ArrowDown: { x: 0, y: 1 } }[key];
    if (!places || !from || !way) return undefined;
    const { x, y } = way;
    const ways = Array.from(places, ([other, place]) => {
      const [dx, dy] = [place.x - from.x, place.y - from.y];
      const along = dx * x + dy * y;
      return { other, along, length: along + 2 * Math.abs(dx * y + dy * x) };
    });
    return ways.filter(({ other, along }) => other !== id && along > 0).sort((one, two) => one.length - two.length)[0]?.other;
  }
}

/** The middle of all topics that two drawings have in common, within the component: first and then. */
export function middlesOf(first: PlacedGraph | undefined, then: PlacedGraph | undefined): [Point?, Point?] {
  if (!first || !then) return [];
  const common = [...first.places.keys()].filter((id) => then.places.has(id));
  const middle = ({ places, size }: PlacedGraph): Point => {
    const sum = (axis: 'x' | 'y') => common.reduce((sum, id) => sum + (places.get(id)?.[axis] ?? 0), 0) / common.length;
    return { x: size.width / 2 + sum('x'), y: size.height / 2 + sum('y') };
  };
  return common.length > 0 ? [middle(first), middle(then)] : [];
}

/** What each topic takes up, with its label. */
const boxesOf = (nodes: readonly KnowledgeTopic[], places: ReadonlyMap<string, Point>, labels: ReadonlyMap<string, LabelLayout>): Box[] =>
  nodes.map((node) => {
    const reach = reachOf(node, labels.get(node.id) as LabelLayout);
    const { x, y } = places.get(node.id) as Point;
    return { ...reach, x: x + reach.x, y: y + reach.y };
  });

/** The labels of relationships between topics that stand there now. */
function chipsOf(
  { nodes, edges }: Pick<KnowledgeGraph, 'nodes' | 'edges'>,
  places: ReadonlyMap<string, Point>,
  labels: ReadonlyMap<string, LabelLayout>,
  widths: ReadonlyMap<string, number>,
): Map<string, Box> {
  const ends = new Map(nodes.map(({ id, weight }) => [id, { ...(places.get(id) as Point), round: radius(weight) }]));
  const labelled = edges.flatMap(({ id, from, to }) => {
    const [start, end, width] = [ends.get(from), ends.get(to), widths.get(id)];
    return start && end && width ? [{ id, width, ends: [start, end] as const }] : [];
  });
  return placeChips(labelled, boxesOf(nodes, places, labels));
}
