import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import { endOfContent, isNumeric, type SheetAxis, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { isTooWide, markFull } from '../base/mark-full.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import { columnWidth, headWidth, isDrawnWhole, rowHeight } from './sizes.ts';

/** How far beyond the view cells are drawn, in pixels. */
const reach = 400;

/** The cells that the browser breaks into pages at once: the time for that grows with their square. */
const mostPrinted = 20_000;

/** The height of the names of the columns, with their lines. */
const headHeight = 27;

/** The room around the words of a cell, with its lines. */
const cellPadding = 13;

const ruler = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;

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
  /** The rows and columns that are drawn on paper, each without the last number. */
  private onPaper: Readonly<Record<SheetAxis, readonly [from: number, to: number]>> | undefined;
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
    if (this.onPaper) {
      const { rows, cols } = this.onPaper;
      const all = (axis: SheetAxis) => shownOf(this.starts[axis], [0, Number.POSITIVE_INFINITY]);
      return { rows: all('rows').slice(...rows), cols: all('cols').slice(...cols) };
    }
    const { width, height } = this.room;
    const cell = spreadsheet.field && spreadsheet.selection.selectedCell;
    const isWhole = spreadsheet.isFitted || (spreadsheet.isPicture && isDrawnWhole(sheet));
    const shown = (axis: SheetAxis, from: number, size: number, kept: number | undefined) =>
      shownOf(this.starts[axis], isWhole ? [0, Number.POSITIVE_INFINITY] : [from - reach, from + size + reach], kept);
    return { rows: shown('rows', top, height, cell?.row), cols: shown('cols', left, width, cell?.col) };
  }

  get isOnPaper(): boolean {
    return this.onPaper !== undefined;
  }

  /** Whether something stands where this window does not show it. */
  isCut({ data }: Worksheet): boolean {
    const { row, col } = endOfContent(data);
    const { rows, cols } = this.starts;
    const { width, height } = this.room;
    const isBeyond = headWidth + (cols[col + 1] ?? 0) > width || rowHeight + (rows[row + 1] ?? 0) > height;
    return isBeyond || this.left > 0 || this.top > 0;
  }

  /** The next drawing has a part of all that holds something, for pages of the answered size; nothing after the last. */
  turnTo(part: number, sheet: Worksheet): Required<ContentSize> | undefined {
    const { row } = endOfContent(sheet.data);
    const col = part > 0 && this.onPaper ? this.onPaper.cols[1] - 1 : this.lastReached(sheet);
    const width = Math.max(700, headWidth + (this.starts.cols[col + 1] ?? 0));
    const height = Math.round(width * Math.SQRT2);
    const perPage = Math.floor((height - headHeight) / rowHeight);
    const count = perPage * Math.max(1, Math.floor(mostPrinted / (perPage * (col + 1))));
    const from = part * count;
    this.onPaper = { rows: [from, Math.min(row + 1, from + count)], cols: [0, col + 1] };
    return from <= row ? { width, height } : undefined;
  }

  /** The last column in which something stands, or over which the words of the cells before it run. */
  private lastReached({ data, cols, formatting }: Worksheet): number {
    const { spreadsheet } = this;
    const { cols: starts } = this.starts;
    const { col: last } = endOfContent(data);
    const { fontFamily, fontSize } = spreadsheet.ground.style;
    ruler.font = `700 ${fontSize} ${fontFamily}`;
    let end = starts[last + 1] ?? 0;
    for (const id of Object.keys(data)) {
      const { row, col } = parseCellId(id) ?? { row: 0, col: cols };
      const text = String(spreadsheet.results.resultOf(id));
      const start = starts[col] ?? end;
      // No letter is wider than it is high.
      if (start + text.length * Number.parseFloat(fontSize) <= end || formatting[id]?.textWrap || isNumeric(text)) continue;
      const isFree = Array.from({ length: last - col }, (_, index) => data[getCellId(row, col + 1 + index)] ?? '').every(
        (each) => each === '',
      );
      if (isFree) end = Math.max(end, start + ruler.measureText(text).width + cellPadding);
    }
    const next = starts.findIndex((start) => start >= end);
    return (next < 0 ? cols : next) - 1;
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
    markFull(scroller.querySelectorAll('th, td'), (cell) => isTooWide(cell) || isBroken(cell));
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

/** Whether the text goes on after the first line, with which it ends for the eye: `spreadsheet.css`. */
function isBroken(cell: Element): boolean {
  if (!cell.matches('td[data-full]')) return false;
  words.selectNodeContents(cell);
  return words.getClientRects().length > 1;
}
const words = new Range();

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
