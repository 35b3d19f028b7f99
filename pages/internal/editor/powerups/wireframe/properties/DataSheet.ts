import { html, nothing } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { ItemNames } from '#common/utils/differences.ts';
import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { hasCells } from '#common/utils/has-cells.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { Stage } from '#stage/Stage.ts';
import { clampSpot } from '../../stage/placing.ts';
import type { OwnPanel } from '../../stage/StageWindow.ts';
import type { wireframeChanges } from '../document/changes.ts';
import type { WireframeScreen } from '../document/screen.ts';
import { type Table, tableOf } from '../document/tables.ts';
import type { PartPath } from '../drawing/pen/notes.ts';

/** The titles are no row of the table. */
const titleRow = -1;

/** What somebody types, by the lasting names of its row and column. */
interface Typing {
  /** The field that shows the cell now. */
  field: HTMLInputElement;
  readonly row: number;
  readonly column: number;
  text: string;
  /** How many letters stand behind the caret. */
  behind: number;
  /** What the cell held when it was last looked at. */
  stored: string;
}

/** A small spreadsheet beside a widget that holds a table. All that is done in it until it closes is one undo step. */
export class DataSheet {
  private id: string | undefined;
  private join: (edit: () => void) => void = (edit) => edit();
  private sorted: { readonly column: number; readonly isDown: boolean } | undefined;
  private names = { rows: new ItemNames(), columns: new ItemNames() };
  private typing: Typing | undefined;
  private readonly storeSoon: () => void;
  /** The cell that takes the focus once it is drawn. */
  private next: readonly [row: number, column: number] | undefined;

  private spot: Point | undefined;
  /** The widget's box when `spot` was found. */
  private spotFor = '';

  constructor(private readonly stage: Stage<WireframeScreen>) {
    this.storeSoon = storingWhileWritten(() => this.store(), stage.lifetime);
    stage.events.addEventListener('drawn', () => this.followFocus(), { signal: stage.lifetime });
    stage.events.addEventListener('ended', () => this.store());
  }

  open(id: string): void {
    const { stage } = this;
    stage.writing.end();
    this.id = id;
    this.sorted = undefined;
    this.names = { rows: new ItemNames(), columns: new ItemNames() };
    this.next = [0, 0];
    this.spot = undefined;
    this.join = stage.work.oneStep?.() ?? this.join;
    // The next letter is for it already.
    stage.drawNow();
  }

  /** Nothing while none is open. It closes with another selection. */
  panel(): OwnPanel | undefined {
    const { table } = this;
    if (this.id === undefined) return undefined;
    if (!table || this.stage.selection.ids.join() !== this.id) {
      this.leave();
      this.id = undefined;
      return undefined;
    }
    const draw = () => this.draw(table);
    return {
      label: 'Data',
      // The panel reads its place more often than its content, which is drawn each time.
      get content() {
        return draw();
      },
      close: () => this.close(),
      place: (panel, band) => clampSpot(this.place(panel, band), panel, band),
    };
  }

  private close(): void {
    this.leave();
    this.id = undefined;
    this.stage.focus();
    this.stage.redraw();
  }

  /** The table as it is stored now. */
  private get table(): Table | undefined {
    const node = this.stage.work.document.nodes.find(({ id }) => id === this.id);
    return node && tableOf(node);
  }

  /** Places the sheet below the widget, with room for its bar; else above it, else at the top of the canvas. */
  private place({ width, height }: Readonly<Box>, band: Readonly<Box>): Point {
    const { view, selection } = this.stage;
    if (!selection.box) return band;
    const box = view.boxInWindow(selection.box);
    // A table that grows by a row does not push it away.
    const isClear = this.spot && !areOverlapping({ ...this.spot, width, height }, box);
    if (this.spot && isClear && this.spotFor === `${box.x} ${box.y}`) return this.spot;
    const [below, above] = [box.y + box.height + 64, box.y - 16 - height];
    const isBelow = below + height <= band.y + band.height - 8;
    const y = isBelow ? below : above >= band.y + 8 ? above : band.y + 12;
    this.spotFor = `${box.x} ${box.y}`;
    this.spot = { x: Math.round(box.x + (box.width - width) / 2), y: Math.round(y) };
    return this.spot;
  }

  private draw(table: Table): unknown {
    const { titles, rows, count, grid } = table;
    this.followTyping();
    const names = this.namesOf(table);
    const columns = Array.from({ length: count }, (_, column) => column);
    return html`<div
      class="wireframe-sheet qz-scroll"
      role="grid"
      aria-label="Data"
      style="--columns: ${count}"
      @focusin=${restShortcuts}
      @focusout=${wakeShortcuts}
      @keydown=${(event: KeyboardEvent) => this.press(event)}
      @paste=${(event: ClipboardEvent) => this.paste(event)}
    >
      <div role="row">
        ${columns.map((column) => html`<div role="columnheader">${grid.header ? this.field(names, titleRow, column, titles[column]) : nothing}${this.sorter(column)}</div>`)}
      </div>
      ${rows.map(
        (cells, row) => html`<div role="row">
          ${columns.map((column) => this.field(names, row, column, cells[column]))}
          <button class="qz-tool is-small" aria-label="Delete row ${row + 1}" ?disabled=${rows.length === 1} @click=${() => this.change('deleterow', { at: row })}>
            ${icon('trash')}
          </button>
        </div>`,
      )}
      <button class="qz-btn" @click=${() => this.change('insertrow', {}, [rows.length, 0])}>${icon('plus')}Add row</button>
    </div>`;
  }

  private field({ rows, columns }: Names, row: number, column: number, stored = ''): unknown {
    const text = asLine(stored);
    const [rowName = titleRow, columnName = column] = [rows[row], columns[column]];
    const typing = this.typing?.row === rowName && this.typing.column === columnName ? this.typing : undefined;
    if (typing) takeOthers(typing, text);
    const start = ({ currentTarget }: Event) => {
      const field = currentTarget as HTMLInputElement;
      if (field === this.typing?.field) return;
      this.typing = { field, row: rowName, column: columnName, text: field.value, stored: field.value, behind: 0 };
    };
    return html`<input
      role=${row === titleRow ? nothing : 'gridcell'}
      aria-label=${row === titleRow ? `Title of column ${column + 1}` : `Row ${row + 1}, column ${column + 1}`}
      data-cell="${row} ${column}"
      .value=${live(typing?.text ?? text)}
      @focus=${start}
      @blur=${({ currentTarget }: Event) => currentTarget === this.typing?.field && this.leave()}
      @input=${() => this.type()}
    />`;
  }

  private sorter(column: number): unknown {
    const isSorted = this.sorted?.column === column;
    const isDown = isSorted && !this.sorted?.isDown;
    const sort = () => {
      this.sorted = { column, isDown };
      this.change('sortrows', { column, isDown });
    };
    const sign = isSorted ? (this.sorted?.isDown ? 'arrow-down' : 'arrow-up') : 'arrows-sort';
    return html`<button class="qz-tool is-small" aria-label="Sort by column ${column + 1}" @click=${sort}>${icon(sign)}</button>`;
  }

  private change(name: 'insertrow' | 'deleterow' | 'sortrows' | 'pastecells', fields: object, next?: readonly [number, number]): void {
    this.leave();
    this.next = next;
    this.join(() => this.stage.change<typeof wireframeChanges, typeof name>(name, { id: this.id, ...fields } as never));
  }

  private namesOf({ titles, rows, count, grid }: Table): Names {
    const titlesNow = Array.from({ length: count }, (_, column) => (grid.header ? (titles[column] ?? '') : `${column}`));
    return { rows: this.names.rows.follow(rows), columns: this.names.columns.follow(titlesNow) };
  }

  // Typing

  /** The drawing follows each letter, and co-editors a little later. */
  private type(): void {
    const { typing, stage } = this;
    if (!typing) return;
    typing.text = typing.field.value;
    this.storeSoon();
    const fields = this.cellOf(typing);
    if (fields && typing.text !== typing.stored) stage.work.preview?.('write', { ...fields, text: typing.text });
    else stage.work.preview?.();
  }

  private leave(): void {
    this.store();
    this.stage.work.preview?.();
    this.typing = undefined;
  }

  private store(): void {
    const { typing, table } = this;
    const text = typing?.text ?? '';
    if (!typing || text === typing.stored) return;
    const fields = this.cellOf(typing);
    const obstacle = this.stage.work.obstacle ?? (fields ? undefined : `This ${table ? 'row' : 'table'} was deleted.`);
    typing.stored = text;
    if (obstacle) keepLostWords(obstacle, text);
    else this.join(() => this.stage.change('write', { ...(fields as CellFields), text }));
    // What others do next is told from this.
    if (this.table) this.namesOf(this.table);
  }

  /** The present position of the cell; nothing when it has gone. */
  private cellOf({ row, column }: Typing): CellFields | undefined {
    const { table, id } = this;
    if (!table || id === undefined) return undefined;
    const names = this.namesOf(table);
    const [i, j] = [names.rows.indexOf(row), names.columns.indexOf(column)];
    const { header, body } = table.grid;
    if (j < 0 || (i < 0 && row !== titleRow)) return undefined;
    if (row !== titleRow) return { id, path: { k: body, i, j } };
    return header === undefined ? undefined : { id, path: { k: header, i: j } };
  }

  /** Notes where the user types, before the cells are drawn anew: others may have moved that cell, or taken it away. */
  private followTyping(): void {
    const { typing, stage } = this;
    if (!typing) return;
    typing.behind = typing.field.value.length - (typing.field.selectionEnd ?? 0);
    if (this.cellOf(typing)) return;
    this.typing = undefined;
    keepLostWords('This row was deleted.', typing.text === typing.stored ? '' : typing.text);
    stage.focus();
  }

  /** The next cell takes the focus, or the one in which somebody types wherever it shows now, with the caret where it was. */
  private followFocus(): void {
    this.focusNext();
    const { typing } = this;
    const path = typing && this.cellOf(typing)?.path;
    const field = path && this.fieldAt(...((path.j === undefined ? [titleRow, path.i] : [path.i, path.j]) as [number, number]));
    const caret = typing && typing.text.length - typing.behind;
    if (!typing || !field || caret === undefined || (field === typing.field && field.selectionEnd === caret)) return;
    typing.field = field;
    field.focus({ preventScroll: true });
    field.setSelectionRange(caret, caret);
  }

  // Keys and the clipboard

  private press(event: KeyboardEvent): void {
    event.stopPropagation();
    if (event.key === 'Escape') {
      event.preventDefault();
      this.close();
      return;
    }
    const { target } = event;
    if (!(target instanceof HTMLInputElement) || event.ctrlKey || event.metaKey || event.altKey) return;
    const [row, column] = placeOf(target);
    const { selectionStart, selectionEnd, value } = target;
    const isAtStart = selectionStart === 0 && selectionEnd === 0;
    const isAtEnd = selectionStart === value.length;
    const steps: Readonly<Record<string, readonly [number, number] | false>> = {
      Enter: [event.shiftKey ? -1 : 1, 0],
      ArrowDown: [1, 0],
      ArrowUp: [-1, 0],
      ArrowLeft: isAtStart && [0, -1],
      ArrowRight: isAtEnd && [0, 1],
    };
    const step = steps[event.key];
    const field = step && this.fieldAt(row + step[0], column + step[1]);
    if (!field) return;
    event.preventDefault();
    field.focus({ preventScroll: false });
    field.select();
  }

  /** Several cells go into several. */
  private paste(event: ClipboardEvent): void {
    const { target, clipboardData } = event;
    const text = clipboardData?.getData('text/plain') ?? '';
    if (!(target instanceof HTMLInputElement) || !hasCells(text)) return;
    event.preventDefault();
    const [row, column] = placeOf(target);
    this.change('pastecells', { row, column, text }, [row, column]);
  }

  private focusNext(): void {
    const field = this.next && this.fieldAt(...this.next);
    if (!field) return;
    this.next = undefined;
    field.focus({ preventScroll: true });
    field.select();
    field.scrollIntoView({ block: 'nearest' });
  }

  private fieldAt(row: number, column: number): HTMLInputElement | null {
    return document.querySelector<HTMLInputElement>(`.wireframe-sheet [data-cell="${row} ${column}"]`);
  }
}

/** Somebody else has written in the same cell. */
function takeOthers(typing: Typing, text: string): void {
  if (text === typing.stored) return;
  typing.text = mergePlainWords(typing.stored, typing.text, text);
  typing.stored = text;
}

interface CellFields {
  readonly id: string;
  readonly path: PartPath;
}

interface Names {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

/** A pasted cell may have several lines. They stay unless somebody types in it. */
const asLine = (text: string) => text.replace(/\s*\n\s*/g, ' ');
const placeOf = ({ dataset }: HTMLElement) => (dataset.cell ?? '').split(' ').map(Number) as [number, number];
