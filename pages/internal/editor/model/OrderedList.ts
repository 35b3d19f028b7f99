/** The pages, components or group members of something, in their order. */
export class OrderedList<Item> implements Iterable<Item> {
  constructor(readonly data: Item[] = []) {}

  addItem(item: Item): void {
    this.data.push(item);
  }

  addItemAt(item: Item, index: number): void {
    this.data.splice(index, 0, item);
  }

  getItemAt(index: number): Item | undefined {
    return this.data[index];
  }

  /** -1 when the item is not in the list. */
  getItemIndex(item: Item): number {
    return this.data.indexOf(item);
  }

  setItemAt(item: Item, index: number): void {
    this.data[index] = item;
  }

  removeItemAt(index: number): void {
    this.data.splice(index, 1);
  }

  /** An item that is not in the list changes nothing. */
  removeItem(item: Item): void {
    const index = this.data.indexOf(item);
    if (index >= 0) this.data.splice(index, 1);
  }

  size(): number {
    return this.data.length;
  }

  toArray(): Item[] {
    return [...this.data];
  }

  [Symbol.iterator](): Iterator<Item> {
    return this.data[Symbol.iterator]();
  }
}
