/*
 * Puts items behind their predecessors, working through the records in order, since a later one
 * may refer to what an earlier one moved. A few records are spliced into `items` itself; more than
 * that go through a linked ring with a lookup by name and come back as a new array, so callers
 * must use the returned value.
 */
import type { Names, Placed } from './patch.ts';

interface Link {
  readonly item?: unknown;
  previous: Link;
  next: Link;
}

/** Puts new items and those that have moved, one after the other, behind the one that each came after. */
export function placeItems(items: unknown[], placed: readonly Placed[], namesOf: (item: unknown) => Names): unknown[] {
  if (placed.length > few) {
    const names = items.map(namesOf);
    const isPlain = (each: Names) => each.length === 1;
    // The lookup keeps one link per name, so a list in which two items share a name is spliced
    // instead.
    const haveOneName = names.every(isPlain) && new Set(names.flat()).size === items.length;
    if (haveOneName && placed.every((each) => isPlain(each.names))) return placeMany(items, names.flat(), placed);
  }
  const indexOf = (names: Names) => items.findIndex((item) => namesOf(item).some((name) => names.includes(name)));
  for (const { names, after, index, value } of placed) {
    const present = indexOf(names);
    const [item] = present < 0 ? [value] : items.splice(present, 1);
    // The search runs after the removal: a predecessor at 4 gives 5, a missing one gives 0 and so
    // falls back to `index`.
    if (item !== undefined) items.splice(indexOf(after) + 1 || index, 0, item);
  }
  return items;
}

const few = 20;

/** Of a table that somebody has sorted nearly all rows have moved: nobody looks through the others for each of them. */
function placeMany(items: readonly unknown[], names: readonly string[], placed: readonly Placed[]): unknown[] {
  const end = {} as Link;
  Object.assign(end, { previous: end, next: end });
  const links = new Map<string, Link>();
  const insert = (name: string, item: unknown, previous: Link) => {
    const link = { item, previous, next: previous.next };
    previous.next.previous = link;
    previous.next = link;
    links.set(name, link);
  };
  const linkAt = (index: number) => {
    let link = end;
    for (let left = index; left > 0 && link.next !== end; left--) link = link.next;
    return link;
  };
  for (const [index, name] of names.entries()) insert(name, items[index], end.previous);
  for (const { names, after, index, value } of placed) {
    const [name = ''] = names;
    const present = links.get(name);
    if (present) {
      present.previous.next = present.next;
      present.next.previous = present.previous;
      // Otherwise a row whose `after` names itself would be hung behind its own unlinked entry and
      // vanish from the result.
      links.delete(name);
    }
    const item = present ? present.item : value;
    if (item !== undefined) insert(name, item, after.map((each) => links.get(each)).find(Boolean) ?? linkAt(index));
  }
  const result: unknown[] = [];
  for (let { next } = end; next !== end; next = next.next) result.push(next.item);
  return result;
}
