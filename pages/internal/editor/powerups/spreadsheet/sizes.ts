import type { Size } from '../base/PowerUp.ts';

/** In pixels: what a column and a row have until somebody gives them another size, and the column with the numbers. */
export const [columnWidth, rowHeight, headWidth] = [100, 25, 40];

/** They fill the smallest sheet. */
export const fewestColumns = 3;

/** Of a component that shows a table of this size whole, with room around it. */
export const sizeAround = (width: number, height: number): Required<Size> => ({
  width: Math.max(400, Math.ceil(width) + 46),
  height: Math.max(300, Math.ceil(height) + 46),
});

/** Whether all cells can be drawn at once. A larger sheet scrolls, also where it would fit its content. */
export const isDrawnWhole = ({ rows, cols }: { readonly rows: number; readonly cols: number }): boolean =>
  rows * cols <= 20_000 && rows <= 1000 && cols <= 200;

/** Before the table is drawn, for one whose columns and rows have their first sizes. There is a line above the first row. */
export const sheetSize = ({ rows, cols }: { readonly rows: number; readonly cols: number }): Required<Size> =>
  sizeAround(headWidth + cols * columnWidth, (rows + 1) * rowHeight + 1);
