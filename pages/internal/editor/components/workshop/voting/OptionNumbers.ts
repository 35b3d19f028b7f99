import { isSame } from '#editor/model/values.ts';

/** Options have no ids. While somebody writes in one, each has a number that it keeps, whichever others come, go, move or are changed. */
export class OptionNumbers<Option> {
  private options: readonly Option[] = [];
  private numbers: readonly number[] = [];
  private last = 0;

  /** The numbers of the options as they are now, in their order. */
  follow(options: readonly Option[]): readonly number[] {
    const { options: before, numbers } = this;
    const shorter = Math.min(before.length, options.length);
    let [start, end] = [0, 0];
    while (start < shorter && isSame(before[start], options[start])) start++;
    while (end < shorter - start && isSame(before.at(-1 - end), options.at(-1 - end))) end++;
    // Between what is the same at both ends, options are known by what they are, and one that was rewritten by its place.
    const free = new Set(numbers.slice(start, before.length - end));
    const take = (number: number | undefined) => (number !== undefined && free.delete(number) ? number : undefined);
    const moved = options
      .slice(start, options.length - end)
      .map((option) => take(numbers.find((number, index) => free.has(number) && isSame(before[index], option))));
    const changed = moved.map((number, index) => number ?? take(numbers[start + index]) ?? ++this.last);
    this.options = options;
    this.numbers = [...numbers.slice(0, start), ...changed, ...numbers.slice(before.length - end)];
    return this.numbers;
  }
}
