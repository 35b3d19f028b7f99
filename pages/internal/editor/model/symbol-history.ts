import { hash } from '#contract/hash.ts';
import { isRecord } from '#contract/plain-data.ts';
import { boxAround } from './box-around.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { type Copy, withHistory } from './saved/copy-document.ts';
import { createComponent } from './saved/load-page.ts';
import { parseMarkup } from './saved/markup.ts';
import { renewReferences } from './saved/new-ids.ts';

/** What a master once was. An instance that holds anything else was changed itself. */
export interface SymbolHistory {
  /** What the symbol was called one after the other, if it was renamed. The last name is the present one. */
  readonly names?: readonly string[];
  /** The short names of the values that were changed, by component and property. */
  readonly changed: Readonly<Record<string, readonly string[]>>;
  /** The components that the symbol did not begin with. */
  readonly added: readonly string[];
}

/** The text of a symbol's master that takes the place of `before`, with what that knew of its past and what changes now; `renamed` has its old and its new name. */
export function continueHistory(data: string, master: Copy, before: Copy, renamed: readonly string[] = []): string {
  const old = new Map(atOrigin(before.createComponents()).map((component) => [component.cid, component]));
  const changed = new Map(Object.entries(before.history?.changed ?? {}));
  const added = new Set(before.history?.added);
  for (const { cid, e2xml } of atOrigin(master.createComponents())) {
    const former = old.get(cid)?.e2xml.settings.properties;
    if (!former) added.add(cid);
    for (const [name, value] of Object.entries(former ?? {})) {
      const [key, known] = [`${cid} ${name}`, nameOf(value)];
      if (known !== nameOf(e2xml.settings.properties[name])) changed.set(key, [...new Set([...(changed.get(key) ?? []), known])]);
    }
  }
  const names = [...(before.history?.names ?? []), ...renamed];
  return withHistory(data, { changed: Object.fromEntries(changed), added: [...added], ...(names.length > 0 && { names }) });
}

/**
 * Finds the properties of an instance's member that its master once had like this. `place` is the corner of the instance, `ids` leads to
 * those of the master.
 */
export function formerProperties(
  member: QZ_Component,
  { changed }: SymbolHistory,
  place: { x: number; y: number },
  ids: Map<string, string>,
): string[] {
  const twin = createComponent(parseMarkup(member.e2xml.formXML()).firstElementChild as Element);
  twin.moveBy(-place.x, -place.y);
  renewReferences(twin, ids);
  const { properties } = twin.e2xml.settings;
  return Object.keys(properties).filter((name) => changed[`${member.symbolcid} ${name}`]?.includes(nameOf(properties[name])));
}

function atOrigin(components: QZ_Component[]): QZ_Component[] {
  const { x, y } = boxAround(components);
  for (const component of components) component.moveBy(-x, -y);
  return components;
}

/** Places are sums of fractions, and the order of keys says nothing. */
const nameOf = (value: unknown) =>
  hash(
    JSON.stringify(value ?? null, (_key, item: unknown) => {
      if (typeof item === 'number') return Math.round(item * 100) / 100;
      return isRecord(item) ? Object.fromEntries(Object.entries(item).sort(([one], [other]) => (one < other ? -1 : 1))) : item;
    }),
  );
