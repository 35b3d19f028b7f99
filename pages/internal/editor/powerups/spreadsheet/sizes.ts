import type { ContentSize } from '../base/PowerUp.ts';

/** The first sizes in pixels: of columns and rows, until somebody gives them another, and of the column with the numbers. */
export const [columnWidth, rowHeight, headWidth] = [100, 25, 40];

/** The fewest columns of a sheet. They fill the smallest one. */
export const fewestColumns = 3;

/** The size of a component that shows a table of this size whole, with room around it. */
export const sizeAround = (width: number, height: number): Required<ContentSize> => ({
  width: Math.max(400, Math.ceil(width) + 46),
  height: Math.max(300, Math.ceil(height) + 46),
});

/** Whether all cells can be drawn at once. A larger sheet scrolls, also where it would fit its content. */
export const isDrawnWhole = ({ rows, cols }: { readonly rows: number; readonly cols: number }): boolean =>
  rows * cols <= 20_000 && rows <= 1000 && cols <= 200;

/**
 * The size of a component whose table is not drawn yet, with columns and rows in their first sizes. There is a line above the first row.
 */
export const sheetSize = ({ rows, cols }: { readonly rows: number; readonly cols: number }): Required<ContentSize> =>
  sizeAround(headWidth + cols * columnWidth, (rows + 1) * rowHeight + 1);
