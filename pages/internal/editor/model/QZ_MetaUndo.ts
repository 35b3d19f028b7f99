/*
 * Runs a list of undo entries as one step, then restacks the canvas if needed and can select the
 * components they touched.
 */
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { isGroup } from './PropertyStore.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO, UndoAction } from './QZ_UndoDAO.ts';
import { services } from './services.ts';
import { replay } from './step.ts';

/** Several entries that are undone and redone as one step. */
export class QZ_MetaUndo implements QZ_UndoDAO {
  constructor(
    readonly metaObj: readonly QZ_UndoDAO[],
    /** An undo or redo leaves the touched components selected. */
    public reselectMeta = false,
  ) {}

  /**
   * The last entry goes first, so an undo takes back later changes before those they built on.
   * Restacking is skipped when all entries are property changes.
   */
  undoChange(action: UndoAction): void {
    for (const entry of this.metaObj.toReversed()) replay(entry, action, true);
    const editor = services().editorController;
    if (this.metaObj.some((entry) => !(entry instanceof QZ_PropUndo))) editor?.reStackComponents?.();
    if (this.reselectMeta) editor?.selectComponents?.(this.components);
  }

  /**
   * Entries for component A, a group and A again give just [A].
   */
  get components(): QZ_Component[] {
    return [...new Set(this.metaObj.flatMap(({ obj }) => (obj && !isGroup(obj) ? obj : [])))];
  }
}
