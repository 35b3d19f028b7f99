import './tables.css';
import { nothing } from 'lit';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addLine, canMoveLine, deleteLine, moveLine, sizesOf, type TableAxis } from '../../components/tables/lines.ts';
import type { GridPlace, GridSelection, QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { renderSoon } from '../../model/render-queue.ts';
import { CellWriting } from './CellWriting.ts';
import { followClipboard } from './clipboard.ts';
import { pressGridKey } from './keys.ts';
import { drawOverlay } from './overlay.ts';

declare global {
  interface QZ_Main {
    gridEditor?: QZ_AdvancedGridEditor;
  }
}

/** The editor over a selected table, with a handle for each row and column. The table stays open until something else is selected. */
export class QZ_AdvancedGridEditor {
  table: Table | undefined;
  writing: CellWriting | undefined;
  /** The row or column that is being dragged, and where it would go. */
  drop: { readonly axis: TableAxis; readonly from: number; readonly to: number } | undefined;
  private end = new AbortController();

  constructor(readonly editor: EditorController) {
    editor.selectorResize.moreHandles.push(({ component }) => {
      if (this.table && (component !== this.table || !editor.isEditing)) this.remove();
      if (this.table && this.table.selection.type !== 'table' && !this.place) this.select({ type: 'table' });
      return this.table ? drawOverlay(this, this.table) : nothing;
    });
  }

  /** The user writes in the cell that was pointed at; without one, the first is selected. */
  open(table: Table, pointed?: string): void {
    const [selected, other] = this.editor.selectedItems;
    if (selected !== table || other || table.transformLock) return;
    this.remove();
    this.table = table;
    this.end = new AbortController();
    const options = { signal: AbortSignal.any([this.end.signal, this.editor.lifetime]), capture: true };
    table.element.addEventListener('pointerdown', (event) => this.pressCell(event), options);
    table.element.addEventListener('dblclick', (event) => this.openCell(event), options);
    addEventListener('keydown', (event) => pressGridKey(this, table, event), options);
    followClipboard(this, table, options);
    if (pointed) this.select({ type: 'cell', id: pointed });
    else this.selectAt('cell', { row: 0, column: 0 });
    if (pointed) this.write();
  }

  remove(): void {
    if (!this.table) return;
    this.select({ type: 'table' });
    this.end.abort();
    this.table = undefined;
  }

  /** The position of the selection; for a row or column only its own index counts. */
  get place(): GridPlace | undefined {
    return this.table?.placeOf(this.table.selection.id);
  }

  select(selection: GridSelection): void {
    this.writing?.close();
    if (this.table) this.table.selection = selection;
    this.editor.updateFullSettings();
    this.editor.updateQuickSettings();
    this.redraw();
  }

  /** Nothing happens beyond the edges. */
  selectAt(type: 'cell' | TableAxis, { row = 0, column = 0 }: Partial<GridPlace>): void {
    const cell = this.table?.cells[row]?.[column];
    if (cell) this.select({ type, id: cell.id });
  }

  /** Opens the text of the selected cell, all of it chosen. */
  write(): void {
    const { table } = this;
    if (table?.selection.type !== 'cell' || this.writing) return;
    this.writing = new CellWriting(this.editor, table, table.selection.id, () => {
      this.writing = undefined;
    });
  }

  /** One undo step. While a question was open the table may have gone, or the right to edit it. */
  edit(change: (table: Table) => void): void {
    const { table, editor } = this;
    this.writing?.close();
    if (table && isPresent(table) && editor.isEditing) QZ_ChangeManager.edit([table], change);
  }

  add(axis: TableAxis, after: number): void {
    this.edit((table) => addLine(table, axis, after));
    this.select({ type: 'table' });
  }

  /** The selected row or column, after a question. */
  async delete(axis: TableAxis): Promise<void> {
    if (!this.table || sizesOf(this.table, axis).length < 2) return;
    const question = `Do you want to delete this ${axis === 'row' ? 'Row' : 'Column'}?`;
    if (!(await confirm(question, { action: 'Delete', danger: true }))) return;
    const { place } = this;
    if (place) this.edit((table) => deleteLine(table, axis, place[axis]));
    this.select({ type: 'table' });
  }

  /** What is selected goes with it. */
  move(axis: TableAxis, from: number, to: number): void {
    if (this.table && canMoveLine(this.table, axis, from, to)) this.edit((table) => moveLine(table, axis, from, to));
  }

  takeKeys(): void {
    focusCanvas(this.editor.canvas.holder);
  }

  redraw(): void {
    renderSoon(this.editor.selectorResize);
  }

  /** The canvas does not hear of it, or it would move the table. */
  private pressCell(event: PointerEvent): void {
    const id = (event.target as Element).closest('.qzDataGridCell')?.id;
    if (!id || event.button !== 0) return;
    event.stopPropagation();
    if ((event.target as HTMLElement).isContentEditable) return;
    event.preventDefault();
    if (this.writing && id === this.table?.selection.id) return;
    this.select({ type: 'cell', id });
    this.takeKeys();
  }

  private openCell(event: MouseEvent): void {
    event.stopPropagation();
    this.write();
  }
}
