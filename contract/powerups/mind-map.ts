import { isRecord, recordsIn, scalarText } from '../plain-data.ts';
import type { DocumentChanges, DocumentForm } from './document.ts';
import { looseLinks } from './links.ts';
import { giveIds } from './planning.ts';
import { type Branch, type DropZone, dropBranch, findNodeById, findParentNode, insertBeside, nodesOf } from './tree.ts';

/** The directions in which a main branch can grow. */
export const branchSides = { left: 0, right: 1, down: 4 } as const;
export type BranchSide = (typeof branchSides)[keyof typeof branchSides];

export interface Topic extends Branch<Topic> {
  topic: string;
  root?: true;
  /** False while its children are folded away. */
  expanded?: boolean;
  image?: TopicPicture;
  hyperLink?: string;
  icons?: unknown;
  tags?: unknown;
  /** The style, by the names of properties. */
  style?: unknown;
  branchColor?: string;
  /** The side of a main branch. */
  direction?: BranchSide;
}

export interface TopicPicture {
  url: string;
  width: number;
  height: number;
  fit?: string;
}

/** The distance from the middle of a topic to the point towards which a curve is drawn. */
export interface CurveOffset {
  x: number;
  y: number;
}

/** Joins two topics, wherever they stand. */
export interface TopicArrow {
  id: string;
  label: string;
  from: string;
  to: string;
  delta1: CurveOffset;
  delta2: CurveOffset;
  bidirectional?: boolean;
  style?: unknown;
}

/** A bracket over neighbouring children of a topic, from the one at `start` to the one at `end`. */
export interface TopicSummary {
  id: string;
  parent: string;
  start: number;
  end: number;
  label: string;
}

/** What other versions keep in it besides stays as it is. */
export interface MindMap {
  nodeData: Topic;
  arrows: TopicArrow[];
  summaries: TopicSummary[];
  /** A co-editor has deleted all that they cover at the same moment, and may bring it back. */
  lostSummaries?: MergedSummary[];
}

/** A summary as it is merged: by the topics that it covers, as their positions change with every branch that somebody adds. */
type MergedSummary = Omit<TopicSummary, 'start' | 'end'> & { cover: Cover };

export const mindMapForm: DocumentForm = {
  read: (text) => (text ? (Object(JSON.parse(decodeURIComponent(text))).mindmapData ?? {}) : {}),
  write: (map) => encodeURIComponent(JSON.stringify({ mindmapData: map })),
};

const newRoot = (): Topic => ({
  id: 'root',
  topic: 'Central topic',
  root: true,
  children: [1, 2, 3].map((number) => ({ id: `topic-${number}`, topic: `Topic ${number}`, children: [] })),
});

/** The value itself, made a map. One without topics is a new one. Whoever reads the same finds the same ids. */
export function readMap(value: unknown): MindMap {
  const map = Object(value) as Record<string, unknown>;
  const root = isRecord(map.nodeData) ? map.nodeData : (newRoot() as unknown as Record<string, unknown>);
  const topics: Record<string, unknown>[] = [];
  for (const left = [root]; left.length > 0; ) {
    const topic = left.pop() as Record<string, unknown>;
    topics.push(topic);
    const children = recordsIn(topic.children);
    Object.assign(topic, { topic: scalarText(topic.topic), children });
    left.push(...children.toReversed());
  }
  root.root = true;
  giveIds(topics, 'topic');
  const [arrows, summaries] = [recordsIn(map.arrows), recordsIn(map.summaries)];
  giveIds(arrows, 'arrow');
  giveIds(summaries, 'summary');
  for (const each of [...arrows, ...summaries]) each.label = scalarText(each.label);
  for (const arrow of arrows) Object.assign(arrow, { delta1: offsetOf(arrow.delta1), delta2: offsetOf(arrow.delta2) });
  const lost = recordsIn(map.lostSummaries).filter(({ id, cover }) => typeof id === 'string' && isRecord(cover));
  Object.assign(map, { nodeData: root, arrows, summaries });
  if (lost.length > 0) map.lostSummaries = lost;
  else delete map.lostSummaries;
  return map as unknown as MindMap;
}

/** The side of the root on which each main branch stands. A branch without one goes to the side with fewer before it. */
export function sidesOfBranches({ children }: Topic): Map<string, BranchSide> {
  const found = new Map<string, BranchSide>();
  const count = { [branchSides.left]: 0, [branchSides.right]: 0 };
  for (const { id, direction } of children) {
    const fewer = count[branchSides.right] < count[branchSides.left] ? branchSides.right : branchSides.left;
    const side = direction === branchSides.left || direction === branchSides.right ? direction : fewer;
    count[side]++;
    found.set(id, side);
  }
  return found;
}

export const branchColors = ['#2f7fc4', '#d9662b', '#2c9463', '#b3479a', '#c4930f', '#6a5acd', '#1b8f9c', '#c94a53'] as const;

/** The colours of the main branches. Those that have none take what the others leave, in their order. */
export function colorsOfBranches({ children }: Topic): Map<string, string> {
  const used = children.map(({ branchColor }) => branchColor).filter(Boolean);
  const next = () => {
    const [color] = [...branchColors].sort((one, other) => timesIn(used, one) - timesIn(used, other));
    used.push(color);
    return color ?? branchColors[0];
  };
  return new Map(children.map(({ id, branchColor }) => [id, branchColor || next()]));
}

const timesIn = (list: readonly unknown[], value: unknown) => list.filter((each) => each === value).length;

/** Writes down how the main branches are drawn, so that they stay as they are when others come and go. */
export function settleBranches({ nodeData }: MindMap, direction: string): void {
  const isTopDown = direction === 'top';
  const [found, colors] = [sidesOfBranches(nodeData), colorsOfBranches(nodeData)];
  for (const branch of nodeData.children) {
    branch.branchColor = colors.get(branch.id) as string;
    const side = isTopDown ? (branch.direction ?? branchSides.down) : found.get(branch.id);
    if (isTopDown || !/^(left|right)$/.test(direction)) branch.direction = side as BranchSide;
  }
}

/** The others stay where they are when one comes among them that says its side. */
function keepSides({ nodeData }: MindMap, direction: BranchSide | undefined): void {
  if (direction === undefined) return;
  const found = sidesOfBranches(nodeData);
  for (const branch of nodeData.children) branch.direction = found.get(branch.id) as BranchSide;
}

/** What a topic is made of. */
export type TopicSeed = Partial<Omit<Topic, 'children'>> & { readonly children?: readonly TopicSeed[] };

type OfTopic = { id: string };
type Drop = { dragId: string; dropId: string; zone: DropZone; direction?: BranchSide | undefined };
type NewTopics = OfTopic & Pick<New, 'direction'> & { zone: 'child' | 'after'; topics: readonly TopicSeed[] };
type New = { topic?: string; direction?: BranchSide | undefined };

/** What can be done to a mind map. What is gone by then is left alone. */
export const mindMapChanges = {
  /** Puts other topics in the place of all. Arrows and summaries stay with those that are still there. */
  plant(map: MindMap, { root }: { root: TopicSeed }): void {
    settled(map, () => {
      map.nodeData = { ...topicFrom(root), root: true };
    });
  },
  settopic: ({ nodeData }: MindMap, { id, topic }: OfTopic & { topic: string }): void => set(nodeData, id, { topic }),
  /** Answers the id of the new topic. Its parent unfolds. */
  addchild(map: MindMap, { parentId, ...fields }: New & { parentId: string }): string | undefined {
    const parent = findNodeById(map.nodeData, parentId);
    const topic = newTopic(fields);
    if (!parent) return undefined;
    unfold(parent);
    keepSides(map, fields.direction);
    settled(map, () => parent.children.push(topic));
    return topic.id;
  },
  /** Adds a topic behind that one, or beneath the root. */
  addsibling(map: MindMap, { id, ...fields }: New & OfTopic): string | undefined {
    const topic = newTopic(fields);
    keepSides(map, fields.direction);
    return settled(map, () => insertBeside(map.nodeData, id, topic)) ? topic.id : undefined;
  },
  /** Adds topics with all below them, beneath that one or behind it. Each has an id of its own. Answers those of the first level. */
  addtopics(map: MindMap, { id, zone, topics, direction }: NewTopics): readonly string[] {
    const parent = zone === 'child' || map.nodeData.id === id ? findNodeById(map.nodeData, id) : findParentNode(map.nodeData, id);
    if (!parent || topics.length === 0) return [];
    const side = direction !== undefined && parent === map.nodeData && { direction };
    const added = topics.map(withNewIds).map((topic) => ({ ...topicFrom(topic), ...side }));
    const at = parent.children.findIndex((child) => child.id === id) + 1 || parent.children.length;
    unfold(parent);
    keepSides(map, direction);
    settled(map, () => parent.children.splice(at, 0, ...added));
    return added.map((topic) => topic.id);
  },
  /** Deletes topics with all that hangs from them. Answers the parent of the first. The root stays. */
  deletetopics(map: MindMap, { ids }: { ids: readonly string[] }): string | undefined {
    const gone = new Set(ids);
    const parents = nodesOf(map.nodeData).filter(({ children }) => children.some(({ id }) => gone.has(id)));
    settled(map, () => {
      for (const parent of parents) parent.children = parent.children.filter(({ id }) => !gone.has(id));
    });
    return parents.find(({ id }) => findNodeById(map.nodeData, id))?.id;
  },
  /** Beneath or beside another topic, or to the other side of the root. */
  move(map: MindMap, { dragId, dropId, zone, direction }: Drop): void {
    const { nodeData: root } = map;
    const main = root.children.find(({ id }) => id === dragId);
    const changesSide = main !== undefined && direction !== undefined && direction !== sidesOfBranches(root).get(dragId);
    const drop = () => {
      if (main && changesSide && zone === 'child' && dropId === root.id)
        root.children = [...root.children.filter((each) => each !== main), main];
      else dropBranch(root, dragId, dropId, zone);
    };
    settled(map, drop, dragId, changesSide);
    const parent = findParentNode(map.nodeData, dragId);
    if (parent?.id === dropId) unfold(parent);
    const topic = findNodeById(map.nodeData, dragId);
    if (parent !== map.nodeData) delete topic?.direction;
    else if (topic && direction !== undefined) topic.direction = direction;
  },
  setexpanded: ({ nodeData }: MindMap, { id, expanded }: OfTopic & { expanded: boolean }): void => set(nodeData, id, { expanded }),
  setimage: ({ nodeData }: MindMap, { id, image }: OfTopic & { image: TopicPicture }): void => set(nodeData, id, { image }),
  removeimage({ nodeData }: MindMap, { id }: OfTopic): void {
    delete findNodeById(nodeData, id)?.image;
  },

  /** Answers the id of the new arrow. */
  addarrow(map: MindMap, { from, to, ...offsets }: Pick<TopicArrow, 'from' | 'to' | 'delta1' | 'delta2'>): string | undefined {
    const arrow = { id: crypto.randomUUID(), label: 'Custom Link', from, to, ...offsets };
    const isPossible = from !== to && [from, to].every((id) => findNodeById(map.nodeData, id));
    if (isPossible) map.arrows.push(arrow);
    return isPossible ? arrow.id : undefined;
  },
  updatearrow({ arrows }: MindMap, { id, arrow }: OfTopic & { arrow: Partial<Omit<TopicArrow, 'id'>> }): void {
    Object.assign(arrows.find((each) => each.id === id) ?? {}, arrow);
  },
  deletearrow(map: MindMap, { id }: OfTopic): void {
    map.arrows = map.arrows.filter((arrow) => arrow.id !== id);
  },

  /**
   * Adds a summary over these topics and all between them, where they have one parent. Main branches on the other side, where there are
   * two, give way. Answers the id of the new summary.
   */
  addsummary(map: MindMap, { ids, hasSides = false }: { ids: readonly string[]; hasSides?: boolean }): string | undefined {
    const parent = findParentNode(map.nodeData, ids[0] ?? '');
    const chosen = parent?.children.filter(({ id }) => ids.includes(id)) ?? [];
    const [first, last] = [chosen[0], chosen.at(-1)];
    if (!parent || !first || !last || chosen.length !== ids.length) return undefined;
    const start = parent.children.indexOf(first);
    const between = parent.children.slice(start, parent.children.indexOf(last) + 1);
    const isBeside = ({ direction }: Topic) => hasSides && parent === map.nodeData && direction !== first.direction;
    const covered = between.filter((topic) => !isBeside(topic));
    settled(map, () => parent.children.splice(start, between.length, ...covered, ...between.filter(isBeside)));
    const summary = { id: crypto.randomUUID(), parent: parent.id, start, end: start + covered.length - 1, label: 'summary' };
    map.summaries.push(summary);
    return summary.id;
  },
  setsummary({ summaries }: MindMap, { id, label }: OfTopic & { label: string }): void {
    Object.assign(summaries.find((each) => each.id === id) ?? {}, { label });
  },
  deletesummary(map: MindMap, { id }: OfTopic): void {
    map.summaries = map.summaries.filter((summary) => summary.id !== id);
  },
} satisfies DocumentChanges<MindMap>;

export const looseArrows = ({ nodeData, arrows }: MindMap): TopicArrow[] => looseLinks(arrows, nodesOf(nodeData));

/** Whether a summary covers each child of its topic. What came later says nothing, and counts with what is around it. */
type Cover = Readonly<Record<string, boolean>>;

const coverOf = ({ nodeData }: Pick<MindMap, 'nodeData'>, { parent, start, end }: TopicSummary): Cover =>
  Object.fromEntries((findNodeById(nodeData, parent)?.children ?? []).map(({ id }, index) => [id, index >= start && index <= end]));

/** The present range of covered topics, without those that were moved away from the rest. Nothing when none is left. */
function rangeOf(
  { nodeData }: Pick<MindMap, 'nodeData'>,
  parent: string,
  cover: Cover,
  movedId = '',
): Pick<TopicSummary, 'start' | 'end'> | undefined {
  const children = findNodeById(nodeData, parent)?.children ?? [];
  const runsOf = (cover: Cover) => {
    const runs: { start: number; end: number; count: number }[] = [];
    let isOpen = false;
    for (const [index, { id }] of children.entries()) {
      const run = runs.at(-1);
      if (cover[id] && isOpen && run) Object.assign(run, { end: index, count: run.count + 1 });
      else if (cover[id]) runs.push({ start: index, end: index, count: 1 });
      if (cover[id] !== undefined) isOpen = cover[id];
    }
    return runs;
  };
  const all = runsOf(cover);
  const { [movedId]: _, ...others } = cover;
  const [first, ...rest] = all.length > 1 ? runsOf(others) : all;
  const longest = first && rest.reduce((one, other) => (other.count > one.count ? other : one), first);
  return longest && { start: longest.start, end: longest.end };
}

/** Does something to the topics. Summaries stay over what they cover, and arrows go with their topics. `hasLeft`: what has moved is covered no more. */
function settled<Answer>(map: MindMap, change: () => Answer, movedId = '', hasLeft = false): Answer {
  const covers = map.summaries.map((summary) => ({ ...coverOf(map, summary), ...(hasLeft && { [movedId]: false }) }));
  const loose = new Set(looseArrows(map));
  const answer = change();
  map.summaries = map.summaries.flatMap((summary, index) => {
    const range = rangeOf(map, summary.parent, covers[index] ?? {}, movedId);
    return range ? [{ ...summary, ...range }] : [];
  });
  const lost = new Set(looseArrows(map).filter((arrow) => !loose.has(arrow)));
  map.arrows = map.arrows.filter((arrow) => !lost.has(arrow));
  return answer;
}

export function mindMapForMerging(value: unknown): unknown {
  const { lostSummaries = [], ...map } = readMap(structuredClone(Object(value).mindmapData ?? {}));
  const summaries = map.summaries.map((summary): MergedSummary => {
    const { start: _start, end: _end, ...fields } = summary;
    return { ...fields, cover: coverOf(map, summary) };
  });
  return { mindmapData: { ...map, summaries: [...summaries, ...lostSummaries] } };
}

/** Turns a merged mind map back into the form in which it is stored. */
export function mindMapFromMerged(value: unknown): unknown {
  const { mindmapData: map } = value as { mindmapData: Omit<MindMap, 'summaries'> & { summaries: MergedSummary[] } };
  const placed = map.summaries.map((summary) => ({ summary, range: rangeOf(map, summary.parent, summary.cover) }));
  const summaries = placed.flatMap(({ summary: { cover: _, ...fields }, range }) => (range ? [{ ...fields, ...range }] : []));
  const lostSummaries = placed.flatMap(({ summary, range }) => (range ? [] : [summary]));
  return { mindmapData: { ...map, summaries, ...(lostSummaries.length > 0 && { lostSummaries }) } };
}

function set(root: Topic, id: string, fields: Partial<Topic>): void {
  Object.assign(findNodeById(root, id) ?? {}, fields);
}

function unfold(topic: Topic): void {
  if (topic.expanded === false) topic.expanded = true;
}

const newTopic = ({ topic = 'New topic', direction }: New): Topic => ({
  id: crypto.randomUUID(),
  topic,
  ...(direction !== undefined && { direction }),
  children: [],
});

/** Ids that no other topic has, whoever makes one at the same moment. */
function topicFrom({ children = [], ...fields }: TopicSeed): Topic {
  return { ...fields, id: fields.id || crypto.randomUUID(), topic: scalarText(fields.topic), children: children.map(topicFrom) };
}

const withNewIds = ({ children = [], ...fields }: TopicSeed): TopicSeed => ({ ...fields, id: '', children: children.map(withNewIds) });

const offsetOf = (value: unknown): CurveOffset => ({ x: Number(Object(value).x) || 0, y: Number(Object(value).y) || 0 });
