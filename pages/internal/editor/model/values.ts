/** Whether two values are the same, lists and objects by their entries. */
export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other || Array.isArray(one) !== Array.isArray(other)) return false;
  const names = Object.keys(one);
  return names.every((name) => isSame(Reflect.get(one, name), Reflect.get(other, name))) && names.length === Object.keys(other).length;
}

/**
 * A value from outside in the form that its property has, or nothing when it cannot have that: components rely on it. `first` is
 * the first value of the property; one that the component does not know takes any value.
 */
export function toFormOf(first: unknown, value: unknown): unknown {
  if (value === undefined || first === undefined || first === null) return value;
  if (typeof first !== 'object') {
    const read = typeof first === typeof value || typeof value === 'object' ? value : readPlain(typeof first, String(value));
    // What is no number, or has no end, would have drawings go on for ever.
    const isFit = typeof read === typeof first && (typeof read !== 'number' || Number.isFinite(read));
    return isFit ? read : undefined;
  }
  if (typeof value !== 'object' || value === null || Array.isArray(first) !== Array.isArray(value)) return undefined;
  if (Array.isArray(value)) {
    const items = value.map((item) => toFormOf((first as unknown[])[0], item));
    return items.includes(undefined) ? undefined : items;
  }
  // An older version may not have had all of its entries. One that goes by position, such as an item's icon, was taken away.
  const named = Object.fromEntries(Object.entries(first).filter(([key]) => !/^\d+$/.test(key)));
  const known = Object.entries({ ...named, ...value }).map(([key, item]) => [key, toFormOf(Reflect.get(first, key), item)] as const);
  return known.some(([, item]) => item === undefined) ? undefined : Object.fromEntries(known);
}

/** In pixels. What is drawn stroke by stroke, or has a mark for each unit, would take minutes for a larger component. */
const longestSide = 100_000;
/** That of a document or a table, which is as long as its words: this is the book of 1500 pages. */
const longestContent = 1_000_000;

/** The size of a component as others have written it, which no window must draw larger than it can. */
export function heldSize(size: unknown, { growsWithContent }: { readonly growsWithContent?: boolean }): unknown {
  const { width, height } = Object(size);
  const longest = growsWithContent ? longestContent : longestSide;
  return width > longest || height > longest
    ? { ...Object(size), width: Math.min(width, longest), height: Math.min(height, longest) }
    : size;
}

/** The text, number or flag that a text stands for, or nothing when it is broken. */
export function readPlain(type: string, text: string): string | number | boolean | undefined {
  if (type === 'string') return text;
  if (type === 'boolean') return text === 'true' ? true : text === 'false' ? false : undefined;
  if (!['number', 'int', 'uint'].includes(type)) return undefined;
  return text.trim() === '' || (Number.isNaN(Number(text)) && text !== 'NaN') ? undefined : Number(text);
}
