/*
 * Carries a co-editor's change into the model of a page. `applyChange` puts it behind the changes
 * of the same page that still wait, has `spellOut` turn it into single changes and hands these to
 * the entry of `appliers` for their type. Values of components go through `applyProperty`, fields
 * of groups through `setKnown`, and arriving components through `create`, which may have to wait
 * for code. A type without an entry does nothing.
 */
import type { Change, ChangeFields, CopiedItem } from '#contract/rooms/changes.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { createComponent, loadKinds, removeOffsets } from '../saved/load-page.ts';
import { parseMarkup } from '../saved/markup.ts';
import { heldSize, toFormOf } from '../values.ts';
import { itemsIn, storedIn, takeMade } from './copied-items.ts';
import { actOf, isMerged, valueAfter } from './merge.ts';
import { spellOut } from './spell-out.ts';

type Appliers = { [Type in keyof ChangeFields]?: (page: QZ_Page, change: Change<Type>) => void | Promise<void> };

const applyProperty = (page: QZ_Page, change: Change<'propSingle' | 'propArray' | 'propObject'>) => {
  const { eid, cid, propName } = change;
  if (typeof propName !== 'string') throw new TypeError('The name of a property is no text');
  const component = page.getComponentByCID(cid) ?? page.getComponentByID(eid);
  if (!component) page.connections.moveLost(cid, propName, change.propValue);
  // A change for which `actOf` finds an act counts only for merged properties; elsewhere the value
  // stays as it is.
  if (!component || (actOf(change) && !isMerged(component, propName))) return;
  // A merged value is worked out from what the component holds now, so that edits made meanwhile
  // are kept; any other value is replaced whole.
  const given = isMerged(component, propName)
    ? valueAfter(component, change, component.e2xml.settings.properties[propName])
    : change.propValue;
  const value = toFormOf(Reflect.get(component.defaults, propName), given);
  if (value === undefined) return;
  component.e2xml.setProperty(propName, propName === 'esize' ? heldSize(value, component) : value);
  if (!change.isFollowed) component.followEdit?.(new Set([propName]));
};

/** How a co-editor's change reaches the model: with no undo entry, and without being sent on. A new type of change adds a line. */
const appliers: Appliers = {
  propSingle: applyProperty,
  propArray: applyProperty,
  propObject: applyProperty,
  updateGroup: (page, { groupId, ...fields }) => setKnown(page, groupId, fields),
  lockGroup: (page, { gid }) => setKnown(page, gid, { locked: true }),
  unlockGroup: (page, { gid }) => setKnown(page, gid, { locked: false }),
  // The `nodeId` 'qzgrp_7' stands for the group '7'.
  updateVisibility: (page, { nodeId, shide }) => setKnown(page, nodeId.replace('qzgrp_', ''), { HIDE: shide }),
  linkGroup: (page, { gid, component }) => setKnown(page, gid, { link: component.link }),
  removeComponents: (page, { cids }) => {
    for (const cid of cids) page.removeComponent(page.getComponentByCID(cid)?.eid ?? '');
  },
  removeConnectorPath: (page, { cid }) => page.removeComponent(page.getComponentByCID(cid)?.eid ?? ''),
  restackComponents: restack,
  undoChange: (page, { components, currentGroupEdit }) => create(page, itemsIn(components), currentGroupEdit ?? ''),
};

/** The last change of each page that is not applied yet. */
const waiting = new WeakMap<QZ_Page, Promise<void>>();

/** Changes are applied in the order in which they come, though a new component may first have to load its code. */
export function applyChange(page: QZ_Page, change: Change): Promise<void> {
  // `spellOut` runs inside `then`, so it sees the page as the changes before have left it.
  // `Object.hasOwn` keeps a type such as 'toString' from finding an inherited function.
  const applied = (waiting.get(page) ?? Promise.resolve()).then(async () => {
    for (const each of spellOut(page, change)) if (Object.hasOwn(appliers, each.type)) await appliers[each.type]?.(page, each as never);
  });
  // A failure reaches the caller, and does not keep the next change from being applied.
  waiting.set(
    page,
    applied.catch(() => {}),
  );
  return applied;
}

/**
 * Sets only what the group already has, and only to a value of the same `typeof`: where `locked`
 * is false, true is taken and the text 'true' is not.
 */
function setKnown({ groupManager }: QZ_Page, gid: string, fields: Readonly<Record<string, unknown>>): void {
  const { e2xml } = groupManager.ensureGroup(gid);
  const known = e2xml.settings.properties;
  for (const [name, value] of Object.entries(fields)) {
    if (Object.hasOwn(known, name) && typeof value === typeof known[name]) e2xml.setProperty(name, value);
  }
}

/**
 * With the order a, b, c, d and the place [c, 0], the others a, b, d are left and c goes in at 0:
 * c, a, b, d. Each index counts what was put in before it; components that the page lacks are
 * passed over.
 */
function restack(page: QZ_Page, { places }: ChangeFields['restackComponents']): void {
  const moved = new Map(places.map(([cid, index]) => [page.getComponentByCID(cid), index]));
  const order = page.childComponents.data.filter((component) => !moved.has(component));
  for (const [component, index] of moved) if (component) order.splice(index, 0, component);
  page.setOrder(order);
}

/** Copies that name no group lie in the group that was being edited, unless that is among the copies itself. */
async function create(page: QZ_Page, items: readonly CopiedItem[], edited: string): Promise<void> {
  // Kept from before the wait: if the page has another manager afterwards, it was unloaded
  // meanwhile and nothing may be placed.
  const { groupManager } = page;
  const stored = storedIn(items);
  const components = takeMade(stored) ?? (await make(stored));
  const isUnloaded = page.groupManager !== groupManager;
  if (isUnloaded) return;
  const groups = items.filter((item) => 'GROUP' in item);
  const around = groups.some(({ GROUPID }) => GROUPID === edited) ? '' : edited;
  for (const group of groups) setKnown(page, group.GROUPID, group.parent === '' ? { ...group, parent: around } : group);
  for (const component of components) {
    component.GROUPID ||= around;
    const old = page.getComponentByCID(component.cid);
    // A component with the same `cid` is replaced where it stood, so the index is read before the
    // old one gives up its place; a new one goes to the end.
    const index = old ? page.childComponents.getItemIndex(old) : page.childComponents.size();
    if (old) page.place(old, -1);
    page.place(component, index);
  }
}

async function make(stored: readonly string[]): Promise<readonly QZ_Component[]> {
  const root = parseMarkup(stored.join(''));
  await loadKinds(root);
  removeOffsets(root);
  return Array.from(root.children, createComponent);
}
