import { htmlEncode } from '../../../common/utils/escaping.ts';
import { focusCanvas } from '../../../common/widgets/canvas-focus.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { textOf } from '../../components/tables/draw-table.ts';
import { resizeLine, sizesOf } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';

/** The text of a cell while it is written. It is stored, as one undo step, when the focus leaves it. */
export class CellWriting {
  readonly field = Object.assign(document.createElement('div'), {
    className: 'editor-cell-text',
    contentEditable: 'plaintext-only',
    role: 'textbox',
    ariaLabel: 'Cell',
    dir: 'auto',
  });
  private readonly end = new AbortController();
  private readonly start: string;

  constructor(
    private readonly editor: EditorController,
    private readonly table: Table,
    private readonly id: string,
    onClose: () => void,
  ) {
    const { field } = this;
    const cell = table.cells.flat().find((cell) => cell.id === id);
    this.start = field.textContent = cell ? textOf(cell) : '';
    table.renderNow();
    table.element.querySelector(`#${CSS.escape(id)}`)?.append(field);
    field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(field);
    // The field also loses the focus in the midst of a drawing, when a co-editor has moved or deleted its cell.
    field.addEventListener('blur', () => queueMicrotask(() => this.close()), { signal: this.end.signal });
    this.end.signal.addEventListener('abort', onClose);
  }

  close(): void {
    const { field, table, editor } = this;
    if (this.end.signal.aborted) return;
    this.end.abort();
    const text = field.textContent.replace(/\n+$/, '');
    const needed = field.offsetHeight;
    if (document.activeElement === field) focusCanvas(editor.canvas.holder);
    field.remove();
    editor.enableShortcuts();
    const at = table.placeOf(this.id);
    if (!at || text === this.start || !isPresent(table) || !editor.isEditing) return;
    QZ_ChangeManager.edit([table], () => {
      table.updateSettings('text', htmlEncode(text), ({ row, column }) => row === at.row && column === at.column);
      if (needed + 4 > (sizesOf(table, 'row')[at.row] ?? 0)) resizeLine(table, 'row', at.row, needed + 12);
    });
  }
}
