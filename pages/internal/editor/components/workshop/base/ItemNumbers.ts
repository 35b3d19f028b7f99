import { isSame } from '#editor/model/values.ts';

/**
 * The options of a poll and the tasks of a checklist have no ids. While somebody writes in one, each has a number that it keeps, whichever
 * others come, go, move or are changed.
 */
export class ItemNumbers<Item> {
  private items: readonly Item[] = [];
  private numbers: readonly number[] = [];
  private last = 0;

  /** The numbers of the items as they are now, in their order. */
  follow(items: readonly Item[]): readonly number[] {
    const { items: before, numbers } = this;
    const shorter = Math.min(before.length, items.length);
    let [start, end] = [0, 0];
    while (start < shorter && isSame(before[start], items[start])) start++;
    while (end < shorter - start && isSame(before.at(-1 - end), items.at(-1 - end))) end++;
    // Between what is the same at both ends, items are known by what they are, and one that was rewritten by the one before it.
    const free = new Set(numbers.slice(start, before.length - end));
    const take = (number: number | undefined) => (number !== undefined && free.delete(number) ? number : undefined);
    const moved = items
      .slice(start, items.length - end)
      .map((item) => take(numbers.find((number, index) => free.has(number) && isSame(before[index], item))));
    let previous = numbers[start - 1];
    const changed = moved.map((number) => {
      previous = number ?? take(numbers[numbers.indexOf(previous ?? 0) + 1]) ?? ++this.last;
      return previous;
    });
    this.items = items;
    this.numbers = [...numbers.slice(0, start), ...changed, ...numbers.slice(before.length - end)];
    return this.numbers;
  }
}
