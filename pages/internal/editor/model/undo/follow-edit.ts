import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { uprightBox } from '../box-around.ts';
import { isGroup } from '../PropertyStore.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Group } from '../QZ_Group.ts';
import { openPage } from '../services.ts';
import { QZ_PositionUndo } from './QZ_PositionUndo.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Lets the components that these entries have changed change what follows from that, as a part of the same step. */
export function followEdit(entries: readonly QZ_UndoDAO[]): void {
  const changes = new Map<QZ_Component, Record<string, unknown>>();
  for (const entry of entries) {
    if (!(entry instanceof QZ_PropUndo) || isGroup(entry.obj) || !entry.obj.followEdit) continue;
    changes.set(entry.obj, { [entry.name]: entry.val, ...changes.get(entry.obj) });
  }
  // A component that this step has removed is left alone: a change to it now could not be undone.
  for (const [component, before] of changes) if (component.onPage) component.followEdit?.(new Set(Object.keys(before)), before);
}

/** Updates components after an undo: they may hold more than at that time, as others have added to them since. */
export function followReplay(entries: readonly QZ_UndoDAO[]): void {
  const isOfPlace = (entry: QZ_UndoDAO) => entry instanceof QZ_PropUndo && entry.name === 'ecoordinates';
  const changed = new Set(entries.flatMap((entry) => (entry.obj && !isGroup(entry.obj) && !isOfPlace(entry) ? entry.obj : [])));
  for (const component of changed) if (component.onPage && component.writtenByOthers > 0) component.followReplay?.();
}

/** Connectors to a group keep where it lay before something left it: should nothing stay in it, they end there. */
export function keepGroupEnds(entries: readonly QZ_UndoDAO[]): void {
  const page = openPage();
  const left = new Map<QZ_Group, QZ_Component[]>();
  for (const entry of entries) {
    if (!(entry instanceof QZ_PropUndo || entry instanceof QZ_PositionUndo)) continue;
    const { obj } = entry;
    if (!page || isGroup(obj)) continue;
    const isGone = entry instanceof QZ_PositionUndo && obj.onPage !== page;
    const gid = 'name' in entry && entry.name === 'GROUPID' ? String(entry.val) : isGone ? obj.GROUPID : '';
    for (const group of page.groupManager.withParents(gid)) left.set(group, [...(left.get(group) ?? []), obj]);
  }
  for (const [group, members] of left) page?.connections.leaveGroup(group, members);
}

/** Frames take in what was moved into them, and those that stack do so again where something has come, gone or changed. */
export function restackAfter(entries: readonly QZ_UndoDAO[]): void {
  const page = openPage();
  const frames = page?.childComponents.data.some(({ SECTION }) => SECTION) ? page.frames : null;
  const ways = frames ? differences(entries, 'ecoordinates') : new Map<QZ_Component, Box>();
  const boxesOf = (entry: QZ_UndoDAO) => {
    if (entry instanceof QZ_PositionUndo) return [uprightBox(entry.obj)];
    if (!(entry instanceof QZ_PropUndo) || isGroup(entry.obj)) return [];
    const box = uprightBox(entry.obj);
    const way = entry.name === 'ecoordinates' && ways.get(entry.obj);
    return way ? [box, { ...box, x: box.x - way.x, y: box.y - way.y }] : [box];
  };
  frames?.takeIn(ways, differences(entries, 'esize'));
  layOnTop(new Set(entries.flatMap(movedSheet)));
  frames?.restackAt(entries.flatMap(boxesOf));
}

/** How far each component has come, or how much it has grown. As it is stored: some kinds reckon their box from another point. */
function differences(entries: readonly QZ_UndoDAO[], name: 'ecoordinates' | 'esize'): Map<QZ_Component, Box> {
  const found = new Map<QZ_Component, Box>();
  for (const entry of entries) {
    if (!(entry instanceof QZ_PropUndo) || isGroup(entry.obj) || entry.name !== name) continue;
    const [old, now] = [entry.val, entry.obj.e2xml.settings.properties[name]] as [Partial<Box>, Partial<Box>];
    const by = (side: keyof Box) => (now[side] ?? 0) - (old[side] ?? 0);
    found.set(entry.obj, { x: by('x'), y: by('y'), width: by('width'), height: by('height') });
  }
  return found;
}

const movedSheet = (entry: QZ_UndoDAO) =>
  entry instanceof QZ_PropUndo && entry.name === 'ecoordinates' && !isGroup(entry.obj) && entry.obj.isSheet && !entry.obj.GROUPID
    ? entry.obj
    : [];

/** Sheets that were moved come above those on which they lie now, and keep their order. */
function layOnTop(moved: ReadonlySet<QZ_Component>): void {
  const page = openPage();
  const all = page && moved.size > 0 ? page.childComponents.data.filter(({ isSheet }) => isSheet) : [];
  const level = (component: QZ_Component) => page?.childComponents.getItemIndex(component) ?? -1;
  /** The sheets that were not moved, and those that have come higher by now: each of the others lies above them. */
  const grounds = all.filter((sheet) => !moved.has(sheet));
  for (const sheet of all.filter((each) => moved.has(each))) {
    const beneath = grounds.filter(({ outerBox }) => areOverlapping(sheet.outerBox, outerBox));
    const top = Math.max(-1, ...beneath.map(level));
    if (top === -1 || top < level(sheet)) continue;
    page?.place(sheet, top);
    grounds.push(sheet);
  }
}
