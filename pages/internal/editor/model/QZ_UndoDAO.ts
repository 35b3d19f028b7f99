import type { Owner } from './PropertyStore.ts';

/** How an entry is replayed: "false" undoes, "redo" does it again, "default" also leaves no entry behind. */
export type UndoAction = 'false' | 'redo' | 'default';

/** One entry of a page's undo or redo stack. Each kind of edit has a class of its own that implements this. */
export interface QZ_UndoDAO {
  /** The component or the group that the entry is about, when it is about one. */
  readonly obj?: Owner;
  /** Puts back what was. `meta` is true for a member of a grouped entry, which refreshes frames and stacking once for all. */
  undoChange(action: UndoAction, meta: boolean): void;
  /**
   * The entry that undoes this replay, asked for before it. Leave it out when the replay records its own inverse,
   * as assignments to components and `QZ_ChangeManager.addUndo` do.
   */
  clone?(): QZ_UndoDAO;
  getType?(): 'add' | 'position' | 'setting';
}
