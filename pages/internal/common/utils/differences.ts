/** A stretch of a list that another one takes the place of; either may be empty. */
export interface Difference {
  readonly start: number;
  readonly end: number;
  /** In the changed list. */
  readonly from: number;
  readonly to: number;
}

/** With more changes than that the whole rest counts as one. It is no limit of time: all machines come to the same. */
const mostChanges = 3000;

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
  // How far one comes on each diagonal, by the number of changes.
  const reached: Int32Array[] = [];
  let last = new Int32Array([0]);
  const startOf = (changes: number, diagonal: number, known: Int32Array) => {
    const at = (other: number) => (Math.abs(other) < changes ? (known[other + changes - 1] ?? 0) : -1);
    return Math.max(at(diagonal + 1), at(diagonal - 1) + 1);
  };
  for (let changes = 0; changes <= most; changes++) {
    const next = new Int32Array(2 * changes + 1);
    for (let diagonal = -changes; diagonal <= changes; diagonal += 2) {
      let place = changes === 0 ? 0 : startOf(changes, diagonal, last);
      while (place < before.length && place - diagonal < after.length && before[place] === after[place - diagonal]) place++;
      next[diagonal + changes] = place;
      if (place >= before.length && place - diagonal >= after.length) return wayBack([...reached, next], before.length, after.length);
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
      const isAdded = Math.abs(diagonal + 1) < changes && known[diagonal + changes] === from;
      diagonal += isAdded ? 1 : -1;
      place = isAdded ? from : from - 1;
    }
    return steps.reverse();
  }
}

/** In longer stretches items are the same by their order alone. */
const mostPaired = 100;

/**
 * Which items of a stretch are those of another one with other values: as many as possible, in their order, and of these the ones that
 * have the most cells in common.
 */
export function pairsBetween(before: readonly unknown[], after: readonly unknown[]): [old: number, now: number][] {
  const [rows, columns] = [before.length, after.length];
  if (rows === columns || Math.max(rows, columns) > mostPaired)
    return Array.from({ length: Math.min(rows, columns) }, (_, index) => [index, index]);
  const best = Array.from({ length: rows + 1 }, () => new Int32Array(columns + 1));
  const at = (row: number, column: number) => best[row]?.[column] ?? 0;
  const paired = (row: number, column: number) => at(row + 1, column + 1) + 1000 + alike(before[row], after[column]);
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

/** How many cells two rows have in common. An empty one says nothing. */
const alike = (one: unknown, other: unknown): number =>
  Array.isArray(one) && Array.isArray(other) ? one.filter((cell, index) => cell !== '' && cell === other[index]).length : 0;

/**
 * Where each item of a list lies after others have changed that; nothing for one that has gone. One that is found there as it was is
 * that one.
 */
export function placesAfter(before: readonly unknown[], after: readonly unknown[]): (number | undefined)[] {
  const places: (number | undefined)[] = before.map(() => undefined);
  const [old, now] = [before, after].map((list) => list.map((item) => JSON.stringify(item))) as [string[], string[]];
  let [done, shift] = [0, 0];
  for (const { start, end, from, to } of [...differences(old, now), { start: old.length, end: old.length, from: 0, to: 0 }]) {
    for (; done < start; done++) places[done] = done + shift;
    for (const [one, other] of pairsBetween(before.slice(start, end), after.slice(from, to))) places[start + one] = from + other;
    done = end;
    shift = to - end;
  }
  const [oldPlaces, newPlaces] = [onlyPlaces(old), onlyPlaces(now)];
  return places.map((place, index) => {
    const item = old[index] as string;
    return oldPlaces.get(item) === undefined ? place : (newPlaces.get(item) ?? place);
  });
}

/** Of the items that are there once. */
function onlyPlaces(items: readonly string[]): Map<string, number | undefined> {
  const places = new Map<string, number | undefined>();
  for (const [index, item] of items.entries()) places.set(item, places.has(item) ? undefined : index);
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
