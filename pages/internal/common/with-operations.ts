type AnyClass = abstract new (...args: never[]) => object;
type AllOf<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer All) => void ? All : never;

/** A class like `Base` that also has every operation of `topics`; a name defined twice throws at load. */
export function withOperations<Base extends AnyClass, Topics extends readonly object[]>(
  Base: Base,
  ...topics: Topics
): new (
  ...args: ConstructorParameters<Base>
) => InstanceType<Base> & AllOf<Topics[number]> {
  class Extended extends (Base as unknown as new () => object) {}
  for (const topic of topics) {
    for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(topic))) {
      if (name in Extended.prototype) throw new Error(`Two topics define the operation "${name}"`);
      Object.defineProperty(Extended.prototype, name, { ...property, enumerable: false });
    }
  }
  return Extended as never;
}
