import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { displayTitleOf } from '../../components/base/layers.ts';
import type { ConnectorAttachment } from '../../components/paths/attachment.ts';
import type { Frame } from '../../components/sections/Frame.ts';
import { isFrame } from '../../components/sections/holding.ts';
import { followGrowth, moveWithContents } from '../../components/sections/make-room.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { getConnectorSides } from '../../model/compact-form.ts';
import { isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { carriedWith, rootGroupOf } from '../../model/riding.ts';
import { editByAI } from '../own-edits.ts';
import { textOf } from './lines.ts';
import { nearest, shrunk } from './nearest.ts';
import { type PackForm, pack } from './pack.ts';
import { plainTextFromRich } from './plain-text.ts';
import { ancestorsOf, boardScan, normalised, type Scan } from './scan.ts';

/** A component by its `cid`, also with what the agent believes that it shows. */
export type ItemToArrange = string | { readonly cid: string; readonly name?: string | undefined };

export interface Arrangement {
  /** What is to lie together: a block for each. */
  readonly groups: readonly { readonly items: readonly ItemToArrange[]; readonly title?: string; readonly form?: PackForm }[];
}

/** What moves as one. */
interface Unit {
  readonly group: number;
  /** The component by which the unit was named. */
  readonly component: QZ_Component;
  readonly members: readonly QZ_Component[];
  readonly box: Box;
}

export interface ArrangeReply {
  readonly ok: boolean;
  /** How many items had the `cid` of another component than the one that shows their name. */
  readonly corrected: number;
  /** One component of each thing that lies in its new place, and of each that stays because it is locked or held. */
  readonly moved: readonly string[];
  readonly stays: readonly string[];
}

/** The distances between the things of a group, between groups, and around all of it. */
const [gap, groupGap, margin] = [20, 80, 40];
/** The height of a heading, with the room below it. */
const headingHeight = 44;

/**
 * Puts components together in tidy blocks, near where they are and where nothing else lies. What belongs to them comes along. All of it is
 * one undo step. `held` are components that somebody is working on. `screen` is what they should not leave: they never lie left of it or
 * above it.
 */
export function arrangeBoard(
  page: QZ_Page,
  { groups }: Arrangement,
  held: readonly QZ_Component[] = [],
  /** New texts for the titles of the groups; one that stands there from last time is taken instead. */
  headings: ReadonlyMap<string, QZ_Component> = new Map(),
  screen?: Box,
): ArrangeReply {
  const scan = boardScan(page);
  let corrected = 0;
  const resolved = groups.map(({ items }) =>
    items.flatMap((item) => {
      const { cid, name } = typeof item === 'string' ? { cid: item, name: '' } : item;
      const component = resolveItem(scan, page.getComponentByCID(cid), name);
      if (component && component.cid !== cid) corrected++;
      return component ?? [];
    }),
  );
  const asked = resolved.flatMap((components, group) => components.map((component) => ({ component, group })));
  const claimed = new Set<QZ_Component>();
  const stays: string[] = [];
  // Sections come first: what lies in them then comes along, also if it was named too.
  const units = [...asked.filter(({ component }) => isFrame(component)), ...asked].flatMap(({ component, group }): Unit | [] => {
    if (claimed.has(component) || component.CONNECTOR || stays.includes(component.cid)) return [];
    const item = rootGroupOf(component) ?? component;
    const members = membersOf(page, item).filter((member) => !claimed.has(member));
    if (isLocked(item) || isLocked(component) || members.some((member) => held.includes(member))) {
      stays.push(component.cid);
      return [];
    }
    for (const member of members) claimed.add(member);
    return { group, component, members, box: outerBox(item) };
  });
  if (units.length === 0) return { ok: false, corrected, moved: [], stays };
  const ground = groundOf(units, scan);
  const titles = groups.map(({ title = '' }) => {
    const known = title && scan.comps.find((each) => each.NAME === 'QZ_Text' && scan.parentOf(each) === ground && textOf(each) === title);
    return known || headings.get(title);
  });
  const [only, other] = groups;
  const grid = other || titles.some(Boolean) ? undefined : gridOf(units, only?.form);
  const { places, corners, ...size } =
    grid ??
    blockOf(
      units,
      new Set(titles.flatMap((title, group) => (title ? group : []))),
      groups.map(({ form }) => form),
      ground && ground.width - 2 * gap,
    );
  const origin = freePlace(scan, units, size, ground, titles, screen);
  const move = ({ members, box }: Unit, index: number) => {
    const { x, y } = places[index] as Point;
    const [dx, dy] = [Math.round(origin.x + x - box.x), Math.round(origin.y + y - box.y)];
    if (dx || dy) for (const member of members) member.moveBy(dx, dy);
  };
  const arrange = () => {
    const { children = [], contents = [] } = ground ?? {};
    const onEdge = ground ? scan.comps.filter((each) => standsOnEdge(each, ground, scan)) : [];
    const turnArrows = arrowsBetween(
      page,
      units.flatMap(({ members }) => members),
    );
    units.forEach(move);
    turnArrows();
    const placed = units.flatMap(({ members }) => members);
    for (const [group, corner] of corners) {
      const heading = titles[group];
      if (!heading) continue;
      heading.moveBy(Math.round(origin.x + corner.x - heading.x), Math.round(origin.y + corner.y - heading.y));
      if (!heading.onPage) page.addComponent(heading);
      placed.push(heading);
    }
    if (ground)
      hold(page, ground, { ...origin, ...size }, placed, { children: [...children, ...onEdge], contents: [...contents, ...onEdge] });
  };
  editByAI([units], arrange, { page });
  return { ok: true, corrected, moved: units.map(({ component }) => component.cid), stays };
}

/** An agent may have mixed up two ids: the one thing on the board that shows the name is meant. */
export function resolveItem(scan: Scan, component: QZ_Component | null, name = ''): QZ_Component | null {
  if (component && shows(component, name)) return component;
  const isMeant = (each: QZ_Component) => normalised(name) !== '' && !each.TRANSFORM && !scan.parentOf(each) && shows(each, name);
  const [only, other] = scan.comps.filter(isMeant);
  return only && !other ? only : component;
}

function shows(component: QZ_Component, name: string): boolean {
  const wanted = normalised(plainTextFromRich(name));
  return (
    !wanted ||
    [displayTitleOf(component), textOf(component, 200)]
      .map(normalised)
      .some((text) => text.startsWith(wanted) || (text.length >= 3 && wanted.startsWith(text)))
  );
}

/** The components of an item, with what lies in its groups and sections, and the connectors between these. */
export function membersOf(page: QZ_Page, item: Owner): QZ_Component[] {
  const { connections } = page;
  const components = carriedWith(page, [item]);
  return connections.movableOf([...new Set([...components, ...connections.between(components)])]);
}

interface Joined {
  startComp: ConnectorAttachment;
  endComp: ConnectorAttachment;
}

/** Arrows that leave and reach two things where these face each other do so again once they lie elsewhere: call the answer then. */
export function arrowsBetween(page: QZ_Page, components: readonly QZ_Component[]): () => void {
  const arrows = page.connections.between(components).flatMap((arrow) => {
    const { startComp, endComp } = arrow as QZ_Component & Joined;
    const [start, end] = [startComp, endComp].map(({ compid }) => page.getComponentByCID(compid));
    if (!start || !end) return [];
    const { fromSide, toSide } = getConnectorSides(start, end);
    return startComp.side === fromSide && endComp.side === toSide ? { arrow: arrow as QZ_Component & Joined, start, end } : [];
  });
  return () => {
    for (const { arrow, start, end } of arrows) {
      const { fromSide, toSide } = getConnectorSides(start, end);
      if (arrow.startComp.side !== fromSide) arrow.startComp = { ...arrow.startComp, side: fromSide };
      if (arrow.endComp.side !== toSide) arrow.endComp = { ...arrow.endComp, side: toSide };
    }
  };
}

/** What stands on the lower edge of a section lies beside it, but goes down with what is in it. */
function standsOnEdge(component: QZ_Component, section: QZ_Component, { parentOf }: Scan): boolean {
  const [box, around] = [outerBox(component), outerBox(section)];
  const isBeside = !component.CONNECTOR && parentOf(component) === parentOf(section) && areOverlapping(box, around);
  return isBeside && box.y > around.y && box.y + box.height > around.y + around.height;
}

/** A section grows with what is sorted in it. Whatever was in it below that makes way, and so does what lies below the section. */
function hold(
  page: QZ_Page,
  section: QZ_Component,
  block: Box,
  placed: readonly QZ_Component[],
  { children, contents }: Pick<Frame, 'children' | 'contents'>,
): void {
  const before = outerBox(section);
  const foot = block.y + block.height + gap;
  const staying = [
    ...new Set(children.filter((each) => !placed.includes(each) && !each.CONNECTOR).map((each) => rootGroupOf(each) ?? each)),
  ];
  const covered = staying.filter((item) => !isLocked(item) && areOverlapping(outerBox(item), block)).map((item) => outerBox(item).y);
  const from = Math.min(...covered);
  const below = staying.filter((item) => !isLocked(item) && outerBox(item).y >= from);
  if (covered.length > 0) moveWithContents(page, below, 'y', Math.round(foot - from));
  const { x, y, width, height } = boxAround([block, ...below.map(outerBox)]);
  const size = {
    width: Math.max(section.width, x + width + gap - section.x),
    height: Math.max(section.height, y + height + gap - section.y),
  };
  if (size.width === section.width && size.height === section.height) return;
  section.esize = size;
  followGrowth(page, section, before, [...contents, ...placed]);
}

/** The places of things of one size that stand close together in even rows and columns already: these only change their order there. */
function gridOf(units: readonly Unit[], form?: PackForm): ReturnType<typeof blockOf> | undefined {
  const boxes = units.map(({ box }) => box);
  const { x: left, y: top, width, height } = boxAround(boxes);
  const [first = { width: 0, height: 0 }] = boxes;
  const linesAt = (places: readonly number[]) => [...new Set(places.map(Math.round))].sort((one, next) => one - next);
  const [xs, ys] = [linesAt(boxes.map(({ x }) => x - left)), linesAt(boxes.map(({ y }) => y - top))];
  const isForm = !form || { row: ys.length === 1, column: xs.length === 1, block: Math.min(xs.length, ys.length) > 1 }[form];
  const isEven = (lines: readonly number[], size: number) => {
    const [, step = size] = lines;
    return step >= size && step <= size + groupGap && lines.every((line, index) => Math.abs(line - index * step) <= 1);
  };
  const places = boxes.map((_, index) => ({ x: xs[index % xs.length] ?? 0, y: ys[Math.floor(index / xs.length)] ?? Number.NaN }));
  const isTaken = ({ x, y }: Point) => boxes.some((box) => Math.round(box.x - left) === x && Math.round(box.y - top) === y);
  const isAlike = boxes.every((box) => Math.abs(box.width - first.width) + Math.abs(box.height - first.height) < 1);
  if (!isForm || !isAlike || !isEven(xs, first.width) || !isEven(ys, first.height) || !places.every(isTaken)) return undefined;
  return { places, width, height, corners: new Map() };
}

/** The place of each unit in a block of all groups, and the corner of each group: a heading stands there. */
function blockOf(units: readonly Unit[], titled: ReadonlySet<number>, forms: readonly (PackForm | undefined)[], room?: number) {
  const groups = [...new Set(units.map(({ group }) => group))].map((group) => units.filter((unit) => unit.group === group));
  const blocks = groups.map((members) => {
    const above = titled.has(members[0]?.group ?? -1) ? headingHeight : 0;
    const { height, ...packed } = pack(
      members.map(({ box }) => box),
      gap,
      forms[members[0]?.group ?? -1],
      room,
    );
    return { members, above, height: height + above, ...packed };
  });
  const whole = pack(blocks, groupGap, 'block', room);
  const places = new Map<Unit, Point>();
  const corners = new Map<number, Point>();
  for (const [index, { members, above, places: own }] of blocks.entries()) {
    const { x, y } = whole.places[index] as Point;
    corners.set(members[0]?.group ?? -1, { x, y });
    for (const [inner, unit] of members.entries()) places.set(unit, { x: x + (own[inner]?.x ?? 0), y: y + above + (own[inner]?.y ?? 0) });
  }
  return { width: whole.width, height: whole.height, corners, places: units.map((unit) => places.get(unit)) };
}

/** The section that all of them lie in. One that lines up its things would take them apart. */
function groundOf(units: readonly Unit[], { parentOf }: Scan): Frame | undefined {
  const parents = new Set(units.map(({ members: [first] }) => first && parentOf(first)));
  const [section] = parents.size === 1 ? (parents as Set<Frame | undefined>) : [];
  return section?.stackType === 'none' ? section : undefined;
}

/** Finds a place in their section, which grows where it lacks the room; or else on the board, as near as can be. */
function freePlace(
  scan: Scan,
  units: readonly Unit[],
  size: Pick<Box, 'width' | 'height'>,
  section: Frame | undefined,
  headings: readonly (QZ_Component | undefined)[],
  screen: Box | undefined,
): Point {
  const { x, y, ...room } = boxAround(units.map(({ box }) => box));
  const moving = new Set(units.flatMap(({ members }) => members));
  const staying = scan.comps.filter((each) => !moving.has(each) && !each.CONNECTOR && !headings.includes(each));
  const around = new Set(section && [section, ...ancestorsOf(section, scan)]);
  const others = staying.filter((each) => (section ? !around.has(each) : isFrame(each) || !scan.parentOf(each))).map(outerBox);
  // What is only put in order stays in line with its heading and its neighbours, however near these are.
  const isInside = size.width <= room.width + 1 && size.height <= room.height + 1;
  if (isInside && !others.some((each) => areOverlapping(each, { x, y, ...size }))) return { x, y };
  if (section) {
    const inner = shrunk(section.getClipRect(), gap);
    const place = nearest({ x, y }, size, others, gap, inner);
    if (place) return place;
    // What stands below them makes way.
    const isAbove = (each: QZ_Component) => scan.parentOf(each) === section && (isLocked(each) || outerBox(each).y < y);
    const above = staying.filter(isAbove).map(outerBox);
    return { x: inner.x, y: Math.max(inner.y, ...above.map((each) => each.y + each.height + gap)) };
  }
  const beyond = screen && { ...screen, width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY };
  return nearest({ x, y }, size, others, margin, screen) ?? nearest({ x, y }, size, others, margin, beyond) ?? { x, y };
}
