import type { CellPlace } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import type { SheetAxis, Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import { columnWidth, headWidth, isDrawnWhole, rowHeight } from './sizes.ts';

/** How far beyond the view cells are drawn, in pixels. */
const reach = 400;

/** A row or column that is drawn, or a gap in the place of several that are not. */
export interface ShownLine {
  readonly from: number;
  readonly to: number;
  readonly size: number;
  readonly isGap: boolean;
}

/** What this window shows of a sheet that does not fit: how far it is scrolled, and which rows and columns are drawn. */
export class SheetView {
  private left = 0;
  private top = 0;
  private drawnAt = { left: 0, top: 0 };
  /** How high the rows were when they were last drawn, by their lasting names: long texts need more. */
  private readonly heights = new Map<string, number>();
  private starts: Readonly<Record<SheetAxis, readonly number[]>> = { rows: [0], cols: [0] };

  constructor(private readonly spreadsheet: QZ_Spreadsheet_ID) {}

  get place() {
    return { left: this.left, top: this.top };
  }

  set place({ left, top }) {
    this.left = left;
    this.top = top;
  }

  /**
   * Works out the rows and columns of the next drawing. The cell in which the user writes is always among them, however far they have
   * scrolled.
   */
  layOut(sheet: Worksheet): Readonly<Record<SheetAxis, readonly ShownLine[]>> {
    const { rows } = lineNames(sheet);
    this.starts = {
      rows: startsOf(sheet.rows, (row) => Math.max(sheet.rowHeights[row] ?? rowHeight, this.heights.get(rows[row] ?? '') ?? 0)),
      cols: startsOf(sheet.cols, (col) => sheet.columnWidths[col] ?? columnWidth),
    };
    this.drawnAt = { left: this.left, top: this.top };
    const { spreadsheet, left, top } = this;
    const { width, height } = this.room;
    const cell = spreadsheet.field && spreadsheet.selection.selectedCell;
    const isWhole = spreadsheet.isFitted || (spreadsheet.isPicture && isDrawnWhole(sheet));
    const shown = (axis: SheetAxis, from: number, size: number, kept: number | undefined) =>
      shownOf(this.starts[axis], isWhole ? [0, Number.POSITIVE_INFINITY] : [from - reach, from + size + reach], kept);
    return { rows: shown('rows', top, height, cell?.row), cols: shown('cols', left, width, cell?.col) };
  }

  /**
   * Keeps the scroll position after a drawing, or when the page comes or goes: what is not in the window forgets how far it was scrolled.
   */
  settle(): void {
    const { scroller, left, top } = this;
    if (!scroller?.clientWidth || !this.spreadsheet.document) return;
    const { rows } = lineNames(this.spreadsheet.document);
    for (const row of scroller.querySelectorAll<HTMLElement>('tr[data-row]')) {
      const name = rows[Number(row.dataset.row)];
      if (name) this.heights.set(name, row.offsetHeight);
    }
    if (scroller.scrollLeft !== left || scroller.scrollTop !== top) scroller.scrollTo({ left, top, behavior: 'instant' });
    this.follow();
  }

  /** The user has scrolled here. */
  readonly follow = (): void => {
    const { scroller, drawnAt } = this;
    if (!scroller) return;
    this.left = scroller.scrollLeft;
    this.top = scroller.scrollTop;
    const way = Math.max(Math.abs(this.left - drawnAt.left), Math.abs(this.top - drawnAt.top));
    if (way > reach / 2 && !this.spreadsheet.isFitted) this.spreadsheet.redraw();
  };

  /** Scrolls no further than it takes to show a cell beside the heads. */
  show({ row, col }: CellPlace): void {
    const { scroller, starts } = this;
    if (!scroller || this.spreadsheet.isFitted) return;
    const next = (now: number, room: number, [start = 0, end = 0]: readonly number[]) =>
      start < now ? start : end > now + room ? end - room : now;
    const left = next(this.left, scroller.clientWidth - headWidth, starts.cols.slice(col, col + 2));
    const top = next(this.top, scroller.clientHeight - rowHeight, starts.rows.slice(row, row + 2));
    scroller.scrollTo({ left, top, behavior: 'instant' });
    this.follow();
  }

  private get scroller(): HTMLElement | null {
    return this.spreadsheet.ground.querySelector('.sheet-scroll');
  }

  private get room() {
    const { presence, width, height } = this.spreadsheet;
    return presence.isFocused ? { width: innerWidth, height: innerHeight } : { width, height };
  }
}

/** The position at which each line begins, and at last the end of all. */
function startsOf(count: number, sizeOf: (line: number) => number): number[] {
  const starts = [0];
  for (let line = 0; line < count; line++) starts.push((starts[line] ?? 0) + sizeOf(line));
  return starts;
}

function shownOf(starts: readonly number[], [start, end]: readonly [number, number], kept = -1): ShownLine[] {
  const all: ShownLine[] = [];
  for (let line = 0; line < starts.length - 1; line++) {
    const [from = 0, to = 0] = [starts[line], starts[line + 1]];
    const isGap = line !== kept && (to < start || from > end);
    const last = all.at(-1);
    if (isGap && last?.isGap) all[all.length - 1] = { ...last, to: line, size: last.size + to - from };
    else all.push({ from: line, to: line, size: to - from, isGap });
  }
  return all;
}
