import type { PropertyStore } from './PropertyStore.ts';

/** A class like `Base` whose components also persist these properties, each readable and assignable as a field. */
export function withProperties<Base extends abstract new () => HasProperties, Groups extends readonly object[]>(
  Base: Base,
  ...groups: Groups
): abstract new () => InstanceType<Base> & Fields<AllOf<Groups[number]>> & { readonly defaults: AllOf<Groups[number]> } {
  abstract class Kind extends (Base as abstract new () => HasProperties) {}
  // Only a spread leaves an object that V8 copies fast; every new component is a copy.
  const defaults: object = { ...Base.prototype.defaults, ...Object.assign({}, ...groups) };
  Object.defineProperty(Kind.prototype, 'defaults', { value: defaults });
  for (const name of Object.keys(defaults)) {
    Object.defineProperty(Kind.prototype, name, {
      get(this: HasProperties) {
        return this.e2xml.settings.properties[name];
      },
      set(this: HasProperties, value: unknown) {
        this.e2xml.write(name, value);
      },
    });
  }
  return Kind as never;
}

interface HasProperties {
  readonly defaults: object;
  readonly e2xml: PropertyStore;
}

type AllOf<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer All) => void ? All : never;
/** A list or object is replaced, never changed in place: only so can an edit see and undo it. */
type Fields<Properties> = { [Name in keyof Properties]: Readonly<Properties[Name]> };
