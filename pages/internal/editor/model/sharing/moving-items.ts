import { isRecord } from '#contract/plain-data.ts';

/**
 * An entry of `mergedSets`: the items of all lists under this key may move from one of them to another, as cards do, and as the branches
 * of a tree, whose items hold such lists themselves. What is changed in one meanwhile goes along, and two who move one do not double it.
 */
export const movable = (key: string): string => `*${key}`;

export const movableKey = (sets: readonly string[] = []): string | undefined => sets.find((each) => each.startsWith('*'))?.slice(1);

type Item = Record<string, unknown>;
type Place = { readonly id: string; readonly isPlace: true };
const isPlace = (value: unknown): value is Place => isRecord(value) && value.isPlace === true;

/** The value with only ids in those lists, and the items beside it: so where an item lies and what it holds are merged apart. */
export function takeItemsOut(value: unknown, key: string): unknown {
  const items = new Map<string, unknown>();
  const takeOut = (list: readonly unknown[]): unknown[] =>
    list.map((item) => {
      if (!isRecord(item) || typeof item.id !== 'string' || items.has(item.id)) return item;
      items.set(item.id, item);
      items.set(item.id, withLists(item, key, takeOut));
      return { id: item.id, isPlace: true } satisfies Place;
    });
  const places = withLists(value, key, takeOut);
  return { places, items: Object.fromEntries(items) };
}

/**
 * Every item in one place, which all windows find alike: of two moves the later one counts, unless it would hang a branch from itself.
 * An item whose list was deleted by one who did not know of it goes back to where it lay `before`, or else to the nearest list around
 * the lost one, as `whole` has it for what is new.
 */
export function putItemsBack(apart: unknown, key: string, before: unknown, whole?: unknown): unknown {
  const { places, items } = apart as { places: unknown; items: Record<string, Item> };
  const left = new Map(Object.entries(items));
  const tops = holdersIn(places, key);
  const holders = [...tops, ...[...left.values()].flatMap((item) => holdersIn(item, key))];
  const lists = new Map(holders.map((holder) => [holder, [...(holder[key] as unknown[])]]));
  const homes = homesIn(before, key);
  let newHomes: typeof homes | undefined;

  // One holder for each item: of several the one that is new.
  const holderOf = new Map<string, Item>();
  for (const [holder, list] of lists)
    for (const place of list) {
      if (!isPlace(place) || !left.has(place.id)) continue;
      const other = holderOf.get(place.id);
      if (!other || other.id === homes.get(place.id)?.holder.id) holderOf.set(place.id, holder);
    }
  const withId = (id: unknown) => holders.find((holder) => holder.id === id);
  const isBeneath = (holder: Item, id: string) => {
    const seen = new Set<Item>(tops);
    for (let at: Item | undefined = holder; at && !seen.has(at); at = holderOf.get(String(at.id))) {
      if (at.id === id) return true;
      seen.add(at);
    }
    return false;
  };
  const moveTo = (id: string, holder: Item, index = Number.POSITIVE_INFINITY) => {
    holderOf.set(id, holder);
    lists.get(holder)?.splice(index, 0, { id, isPlace: true } satisfies Place);
  };
  const goHome = (id: string): boolean => {
    const home = homes.get(id);
    const holder = home && withId(home.holder.id);
    if (!home || !holder || holder === holderOf.get(id) || isBeneath(holder, id)) return false;
    moveTo(id, holder, home.index);
    return true;
  };
  const goAround = (id: string): void => {
    newHomes ??= homesIn(whole, key);
    const around = homes.has(id) ? homes : newHomes;
    let home = around.get(id)?.holder;
    for (const seen = new Set<Item>(); home && !seen.has(home); home = around.get(String(home.id))?.holder) {
      const holder = withId(home.id);
      if (holder && !isBeneath(holder, id)) {
        moveTo(id, holder);
        return;
      }
      seen.add(home);
    }
    if (tops[0]) moveTo(id, tops[0]);
  };
  for (const id of left.keys()) if (!holderOf.has(id) && !goHome(id)) goAround(id);
  for (const id of left.keys()) {
    const holder = holderOf.get(id);
    if (holder && isBeneath(holder, id) && homes.get(id)?.holder.id !== holder.id && !goHome(id)) goAround(id);
  }

  const putBack = (list: readonly unknown[], holder: Item): unknown[] =>
    (lists.get(holder) ?? list).flatMap((place) => {
      if (!isPlace(place)) return [place];
      const item = left.get(place.id);
      if (!item || holderOf.get(place.id) !== holder) return [];
      left.delete(place.id);
      return [withLists(item, key, putBack)];
    });
  return withLists(places, key, putBack);
}

/** The place of each item: the record that holds its list, and its index there. */
function homesIn(value: unknown, key: string): Map<string, { readonly holder: Item; readonly index: number }> {
  const homes = new Map<string, { holder: Item; index: number }>();
  const note = (list: readonly unknown[], holder: Item) => {
    for (const [index, item] of list.entries()) {
      if (!isRecord(item) || typeof item.id !== 'string' || homes.has(item.id)) continue;
      homes.set(item.id, { holder, index });
      withLists(item, key, note);
    }
    return list;
  };
  withLists(value, key, note);
  return homes;
}

/** The records with a list under this key, but for what lies in such lists. */
function holdersIn(value: unknown, key: string): Item[] {
  const holders: Item[] = [];
  withLists(value, key, (list, holder) => {
    holders.push(holder);
    return list;
  });
  return holders;
}

function withLists(value: unknown, key: string, replace: (list: readonly unknown[], holder: Item) => readonly unknown[]): unknown {
  if (Array.isArray(value)) return value.map((each) => withLists(each, key, replace));
  if (!isRecord(value)) return value;
  const inner = (name: string, each: unknown) =>
    name === key && Array.isArray(each) ? replace(each, value) : withLists(each, key, replace);
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, inner(name, each)]));
}
