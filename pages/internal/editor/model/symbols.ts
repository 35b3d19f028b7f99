import { boxAround } from './box-around.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import type { QZ_Page } from './QZ_Page.ts';
import { keepRoomForWords } from './room-for-words.ts';
import { type Copy, writeLibrary } from './saved/copy-document.ts';
import { renewReferences } from './saved/new-ids.ts';
import { unusedID } from './saved/page-element.ts';
import { formerProperties, type SymbolHistory } from './symbol-history.ts';

/** Makes a group the first instance of a new symbol. Returns the symbol's master, which the project's library keeps under that id. */
export function formSymbol(group: QZ_Group, symbolid: string, page: QZ_Page): string {
  detachSymbol(group);
  const master = writeLibrary([group], page);
  group.symbolid = symbolid;
  for (const component of group.components) Object.assign(component, { symbol: symbolid, symbolcid: component.cid });
  return master;
}

/** Makes an instance, with all groups in it, an ordinary group again. */
export function detachSymbol(group: QZ_Group, symbolid = group.symbolid): void {
  const { GROUPID, manager } = group;
  for (const each of manager.groups) if (each === group || manager.isChildGroup(GROUPID, each.GROUPID)) each.symbolid = '';
  for (const component of group.components) if (component.symbol === symbolid) Object.assign(component, { symbol: '', symbolcid: '' });
}

/**
 * Gives the instances of a symbol on a page what has changed in its master. Each keeps its place, and all that it has of its own. A
 * master that another version of the editor has saved does not say what it once was: then all of it counts as changed.
 */
export function updateInstances(symbolid: string, master: Copy, page: QZ_Page): void {
  const { history } = master;
  for (const group of page.groupManager.groups.filter((each) => each.symbolid === symbolid)) {
    updateInstance(group, master, page, history);
    if (history?.names?.includes(group.groupname)) group.groupname = history.names.at(-1) ?? '';
  }
}

/** Makes an instance what its master is now, where it stands. */
export const resetInstance = (group: QZ_Group, master: Copy, page: QZ_Page): void => updateInstance(group, master, page);

function updateInstance({ GROUPID, symbolid, components }: QZ_Group, master: Copy, page: QZ_Page, history?: SymbolHistory): void {
  const masters = master.createComponents();
  const members = new Map(components.filter(({ symbol }) => symbol === symbolid).map((member) => [member.symbolcid, member]));
  if (members.size === 0 || masters.length === 0) return;
  const [place, origin] = [boxAround([...members.values()]), boxAround(masters)];
  // In every window that updates the page by itself a new member has the same id.
  const isTaken = (id: string) => page.getComponentByID(id) !== null || page.getComponentByCID(id) !== null;
  const ids = new Map(masters.map(({ cid }) => [cid, members.get(cid)?.cid ?? unusedID(`${GROUPID}-${cid}`, isTaken)]));
  for (const { cid, GROUPID: gid } of masters) {
    const member = members.get(cid);
    if (member && gid) ids.set(gid, member.GROUPID);
  }
  const idsOfMaster = new Map([...ids].map(([old, id]) => [id, old]));
  for (const component of masters) {
    const { cid } = component;
    // A connector joins the shapes of its own instance.
    renewReferences(component, ids);
    component.moveBy(place.x - origin.x, place.y - origin.y);
    const member = members.get(cid);
    members.delete(cid);
    const id = ids.get(cid) as string;
    const belonging = { GROUPID, symbol: symbolid, symbolcid: cid };
    if (member) follow(member, component, history && formerProperties(member, history, place, idsOfMaster));
    // One that was always there has been deleted in this instance.
    else if (!history || history.added.includes(cid))
      page.addComponent(Object.assign(component, { eid: id, cid: id, lid: '', ...belonging }));
  }
  for (const { eid } of members.values()) page.removeComponent(eid);
}

/** A component with words in letters of its own. */
export interface Lettered {
  readonly fontSize?: number;
  readonly wordsWidth?: number;
  /**
   * Called when the symbol has given words of the component's own another letter size. All windows do this for themselves and come to the
   * same, also where the page does not show: nothing can be measured.
   */
  followLetters?(sizeBefore: number): void;
}

/** Takes over what is stored of a master, or only some of it, but never which group and symbol it belongs to. */
function follow(member: QZ_Component & Lettered, master: QZ_Component, names = Object.keys(master.e2xml.settings.properties)): void {
  const own = ['GROUPID', 'symbol', 'symbolcid', ...(member.ownInInstance?.() ?? [])];
  const { fontSize: before } = member;
  const write = () => {
    for (const name of names) if (!own.includes(name)) member.e2xml.write(name, master.e2xml.settings.properties[name]);
  };
  if (member.growsWithText && member.wordsWidth !== member.width) {
    keepRoomForWords(member, master, write);
    return;
  }
  write();
  if (before && before !== member.fontSize && !names.includes('esize')) member.followLetters?.(before);
}
