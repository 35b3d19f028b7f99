import type { Box, Point } from '#common/utils/geometry.ts';

type Size = Pick<Box, 'width' | 'height'>;

export interface Packed extends Size {
  /** The places in the order of the boxes. */
  readonly places: readonly Point[];
}

/** The arrangement of packed items: in a row, a column, or a block that is about as wide as it is high. */
export type PackForm = 'row' | 'column' | 'block';

/** Lays boxes out in rows, the first at 0,0. A block is no wider than `room`, if each of them fits into that. */
export function pack(boxes: readonly Size[], gap: number, form: PackForm = 'block', room = Number.POSITIVE_INFINITY): Packed {
  const area = boxes.reduce((sum, { width, height }) => sum + (width + gap) * (height + gap), 0);
  const block = Math.max(Math.min(Math.sqrt(area) * 1.15, room), ...boxes.map(({ width }) => width));
  const longest = { row: Number.POSITIVE_INFINITY, column: 0, block }[form];
  const places: Point[] = [];
  let [x, y, rowHeight, total] = [0, 0, 0, 0];
  for (const { width, height } of boxes) {
    if (x > 0 && x + width > longest) {
      y += rowHeight + gap;
      x = rowHeight = 0;
    }
    places.push({ x, y });
    total = Math.max(total, x + width);
    x += width + gap;
    rowHeight = Math.max(rowHeight, height);
  }
  return { places, width: total, height: y + rowHeight };
}
