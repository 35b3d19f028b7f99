import { isRecord } from '../../../../../contract/plain-data.ts';

/**
 * For `mergedSets`: the items of all lists under this key may move from one of them to another, as cards do. What is changed in
 * one meanwhile goes along, and two who move the same one do not double it.
 */
export const movable = (key: string): string => `*${key}`;

export const movableKey = (sets: readonly string[] = []): string | undefined => sets.find((each) => each.startsWith('*'))?.slice(1);

/** The value with only ids in those lists, and the items beside it: so where an item lies and what it holds are merged apart. */
export function takeItemsOut(value: unknown, key: string): unknown {
  const items = new Map<unknown, unknown>();
  const places = withLists(value, key, (item) => {
    if (!isRecord(item) || typeof item.id !== 'string' || items.has(item.id)) return [item];
    items.set(item.id, item);
    return [{ id: item.id, isPlace: true }];
  });
  return { places, items: Object.fromEntries(items) };
}

/** An item whose list was deleted by one who did not know of it goes back to where it lay `before`, or else into the first list. */
export function putItemsBack(apart: unknown, key: string, before: unknown): unknown {
  const { places, items } = apart as { places: unknown; items: object };
  const left = new Map<unknown, unknown>(Object.entries(items));
  const whole = withLists(places, key, (place) => {
    if (!isRecord(place) || !place.isPlace) return [place];
    const item = left.get(place.id);
    return left.delete(place.id) ? [item] : [];
  });
  for (const [id, item] of left) {
    const lists = listsIn(whole, key);
    const isItem = (each: unknown) => isRecord(each) && each.id === id;
    const home = listsIn(before, key).find(({ list }) => list.some(isItem));
    const same = lists.find((each) => each.id === home?.id);
    if (home && same) same.list.splice(home.list.findIndex(isItem), 0, item);
    else lists[0]?.list.push(item);
  }
  return whole;
}

/** The lists under this key, each with the id of the record that holds it. */
function listsIn(value: unknown, key: string): { readonly id: unknown; readonly list: unknown[] }[] {
  if (isRecord(value) && Array.isArray(value[key])) return [{ id: value.id, list: value[key] }];
  return isRecord(value) || Array.isArray(value) ? Object.values(value).flatMap((each) => listsIn(each, key)) : [];
}

function withLists(value: unknown, key: string, replace: (item: unknown) => unknown[]): unknown {
  if (Array.isArray(value)) return value.map((each) => withLists(each, key, replace));
  if (!isRecord(value)) return value;
  const inner = (name: string, each: unknown) =>
    name === key && Array.isArray(each) ? each.flatMap(replace) : withLists(each, key, replace);
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, inner(name, each)]));
}
