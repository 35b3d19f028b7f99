import type { QZ_Component } from '../model/QZ_Component.ts';
import { isMerged, mergeProperty } from '../model/sharing/merge.ts';

/** The texts that several people may write in a component, by the names of its properties. */
export type Texts = ReadonlyMap<string, string>;

export const textsOf = (component: QZ_Component): Texts =>
  new Map(
    Object.keys(component.defaults).flatMap((name) => (isMerged(component, name) ? [[name, String(Reflect.get(component, name))]] : [])),
  );

/** Lets `change` write what was made of the texts `before`. What people have written in them since then stays. */
export function changeTexts(component: QZ_Component, before: Texts, change: () => void): void {
  const present = textsOf(component);
  change();
  for (const [name, changed] of textsOf(component)) {
    const [base = '', current = ''] = [before.get(name), present.get(name)];
    if (current !== base && changed !== current) Reflect.set(component, name, mergeProperty(component, name, base, changed, current));
  }
}
