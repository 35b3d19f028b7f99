/*
 * Turns the answer of the AI into components and puts them into a frame, a section or a new frame.
 * The answer is first merged with what people have changed meanwhile, then laid out as a sequence
 * or as a graph, and the resulting records go to fillFrame. The keys of the steps tie it together:
 * where a key equals the cid of a component in the frame, that component is changed instead of
 * replaced, and its connectors are found again by the keys at both ends. A change of mere words on
 * a section ends early, without any layout.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import type { ArtworkEntry } from '#contract/artwork.ts';
import { cloudPacks, type Diagram, type DiagramNode, figureOf, kindOfDiagram, readDiagram, tintOf } from '#contract/diagram.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Frame } from '../../components/sections/Frame.ts';
import type { QZ_DiagramFrame } from '../../components/sections/QZ_DiagramFrame.ts';
import { colorOfStep, readDiagramIn, shapesOfDiagram } from '../../components/sections/read-diagram.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { isSame } from '../../model/values.ts';
import type { ComponentBuilder } from '../AIToolsController.ts';
import { editThings } from '../edit-things.ts';
import { fillFrame, heldBy, isFilledAnew } from '../fill-frame.ts';
import { reword } from '../words/looks.ts';
import { arrangeDiagram, type Block } from './arrange.ts';
import { connector } from './connector.ts';
import { groundsIn, onGround } from './grounds.ts';
import { fillOfStep, flowLooks, type Look, pictureLook, rowSpot, tableLook } from './looks.ts';
import { measureText } from './measure.ts';
import { mergeDiagrams } from './merge.ts';
import { placesGiven } from './places-given.ts';
import { rewordedIn } from './reworded.ts';
import { drawSequence } from './sequence.ts';

/** The components that a frame holds already, by the keys that the diagram has for them. */
export type Known = ReadonlyMap<string, QZ_Component>;

/** Draws a diagram into the frame that asked for it, or into a new one. What the frame held of it before stays the same components. */
export const drawDiagram: ComponentBuilder = async ({ editor }, { data = {} }, page) => {
  const answer = readDiagram(data.generateddiagram);
  const kind = kindOfDiagram(answer.diagramType);
  const frame = page.getComponentByCID(String(data.frame ?? '')) as (Frame & { readonly text: string }) | null;
  const isFilled = isFilledAnew(frame, data);
  // Three states are in play for a change: what the AI was told, what it answers, and what the
  // frame holds now. The last is read only when the first came along; otherwise the answer is
  // drawn as it is.
  const present = isFilled && data.isChange && data.present ? readDiagramIn(frame, kind, answer.diagramType) : undefined;
  const told = present && readDiagram(data.present);
  const title = answer.title && htmlEncode(answer.title);
  const isRenamed = told !== undefined && answer.title !== told.title;
  // When only words differ, the components are edited where they stand and nothing is laid out. An
  // empty list counts as well, being truthy, so a change of the title alone can end here; without
  // a list the full drawing follows.
  if (told && isFilled && frame.NAME === 'QZ_Section') {
    const c = rewordedIn([...frame.contents, ...page.connections.between(frame.contents)], told, answer);
    if (c) {
      const named = isRenamed ? [{ id: frame.cid, text: title }] : [];
      await editThings(editor, page, { do: 'edit', c: [...named, ...c], removed: [], isFree: false });
      return [frame];
    }
  }
  const diagram = present ? mergeDiagrams(readDiagram(data.present), answer, present) : answer;
  // For a change, all that the frame contains may belong to the diagram; for a fresh drawing,
  // heldBy decides. Only shapes that are in this set are reused or removed further down.
  const held = isFilled ? new Set(present ? frame.contents : heldBy(frame, data)) : new Set();
  const shapes = isFilled ? shapesOfDiagram(frame).filter((shape) => held.has(shape)) : [];
  // Connectors are not among the shapes, so they are fetched by the components they join.
  const before = [...shapes, ...page.connections.between(shapes)];
  const known: Known = new Map(before.map((component) => [component.cid, component]));
  // The || also passes over an empty name, so the pack falls to that of the request and then to
  // 'general'. The next line lets a cloud diagram override all of these with its own pack.
  const lastPack = String(Reflect.get(frame ?? {}, 'lastShapePack') || data.pack || 'general');
  const pack = cloudPacks[diagram.diagramType] ?? lastPack;
  const drawn = kind === 'sequence' ? drawSequence(diagram) : await drawGraph(diagram, known, await shapesOf(editor, pack), pack);
  const groundOf = groundsIn(diagram, known, frame);
  const records = drawn.map((record) => onGround(record, groundOf));
  return fillFrame(editor, page, {
    frame,
    known,
    title,
    layout: { c: records },
    goes: before.filter((component) => isOfDiagram(component, frame)),
    // Runs on the frame that was filled. The title is written here only if the AI changed it, so a
    // name that people gave in the meantime stays. The model is kept as it came, unmerged, and
    // only a diagram frame stores it.
    finish(filled) {
      if (isRenamed) Object.assign(filled, { text: title });
      if (filled.NAME !== 'QZ_DiagramFrame') return;
      const own = filled as QZ_DiagramFrame;
      own.setDiagramModel(data.generateddiagram, kind);
      own.rememberPalettePack(pack);
    },
  });
};

/** A picture that somebody has put beside the diagram is none of it. */
const isOfDiagram = (component: QZ_Component, frame: Frame | null) =>
  component.CONNECTOR ||
  Boolean(Reflect.get(component, 'text')) ||
  component.NAME === 'QZ_Rectangle2' ||
  frame?.onPage?.connections.joinedTo(component.cid).length !== 0;

/**
 * An empty list is a valid result and means drawing without pictures, for the general pack as well
 * as after a failed request.
 */
async function shapesOf(editor: EditorController, pack: string): Promise<readonly ArtworkEntry[]> {
  if (pack === 'general') return [];
  const artwork = await editor.use('artworkController');
  // When the pictures of the pack cannot be had, the diagram has plain boxes.
  return (await artwork?.packs.list('shapes', pack).catch(() => [])) ?? [];
}

/** Nodes in groups with links between them, which the layout engine places. */
export async function drawGraph(
  diagram: Diagram,
  known: Known = new Map(),
  entries: readonly ArtworkEntry[] = [],
  pack = 'general',
): Promise<CompactComponent[]> {
  const { nodeDataArray: nodes, linkDataArray: links } = diagram;
  const kind = kindOfDiagram(diagram.diagramType);
  const flow = flowLooks(diagram);
  // Groups and tables come first, as neither takes a figure or picture. A given width without a
  // height makes a square: 80 becomes 80 by 80. Pictures with words below keep their own size.
  const newLook = (node: DiagramNode): Look => {
    if (node.isGroup) return groupLook(node);
    if (node.columns) return tableLook(node);
    const look = kind === 'flow' && entries.length === 0 ? flow(node) : pictureLook(node, pack, entries);
    const { width: w, height: h = w } = node.place ?? {};
    return w && h && !look.below ? { ...look, w, h } : look;
  };
  // A component that is there wins over a new look, unless knownLook finds that its columns or its
  // figure have changed.
  const looks = new Map(nodes.map((node) => [node.key, knownLook(node, known.get(node.key)) ?? newLook(node)]));
  const lookOf = (key: string) => looks.get(key) as Look;
  const blocks = nodes.map(({ key, group, isGroup = false }): Block => {
    const { w: width, h: height, below } = lookOf(key);
    return { key, width, height, group, isGroup, caption: below };
  });
  const isQuestion = (key: string) => String(lookOf(key).iid ?? '').endsWith('/decision.svg');
  // The links of a question take its sides by how many earlier links leave the same step: in a
  // flow with 'Yes' and then 'No' the first goes out at the bottom, the second to the right. From
  // the fourth on they share the bottom.
  const labelled = links.map(({ from, to, text }, index) => ({
    from,
    to,
    label: text ? sizeOfLabel(text) : undefined,
    // The sides of a rhombus slope away from all but their middle.
    ...(isQuestion(from) && { fromSide: waysOut[links.slice(0, index).filter((link) => link.from === from).length] ?? 'bottom' }),
    ...(isQuestion(to) && { toSide: 'top' as const }),
  }));
  // A way down would run through the words below a picture.
  const runsDown = kind === 'flow' && !blocks.some(({ caption }) => caption);
  const { boxes, ways } = diagram.serverLayout
    ? placesGiven(diagram, blocks)
    : await arrangeDiagram(blocks, labelled, runsDown ? 'DOWN' : 'RIGHT');
  // The height of the caption was only for the layout, so it is taken out before the look becomes
  // a record.
  const shapes = nodes.map(({ key }): CompactComponent => {
    const { below: _, ...look } = lookOf(key);
    const { x = 0, y = 0, width = look.w, height = look.h } = boxes.get(key) ?? {};
    return { ...look, id: key, x, y, w: width, h: height } as CompactComponent;
  });
  // A fresh list from which each connector found is removed, so two links between the same steps
  // get two different connectors.
  const joined = [...known.values()].filter(({ CONNECTOR }) => CONNECTOR);
  const connectors = links.map(({ from, to, text }, index): CompactComponent => {
    const { from: start = '', to: end = '', percent = 50, points, box } = ways[index] ?? {};
    const [source, target] = [from, to].map((key) => nodes.find((node) => node.key === key));
    // A reference between tables starts at its column.
    const atRow = source?.columns && target?.columns;
    // The text of a link between tables names a column and picks the row at its start; at its end
    // the row 'id' is used. The text is then left out as a label.
    const [startSide, endSide] = atRow ? [withRow(start, rowSpot(source, text)), withRow(end, rowSpot(target, 'id'))] : [start, end];
    const label = atRow ? { text: '', percent } : { text, percent, points, box };
    const link = connector({ id: from, side: startSide }, { id: to, side: endSide }, label);
    const old = joined.findIndex(({ joinedIds }) => joinedIds?.[0] === from && joinedIds[1] === to);
    const [same] = old < 0 ? [] : joined.splice(old, 1);
    return same ? changedLink(link, same.cid) : link;
  });
  // Climbs from group to group and gives 0 without a parent. It ends only if no group contains
  // itself by way of others.
  const depthOf = (key: string | undefined): number => (key ? 1 + depthOf(nodes.find((node) => node.key === key)?.group) : 0);
  const groups = nodes.filter(({ isGroup }) => isGroup).sort((one, other) => depthOf(one.group) - depthOf(other.group));
  // Puts outer groups before inner ones and both before the steps. With two groups the outer gets
  // -2 and the inner -1, while steps count as 0 and keep their order, since sorting is stable.
  const order = new Map(groups.map(({ key }, index) => [key, index - groups.length]));
  return [...shapes.sort((one, other) => (order.get(one.id ?? '') ?? 0) - (order.get(other.id ?? '') ?? 0)), ...connectors];
}

/** A connector that is there keeps its look. */
function changedLink({ t, x, y, w, h, from, to, pts, labelCollection = '[]' }: CompactComponent, id: string): CompactComponent {
  // Colour, thickness and font size are left out, so the connector keeps its own. The empty list
  // for labels is needed, because connector gives none for an empty text and the old label would
  // otherwise stay.
  const joints = { ...(from && { from }), ...(to && { to }) };
  return { id, t, x, y, w, h, labelCollection, checkIsArrowDirectionProper: !pts, ...joints, ...(pts && { pts }) };
}

/** The sides at which the links of a question leave it, in the order of its answers. */
const waysOut = ['bottom', 'right', 'left'] as const;

/**
 * Rows lie along the height of a table, so a link can meet them only at the left or right.
 * 'right_50%' with 30 becomes 'right_30%', and 'top_50%' becomes 'left_30%'.
 */
const withRow = (spot: string, percent: number) => `${spot.split('_')[0]?.replace(/top|bottom/, 'left')}_${percent}%`;

/**
 * Measures in 13, the font size that connector sets, on one line without wrapping, and adds 12 to
 * the width and 4 to the height as room around the words.
 */
const sizeOfLabel = (text: string) => {
  const { width, height } = measureText(text, 13, Number.POSITIVE_INFINITY);
  return { width: width + 12, height: height + 4 };
};

/** What is there keeps its look and its size, and its words where they say the same. */
function knownLook(node: DiagramNode, component: QZ_Component | undefined): Look | undefined {
  if (!component) return undefined;
  const { NAME: t, width: w, height: h } = component;
  // The first row is the name of the table with an empty second cell. If any row differs,
  // undefined makes the caller build the table anew with a size that fits it.
  if (node.columns) {
    const rows = [[node.text, ''], ...node.columns.map(({ name, type }) => [name, type])];
    return isSame(Reflect.get(component, 'generatedContent'), rows) ? { t, w, h } : undefined;
  }
  if (node.figure && node.figure !== figureOf(Reflect.get(component, 'imageID'))) return undefined;
  // The stored text may have markup, so it is compared by its plain words: '<b>Pay</b>' against
  // 'Pay' yields no new text and stays bold. Only differing words go through reword.
  const text = String(Reflect.get(component, 'text') ?? '');
  const isCaptioned = Reflect.get(component, 'caption') === true;
  // A group does not keep its present size but starts from what its title needs, so the layout can
  // fit it to what it holds now.
  const size = node.isGroup ? { w: groupLook(node).w, h: 120 } : { w, h };
  return {
    t,
    ...size,
    iid: Reflect.get(component, 'imageID'),
    ...(plainWords(text) !== node.text && { text: reword(text, node.text, false) }),
    ...(node.figure && colorOfStep(component).color !== node.color && fillOfStep(node.color ?? tintOf(node.figure))),
    ...(isCaptioned && { below: measureText(node.text, 13, 2.5 * w) }),
  };
}

/**
 * Measures the plain title, as the escaped one would come out too wide, and adds 60: a title of 90
 * gives a group of at least 150.
 */
function groupLook({ text }: DiagramNode): Look {
  return {
    t: 'QZ_Section',
    w: measureText(text, 15, Number.POSITIVE_INFINITY, 'bold').width + 60,
    h: 120,
    text: htmlEncode(text),
    fontSize: 15,
  };
}
