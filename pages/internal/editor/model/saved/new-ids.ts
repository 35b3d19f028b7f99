import { guidGenerator } from '#common/utils/ids.ts';
import type { Owner } from '../PropertyStore.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { isSame } from '../values.ts';

/** New ids by those that the copied components and groups had. */
type NewIds = Map<string, string>;

/** A component that names things which the service stores. */
export interface NamesStored {
  /** Called for a copy whose property has new ids in it: those names stay as they were in `before`. */
  withStoredNames(property: string, before: string, renewed: string): string | undefined;
}

export function newIdFor(old: string, ids: NewIds): string {
  const id = guidGenerator();
  if (old && !ids.has(old)) ids.set(old, id);
  return id;
}

/** What was moved is known by its `cid` to others: who has read it, and who has resolved it. */
export function renewIds(component: QZ_Component, ids: NewIds, isMoved = false): void {
  component.eid = newIdFor(component.eid, ids);
  if (!isMoved) component.cid = newIdFor(component.cid, ids);
  if (component.lid) component.lid = newIdFor(component.lid, ids);
  component.renewOwnIds?.();
}

/** Renews the references in a copied item, such as those of a connector: they lead to the copies of what the original refers to. */
export function renewReferences(item: Owner & Partial<NamesStored>, ids: NewIds): void {
  const { e2xml } = item;
  for (const [name, value] of Object.entries(e2xml.settings.properties)) {
    const renewed = name === 'symbolcid' ? value : renew(value, ids);
    if (isSame(renewed, value)) continue;
    e2xml.setProperty(name, item.withStoredNames?.(name, String(value), String(renewed)) ?? renewed);
  }
}

/** Ids also stand within texts, such as JSON, which may be encoded: an id then follows on a "%22". Words that are shorter than an id stay. */
function renew(value: unknown, ids: NewIds): unknown {
  if (typeof value === 'string') return value.replace(/%[\dA-F]{2}|[\w-]{16,}/g, (word) => ids.get(word) ?? word);
  if (Array.isArray(value)) return value.map((item) => renew(item, ids));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, renew(item, ids)]));
}
