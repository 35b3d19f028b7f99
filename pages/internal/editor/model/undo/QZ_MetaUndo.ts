import { isGroup, isPresent, type Owner } from '../PropertyStore.ts';
import { withoutMarks } from '../riding.ts';
import { services } from '../services.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** The single entries of a step. */
export const entriesIn = (step: QZ_UndoDAO): readonly QZ_UndoDAO[] =>
  step instanceof QZ_MetaUndo ? step.metaObj.flatMap(entriesIn) : [step];

/** Several entries that are undone and redone as one step. */
export class QZ_MetaUndo implements QZ_UndoDAO {
  constructor(
    public metaObj: readonly QZ_UndoDAO[],
    /** An undo or redo leaves the touched components selected. */
    public reselectMeta = false,
  ) {}

  /** Takes in what a step could do only later. It stays the step that others know. */
  add(entry: QZ_UndoDAO): void {
    this.metaObj = [...this.metaObj, entry];
  }

  undoChange(): void {
    for (const entry of this.metaObj.toReversed()) entry.undoChange();
    if (!this.reselectMeta) return;
    const { editorController: editor } = services();
    const { page } = editor ?? {};
    const items = this.items.flatMap((item) => (isGroup(item) ? item.components : item));
    editor?.selectItems?.(page ? withoutMarks(page, page.frames?.withoutContents(items) ?? items) : items);
  }

  /** What the entry is about, as far as it is on the page now. */
  get items(): Owner[] {
    const items = new Set(this.metaObj.flatMap(({ obj }) => obj ?? []));
    return [...items].filter(isPresent);
  }
}
