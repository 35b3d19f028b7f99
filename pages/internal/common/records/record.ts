type Values = { readonly [name: string]: unknown };

/** A field that starts or is cast in its own way. Every other value in a table of fields is the first value itself, and is cast as it stands. */
export class Field<Value, Given = Value> {
  constructor(
    /** The first value, or what makes it anew for each record. */
    readonly first: Value | (() => Value),
    /** What `cast` makes of the value that the source gives, if it gives one. Without this, `cast` leaves the field alone. */
    readonly take?: (given: Given, source: Values) => Value,
  ) {}
}

/** A text that starts as null. */
export const nullText = null as string | null;

/** A list of its own for each record. */
export const list = <Item>(start = (): Item[] => []): Field<Item[]> => new Field(start, (given) => given);

/** A field that its users set: `cast` leaves it alone. */
export const own = <Value>(first: Value | (() => Value)): Field<Value> => new Field(first);

/**
 * The class of a record: its fields with their first values, then the values derived from them.
 * Derived values are computed on each read, are missing where that fails, and assigning one has no effect.
 */
export function record<Table extends object, Derivations extends Derive<Fields<Table>>>(
  table: Table,
  derivations: Derivations = {} as Derivations,
): new () => Fields<Table> & Derived<Derivations> & Castable<Table> {
  const fields = Object.entries(table).map(([name, value]) => ({ name, ...(value instanceof Field ? value : new Field(value, asGiven)) }));
  const firstValues = { ...Object.fromEntries(fields.map(({ name, first }) => [name, first])) };
  const made = fields.filter(({ first }) => typeof first === 'function');
  const cast = fields.flatMap(({ name, take }) => (take ? { name, take } : []));

  class Record {
    [name: string]: unknown;

    constructor() {
      const record = Object.setPrototypeOf({ ...firstValues }, new.target.prototype);
      for (const { name, first } of made) record[name] = first();
      // biome-ignore lint/correctness/noConstructorReturn: a spread makes a dashboard's thousands of records ten times as fast.
      return record;
    }

    cast(source: Values) {
      for (const { name, take } of cast) this[name] = take(source[name], source);
      return this;
    }
  }
  for (const [name, derive] of Object.entries<(record: never) => unknown>(derivations)) {
    Object.defineProperty(Record.prototype, name, {
      get(this: never) {
        try {
          return derive(this);
        } catch (error) {
          // A record with values of foreign types must not take a whole list down.
          console.error(`${name} cannot be read`, error);
        }
      },
      set() {},
    });
  }
  return Record as never;
}

const asGiven = (given: unknown) => given;

type Fields<Table> = { -readonly [Name in keyof Table]: Table[Name] extends Field<infer Value, never> ? Value : Table[Name] };
type Derive<Fields> = { readonly [name: string]: (record: Fields) => unknown };
type Derived<Derivations> = {
  readonly [Name in keyof Derivations]: Derivations[Name] extends (record: never) => infer Value ? Value : never;
};

interface Castable<Table> {
  /** Copies exactly the fields of the table; one that the source lacks is then missing here too. */
  cast(source: Source<Table>): this;
}
/** An answer of the service, a message, or another record. */
type Source<Table> = { [Name in keyof Table]?: Table[Name] extends Field<unknown, infer Given> ? Given : Table[Name] };
