import { type Box, holds, overlapOf } from '#common/utils/geometry.ts';
import { outerBox, uprightBox } from './box-around.ts';
import { isGroup, isLocked, type Owner } from './PropertyStore.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import type { QZ_Page } from './QZ_Page.ts';

/**
 * All that moves when these items do, bottom first and each of it once: what lies in the frames and on the swimlanes among them, and the
 * comments and reactions on any of it.
 */
export function carriedWith(page: QZ_Page, items: readonly Owner[], marked = markedOn(page)): QZ_Component[] {
  const { groupManager, frames, childComponents } = page;
  const componentsOf = (some: readonly Owner[]) => groupManager.componentsOf(frames?.withContents(some) ?? some);
  const carried = new Set(componentsOf(items));
  for (const ground of carried) {
    if (ground.isUnderlay)
      for (const component of componentsOf(itemsOver(ground).filter((item) => liesOn(item, ground)))) carried.add(component);
  }
  withMarks(carried, marked);
  return childComponents.data.filter((component) => carried.has(component));
}

/** What moves with each item alone, bottom first. */
export function carriedWithEach(page: QZ_Page, items: readonly Owner[]): Map<Owner, readonly QZ_Component[]> {
  const marked = markedOn(page);
  const marks = new Map<QZ_Component, QZ_Component[]>();
  for (const [mark, ground] of marked) marks.set(ground, [...(marks.get(ground) ?? []), mark]);
  const levels = new Map(page.childComponents.data.map((component, level) => [component, level]));
  const levelOf = (component: QZ_Component) => levels.get(component) ?? 0;
  const carried = (item: Owner) => {
    const own = isGroup(item) ? item.components : [item];
    // Only these reach for what lies on them, which is sought on the whole page.
    if (own.some(({ SECTION, isUnderlay }) => SECTION || isUnderlay)) return carriedWith(page, [item], marked);
    const all = own.flatMap((component) => [component, ...(marks.get(component) ?? [])]);
    return all.sort((one, other) => levelOf(one) - levelOf(other));
  };
  return new Map(items.map((item) => [item, carried(item)]));
}

/** Adds the comments and reactions on these components. */
export function withMarks(components: Set<QZ_Component>, marked: ReadonlyMap<QZ_Component, QZ_Component>): Set<QZ_Component> {
  for (const [mark, ground] of marked) if (components.has(ground)) components.add(mark);
  return components;
}

/** The items but for the comments and reactions on others of them, which go along with those. */
export function withoutMarks(page: QZ_Page, items: readonly Owner[]): Owner[] {
  const marks = withMarks(new Set(page.groupManager.componentsOf(items.filter((item) => isGroup(item) || !item.tip))), markedOn(page));
  return items.filter((item) => isGroup(item) || !item.tip || !marks.has(item));
}

/** The group that a new component joins while `edited` is open. What marks something belongs to that, and to no group. */
export const groupForNew = ({ tip }: QZ_Component, edited: string): string => (tip ? '' : edited);

const liesOn = (item: Owner, ground: QZ_Component) => liesMostlyIn(outerBox(item), ground);

/** What lies higher than a component and can be moved by itself, wherever it lies. What marks something goes with that. */
export function itemsOver(ground: QZ_Component): Owner[] {
  const { onPage } = ground;
  const all = onPage?.childComponents.data ?? [];
  const own = rootGroupOf(ground);
  const above = all.slice(all.indexOf(ground) + 1).filter(({ CONNECTOR, GROUPID, tip }) => !CONNECTOR && (GROUPID || !tip));
  const items = [...new Set(above.map((each) => (rootGroupOf(each) === own ? each : (rootGroupOf(each) ?? each))))];
  return (onPage?.frames?.withoutContents(items) ?? items).filter((item) => !isLocked(item));
}

/** The comments and reactions of a page, each with the topmost component that its tip points at. Those in a group belong to that. */
export function markedOn({ childComponents: { data: all } }: QZ_Page): Map<QZ_Component, QZ_Component> {
  const marked = new Map<QZ_Component, QZ_Component>();
  // Once for all of them: a board has hundreds of comments and thousands of things.
  const grounds = all.map((other) => (other.CONNECTOR || other.isMark || !other.isShown ? undefined : uprightBox(other)));
  for (const [level, mark] of all.entries()) {
    const tip = mark.GROUPID ? undefined : mark.tip?.();
    if (!tip) continue;
    const point = { ...tip, width: 0, height: 0 };
    const ground = all[grounds.findLastIndex((box, index) => index < level && box && holds(box, point))];
    if (ground) marked.set(mark, ground);
  }
  return marked;
}

export const rootGroupOf = ({ GROUPID, onPage }: QZ_Component): QZ_Group | undefined =>
  GROUPID ? onPage?.groupManager.withParents(GROUPID).at(-1) : undefined;

/** Locked by itself, or with a group around it. */
export const isHeldFast = (component: QZ_Component): boolean =>
  isLocked(component) || component.onPage?.groupManager.withParents(component.GROUPID).some(isLocked) === true;

export const liesMostlyIn = (box: Box, frame: Readonly<Box>): boolean => 2 * overlapOf(box, frame) > (box.width || 1) * (box.height || 1);
