/*
 * Turns edits into plain names, so that two edits can be compared without looking into their
 * kinds. A bare id stands for a whole component or page, an id with a field behind it for that
 * field alone. writesOf leaves changes within a page to writesOfChange, on which
 * withoutOverwritten and subjectsOf draw too, so a new spelling there changes what all three
 * answer. Nothing here keeps state.
 */
import type { Change, ChangeFields, CopiedItem } from '#contract/rooms/changes.ts';
import { knownToBring } from '../model/sharing/bringing.ts';
import { itemsIn, storedIn } from '../model/sharing/copied-items.ts';
import type { NewEdit } from './OwnEdits.ts';

/** The page fields that each command of the page tree writes. */
export const treeFields = {
  addPage: ['pageName', 'parentPage', 'folder', 'master', 'masterPage', 'navHide'],
  renamePage: ['pageName'],
  masterPage: ['masterPage', 'master'],
  navHide: ['navHide'],
  updatePageParent: ['parentPage'],
} as const;

/** Everything that an edit writes, by names of its own: two edits with a name in common meet. A whole component is named by its id. */
export function writesOf(edit: NewEdit): ReadonlySet<string> {
  if (edit.cmd === 'changesync') return new Set(writesOfChange(edit.changeobj));
  if (edit.cmd === 'bgsync') return new Set(['background']);
  if (edit.cmd === 'projectSize' || edit.cmd === 'pageSize') return new Set(['page size']);
  if (edit.cmd === 'projectSection') return new Set([`<${edit.section}>`]);
  if (edit.cmd === 'sidebarConceptBuilder') return new Set(Object.keys(edit.record).map((name) => `cb ${edit.record.cid} ${name}`));
  if (edit.cmd === 'replaced') return new Set();
  if (edit.cmd === 'delPage') return new Set([edit.eid]);
  // With a page p1, renaming writes "p1 pageName" and meets the adding of p1, which has that name
  // too. It does not meet the deletion, which writes the bare "p1"; adding does, as it has the
  // bare id besides.
  const fields = treeFields[edit.cmd].map((field) => `${edit.eid} ${field}`);
  return new Set(edit.cmd === 'addPage' ? [edit.eid, ...fields] : fields);
}

/** The change without what `isOverwritten`; nothing when nothing is left. */
export function withoutOverwritten(change: Change, isOverwritten: (name: string) => boolean): Change | undefined {
  if (change.type === 'removeComponents') return { ...change, cids: change.cids.filter((cid) => !isOverwritten(cid)) };
  if (change.type === 'updateGroup') {
    // The type and groupId are asked about as well, but groupFields puts neither into a name, so
    // names from writesOf leave them in place.
    const fields = Object.entries(change).filter(([name]) => !isOverwritten(`${change.groupId} ${name}`));
    return Object.fromEntries(fields) as Change;
  }
  if (change.type === 'undoChange') {
    const all = itemsIn(change.components);
    const items = all.flatMap((item): CopiedItem[] => {
      if (!('GROUP' in item)) return isOverwritten(cidOf(item.componentQueue[0]?.componentXML)) ? [] : [item];
      const fields = Object.entries(item).filter(([name]) => !isOverwritten(`${item.GROUPID} ${name}`));
      // An untouched group stays the same object, because the test for a whole change below
      // compares by identity.
      return [fields.length === Object.keys(item).length ? item : (Object.fromEntries(fields) as CopiedItem)];
    });
    const isWhole = items.length === all.length && items.every((item, index) => item === all[index]);
    return isWhole ? change : { ...change, components: JSON.stringify(items) };
  }
  // Removing a component writes its bare id, so a property asks about both "c1" and "c1 text". One
  // hit drops the whole change, while a change that has no names stays.
  const names = isProperty(change) ? [change.cid, ...writesOfChange(change)] : writesOfChange(change);
  return names.some(isOverwritten) ? undefined : change;
}

export const isProperty = (change: Change): change is Change<'propSingle' | 'propArray' | 'propObject'> => 'propName' in change;

/** The components that a change takes off its page. */
export const removedBy = (change: Change): readonly string[] =>
  change.type === 'removeComponents' ? change.cids : change.type === 'removeConnectorPath' ? [change.cid] : [];

/** The components that a change brings to its page. */
export function addedBy(change: ChangeFields['undoChange']): readonly string[] {
  return knownToBring(change)?.cids ?? storedIn(itemsIn(change.components)).map(cidOf);
}

/** The ids of the components and groups that a change is about. */
export function subjectsOf(change: Change): readonly string[] {
  if (change.type === 'undoChange') return addedBy(change);
  if (change.type === 'moveComponents') return change.places.map(([cid]) => cid);
  if (change.type === 'updateGroup') return [change.groupId];
  if ('cid' in change) return [change.cid];
  return 'gid' in change ? [change.gid] : writesOfChange(change).map((name) => name.replace(/ HIDE$/, ''));
}

function writesOfChange(change: Change): string[] {
  if (isProperty(change)) return [`${change.cid} ${change.propName}`];
  // This is also the name of a property ecoordinates of that component, so a move and such a
  // property change meet.
  if (change.type === 'moveComponents') return change.places.map(([cid]) => `${cid} ecoordinates`);
  if (change.type === 'removeComponents') return [...change.cids];
  if (change.type === 'removeConnectorPath') return [change.cid];
  if (change.type === 'updateGroup') return groupFields(change).map((name) => `${change.groupId} ${name}`);
  if (change.type === 'lockGroup' || change.type === 'unlockGroup') return [`${change.gid} locked`];
  if (change.type === 'linkGroup') return [`${change.gid} link`];
  // The node "qzgrp_7" gives "7 HIDE", spelled like a field HIDE of the group 7 in updateGroup.
  if (change.type === 'updateVisibility') return [`${change.nodeId.replace('qzgrp_', '')} HIDE`];
  if (change.type === 'updateProjectTitle') return ['title'];
  if (change.type !== 'undoChange') return [];
  const groups = (knownToBring(change)?.groups ?? itemsIn(change.components)).filter((item) => 'GROUP' in item);
  return [...addedBy(change), ...groups.flatMap((group) => groupFields(group).map((name) => `${group.GROUPID} ${name}`))];
}

const groupFields = (record: object) =>
  Object.keys(record).filter((name) => !['type', 'groupId', 'GROUP', 'GROUPOBJ', 'GROUPID'].includes(name));

function cidOf(componentXML = ''): string {
  // Takes the cid from the opening tag, in either kind of quotes; the back reference makes it end
  // with the one it began with. Without a match the id is empty.
  const [, , cid = ''] = /^\s*<component\b[^>]*?\scid=(["'])(.*?)\1/.exec(componentXML) ?? [];
  if (!cid.includes('&')) return cid;
  // In XML the id is escaped. The parser turns "a&amp;b" into "a&b", so that it can equal the bare
  // id in other changes.
  return new DOMParser().parseFromString(`<i id="${cid}">`, 'text/html').querySelector('i')?.id ?? '';
}
