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
  const others = [...present].filter(([name, current]) => before.has(name) && before.get(name) !== current);
  // What a kind makes of an answer depends on what it holds: what others have deleted since would come back as something new.
  for (const [name] of others) Reflect.set(component, name, before.get(name));
  change();
  for (const [name, current] of others) {
    const [base = '', changed] = [before.get(name), String(Reflect.get(component, name))];
    Reflect.set(component, name, changed === base ? current : mergeProperty(component, name, base, changed, current));
  }
}
