/*
 * Puts an editable field into a cell of a table and stores its text both during the writing and at
 * the end. One abort signal carries the listeners and the table's stay, so closing is a single
 * abort followed by a last store. The cell is known by its id and its place is looked up for each
 * store, because rows and columns can move meanwhile.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { gridCellText } from '../../components/tables/draw-table.ts';
import { growRows } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { OneStep } from '../../model/undo/OneStep.ts';

/** The text of a cell while it is written, until the focus leaves it. All of it is one undo step. */
export class CellWriting {
  readonly field = Object.assign(document.createElement('div'), {
    className: 'editor-cell-text',
    contentEditable: 'plaintext-only',
    role: 'textbox',
    dir: 'auto',
  });
  private readonly end = new AbortController();
  /** What was written when it was last stored. */
  private stored: string;
  private readonly step = new OneStep();

  constructor(
    private readonly editor: EditorController,
    private readonly table: Table,
    private readonly id: string,
    onClose: () => void,
  ) {
    const { field } = this;
    const at = table.placeOf(id);
    field.ariaLabel = `Cell ${at ? table.placeWords(at) : ''}`;
    const cell = table.cells.flat().find((cell) => cell.id === id);
    this.stored = field.textContent = cell ? gridCellText(cell) : '';
    // Brings the drawn cells up to date before the field is put into one of them.
    table.renderNow();
    table.stayUntil(this.end.signal);
    table.element.querySelector(`#${CSS.escape(id)}`)?.append(field);
    field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(field);
    // The field also loses the focus in the midst of a drawing, when a co-editor has moved or deleted its cell.
    field.addEventListener('blur', () => queueMicrotask(() => this.close()), { signal: this.end.signal });
    field.addEventListener(
      'input',
      storingWhileWritten(() => this.store(), this.end.signal),
      { signal: this.end.signal },
    );
    // Abort listeners run synchronously, so the owner has let go of this object before close()
    // goes on to store.
    this.end.signal.addEventListener('abort', onClose);
  }

  close(): void {
    const { field, editor } = this;
    // Moving the focus or removing the field can cause another blur. Aborting first removes that
    // listener, and a close already queued ends here.
    if (this.end.signal.aborted) return;
    this.end.abort();
    if (document.activeElement === field) focusCanvas(editor.canvas.holder);
    field.remove();
    editor.enableShortcuts();
    this.store();
  }

  private store(): void {
    const { table, editor } = this;
    // An editable field can keep a line break after the last line, which is not part of the text.
    const text = this.field.textContent.replace(/\n+$/, '');
    const at = table.placeOf(this.id);
    const undo = editor.page?.undo;
    // Nothing is written when the cell or table has gone, editing has ended, or the text is
    // unchanged, which also avoids an empty undo step.
    if (!at || !undo || text === this.stored || !isPresent(table) || !editor.isEditing) return;
    this.stored = text;
    const edit = () => {
      table.updateSettings('text', htmlEncode(text), ({ row, column }) => row === at.row && column === at.column);
      growRows(table, (row) => row === at.row);
    };
    this.step.add(undo, () => QZ_ChangeManager.edit([table], edit));
  }
}
