/*
 * Turns the shapes and connectors lying in a frame back into a diagram of nodes and links, so the
 * result follows their present words and places. The parts are picked first and put in reading
 * order, then each connector becomes a link between the ids at its two ends. Tables give their
 * columns, and sequences take a separate path in which position decides who speaks to whom and
 * when. A section does not say what kind it holds, so the kind is inferred from its shapes before
 * the same reading runs.
 */
import { plainWords } from '#common/utils/plain-words.ts';
import {
  cloudPacks,
  type Diagram,
  type DiagramKind,
  type DiagramLink,
  type DiagramNode,
  diagramKinds,
  figureOf,
  kindOfDiagram,
  tintOf,
} from '#contract/diagram.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { readColorMap } from '../base/recolouring.ts';
import type { ConnectorAttachment } from '../paths/attachment.ts';
import type { Frame } from './Frame.ts';
import { isFrame } from './holding.ts';

/**
 * The connections found between shapes are cast to this without a check, so the reading relies on
 * both ends and the list of labels being there.
 */
type Connector = QZ_Component & {
  readonly startComp: ConnectorAttachment;
  readonly endComp: ConnectorAttachment;
  readonly labelCollectionJSON: readonly { text: string }[];
};
/**
 * The first row is the heading, whose first cell names the table; each further row holds the name
 * and type of one column.
 */
type Table = QZ_Component & { readonly generatedContent: readonly (readonly string[])[] };

/** The diagram as it lies in a frame, with all that was done to it by hand. Nothing while there is none. */
export function readDiagramIn(frame: Frame & { readonly text: string }, kind: DiagramKind, diagramType: string): Diagram | undefined {
  const shapes = shapesOfDiagram(frame);
  const connectors = (frame.onPage?.connections.between(shapes) ?? []) as Connector[];
  const joined = new Set(connectors.flatMap((connector) => connector.joinedIds ?? []));
  // A shape without words still counts when a connector ends at it; one with neither is left out
  // as decoration.
  const isNode = (shape: QZ_Component) => joined.has(shape.cid) || wordsOf(shape) !== '';
  const nodes = shapes.filter((shape) => !shape.TRANSFORM && isNode(shape)).sort(byPlace);
  if (nodes.length === 0) return undefined;
  // Links stay in the order of the connectors, because later steps pair the two lists by index.
  const links = connectors.map(
    ({ startComp, endComp, labelCollectionJSON }): DiagramLink => ({
      from: startComp.compid,
      to: endComp.compid,
      text: labelCollectionJSON.map(({ text }) => text).join(' '),
    }),
  );
  const diagram = { title: plainWords(frame.text), diagramType };
  if (kind === 'sequence') return { ...diagram, ...readSequence(nodes, connectors, links) };
  // Where several frames list the shape among their children, the last one in reading order gives
  // the group.
  const groupOf = (shape: QZ_Component) => nodes.filter((node) => isFrame(node) && node.children.includes(shape)).at(-1)?.cid;
  return {
    ...diagram,
    nodeDataArray: nodes.map((node): DiagramNode => {
      const group = groupOf(node);
      const figure = kind === 'flow' ? figureOf(Reflect.get(node, 'imageID')) : undefined;
      const own = {
        key: node.cid,
        text: wordsOf(node),
        ...(figure && { figure }),
        ...(figure && colorOfStep(node)),
        ...(group && { group }),
        ...(isFrame(node) && { isGroup: true }),
      };
      // The table's fields are spread last, so its heading replaces the text read from the
      // component itself.
      return isTable(node) ? { ...own, ...readTable(node) } : own;
    }),
    linkDataArray: links.map((link, index) => {
      // A link that starts at a table is named after the column beside its start; the connector's
      // label serves only when no column is found there.
      const table = nodes.find(({ cid }) => cid === link.from);
      return table && isTable(table) ? { ...link, text: columnAt(table, connectors[index]?.startComp.side) || link.text } : link;
    }),
  };
}

/** The own colour of a diagram's step; none for the colour that its figure has anyway. */
export function colorOfStep(step: QZ_Component): Pick<DiagramNode, 'color'> {
  // The fill is what the colour map now holds for white. A result that is still white, or equals
  // the figure's tint, is not reported as an own colour.
  const figure = figureOf(Reflect.get(step, 'imageID'));
  const color = readColorMap(String(Reflect.get(step, 'currentColorsData') ?? ''))['#ffffff']?.toLowerCase();
  return figure && color && color !== '#ffffff' && color !== tintOf(figure) ? { color } : {};
}

/** The shapes that belong to the diagram in a frame. On a section, those that stand by themselves do not. */
export function shapesOfDiagram(frame: Frame): QZ_Component[] {
  const shapes = frame.contents;
  if (frame.NAME !== 'QZ_Section') return shapes;
  // Only shapes at the end of a connector are certain parts; groups and frames are then judged by
  // whether they hold one.
  const ends = new Set(frame.onPage?.connections.between(shapes).flatMap((connector) => connector.joinedIds ?? []));
  // The head of a lifeline is in one group with it.
  const groups = new Set(shapes.flatMap(({ cid, GROUPID }) => (ends.has(cid) && GROUPID ? [GROUPID] : [])));
  // Frames are searched to any depth, so one stays when a part lies in a frame within it. Shapes
  // without a group never match, as an empty GROUPID is not collected.
  const isPart = (shape: QZ_Component): boolean =>
    ends.has(shape.cid) || groups.has(shape.GROUPID) || (isFrame(shape) && shape.contents.some(isPart));
  return shapes.filter(isPart);
}

/** The diagram on a section, which does not say what it holds. Nothing where most things stand by themselves. */
export function diagramOn(section: Frame & { readonly text: string }): Diagram | undefined {
  const isShape = (shape: QZ_Component) => !isFrame(shape);
  const nodes = shapesOfDiagram(section).filter(isShape);
  // Beside boards and lists, a diagram in a section of its own belongs to that.
  const beside = section.children.filter((child) => isShape(child) && !child.CONNECTOR);
  // Where something beside the frames has MODIFYAI set and none of the things beside them is a
  // node, the section is not read as a diagram.
  if (beside.some(({ MODIFYAI }) => MODIFYAI) && !beside.some((child) => nodes.includes(child))) return undefined;
  const all = section.contents.filter((shape) => isShape(shape) && (nodes.includes(shape) || wordsOf(shape)));
  // Nodes must be more than half of the shapes that are nodes or have words: 3 of 6 give nothing,
  // 4 of 6 go on. A section without nodes stops here too.
  if (2 * nodes.length <= all.length) return undefined;
  // A rectangle 10 wide counts as a lifeline from just above 50 high.
  const isLifeline = ({ NAME, width, height }: QZ_Component) => NAME === 'QZ_Rectangle2' && height > 5 * width;
  if (nodes.some(isLifeline)) return readDiagramIn(section, 'sequence', 'sequence');
  // The folder that directly holds the image names the pack: 'a/b/c.svg' gives 'b'.
  const packs = nodes.map((node) =>
    String(Reflect.get(node, 'imageID') ?? '')
      .split('/')
      .at(-2),
  );
  const [provider] = Object.entries(cloudPacks).find(([, pack]) => packs.includes(pack)) ?? [];
  const isNested = section.children.some(isFrame);
  // The first match wins: a table makes it a database, even beside cloud images or nested frames.
  const diagramType = nodes.some(isTable) ? 'database' : (provider ?? (isNested ? 'cloud' : 'flowchart'));
  return readDiagramIn(section, kindOfDiagram(diagramType), diagramType);
}

/** The order from the top, and in a row from the left. */
const byPlace = (one: QZ_Component, other: QZ_Component) =>
  Math.abs(one.y - other.y) < Math.min(one.height, other.height) / 2 ? one.x - other.x : one.y - other.y;

const wordsOf = (component: QZ_Component) => plainWords(String(Reflect.get(component, 'text') ?? ''));

const isTable = (component: QZ_Component): component is Table => component.NAME === 'QZ_AdvancedDataGrid';

/**
 * Missing cells become empty strings, and a grid without rows gives an empty name and no columns.
 */
function readTable({ generatedContent: [heading = [], ...rows] }: Table): Pick<DiagramNode, 'text' | 'columns'> {
  return { text: heading[0] ?? '', columns: rows.map(([name = '', type = '']) => ({ name, type })) };
}

/** The column beside which a connector starts. */
function columnAt({ generatedContent: rows }: Table, side = ''): string {
  // The number after the underscore is a percentage of the height, with the heading counted as a
  // row. With 4 rows, 50 gives index 2, the second column. Zero, an unreadable number and 100 find
  // no row and give an empty string.
  const percent = Number.parseFloat(side.split('_')[1] ?? '');
  return (percent && rows[Math.floor((percent / 100) * rows.length)]?.[0]) || '';
}

/** A message runs between two lifelines, each beneath the name that it belongs to. */
function readSequence(
  shapes: readonly QZ_Component[],
  connectors: readonly Connector[],
  links: readonly DiagramLink[],
): Pick<Diagram, 'nodeDataArray' | 'linkDataArray'> {
  const people = shapes.filter((shape) => wordsOf(shape)).sort((one, other) => one.x - other.x);
  const middle = ({ x, width }: QZ_Component) => x + width / 2;
  const ownerOf = (cid: string) => {
    const line = shapes.find((shape) => shape.cid === cid);
    // The nearest middle wins: a line at 110 belongs to the name at 100, not to the one at 300. An
    // id that is not among the shapes has no owner.
    return line && people.toSorted((one, other) => Math.abs(middle(one) - middle(line)) - Math.abs(middle(other) - middle(line)))[0]?.cid;
  };
  // Each connector is joined to its link before the sorting, since the indexes no longer match
  // afterwards. The owners found here replace the ends taken from the link.
  const messages = connectors.map((connector, index) => ({
    ...links[index],
    connector,
    from: ownerOf(connector.startComp.compid),
    to: ownerOf(connector.endComp.compid),
  }));
  return {
    nodeDataArray: people.map((person) => ({ key: person.cid, text: wordsOf(person) })),
    linkDataArray: messages
      .sort((one, other) => one.connector.y - other.connector.y)
      .flatMap(({ connector, from, to, text = '' }) => {
        // A message with an end that has no owner is dropped, as it could not be drawn between two
        // names.
        const isAnswer = Reflect.get(connector, 'arrowStyle') === 'dashed';
        return from && to ? [{ from, to, text, ...(isAnswer && { isAnswer }) }] : [];
      }),
  };
}

/**
 * Looks at own keys only, so an inherited name such as 'toString' is not taken for a kind.
 */
export const isDiagramKind = (name: string): name is DiagramKind => Object.hasOwn(diagramKinds, name);
