import type { Box } from '#common/utils/geometry.ts';
import { displayTitleOf, kindTitleOf } from '../../components/base/layers.ts';
import { isFrame } from '../../components/sections/holding.ts';
import { boxAround, uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { cut, textOf } from './lines.ts';
import { isDesign, nameIn, type Scan } from './scan.ts';

/** How many things of one section, or on the board itself, have a line. */
const MAX_CHILD_LINES = 12;
/** Things that lie closer than this belong together, in units of the page. */
const closeness = 60;

interface Section {
  readonly cid: string;
  readonly title: string;
  /** Read from a text at its top, where it has no title. */
  readonly heading: string;
  readonly headingCid: string;
  /** How many of each kind lie in it. */
  readonly childTypes: Readonly<Record<string, number>>;
}

interface Entry {
  readonly rec: Section;
  readonly kids: readonly QZ_Component[];
}

/** The structure of a page as one sees it: its sections with their headings, what is joined, and what lies close together. */
export function boardStructure(page: QZ_Page, scan: Scan) {
  const { comps, parentOf } = scan;
  const kids = comps.filter(({ CONNECTOR }) => !CONNECTOR);
  const kidsOf = new Map<QZ_Component | undefined, QZ_Component[]>();
  for (const kid of kids) kidsOf.set(parentOf(kid), [...(kidsOf.get(parentOf(kid)) ?? []), kid]);
  const entries = new Map(comps.filter(isFrame).map((section) => [section, entryOf(section, kidsOf.get(section) ?? [])] as const));
  const loose = kidsOf.get(undefined) ?? [];
  const clusters = clustersIn(loose.filter((component) => !isFrame(component)));
  const edges = comps.flatMap((connector) => {
    const { joinedIds } = connector;
    if (!connector.CONNECTOR || joinedIds?.length !== 2) return [];
    const [from = '', to = ''] = joinedIds.map((id) => edgeName(page, id));
    const text = textOf(connector, 80);
    return [{ cid: connector.cid, from, to, ...(text && { text }) }];
  });
  const outline = [
    ...listKids(loose, '', '', entries),
    ...edges.slice(0, 60).map(({ from, to, text }) => `${from} → ${to}${text ? `: ${quoted(text)}` : ''}`),
    ...(edges.length > 60 ? [`… +${edges.length - 60} more`] : []),
  ];
  return { sections: [...entries.values()].map(({ rec }) => rec), clusters, edges, outline: outline.join('\n') };
}

function entryOf(section: QZ_Component, kids: readonly QZ_Component[]): Entry {
  const title = displayTitleOf(section);
  const heading = title ? undefined : headingOf(kids, uprightBox(section));
  const childTypes: Record<string, number> = {};
  for (const kid of kids) childTypes[kindTitleOf(kid)] = (childTypes[kindTitleOf(kid)] ?? 0) + 1;
  return { rec: { cid: section.cid, title, heading: heading ? wordsOf(heading) : '', headingCid: heading?.cid ?? '', childTypes }, kids };
}

/** The largest text at the top. A strict one is larger than all that lies below, and the only one of its size there. */
export function headingOf(members: readonly QZ_Component[], bounds: Box, isStrict = false): QZ_Component | undefined {
  const end = bounds.y + Math.max(80, bounds.height / 5);
  const texts = members.filter((each) => !isFrame(each) && !isDesign(each) && !each.CONNECTOR && textOf(each, 1));
  const [above, below] = [texts.filter(({ y }) => y <= end), texts.filter(({ y }) => y > end)];
  const [heading] = above
    .filter((each) => textOf(each, 121).length <= 120)
    .sort((one, other) => fontOf(other) - fontOf(one) || one.y - other.y || one.x - other.x);
  if (!heading || !isStrict) return heading;
  const isMatched = above.some((each) => each !== heading && fontOf(each) >= fontOf(heading));
  const largestBelow = Math.max(0, ...below.filter((each) => textOf(each, 121).length <= 120).map(fontOf));
  return isMatched || fontOf(heading) <= largestBelow ? undefined : heading;
}

const fontOf = (component: QZ_Component) => Number(Reflect.get(component, 'fontSize')) || 0;
const wordsOf = (component: QZ_Component) => textOf(component, 120).replace(/\s+/g, ' ');
const quoted = (text: string) => JSON.stringify(text.replace(/\s+/g, ' '));

function sectionLine({ rec: { title, heading, headingCid, childTypes }, kids }: Entry, indent: string, entries: Entries): string[] {
  const name = title ? quoted(title) : heading ? `${quoted(heading)} (heading read from a text inside it)` : '(untitled)';
  const counts = Object.entries(childTypes).map(([type, count]) => `${count} ${type}`);
  return [`${indent}Section ${name}: ${counts.join(', ') || 'empty'}`, ...listKids(kids, `${indent}  `, headingCid, entries)];
}

type Entries = ReadonlyMap<QZ_Component, Entry>;

function listKids(kids: readonly QZ_Component[], indent: string, skipCid: string, entries: Entries): string[] {
  const lines: string[] = [];
  let count = 0;
  const listed = kids.filter(({ cid }) => cid !== skipCid);
  for (const [index, kid] of listed.entries()) {
    const entry = entries.get(kid);
    if (entry) {
      lines.push(...sectionLine(entry, indent, entries));
      continue;
    }
    if (count === MAX_CHILD_LINES) {
      lines.push(`${indent}… +${listed.length - index} more`);
      break;
    }
    count++;
    const words = displayTitleOf(kid) || cut(textOf(kid, 81), 80);
    const isEmptyText = !words && 'text' in kid;
    lines.push(`${indent}- ${kindTitleOf(kid)}${words ? `: ${quoted(words)}` : isEmptyText ? ' (no text)' : ''}`);
  }
  return lines;
}

/** What a connector leads to: a component, or a group by the first of its members. */
function edgeName(page: QZ_Page, ref: string): string {
  const component = page.getComponentByCID(ref);
  if (component) return nameIn(component);
  const members = page.groupManager.getGroupByID(ref.replace(/^group:/, ''))?.components ?? [];
  return `group(${members.slice(0, 3).map(nameIn).join(', ')}${members.length > 3 ? ', …' : ''})`;
}

/** Three or more loose things beside each other, with what stands over them. */
function clustersIn(components: readonly QZ_Component[]) {
  const left = components.map((component) => ({ component, box: uprightBox(component) })).sort((one, other) => one.box.x - other.box.x);
  const clusters: QZ_Component[][] = [];
  const taken = new Set<number>();
  for (const start of left.keys()) {
    if (taken.has(start)) continue;
    const cluster = [start];
    taken.add(start);
    for (const index of cluster) {
      const { box } = left[index] as (typeof left)[number];
      for (const [other, { box: near }] of left.entries()) {
        if (near.x > box.x + box.width + closeness) break;
        if (taken.has(other) || !isClose(box, near)) continue;
        taken.add(other);
        cluster.push(other);
      }
    }
    if (cluster.length >= 3) clusters.push(cluster.map((index) => (left[index] as (typeof left)[number]).component));
  }
  return clusters.map((members) => {
    const heading = headingOf(members, boxAround(members.map(uprightBox)), true);
    return { cids: members.map(({ cid }) => cid), ...(heading && { heading: wordsOf(heading), headingCid: heading.cid }) };
  });
}

const isClose = (one: Box, other: Box) =>
  one.x <= other.x + other.width + closeness &&
  other.x <= one.x + one.width + closeness &&
  one.y <= other.y + other.height + closeness &&
  other.y <= one.y + one.height + closeness;
