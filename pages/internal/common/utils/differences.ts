/** A stretch of a list that another one takes the place of; either may be empty. */
export interface Difference {
  readonly start: number;
  readonly end: number;
  /** The place in the changed list. */
  readonly from: number;
  readonly to: number;
}

/** The most changes that are told apart: with more, the whole rest counts as one. A limit of time would end differently on each machine. */
const mostChanges = 3000;

/** Most lists differ in fewer than so many items. For the others it pays to look first whether they have enough in common. */
const fewChanges = 200;

/** The fewest items to remove and add that make one list of the other, in their order. */
export function differences(before: readonly unknown[], after: readonly unknown[]): Difference[] {
  let [start, end, to] = [0, before.length, after.length];
  while (start < end && start < to && before[start] === after[start]) start++;
  while (end > start && to > start && before[end - 1] === after[to - 1]) {
    end--;
    to--;
  }
  if (start === end && start === to) return [];
  const steps = end === start || to === start ? undefined : stepsBetween(before.slice(start, end), after.slice(start, to));
  if (!steps) return [{ start, end, from: start, to }];
  const found: Difference[] = [];
  let [old, now] = [start, start];
  for (const [same, other] of [...steps, [end - start, to - start] as const]) {
    if (old < start + same || now < start + other) found.push({ start: old, end: start + same, from: now, to: start + other });
    [old, now] = [start + same + 1, start + other + 1];
  }
  return found;
}

/** The positions of what both lists have, along the way with the fewest changes; nothing when that takes too many. */
function stepsBetween(before: readonly unknown[], after: readonly unknown[]): (readonly [number, number])[] | undefined {
  const most = Math.min(before.length + after.length, mostChanges);
  // One that is so much longer takes more changes, whatever stands in it.
  if (Math.abs(before.length - after.length) > most) return undefined;
  // How far one comes on each diagonal, by the number of changes.
  const reached: Int32Array[] = [];
  let last = new Int32Array([0]);
  /** On a diagonal, coming from one of the two beside it. */
  const startOf = (changes: number, diagonal: number, known: Int32Array) =>
    Math.max(known[diagonal + changes] ?? -1, (known[diagonal + changes - 2] ?? -1) + 1);
  // The diagonals beyond these lead out of one of the lists, and never back.
  let [low, high] = [-most, most];
  for (let changes = 0; changes <= most; changes++) {
    if (changes === fewChanges) {
      const unshared = unsharedItems(before, after);
      if (unshared > most || unshared === before.length + after.length) return undefined;
    }
    const next = new Int32Array(2 * changes + 1).fill(-1);
    const isOdd = (diagonal: number) => (diagonal + changes) & 1;
    const [from, to] = [Math.max(-changes, low + isOdd(low)), Math.min(changes, high - isOdd(high))];
    for (let diagonal = from; diagonal <= to; diagonal += 2) {
      let place = changes === 0 ? 0 : startOf(changes, diagonal, last);
      while (place < before.length && place - diagonal < after.length && before[place] === after[place - diagonal]) place++;
      next[diagonal + changes] = place;
      if (place >= before.length && place - diagonal >= after.length) return wayBack([...reached, next], before.length, after.length);
      if (place > before.length) high = Math.min(high, diagonal - 1);
      if (place - diagonal > after.length) low = Math.max(low, diagonal + 1);
    }
    reached.push(next);
    last = next;
  }
  return undefined;

  function wayBack(all: readonly Int32Array[], length: number, otherLength: number): (readonly [number, number])[] {
    const steps: (readonly [number, number])[] = [];
    let place = length;
    let diagonal = length - otherLength;
    for (let changes = all.length - 1; changes >= 0; changes--) {
      const known = all[changes - 1] ?? new Int32Array([0]);
      const from = changes === 0 ? 0 : startOf(changes, diagonal, known);
      while (place > from) {
        place--;
        steps.push([place, place - diagonal]);
      }
      if (changes === 0) break;
      const isAdded = known[diagonal + changes] === from;
      diagonal += isAdded ? 1 : -1;
      place = isAdded ? from : from - 1;
    }
    return steps.reverse();
  }
}

/** How many items only one of the lists has: each of them is a change. */
function unsharedItems(before: readonly unknown[], after: readonly unknown[]): number {
  const [old, now] = [new Set(before), new Set(after)];
  return before.filter((item) => !now.has(item)).length + after.filter((item) => !old.has(item)).length;
}

/** The longest stretch whose items are compared with each other: in longer ones only the order counts. */
const mostPaired = 100;

/** Which items of a stretch are those of another one with other values: the most alike, in their order, and of the rest as many as possible. */
function pairsBetween(before: readonly unknown[], after: readonly unknown[]): [old: number, now: number][] {
  const [rows, columns] = [before.length, after.length];
  if (Math.max(rows, columns) > mostPaired || (rows === 1 && columns === 1))
    return Array.from({ length: Math.min(rows, columns) }, (_, index) => [index, index]);
  const best = Array.from({ length: rows + 1 }, () => new Int32Array(columns + 1));
  const at = (row: number, column: number) => best[row]?.[column] ?? 0;
  const paired = (row: number, column: number) => at(row + 1, column + 1) + 1 + 4 * alike(before[row], after[column]);
  for (let row = rows - 1; row >= 0; row--)
    for (let column = columns - 1; column >= 0; column--)
      (best[row] as Int32Array)[column] = Math.max(paired(row, column), at(row + 1, column), at(row, column + 1));
  const pairs: [number, number][] = [];
  for (let [row, column] = [0, 0]; row < rows && column < columns; ) {
    if (at(row, column) === paired(row, column)) pairs.push([row++, column++]);
    else if (at(row, column) === at(row + 1, column)) row++;
    else column++;
  }
  return pairs;
}

/** How much two rows have in common, or two texts: cells that are the same count more than those with the same words. Empty ones say nothing. */
function alike(one: unknown, other: unknown): number {
  if (Array.isArray(one) && Array.isArray(other)) return one.reduce((sum, cell, index) => sum + alike(cell, other[index]), 0);
  if (typeof one !== 'string' || typeof other !== 'string' || one === '') return 0;
  if (one === other) return 2;
  return one.split(' ').some((word) => word !== '' && other.includes(word)) ? 1 : 0;
}

/** The place of an item in a changed list. */
export interface Found {
  readonly place: number;
  /** The item has another position among those that have stayed. */
  readonly isMoved: boolean;
}

/**
 * What has become of each item of a list; nothing for one that has gone. One that is found elsewhere as it was has moved there. Of the
 * others, those that are most alike are the same with another value.
 */
export function findAgain(before: readonly unknown[], after: readonly unknown[]): (Found | undefined)[] {
  const found: (Found | undefined)[] = before.map(() => undefined);
  const [old, now] = [before, after].map((list) => list.map((item) => JSON.stringify(item) ?? '')) as [string[], string[]];
  const all = differences(...withoutBlanks(old, now));
  const [gone, come] = [
    onlyPlaces(
      all.flatMap(({ start, end }) => span(start, end)),
      old,
    ),
    onlyPlaces(
      all.flatMap(({ from, to }) => span(from, to)),
      now,
    ),
  ];
  const [one, other] = [new Set<number>(), new Set<number>()];
  for (const [item, place] of gone) {
    const next = come.get(item);
    if (place === undefined || next === undefined) continue;
    found[place] = { place: next, isMoved: true };
    one.add(place);
    other.add(next);
  }
  let [done, shift] = [0, 0];
  for (const { start, end, from, to } of [...all, { start: old.length, end: old.length, from: now.length, to: now.length }]) {
    for (; done < start; done++) found[done] = { place: done + shift, isMoved: false };
    const [left, right] = [span(start, end).filter((place) => !one.has(place)), span(from, to).filter((place) => !other.has(place))];
    const pairs = pairsBetween(
      left.map((place) => before[place]),
      right.map((place) => after[place]),
    );
    for (const [first, second] of pairs) found[left[first] as number] = { place: right[second] as number, isMoved: false };
    done = end;
    shift = to - end;
  }
  return found;
}

const blank = /^\[(?:"",?)*\]$/;

/** One blank row is like any other: where the lists differ it does not tell what lies around it. */
function withoutBlanks(old: readonly string[], now: readonly string[]): [string[], string[]] {
  const most = Math.min(old.length, now.length);
  let [start, end] = [0, 0];
  while (start < most && old[start] === now[start]) start++;
  while (end < most - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const named = (list: readonly string[], sign: string) =>
    list.map((item, place) => (place >= start && place < list.length - end && blank.test(item) ? `${sign}${place}` : item));
  return [named(old, 'old'), named(now, 'new')];
}

const span = (start: number, end: number) => Array.from({ length: end - start }, (_, index) => start + index);

/** The place of each item after others have changed the list; undefined for one that has gone. */
export const placesAfter = (before: readonly unknown[], after: readonly unknown[]): (number | undefined)[] =>
  findAgain(before, after).map((found) => found?.place);

/** The indices of the items that occur once among the given ones; undefined for the others. */
function onlyPlaces(among: readonly number[], items: readonly string[]): Map<string, number | undefined> {
  const places = new Map<string, number | undefined>();
  for (const place of among) {
    const item = items[place] as string;
    places.set(item, places.has(item) ? undefined : place);
  }
  return places;
}

/** Names for the items of a list that have no ids. They stay with their items, whatever others do to the list. */
export class ItemNames {
  private items: readonly unknown[] = [];
  private names: readonly number[] = [];
  private last = 0;

  /** The names of the items as they are now. */
  follow(items: readonly unknown[]): readonly number[] {
    const names: (number | undefined)[] = items.map(() => undefined);
    for (const [index, place] of placesAfter(this.items, items).entries()) if (place !== undefined) names[place] ??= this.names[index];
    this.items = items;
    this.names = names.map((name) => name ?? ++this.last);
    return this.names;
  }
}
