/*
 * Shows a ChartTable as fields and turns typing, pasting, keys and dragging into calls on it.
 * Listeners on the outer element serve all the fields, so they outlast any redrawing. After a
 * change draw renders the table's current data through lit; the grid itself holds just the
 * selection and whether typing is under way. That flag decides both where an undo step begins and
 * when a bad number is marked.
 */
import { html, nothing, render } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { type ChartTable, type ChartTableAxis, cleanNumber } from './ChartTable.ts';

/** A cell, or with one of the two a whole row or column. */
type Place = { readonly [Name in ChartTableAxis]?: number };

/**
 * Keys without an entry are left to the browser. Enter goes down, and press turns it round when
 * Shift is held.
 */
const moves: Readonly<Record<string, readonly [down: number, across: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  Enter: [1, 0],
};

/** A small spreadsheet: a field for each cell, and handles that select and drag rows and columns. */
export class ChartGrid {
  readonly element = Object.assign(document.createElement('div'), { id: 'qzChartDataTableContainer', className: 'chart-grid qz-scroll' });
  selected: Place = {};
  /** The selected cell has been typed in since it got the focus. */
  private isTyping = false;

  constructor(private readonly table: ChartTable) {
    const { element } = this;
    Object.assign(element, { role: 'grid', ariaLabel: 'Chart data' });
    // focusin bubbles up from the fields, which focus does not.
    element.addEventListener('focusin', ({ target }) => target instanceof HTMLInputElement && this.select(placeOf(target)));
    element.addEventListener('focusout', () => this.endTyping());
    element.addEventListener('input', ({ target }) => this.type(target as HTMLInputElement));
    element.addEventListener('keydown', (event) => this.press(event));
    element.addEventListener('paste', (event) => this.paste(event));
    this.draw();
  }

  /**
   * Takes a cell, a whole row or column, or {} for nothing. Since it ends typing, the next letter
   * starts a new undo step.
   */
  select(place: Place): void {
    this.selected = place;
    this.isTyping = false;
    this.draw();
  }

  /**
   * Drawing comes first, so that the field of a row just added exists. Outside the table, such as
   * row -1 after ArrowUp in the header, no field is found and the focus stays. Selecting the
   * content lets the next letter replace it.
   */
  focus(row: number, column: number): void {
    this.draw();
    const field = this.element.querySelector<HTMLInputElement>(`[data-row="${row}"][data-column="${column}"]`);
    field?.focus();
    field?.select();
  }

  /** Follows a table that has changed as a whole. A cell that has kept the focus stays the selected one. */
  refresh(): void {
    this.select({});
    const field = this.element.querySelector<HTMLInputElement>('input:focus');
    if (field) this.select(placeOf(field));
    else if (document.activeElement === document.body) this.focus(this.table.count('row') - 1, 0);
  }

  private draw(): void {
    const { table, selected } = this;
    const [header = [], ...rows] = table.tableData;
    const wholeColumn = selected.row === undefined ? selected.column : undefined;
    const reorder = (axis: ChartTableAxis) =>
      sortable(
        (from, to) => {
          // The header row and the column of names are not in the sortable lists, so item 0 there
          // is index 1 in the table. The moved line is then selected at its new place.
          table.move(axis, from + 1, to + 1);
          this.select({ [axis]: to + 1 });
        },
        { handle: '.is-movable' },
      );
    // A row is built again only if one of these values differs. That relies on ChartTable
    // replacing the array of a changed row, never altering it. The last value is joined to a
    // string, such as "2,true", because a new array would differ at every draw.
    const row = (cells: readonly string[], index: number) =>
      guard([cells, wholeColumn, index === selected.row && [selected.column, this.isTyping].join()], () => this.row(cells, index));
    render(
      html`<div class="chart-grid-head">
          <div class="chart-grid-columns"><div ${reorder('column')}>${header.slice(1).map((_, index) => this.handle('column', index + 1))}</div></div>
          ${row(header, 0)}
        </div>
        <div id="qzChartDataTableBody" ${reorder('row')}>${rows.map((cells, index) => row(cells, index + 1))}</div>`,
      this.element,
    );
  }

  private row(cells: readonly string[], row: number): unknown {
    const { selected, table } = this;
    const field = (_: string, column: number) => {
      // An index that is missing matches everywhere, so { row: 2 } marks the whole row. The count
      // of keys keeps {} from marking every cell.
      const isChosen = (selected.row ?? row) === row && (selected.column ?? column) === column && Object.keys(selected).length > 0;
      // While typing, "1." may still become "1.5", so the mark waits.
      const isInvalid = table.isInvalid(row, column) && !(isChosen && this.isTyping);
      return html`<input
        class="qzChartDataCell ${isChosen ? 'selected' : ''} ${isInvalid ? 'qzChartDataCellError' : ''}"
        role="gridcell"
        data-row=${row}
        data-column=${column}
        aria-label="Row ${row + 1}, column ${column + 1}"
        aria-invalid=${isInvalid}
        title=${isInvalid ? 'Please enter a valid number' : nothing}
        ?autofocus=${row === 1 && column === 1}
        .value=${live(table.shownAt(row, column))}
      />`;
    };
    // The header has no handle; the empty element keeps its cells in line with the others.
    return html`<div class="chart-grid-row" role="row">${row > 0 ? this.handle('row', row) : html`<i></i>`}${cells.map(field)}</div>`;
  }

  private handle(axis: ChartTableAxis, index: number): unknown {
    const isMovable = this.table.canSort(axis);
    return html`<div class="chart-grid-handle ${isMovable ? 'is-movable' : ''}" data-handle="${axis} ${index}" @click=${() => this.select({ [axis]: index })}>
      ${isMovable ? icon(axis === 'row' ? 'grip-vertical' : 'grip-horizontal') : nothing}
    </div>`;
  }

  /**
   * A letter in a cell of numbers is cleaned away before the comparison, so "12a" over "12"
   * changes nothing in the table and makes no undo step.
   */
  private type(field: HTMLInputElement): void {
    const { row, column } = placeOf(field);
    const text = this.table.isNumeric(row, column) ? cleanNumber(field.value) : field.value;
    if (text !== this.table.shownAt(row, column)) {
      this.table.type(row, column, text, !this.isTyping);
      this.isTyping = true;
    }
    // Writing a new value moves the caret to the end, so this happens only when cleaning has
    // changed the text.
    if (text !== field.value) field.value = text;
    this.selected = { row, column };
    this.draw();
  }

  /** Only now is a number that is not whole marked. The field may be losing the focus because the grid is being drawn. */
  private endTyping(): void {
    if (!this.isTyping) return;
    this.isTyping = false;
    this.table.settle();
    // If a render is removing the field, drawing here would start a second one inside it. The
    // microtask waits until the first is done.
    queueMicrotask(() => this.draw());
  }

  private press(event: KeyboardEvent): void {
    const { key, shiftKey, altKey, target } = event;
    if (!(target instanceof HTMLInputElement)) return;
    const { row, column } = placeOf(target);
    const width = this.table.count('column');
    const sign = shiftKey ? -1 : 1;
    if (key === 'Tab') {
      // Cells are numbered row by row. With three columns, row 1, column 2 is 5, so Tab leads to
      // 6, which is row 2, column 0.
      const next = row * width + column + sign;
      // From the first and the last cell it leads on to the buttons.
      if (next < 0 || next >= width * this.table.count('row')) return;
      this.focus(Math.floor(next / width), next % width);
    } else {
      const [down, across = 0] = moves[key] ?? [];
      if (down === undefined) return;
      // Column 0 neither moves nor gives up its place. At an edge, Alt with an arrow merely tries
      // to move the focus.
      const isMovable = altKey && column > 0 && column + across > 0 && column + across < width && this.table.canSort('column');
      if (across && isMovable) this.table.move('column', column, column + across);
      // After a move the focus follows the column to its new place. Shift reverses Enter but not
      // the arrows.
      this.focus(row + down * (key === 'Enter' ? sign : 1), column + across);
    }
    event.preventDefault();
  }

  private paste(event: ClipboardEvent): void {
    if (!(event.target instanceof HTMLInputElement)) return;
    // Otherwise the browser would put the whole text into this one field as well.
    event.preventDefault();
    const { row, column } = placeOf(event.target);
    const text = event.clipboardData?.getData('text/plain');
    if (text) this.table.pasteAt(row, column, text);
    this.select({ row, column });
  }
}

/**
 * Data attributes are strings; without Number, adding 1 to column "1" would give "11".
 */
const placeOf = ({ dataset }: HTMLElement) => ({ row: Number(dataset.row), column: Number(dataset.column) });
