import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';

interface Options<Row> {
  idOf(row: Row): string;
  nameOf(row: Row): string;
  /** Hears the whole new order, once for one move of any number of rows. */
  save(rows: Row[]): unknown;
  redraw(): void;
}

/** Rows that the user puts in order, by dragging one or by sending the ticked ones to an end. */
export class OrderedRows<Row> {
  rows: Row[] = [];
  private readonly ticks = new Set<string>();

  constructor(private readonly options: Options<Row>) {}

  get ticked(): Row[] {
    return this.rows.filter((row) => this.ticks.has(this.options.idOf(row)));
  }

  moveTo(end: 'top' | 'bottom'): void {
    const { ticked } = this;
    const others = this.rows.filter((row) => !ticked.includes(row));
    this.order(end === 'top' ? [...ticked, ...others] : [...others, ...ticked]);
  }

  /** Rows that a search leaves out keep their places. */
  draw(content: (row: Row) => unknown, { isShown = (_row: Row): boolean => true, hasTicks = true } = {}): TemplateResult {
    const { idOf, nameOf, redraw } = this.options;
    const move = (from: number, to: number) => this.order(this.rows.toSpliced(from, 1).toSpliced(to, 0, this.rows[from] as Row));
    const tick = (row: Row) => {
      const toggle = () => {
        if (!this.ticks.delete(idOf(row))) this.ticks.add(idOf(row));
        redraw();
      };
      return html`<label class="qz-check"><input type="checkbox" aria-label=${nameOf(row)} .checked=${live(this.ticks.has(idOf(row)))} @change=${toggle} /></label>`;
    };
    const line = (row: Row) =>
      html`<li ?hidden=${!isShown(row)}><span class="pack-grip">${icon('grip-vertical')}</span>${hasTicks ? tick(row) : nothing}${content(row)}</li>`;
    return html`<ul class="pack-rows qz-scroll" ${sortable(move, { handle: '.pack-grip' })}>${repeat(this.rows, idOf, line)}</ul>`;
  }

  /** What can be done with the ticked rows, while there are any. */
  actions(...more: unknown[]): TemplateResult {
    const { length } = this.ticked;
    if (length === 0) return html`<div class="qz-line pack-actions qz-quiet">Drag to order, or tick several.</div>`;
    return html`<div class="qz-line pack-actions">
      <span class="qz-grow">${length} selected</span>
      ${toolButton('Move to top', 'chevrons-up', () => this.moveTo('top'))}
      ${toolButton('Move to bottom', 'chevrons-down', () => this.moveTo('bottom'))}${more}
    </div>`;
  }

  private order(rows: Row[]): void {
    this.rows = rows;
    this.options.redraw();
    this.options.save(rows);
  }
}
