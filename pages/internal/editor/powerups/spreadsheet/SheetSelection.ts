import { type CellPlace, getCellId, getCellRange, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import type { SheetAxis, Worksheet } from '#contract/powerups/spreadsheet.ts';

type Names = ReturnType<typeof lineNames>;

/**
 * The cells that the user has selected. It goes along with them when somebody inserts, deletes or moves rows and columns, so ask it
 * anew after each change.
 */
export class SheetSelection {
  /** The one that keys and writing are about. */
  private cell: CellPlace | undefined;
  /** The corner that stays while a range grows. */
  private anchor: CellPlace | undefined;
  /** The cell in which the user began to go on by Tab: Enter leads to the one below it. */
  private home: CellPlace | undefined;
  /** The selected cells, if there are several; else empty. */
  private picked: ReadonlySet<string> = new Set();
  private bounds: { readonly of: ReadonlySet<string>; readonly corners: readonly [CellPlace, CellPlace] } | undefined;
  private names: Names | undefined;
  private known: Worksheet | undefined;

  constructor(private readonly owner: { readonly document: Worksheet | undefined; selectionChanged(): void }) {}

  get selectedCell(): CellPlace | undefined {
    this.follow();
    return this.cell;
  }

  get isEmpty(): boolean {
    return this.selectedCell === undefined;
  }

  /** The ids of all that a command is about. */
  get cells(): readonly string[] {
    const { selectedCell: cell, picked } = this;
    if (picked.size > 0) return [...picked];
    return cell ? [getCellId(cell.row, cell.col)] : [];
  }

  has(id: string): boolean {
    return this.picked.has(id);
  }

  includes({ row, col }: CellPlace): boolean {
    const id = getCellId(row, col);
    return this.picked.size > 0 ? this.picked.has(id) : this.cells[0] === id;
  }

  /** The cells are all that lies between two corners. */
  get range(): readonly [CellPlace, CellPlace] | undefined {
    const { corners, cells } = this;
    if (!corners) return undefined;
    const [start, end] = corners;
    return (end.row - start.row + 1) * (end.col - start.col + 1) === cells.length ? corners : undefined;
  }

  /** Two corners of the smallest block that holds all selected cells. */
  private get corners(): readonly [CellPlace, CellPlace] | undefined {
    const { selectedCell: cell, picked } = this;
    if (picked.size === 0) return cell && [cell, cell];
    if (this.bounds?.of === picked) return this.bounds.corners;
    let [top, left, bottom, right] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, 0, 0];
    for (const id of picked) {
      const { row, col } = parseCellId(id) as CellPlace;
      [top, left, bottom, right] = [Math.min(top, row), Math.min(left, col), Math.max(bottom, row), Math.max(right, col)];
    }
    this.bounds = {
      of: picked,
      corners: [
        { row: top, col: left },
        { row: bottom, col: right },
      ],
    };
    return this.bounds.corners;
  }

  get rowStart(): CellPlace | undefined {
    return this.selectedCell && (this.home ?? this.cell);
  }

  selectCell(cell: CellPlace | undefined, home?: CellPlace): void {
    this.set(cell, cell, []);
    this.home = home;
  }

  /** All between the corner that stays and this one. */
  selectRange(end: CellPlace, anchor = this.anchor ?? end): void {
    this.follow();
    this.set(end, anchor, getCellRange(anchor, end));
  }

  /** Adds one, or takes it out again. */
  toggleCellSelection(cell: CellPlace): void {
    const id = getCellId(cell.row, cell.col);
    const cells = new Set(this.cells);
    if (!cells.delete(id)) cells.add(id);
    this.set(cell, this.picked.size > 0 ? this.anchor : (this.cell ?? cell), cells);
  }

  /** Whole rows or columns, from the one where the selection began with `isRange`. */
  selectLines(axis: SheetAxis, line: number, isRange = false, home?: CellPlace): void {
    const { document: sheet } = this.owner;
    if (!sheet) return;
    const first = isRange ? (this.anchor?.[axis === 'rows' ? 'row' : 'col'] ?? line) : line;
    const [start, end] =
      axis === 'rows'
        ? [
            { row: first, col: 0 },
            { row: line, col: sheet.cols - 1 },
          ]
        : [
            { row: 0, col: first },
            { row: sheet.rows - 1, col: line },
          ];
    this.set(start, start, getCellRange(start, end));
    this.home = home;
  }

  selectAllCells(): void {
    const { rows = 1, cols = 1 } = this.owner.document ?? {};
    const first = { row: 0, col: 0 };
    this.set(first, first, getCellRange(first, { row: rows - 1, col: cols - 1 }));
  }

  /** The first and last of the rows or columns in which something is selected. */
  linesOf(axis: SheetAxis): readonly [from: number, to: number] | undefined {
    const [start, end] = this.corners ?? [];
    if (!start || !end) return undefined;
    return axis === 'rows' ? [start.row, end.row] : [start.col, end.col];
  }

  /** The whole rows or columns that are selected, and nothing besides. */
  wholeLines(axis: SheetAxis): readonly [from: number, to: number] | undefined {
    const { range } = this;
    const { rows = 0, cols = 0 } = this.owner.document ?? {};
    if (!range || this.picked.size === 0) return undefined;
    const [start, end] = range;
    if (axis === 'rows') return start.col === 0 && end.col === cols - 1 ? [start.row, end.row] : undefined;
    return start.row === 0 && end.row === rows - 1 ? [start.col, end.col] : undefined;
  }

  private set(cell: CellPlace | undefined, anchor: CellPlace | undefined, picked: Iterable<string>): void {
    this.follow();
    this.cell = cell;
    this.anchor = anchor;
    this.picked = new Set(picked);
    this.home = undefined;
    this.owner.selectionChanged();
  }

  private follow(): void {
    const { document: sheet } = this.owner;
    if (!sheet || sheet === this.known) return;
    const before = this.names;
    this.known = sheet;
    this.names = lineNames(sheet);
    if (!before || hasSameLines(before, this.names)) return;
    const places = { rows: placesIn(this.names.rows), cols: placesIn(this.names.cols) };
    const moved = ({ row, col }: CellPlace) => {
      const [down, across] = [places.rows.get(before.rows[row] ?? ''), places.cols.get(before.cols[col] ?? '')];
      return down === undefined || across === undefined ? undefined : { row: down, col: across };
    };
    // A deleted cell gives its selection to the one that has taken its place.
    const near = (place: CellPlace) =>
      moved(place) ?? { row: Math.min(place.row, sheet.rows - 1), col: Math.min(place.col, sheet.cols - 1) };
    this.cell &&= near(this.cell);
    this.anchor &&= near(this.anchor);
    this.home &&= near(this.home);
    const picked = [...this.picked].flatMap((id) => moved(parseCellId(id) as CellPlace) ?? []);
    this.picked = new Set(picked.map(({ row, col }) => getCellId(row, col)));
  }
}

/** Whether nobody has inserted, deleted or moved rows or columns between the two. */
export const hasSameLines = (one: Names, other: Names): boolean => isSameList(one.rows, other.rows) && isSameList(one.cols, other.cols);

const isSameList = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((name, index) => name === other[index]);

const placesIn = (names: readonly string[]) => new Map(names.map((name, index) => [name, index]));
