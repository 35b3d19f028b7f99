import type { Box } from '#common/utils/geometry.ts';

/** Sorts boxes in reading order. One that begins above the middle of a row's first box belongs to that row. */
export function inRows<Item extends Readonly<Box>>(items: readonly Item[]): Item[] {
  const [first, ...others] = items.toSorted((one, other) => one.y - other.y);
  if (!first) return [];
  const isInRow = ({ y }: Item) => y < first.y + first.height / 2;
  return [...[first, ...others.filter(isInRow)].sort((one, other) => one.x - other.x), ...inRows(others.filter((each) => !isInRow(each)))];
}
