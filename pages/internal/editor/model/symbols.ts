import { boxAround } from './box-around.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import type { QZ_Page } from './QZ_Page.ts';
import { type Copy, writeLibrary } from './saved/copy-document.ts';
import { renewReferences } from './saved/new-ids.ts';
import { unusedID } from './saved/page-element.ts';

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

/** Gives the instances of a symbol on a page, or one of them, what its master holds now. Each keeps its place. */
export function updateInstances(symbolid: string, master: Copy, page: QZ_Page, instances = page.groupManager.groups): void {
  for (const group of instances) if (group.symbolid === symbolid) updateInstance(group, master.createComponents(), page);
}

function updateInstance({ GROUPID, symbolid, components }: QZ_Group, masters: readonly QZ_Component[], page: QZ_Page): void {
  const members = new Map(components.filter(({ symbol }) => symbol === symbolid).map((member) => [member.symbolcid, member]));
  if (members.size === 0 || masters.length === 0) return;
  const [place, origin] = [boxAround([...members.values()]), boxAround(masters)];
  // In every window that updates the page by itself a new member has the same id.
  const isTaken = (id: string) => page.getComponentByID(id) !== null || page.getComponentByCID(id) !== null;
  const ids = new Map(masters.map(({ cid }) => [cid, members.get(cid)?.cid ?? unusedID(`${GROUPID}-${cid}`, isTaken)]));
  for (const master of masters) {
    const member = members.get(master.cid);
    if (member && master.GROUPID) ids.set(master.GROUPID, member.GROUPID);
  }
  for (const master of masters) {
    const { cid } = master;
    // A connector joins the shapes of its own instance.
    renewReferences(master, ids);
    master.moveBy(place.x - origin.x, place.y - origin.y);
    const member = members.get(cid);
    members.delete(cid);
    const id = ids.get(cid) as string;
    const belonging = { GROUPID, symbol: symbolid, symbolcid: cid };
    if (member) follow(member, master);
    else page.addComponent(Object.assign(master, { eid: id, cid: id, lid: '', ...belonging }));
  }
  for (const { eid } of members.values()) page.removeComponent(eid);
}

/** Takes over all that is stored of a master but which group and symbol it belongs to. */
function follow(member: QZ_Component, { e2xml }: QZ_Component): void {
  const { GROUPID, symbol, symbolcid, ...values } = e2xml.settings.properties;
  const own = member.ownInInstance?.() ?? [];
  for (const [name, value] of Object.entries(values)) if (!own.includes(name)) member.e2xml.write(name, value);
}
