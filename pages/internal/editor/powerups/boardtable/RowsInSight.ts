import { clamp } from '#contract/clamp.ts';
import type { TableRow } from '#contract/powerups/boardtable/document.ts';
import type { BoardTable } from '#contract/powerups/boardtable.ts';
import { followGrowth } from '#editor/components/sections/make-room.ts';
import { uprightBox } from '#editor/model/box-around.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { isStepUnderWay } from '#editor/model/undo/step.ts';
import { placeInside } from '../base/places.ts';
import { keepTexts, textOfRow } from './KeptTables.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** So many rows are drawn wherever they are. */
const few = 300;
/** So many new rows are drawn at once in a step of the user: what lies below the table makes room in the same one. */
const mostInStep = 1000;
/** How many rows are drawn in a frame only to learn how high they are, at most: somebody may be typing meanwhile. */
const atATime = 50;
/** The milliseconds that this may take. On a busy machine fewer rows are drawn at once. */
const mostTime = 20;
/** How far beyond the canvas rows are drawn, in screen pixels; before a gap comes as near as half of that, it is filled. */
const reach = 600;
/** A small picture of the board has the beginning of a longer table. */
const mostInThumbnail = 800;
/** Most rows have one line. */
const usualHeight = 34;
/** No row is lower than that. */
const lowestRow = 10;

type Size = Readonly<QZ_BoardTable_ID['esize']>;

/** Stands in the place of rows that nobody sees. */
export interface Gap {
  /** The row that it begins with. */
  readonly id: string;
  height: number;
  count: number;
}

export const isGap = (line: TableRow | Gap): line is Gap => 'count' in line;

/**
 * Which rows of a long table are drawn. Its height is that of all of them, to the pixel: each row is drawn once, and what it measured then
 * holds until something in it changes.
 */
export class RowsInSight {
  /** By what is drawn in a row, for each of the last layouts: an undo finds its heights again. */
  private layouts = new Map<string, Map<string, number>>();
  /** The drawn rows that are not measured yet, by their ids. */
  private awaited = new Map<string, string>();
  /** All rows are measured, or drawn. */
  isComplete = true;
  /** What the table took before a step that changed the heights of too many rows. */
  private outgrown: { readonly size: Size; step: OneStep } | undefined;
  private gaps: IntersectionObserver | undefined;
  private isPrinted = false;
  /** Which of the rows a page of their own has. */
  private onPaper: readonly [from: number, to: number] | undefined;
  private portion = atATime;
  private drawnAt = 0;

  constructor(private readonly table: QZ_BoardTable_ID) {}

  layOut(read: BoardTable): readonly (TableRow | Gap)[] {
    const { table } = this;
    const { rows, cols, style } = read;
    this.awaited.clear();
    this.isComplete = true;
    if (this.onPaper) return rows.slice(...this.onPaper);
    if (table.editor?.isThumbnail && rows.length > mostInThumbnail) return this.layInThumbnail(read);
    if (rows.length <= few || table.isPicture || this.isPrinted) return rows;
    const { width, heldSheet, fontSize, fontType, fontWeight, fontStyle, presence } = table;
    const layout = JSON.stringify([cols, style, width, heldSheet, fontSize, fontType, fontWeight, fontStyle, presence.isFocused]);
    const heights = this.heightsIn(layout, 2 * rows.length);
    if (read === table.document) keepTexts(read);
    // The last row has no line below it.
    const texts = rows.map((row, index) => (index === rows.length - 1 ? `${textOfRow(row)} last` : textOfRow(row)));
    const known = texts.map((text) => heights.get(text));
    const usual = middleOf(known);
    const [top, bottom] = this.sight;
    let y = 0;
    // A step that changes the heights of very many doesn't wait for them: the table takes its size as they become known.
    const isSoonKnown = isStepUnderWay() && known.filter((height) => height === undefined).length <= mostInStep;
    // One that scrolls has a size of its own, whatever its rows need.
    const isFree = style.scroll === true || presence.isFocused;
    let left = isFree ? 0 : isSoonKnown ? mostInStep : this.portion;
    this.drawnAt = performance.now();
    const lines: (TableRow | Gap)[] = [];
    for (const [index, row] of rows.entries()) {
      const height = known[index];
      const isKept = row.id === table.selected?.rowId || row.id === table.heldId || (y + (height ?? usual) >= top && y <= bottom);
      const isMeasured = height === undefined && !isKept && left-- > 0;
      if (height === undefined && (isKept || isMeasured)) this.awaited.set(row.id, texts[index] ?? '');
      this.isComplete &&= height !== undefined || isKept || isMeasured;
      const last = lines.at(-1);
      if (isKept || isMeasured) lines.push(row);
      else if (last && isGap(last)) {
        last.height += height ?? usual;
        last.count++;
      } else lines.push({ id: row.id, height: height ?? usual, count: 1 });
      y += height ?? usual;
    }
    return lines;
  }

  /** The next drawing shows these rows alone. Answers whether there are any. */
  turnTo(part: number, count: number): boolean {
    const from = part * count;
    this.onPaper = [from, from + count];
    return from < this.count;
  }

  /** Draws all of them for the printer, or again those in sight. */
  followPrint(isPrinted: boolean): void {
    this.isPrinted = isPrinted;
    if (this.count <= few) return;
    this.table.redraw();
    this.table.redrawNow();
  }

  /** Whether what is drawn ends with the last row. */
  get hasEnd(): boolean {
    return !this.onPaper || this.onPaper[1] >= this.count;
  }

  private get count(): number {
    return this.table.document?.rows.length ?? 0;
  }

  /** The first rows, and the room of the others. */
  private layInThumbnail({ rows, style }: BoardTable): readonly (TableRow | Gap)[] {
    if (style.scroll) return rows.slice(0, Math.ceil(this.table.height / lowestRow));
    const rest = rows.slice(mostInThumbnail);
    const gaps = rest.slice(0, 1).map(({ id }) => ({ id, height: rest.length * usualHeight, count: rest.length }));
    return [...rows.slice(0, mostInThumbnail), ...gaps];
  }

  /** Measures what was drawn, and goes on with the next rows. */
  settle(): void {
    const { awaited, table, isComplete } = this;
    if (table.editor?.isThumbnail) return;
    const heights = [...this.layouts.values()].at(-1) ?? new Map<string, number>();
    this.watch(table.ground.querySelectorAll('.boardtable-gap'));
    // With its own font a row may have another height.
    if (awaited.size === 0 || document.fonts.status === 'loading') return;
    let count = 0;
    for (const line of table.ground.querySelectorAll<HTMLElement>('tbody > tr[data-row]')) {
      const text = awaited.get(line.dataset.row ?? '');
      const height = text === undefined ? Number.NaN : heightOf(line);
      if (text === undefined || Number.isNaN(height)) continue;
      heights.set(text, height);
      count++;
    }
    // What is hidden has no height. It is looked at again once it shows.
    if (count === 0) return;
    awaited.clear();
    this.portion = clamp(Math.round((this.portion * mostTime) / (performance.now() - this.drawnAt + 1)), atATime / 5, atATime);
    if (!isComplete || count >= atATime) table.redraw();
  }

  /** A step of the user has ended before all heights are known: what the table then comes to cover makes room as a part of it. */
  awaitRoom(size: Size): void {
    if (this.isComplete) return;
    const outgrown = { size: this.outgrown?.size ?? size, step: new OneStep() };
    this.outgrown = outgrown;
    // The step is only recorded when it is over.
    queueMicrotask(() => {
      outgrown.step = new OneStep(this.table.onPage?.undo.at(-1));
    });
  }

  /** Call it once the table has taken its size. */
  makeRoom(): void {
    const { outgrown, isComplete, table } = this;
    const { onPage: page } = table;
    if (!outgrown || !isComplete || document.fonts.status === 'loading') return;
    this.outgrown = undefined;
    if (!page || table.angle || table.isReadonly || !outgrown.step.stands(page.undo)) return;
    const before = { ...uprightBox(table), ...outgrown.size };
    outgrown.step.add(page.undo, () => QZ_ChangeManager.edit([table], () => followGrowth(page, table, before)));
  }

  private watch(gaps: NodeListOf<Element>): void {
    this.gaps?.disconnect();
    if (gaps.length > 0) this.gaps ??= this.fillGaps();
    for (const gap of gaps) this.gaps?.observe(gap);
  }

  /** Draws what a gap stands for before it is seen. */
  private fillGaps(): IntersectionObserver {
    const { table } = this;
    const measureAnew = () => {
      if (!table.isOnCanvas || !this.isOutdated) return;
      this.layouts.clear();
      table.redraw();
    };
    document.fonts.addEventListener('loadingdone', measureAnew, { signal: table.editor.lifetime });
    const margin = `${reach / 2}px`;
    const options = { root: table.editor.canvas.holder, rootMargin: margin, scrollMargin: margin };
    return new IntersectionObserver((entries) => entries.some(({ isIntersecting }) => isIntersecting) && table.redraw(), options);
  }

  /** A font that was only asked for after the first rows were measured has given them another height. */
  private get isOutdated(): boolean {
    const { ground, document: read, field } = this.table;
    const heights = [...this.layouts.values()].at(-1);
    const texts = new Map(read?.rows.map((row) => [row.id, textOfRow(row)]));
    return Array.from(ground.querySelectorAll<HTMLElement>('tbody > tr[data-row]')).some((line) => {
      const known = heights?.get(texts.get(line.dataset.row ?? '') ?? '');
      return known !== undefined && line.dataset.row !== field?.cell.rowId && known !== heightOf(line);
    });
  }

  private heightsIn(layout: string, most: number): Map<string, number> {
    const known = this.layouts.get(layout);
    const heights = known && known.size <= most ? known : new Map<string, number>();
    // The one in use is the last.
    this.layouts.delete(layout);
    this.layouts.set(layout, heights);
    const [oldest] = this.layouts.keys();
    if (this.layouts.size > 3 && oldest !== undefined) this.layouts.delete(oldest);
    return heights;
  }

  /** What can be seen of the table, and a little more, in its own pixels. */
  private get sight(): readonly [top: number, bottom: number] {
    const { table } = this;
    if (!table.ground.isConnected) {
      const { y, height } = table.editor.areaAround(reach);
      return [y - table.y, y + height - table.y];
    }
    const { left, top, right, bottom } = table.editor.canvas.holder.getBoundingClientRect();
    const corners = [left - reach, right + reach].flatMap((clientX) =>
      [top - reach, bottom + reach].map((clientY) => placeInside(table, { clientX, clientY }).y),
    );
    const scrolled = table.ground.firstElementChild?.scrollTop ?? 0;
    return [Math.min(...corners) + scrolled, Math.max(...corners) + scrolled];
  }
}

/** The browser counts in such parts of a pixel, and rounds them for us. */
const heightOf = (line: HTMLElement) => Math.round(Number.parseFloat(getComputedStyle(line).height) * 64) / 64;

function middleOf(heights: readonly (number | undefined)[]): number {
  const known = Float64Array.from(heights.filter((height) => height !== undefined)).sort();
  return known[known.length >> 1] ?? usualHeight;
}
