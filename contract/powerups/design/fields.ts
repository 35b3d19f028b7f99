import { clamp } from '../../clamp.ts';
import { cutText } from '../../cut-text.ts';
import { isRecord } from '../../plain-data.ts';

/** Reads one field of a stored object; `undefined` leaves it out. */
type Fields = Readonly<Record<string, (value: unknown) => unknown>>;

/** What a table of fields makes of an object: what may be missing is optional. */
export type FieldValues<Table extends Fields> = {
  -readonly [Name in keyof Table as undefined extends ReturnType<Table[Name]> ? never : Name]: ReturnType<Table[Name]>;
} & { -readonly [Name in keyof Table as undefined extends ReturnType<Table[Name]> ? Name : never]?: ReturnType<Table[Name]> };

/** A new object with only these fields. */
export function readFields<Table extends Fields>(table: Table, source: Readonly<Record<string, unknown>>): FieldValues<Table> {
  // A board reads thousands of elements when it opens.
  const fields: Record<string, unknown> = {};
  for (const name in table) {
    const value = table[name]?.(source[name]);
    if (value !== undefined) fields[name] = value;
  }
  return fields as FieldValues<Table>;
}

/** A finite number, or a text that converts to one. */
export function readNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Rounds a number, and never to -0, which JSON does not keep. */
export function rounded(number: number, digits = 2): number {
  const parts = digits === 2 ? 100 : 10 ** digits;
  return Math.round(number * parts) / parts + 0;
}

export const amount =
  (initial: number, least: number, most: number, digits = 2) =>
  (value: unknown): number =>
    rounded(clamp(readNumber(value) ?? initial, least, most), digits);

/** Reads a number that may be missing, and is left out when it has the value `unless`. */
export const someAmount =
  (least: number, most: number, unless?: number, digits = 2) =>
  (value: unknown): number | undefined => {
    const number = readNumber(value);
    const kept = number === undefined ? undefined : rounded(clamp(number, least, most), digits);
    return kept === unless ? undefined : kept;
  };

export const oneOf =
  <Key extends string>(keys: readonly Key[], initial: Key) =>
  (value: unknown): Key =>
    keys.find((key) => key === value) ?? initial;

export const someOf =
  <Key extends string>(keys: readonly Key[]) =>
  (value: unknown): Key | undefined =>
    keys.find((key) => key === value);

export const onlyTrue = (value: unknown): true | undefined => value === true || undefined;
/** What shows unless it says false. */
export const unlessFalse = (value: unknown): false | undefined => (value === false ? false : undefined);

export const textUpTo =
  (most: number) =>
  (value: unknown): string =>
    typeof value === 'string' ? cutText(value, most) : typeof value === 'number' ? String(value) : '';

/** Trimmed; a blank one is missing. */
export const someText =
  (most: number) =>
  (value: unknown): string | undefined =>
    typeof value === 'string' ? cutText(value.trim(), most).trimEnd() || undefined : undefined;

/** The name of a thing in one of our tables, perhaps of a later version. */
export const slugOr =
  (initial: string) =>
  (value: unknown): string =>
    typeof value === 'string' && /^[a-z\d]+(?:-[a-z\d]+)*$/i.test(value) && value.length <= 64 ? value : initial;

export const someSlug = (value: unknown): string | undefined => slugOr('')(value) || undefined;

export const part =
  <Table extends Fields>(table: Table) =>
  (value: unknown): FieldValues<Table> | undefined =>
    isRecord(value) ? readFields(table, value) : undefined;

/** Items that cannot be read are left out. */
export const listUpTo =
  <Item>(read: (value: unknown) => Item | undefined, most: number) =>
  (value: unknown): Item[] =>
    (Array.isArray(value) ? value : [])
      .map(read)
      .filter((item) => item !== undefined)
      .slice(0, most);

export const someList =
  <Item>(read: (value: unknown) => Item | undefined, most: number) =>
  (value: unknown): Item[] | undefined => {
    const items = listUpTo(read, most)(value);
    return items.length > 0 ? items : undefined;
  };
