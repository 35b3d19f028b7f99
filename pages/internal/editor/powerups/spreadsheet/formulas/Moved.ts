import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { LinePlaces, SheetAxis } from '#contract/powerups/spreadsheet/lines.ts';
import type { Range } from './Dependents.ts';

/** Where cells lie after lines were inserted, deleted or moved. */
export class Moved {
  /** The lines behind which another one comes now. */
  private readonly breaks: Readonly<Record<SheetAxis, readonly number[]>>;

  constructor(private readonly places: LinePlaces) {
    this.breaks = { rows: breaksIn(places.rows), cols: breaksIn(places.cols) };
  }

  /** Nothing for a cell that is gone, and for one beyond the sheet: what lies there now may be another. */
  cell(id: string): string | undefined {
    const { row = -1, col = -1 } = parseCellId(id) ?? {};
    const [down, across] = [this.places.rows[row], this.places.cols[col]];
    return down === undefined || across === undefined ? undefined : getCellId(down, across);
  }

  /** Nothing for one that has other lines now, or the same in another order. */
  range({ from, to, ...range }: Range): Range | undefined {
    const { rows, cols } = this.places;
    const isCut = (axis: SheetAxis, first: number, last: number) => this.breaks[axis].some((line) => line >= first && line < last);
    const [top, left, bottom, right] = [rows[from.row], cols[from.col], rows[to.row], cols[to.col]];
    const isGone = top === undefined || left === undefined || bottom === undefined || right === undefined;
    if (isGone || isCut('rows', from.row, to.row) || isCut('cols', from.col, to.col)) return undefined;
    return { ...range, from: { row: top, col: left }, to: { row: bottom, col: right } };
  }
}

const breaksIn = (places: readonly (number | undefined)[]) =>
  places.flatMap((place, line) => (place === undefined || places[line + 1] !== place + 1 ? line : []));
