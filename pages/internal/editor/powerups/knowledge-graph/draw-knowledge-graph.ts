/*
 * Turns the graph document into lit templates. Places come from the layout, the offsets of the
 * springs are added to them, and the lines, topics, labels and panels all take their position from
 * that sum. Clicks and drags go back to the graph as a selection, a change or a pull of the
 * springs. Topics and relationships are repeated by id, so an element stays with its item when
 * others come or go.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { comesFrom } from '#common/utils/focus.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { commandButton } from '#common/widgets/command.ts';
import type { KnowledgeGraph, KnowledgeTopic, Relationship } from '#contract/powerups/knowledge-graph.ts';
import { followPull } from '../base/pulling.ts';
import { graphTopicCommands, relationshipCommands } from './commands.ts';
import type { PlacedGraph } from './GraphLayout.ts';
import { EDGE_LABEL_HEIGHT, edgeLabel, type LabelLayout, radius } from './place-graph.ts';
import type { QZ_KnowledgeGraph_ID } from './QZ_KnowledgeGraph_ID.ts';
import { Ruler } from './Ruler.ts';

/** How far the panel of a relationship stands above it. */
const EDGE_ACTIONS_GAP = 8;

export function drawKnowledgeGraph(graph: QZ_KnowledgeGraph_ID, document: KnowledgeGraph): TemplateResult {
  const { kbTheme: theme, springs, linkFrom } = graph;
  const placed = graph.layout.of(document);
  // The offsets are added to a copy, never to the layout itself: a topic laid out at x 40 and
  // dragged by 60 is drawn at 100, and is back at 40 once its offset is 0.
  const places = new Map(
    Array.from(placed.places, ([id, { x, y }]) => {
      const offset = springs.offsetOf(id);
      return [id, { x: x + offset.x, y: y + offset.y }];
    }),
  );
  const { nodes, edges } = document;
  /** The box of a label, which moves half as far as what is dragged at one of its ends. */
  const chipOf = ({ id, from, to }: Relationship): Box | undefined => {
    // A line's middle moves by the mean of its two ends. With one end dragged by 60 and the other
    // at rest, the label moves by 30 and keeps its position beside the line.
    const [chip, one, other] = [placed.chips.get(id), springs.offsetOf(from), springs.offsetOf(to)];
    return chip && { ...chip, x: chip.x + (one.x + other.x) / 2, y: chip.y + (one.y + other.y) / 2 };
  };
  const ruler = new Ruler(fontFamilyOf(graph));
  // A relationship may name a topic that is not in the document. Dropping it here is what makes
  // the `as Point` casts in `drawEdge` and `middleBetween` hold.
  const joined = edges.filter(({ from, to }) => places.has(from) && places.has(to));
  // Clicks on topics, lines and labels bubble up to here too. Without the first check they would
  // clear the selection they have just made.
  const press = (event: Event) => {
    if (comesFrom(event, '.graph-topic, .graph-reach, .graph-chip, .graph-tools, button, input')) return;
    graph.cancelLinkMode();
    graph.select({});
  };
  // While the label is being written its panel stays away. The name must match the one `drawChip`
  // gives to its field.
  const selected = joined.find(({ id }) => id === graph.selectedEdgeId && graph.writing.name !== `relationship ${id}`);
  return html`<div class="graph is-${theme || 'default'} ${linkFrom ? 'is-linking' : ''} ${graph.isFitted ? 'is-growing' : ''}" data-theme=${theme === 'dark' ? 'dark' : 'light'} @click=${press}>
    <div class="graph-stage" style="transform: ${graph.focusView.transform || 'none'}">
      <svg aria-hidden="true">${repeat(
        joined,
        ({ id }) => id,
        (edge) => drawEdge(graph, edge, places),
      )}</svg>
      ${repeat(
        nodes,
        ({ id }) => id,
        (node) => drawTopic(graph, node, places.get(node.id) as Point, placed),
      )}
      ${repeat(
        joined,
        ({ id }) => id,
        (edge) => drawChip(graph, edge, chipOf(edge), places, ruler),
      )}
      ${selected && !graph.isReadonly ? edgeActions(graph, selected, chipOf(selected), places) : nothing}
    </div>
  </div>`;
}

/**
 * Both ends must have a place, which the filter in `drawKnowledgeGraph` ensures.
 */
function drawEdge(graph: QZ_KnowledgeGraph_ID, { id, from, to }: Relationship, places: ReadonlyMap<string, Point>): TemplateResult {
  const [start, end] = [places.get(from) as Point, places.get(to) as Point];
  const line = `M${start.x} ${start.y}L${end.x} ${end.y}`;
  const press = ({ detail }: MouseEvent) => pressEdge(graph, id, detail);
  // The `svg` tag is needed because a path parsed as HTML is not drawn. The first path shows the
  // selection, and the second follows the same line to take the clicks.
  return svg`<path d=${line} ?data-selected=${id === graph.selectedEdgeId} /><path class="graph-reach" data-id=${id} d=${line} @click=${press} />`;
}

/**
 * A double click arrives as two clicks, with counts 1 and 2: the first selects the relationship,
 * the second opens its label for writing. In a graph that is read-only neither happens.
 */
function pressEdge(graph: QZ_KnowledgeGraph_ID, id: string, clicks: number): void {
  if (graph.isReadonly) return;
  if (clicks === 2) graph.startEditEdge(id);
  else graph.select({ edge: id });
}

/**
 * Stands in for the label box where there is none: ends at (0, 0) and (100, 40) give (50, 20).
 */
const middleBetween = ({ from, to }: Relationship, places: ReadonlyMap<string, Point>): Point => {
  const [start, end] = [places.get(from) as Point, places.get(to) as Point];
  return { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 };
};

/** The label of a relationship, or the field in which it is written. */
function drawChip(
  graph: QZ_KnowledgeGraph_ID,
  edge: Relationship,
  chip: Box | undefined,
  places: ReadonlyMap<string, Point>,
  ruler: Ruler,
): TemplateResult | typeof nothing {
  const { id, label } = edge;
  const write = (label: string) => graph.change('setrelationship', { id, label });
  const field = graph.writing.field(`relationship ${id}`, { label: 'relationship', text: label, mayBeEmpty: true, write });
  // A relationship without a box still needs its field while it is written, so the absence of both
  // is required to draw nothing.
  if (!field && !chip) return nothing;
  // The box counts from its corner, but the element is placed by its middle: a box at (10, 30)
  // that is 60 wide gives (40, 40).
  const { x, y } = chip ? { x: chip.x + chip.width / 2, y: chip.y + EDGE_LABEL_HEIGHT / 2 } : middleBetween(edge, places);
  const shown = edgeLabel(edge, ruler);
  return html`<div class="graph-chip" data-id=${id} style="left: ${x}px; top: ${y}px" title=${shown === label ? nothing : label}
    ?data-selected=${id === graph.selectedEdgeId} @click=${({ detail }: MouseEvent) => pressEdge(graph, id, detail)}>${field ?? shown}</div>`;
}

function drawTopic(graph: QZ_KnowledgeGraph_ID, node: KnowledgeTopic, { x, y }: Point, { labels, size }: PlacedGraph): TemplateResult {
  const { id, label, weight } = node;
  // The layout must have been made from this same document, or the topic would have no label
  // layout to take apart.
  const { lines, width, height, below, gap, truncated } = labels.get(id) as LabelLayout;
  const round = radius(weight);
  const isSelected = id === graph.selectedNodeId;
  const field = graph.writing.field(`topic ${id}`, {
    label: 'Topic',
    text: label,
    write: (label) => graph.change('setlabel', { id, label }),
    next: () => graph.addConnectedNode(id),
    takeItems: (items) => graph.writeList(id, items),
    isAlwaysKept: true,
  });
  // The order of the cases matters. The panel lies inside the topic, so clicks on its buttons
  // arrive here and are dropped first. In link mode a click on another topic joins the two before
  // a double click is considered; a click on the starting topic itself makes no link.
  const press = ({ target, detail }: MouseEvent) => {
    if ((target as Element).closest('button, input')) return;
    if (graph.linkFrom && graph.linkFrom !== id) graph.joinTopics(graph.linkFrom, id);
    else if (detail === 2) graph.startEditNode(id);
    else graph.select({ node: id });
  };
  // Rounding up and adding 2 leaves a little more than was measured: 57.3 becomes 60. Each line
  // finds its own writing direction.
  const words = html`<span class="graph-words" style="width: ${Math.ceil(width) + 2}px; margin-top: ${gap}px">${lines.map((line) => html`<span dir="auto">${line}</span>`)}</span>`;
  // The words stand in the bubble or under it; a field replaces them in either case and stands
  // under the bubble. The panel waits until nothing is written and the springs are at rest.
  return html`<div class="graph-topic" data-id=${id} aria-label="${label}, weight ${weight}" role="group" style="left: ${x}px; top: ${y}px; --round: ${round}px; --weight: ${weight}"
    title=${truncated ? label : nothing} ?data-selected=${isSelected} ?data-linked=${graph.linkFrom === id} @click=${press} @pointerdown=${(press: PointerEvent) => dragTopic(graph, press, id)}>
    <span class="graph-bubble">${below || field ? nothing : words}<span class="graph-weight">${weight}</span></span>
    ${field ? html`<span class="graph-field">${field}</span>` : below ? words : nothing}
    ${isSelected && !graph.isReadonly && !field && graph.springs.areAtRest ? hoverPanel(graph, node, panelPlace({ x, y }, round, below ? gap + height : 0, size)) : nothing}
  </div>`;
}

/** A dragged topic springs back: its place follows from the graph. */
function dragTopic(graph: QZ_KnowledgeGraph_ID, press: PointerEvent, id: string): void {
  // The panel's buttons and the text field lie within the topic, and a press on them must not
  // begin a drag.
  if (!graph.presence.isOpen || (press.target as Element).closest('button, input')) return;
  // The pointer moves in screen pixels, the offset in units of the drawing: at a zoom of 2, a pull
  // of 30 is an offset of 15.
  const zoom = graph.presence.isFocused ? graph.focusView.focusZoom : 1;
  const start = () => {
    // Read when the drag starts, so a topic caught while springing back goes on from where it is
    // instead of jumping.
    const from = graph.springs.offsetOf(id);
    graph.select({ node: id });
    return {
      cursor: 'grabbing',
      // `way` is added to the fixed `from`, so it has to be the whole way since the start, not the
      // last step.
      move: (way: Point) => graph.springs.drag(id, { x: from.x + way.x / zoom, y: from.y + way.y / zoom }),
      end: () => graph.springs.startSpringBack(),
    };
  };
  followPull(graph, press, start);
}

/** Places the panel over the bubble, or under it at the upper edge, and never beyond the sides. */
function panelPlace({ x, y }: Point, round: number, labelHeight: number, { width, height }: Pick<Box, 'width' | 'height'>): string {
  // Places count from the middle of the drawing. In one 600 wide, `half` is 190; a topic at x 250
  // gets a `left` of -60, relative to the topic itself.
  const half = width / 2 - 110;
  const left = Math.max(-half, Math.min(half, x)) - x;
  // At a height of 400, a topic at y -150 with a radius of 34 reaches -228, which is beyond -200,
  // so the panel goes below at 34 + 8 = 42, plus the height of a label under the bubble.
  const isAtTop = y - round - 44 < -height / 2;
  return `left: ${left}px; ${isAtTop ? `top: ${round + labelHeight + 8}px; bottom: auto` : ''}`;
}

function hoverPanel(graph: QZ_KnowledgeGraph_ID, { weight }: KnowledgeTopic, place: string): TemplateResult {
  const button = (name: keyof typeof graphTopicCommands) => commandButton<QZ_KnowledgeGraph_ID>(graphTopicCommands[name], graph);
  return html`<div class="qz-float graph-tools" role="toolbar" aria-label="Topic" style=${place}>
    ${button('addLinked')}${button('link')}
    <i class="qz-split"></i>
    ${button('lighter')}<output class="graph-value" aria-label="Weight">${weight}</output>${button('heavier')}
    <i class="qz-split"></i>
    ${button('rename')}${button('delete')}
  </div>`;
}

/**
 * Takes `y` from the top of the label, not its middle: a box at y 30 puts the panel at 22.
 */
function edgeActions(
  graph: QZ_KnowledgeGraph_ID,
  edge: Relationship,
  chip: Box | undefined,
  places: ReadonlyMap<string, Point>,
): TemplateResult {
  const { x, y } = chip ? { x: chip.x + chip.width / 2, y: chip.y } : middleBetween(edge, places);
  return html`<div class="qz-float graph-tools is-edge" role="toolbar" aria-label="Relationship" style="left: ${x}px; top: ${y - EDGE_ACTIONS_GAP}px">
    ${Object.values(relationshipCommands).map((command) => commandButton<QZ_KnowledgeGraph_ID>(command, graph))}
  </div>`;
}
