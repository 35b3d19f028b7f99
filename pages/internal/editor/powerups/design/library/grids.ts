/*
 * Describes picture grids as cells in shares of a unit square and turns them into pieces that fill
 * the page. `rows` works out the cells from relative heights and widths, `turned` makes columns of
 * them, and `gridItem` leaves the margin and hands the rest to `gridEls`. Photo grids and comic
 * pages go the same way, told apart by the `comic` flag.
 */
import type { DesignRect } from '#contract/powerups/design.ts';
import { gridEls, type PictureGrid } from '../drawing/grids.ts';
import type { LibraryPiece } from './builders.ts';

interface NamedGrid extends PictureGrid {
  readonly label: string;
}

type Cell = DesignRect & { readonly rot?: number };
/**
 * Without a turn, or with a turn of 0, the cell gets no `rot` key at all.
 */
const cell = (x: number, y: number, w: number, h: number, rot?: number): Cell => ({ x, y, w, h, ...(rot && { rot }) });

/** Rows of a height each, with cells of a width each, against each other. */
function rows(...all: readonly (readonly [height: number, ...widths: number[]])[]): Cell[] {
  // Heights count against the sum of all rows, widths against the sum of their own row. `rows([3,
  // 1], [2, 1, 1])` gives one cell of full width and height 0.6, then two at y = 0.6, each 0.5
  // wide and 0.4 high.
  const height = all.reduce((sum, [h]) => sum + h, 0);
  let y = 0;
  return all.flatMap(([h, ...widths]) => {
    // `top` keeps the start of this row, since `y` has already moved on to the next one when the
    // cells are made.
    const [top, width] = [y, widths.reduce((sum, w) => sum + w, 0)];
    let x = 0;
    y += h / height;
    return widths.map((w) => {
      const left = x;
      x += w / width;
      return cell(left, top, w / width, h / height);
    });
  });
}

/**
 * Swaps across and down, so rows become columns: the large cell of `side` ends up 2/3 wide and
 * full height, with two cells of half the height to its right. A `rot` would be lost here, so use
 * it on upright cells.
 */
const turned = (cells: readonly Cell[]): Cell[] => cells.map(({ x, y, w, h }) => cell(y, x, h, w));

/**
 * The keys become part of the piece keys, and their order is the order in the library.
 */
const photo: Readonly<Record<string, NamedGrid>> = {
  two: { label: 'Two side by side', cells: rows([1, 1, 1]) },
  stack: { label: 'Two above each other', cells: rows([1, 1], [1, 1]) },
  three: { label: 'Three columns', cells: rows([1, 1, 1, 1]) },
  lead: { label: 'Large with two below', cells: rows([2, 1], [1, 1, 1]) },
  side: { label: 'Large with two beside', cells: turned(rows([2, 1], [1, 1, 1])) },
  four: { label: 'Two by two', cells: rows([1, 1, 1], [1, 1, 1]) },
  strip: { label: 'Large with a strip', cells: rows([3, 1], [1, 1, 1, 1, 1]) },
  five: { label: 'Two over three', cells: rows([3, 1, 1], [2, 1, 1, 1]) },
  six: { label: 'Two by three', cells: rows([1, 1, 1, 1], [1, 1, 1, 1]) },
  nine: { label: 'Three by three', cells: rows([1, 1, 1, 1], [1, 1, 1, 1], [1, 1, 1, 1]) },
  bricks: { label: 'Bricks', cells: rows([1, 2, 1], [1, 1, 2], [1, 2, 1]) },
  tight: { label: 'Mosaic without gaps', cells: rows([2, 2, 1], [1, 1, 1, 1]), gap: 0, round: 0 },
  circles: { label: 'Circles', cells: rows([1, 1, 1], [1, 1, 1]), mask: 'ellipse' },
  prints: {
    label: 'Scattered prints',
    collage: true,
    cells: [
      cell(0.04, 0.06, 0.46, 0.42, -6),
      cell(0.5, 0.04, 0.44, 0.4, 5),
      cell(0.08, 0.52, 0.42, 0.42, 4),
      cell(0.5, 0.5, 0.46, 0.44, -4),
    ],
  },
};

/**
 * The flag is added to the whole group here, so a new comic page needs no `comic` of its own.
 */
const comic: Readonly<Record<string, NamedGrid>> = Object.fromEntries(
  Object.entries({
    'comic-one': { label: 'Comic: one panel', cells: rows([1, 1]) },
    'comic-strip': { label: 'Comic: strip of three', cells: rows([1, 1, 1, 1]) },
    'comic-four': { label: 'Comic: four panels', cells: rows([1, 1, 1], [1, 1, 1]) },
    'comic-opening': { label: 'Comic: opening', cells: rows([3, 1], [2, 1, 1]) },
    'comic-five': { label: 'Comic: five panels', cells: rows([1, 2, 3], [1, 1], [1, 3, 2]) },
    'comic-six': { label: 'Comic: six panels', cells: rows([1, 1, 1], [1, 1, 1], [1, 1, 1]) },
    'comic-action': { label: 'Comic: action', cells: rows([1, 1, 1, 1], [2, 1], [1, 1, 2]) },
    'comic-tower': { label: 'Comic: tall panel', cells: turned(rows([1, 1], [1, 1, 1, 1])) },
    'comic-finale': { label: 'Comic: finale', cells: rows([1, 2, 1], [1, 1, 2], [2, 1]) },
  }).map(([key, grid]) => [key, { ...grid, comic: true }]),
);

/** Empty places for pictures that fill the page inside a margin. */
function gridItem([key, grid]: readonly [string, NamedGrid]): LibraryPiece {
  // The label of a comic page loses its prefix and gets a capital: "Comic: one panel" becomes "One
  // panel".
  const name = grid.label.replace(/^Comic:\s*/, '');
  const [margin, gutter] = grid.comic ? [0.04, 0.025] : [0.05, 0.02];
  return {
    key: `grid-${key}`,
    label: `${name.charAt(0).toUpperCase()}${name.slice(1)}`,
    fills: 'back',
    els({ w, h }) {
      const s = Math.min(w, h);
      // Margin and gutter follow the shorter side, so they are equal across and down. A photo grid
      // on 1080 by 1920 gets an inset of 54, which leaves 972 by 1812, and a gutter of 21.6,
      // rounded to 22.
      const inset = Math.round(s * margin);
      return gridEls(grid, { x: inset, y: inset, w: w - 2 * inset, h: h - 2 * inset }, Math.round(s * gutter));
    },
  };
}

export const photoGrids: readonly LibraryPiece[] = Object.entries(photo).map(gridItem);
export const comicPages: readonly LibraryPiece[] = Object.entries(comic).map(gridItem);
