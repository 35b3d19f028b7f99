import type { CopiedItem } from '#contract/rooms/changes.ts';
import { isGroup, type Owner } from '../PropertyStore.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Group } from '../QZ_Group.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { frameMargin } from '../saved/copy-offset.ts';
import { openPage, services } from '../services.ts';
import { QZ_PositionUndo } from '../undo/QZ_PositionUndo.ts';
import { QZ_PropUndo } from '../undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '../undo/QZ_UndoDAO.ts';
import { bringing } from './bringing.ts';

/** Tells co-editors what the page is like after a step: what is gone, what is new, what lies elsewhere, then what has other values. */
export function shareStep(entries: readonly QZ_UndoDAO[]): void {
  const { rtc } = services();
  const page = openPage();
  if (!rtc || !page) return;
  const before = placesBefore(entries);
  const gone = [...before].filter(([{ onPage }, index]) => !onPage && index >= 0).map(([component]) => component);
  for (const { cid, CONNECTOR } of gone) if (CONNECTOR) rtc.changeSync({ type: 'removeConnectorPath', cid }, page);
  const cids = gone.flatMap(({ cid, CONNECTOR }) => (CONNECTOR ? [] : cid));
  if (cids.length > 0) rtc.changeSync({ type: 'removeComponents', cids }, page);

  const places = placesNow(page, before);
  const added = places.flatMap(([component]) => (before.get(component) === -1 ? component : []));
  const groups = [...enteredGroups(page, entries, added)];
  // The other side puts new components into the group named here, so it may only be one that is copied with them.
  const currentGroupEdit = groups.find(({ GROUPID }) => GROUPID === services().editorController?.currentGroupEdit)?.GROUPID ?? null;
  const scripts = kindsNewTo(page, added).map((kind) => `${kind}?v=5`);
  if (scripts.length > 0) rtc.changeSync({ type: 'loadScripts', scripts }, page);
  if (groups.length + added.length > 0) rtc.changeSync(bringing(groups.map(copyGroup), added, currentGroupEdit), page);
  const areAllOnTop = places.length === added.length && places[0]?.[1] === page.childComponents.size() - added.length;
  if (places.length > 0 && !areAllOnTop) {
    rtc.changeSync({ type: 'restackComponents', places: places.map(([{ cid }, index]) => [cid, index]) }, page);
  }

  const moved: QZ_Component[] = [];
  const written = entries.filter((entry) => entry instanceof QZ_PropUndo);
  const areManyMoved = written.filter(isMove).length > few;
  for (const entry of written) {
    const { obj, name, val } = entry;
    if (!isGroup(obj) && (!obj.onPage || before.get(obj) === -1)) continue;
    if (areManyMoved && isMove(entry) && !isGroup(obj)) moved.push(obj);
    else obj.e2xml.share(name, val);
  }
  shareMoves(rtc, page, moved);
  for (const entry of entries) {
    if (entry instanceof QZ_PropUndo && isGroup(entry.obj) && entry.name === 'symbolid' && !entry.obj.symbolid)
      rtc.changeSync({ type: 'removeSymbols', gid: entry.obj.GROUPID, sid: String(entry.val), repeats: true }, page);
  }
}

/** Up to so many components, each move is a record of its own. */
const few = 100;
/** What one record holds at most: it is written and sent between two frames. */
const atOnce = 2000;

const isMove = ({ name }: QZ_PropUndo) => name === 'ecoordinates';

function shareMoves(rtc: NonNullable<ReturnType<typeof services>['rtc']>, page: QZ_Page, moved: readonly QZ_Component[]): void {
  const places = moved.flatMap(({ cid, eid, ecoordinates, GENONLY }) => (GENONLY ? [] : [[cid, eid, ecoordinates] as const]));
  for (let start = 0; start < places.length; start += atOnce) {
    rtc.changeSync({ type: 'moveComponents', places: places.slice(start, start + atOnce) }, page);
  }
}

/** Tells co-editors where the frame of a group or a section lies after a move, or with `isReset` that a change of theirs has ended it. */
export function shareGroupMove(moved: Owner, isReset: boolean): void {
  const [gid, box] = [moved.GROUPID, isGroup(moved) ? moved.box : moved];
  const page = openPage();
  const transform = {
    x: box.x - frameMargin,
    y: box.y - frameMargin,
    width: box.width + 2 * frameMargin,
    height: box.height + 2 * frameMargin,
  };
  if (page)
    services().rtc?.changeSync(isReset ? { type: 'resetSelectors', gid } : { type: 'moveGroup', gid, transform, repeats: true }, page);
}

/** The place that each component had before it was first moved; -1 for one that is new. */
function placesBefore(entries: readonly QZ_UndoDAO[]): Map<QZ_Component, number> {
  const moves = entries.filter((entry) => entry instanceof QZ_PositionUndo);
  return new Map(moves.toReversed().map(({ obj, index }) => [obj, index]));
}

/** The moved components that are still on the page with their places, the lowest first. */
function placesNow({ childComponents }: QZ_Page, moved: ReadonlyMap<QZ_Component, number>): [QZ_Component, number][] {
  if (moved.size === 0) return [];
  return [...childComponents.data.entries()].flatMap(([index, component]) => (moved.has(component) ? [[component, index]] : []));
}

/** Windows of other versions have the code only of what the page had when they opened it, and of what they are told to load. */
function kindsNewTo({ childComponents }: QZ_Page, added: readonly QZ_Component[]): string[] {
  const [own, kinds] = [new Set(added), new Set(added.map(({ NAME }) => NAME))];
  for (const component of childComponents.data) {
    if (kinds.size === 0) break;
    if (!own.has(component)) kinds.delete(component.NAME);
  }
  return [...kinds];
}

/** Groups that something has come into, with those around them: a co-editor who has just come may not know them. */
function enteredGroups({ groupManager }: QZ_Page, entries: readonly QZ_UndoDAO[], added: readonly QZ_Component[]): Set<QZ_Group> {
  const ids = new Set(added.map(({ GROUPID }) => GROUPID));
  for (const entry of entries) {
    if (entry instanceof QZ_PropUndo && (entry.name === 'GROUPID' || entry.name === 'parent')) ids.add(Reflect.get(entry.obj, entry.name));
  }
  return new Set([...ids].flatMap((gid) => groupManager.withParents(gid)));
}

const copyGroup = ({ GROUPID, symbolid, e2xml }: QZ_Group): CopiedItem => ({
  GROUP: true,
  GROUPOBJ: true,
  GROUPID,
  symbol: symbolid && true,
  ...e2xml.settings.properties,
});
