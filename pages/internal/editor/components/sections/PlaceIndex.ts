import type { Box, Point } from '#common/utils/geometry.ts';

/** Finds the boxes around a place without asking each: every box lies in a few fields of about its own size, and is kept there. */
export class PlaceIndex<Item> {
  /** The fields of each size, by their place. */
  private readonly fields = new Map<number, Map<string, Item[]>>();

  constructor(items: readonly Item[], boxOf: (item: Item) => Readonly<Box>) {
    for (const item of items) {
      const { x, y, width, height } = boxOf(item);
      const size = 2 ** Math.ceil(Math.log2(Math.max(width, height, 1)));
      const fields = this.fields.get(size) ?? new Map<string, Item[]>();
      this.fields.set(size, fields);
      const [first, last] = [fieldAt({ x, y }, size), fieldAt({ x: x + width, y: y + height }, size)];
      for (let column = first.x; column <= last.x; column++) {
        for (let row = first.y; row <= last.y; row++) {
          const key = `${column} ${row}`;
          const field = fields.get(key);
          if (field) field.push(item);
          else fields.set(key, [item]);
        }
      }
    }
  }

  /** Those whose box holds the place, and some that only lie near it. */
  near(place: Point): Item[] {
    return [...this.fields].flatMap(([size, fields]) => {
      const { x, y } = fieldAt(place, size);
      return fields.get(`${x} ${y}`) ?? [];
    });
  }
}

const fieldAt = ({ x, y }: Point, size: number): Point => ({ x: Math.floor(x / size), y: Math.floor(y / size) });
