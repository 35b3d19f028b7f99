import type { Owner } from '../PropertyStore.ts';

/** An entry of a page's undo or redo stack. Each kind of edit implements it in a class of its own. */
export interface QZ_UndoDAO {
  /** The component or the group that the entry is about, when it is about one. */
  readonly obj?: Owner;
  /** Puts back what was, in the way in which a user's edit changes it: that also records the entry that undoes this again. */
  undoChange(): void;
}
