import { QZ_MetaUndo } from './QZ_MetaUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Edits that are made one after the other, as of a text while it is written, and that one undo takes back. */
export class OneStep {
  /** Given a step, what is added joins that, as long as it is still the last one. */
  constructor(private step?: QZ_UndoDAO) {}

  /** Whether nobody has taken it back. */
  stands(undo: readonly QZ_UndoDAO[]): boolean {
    return !this.step || undo.includes(this.step);
  }

  /** What takes all of it back, if nobody has. `undo` are the steps of the page. */
  standing(undo: readonly QZ_UndoDAO[]): QZ_UndoDAO | undefined {
    return this.step && undo.includes(this.step) ? this.step : undefined;
  }

  /** `undo` are the steps of the page. */
  add(undo: QZ_UndoDAO[], edit: () => void): void {
    const last = undo.at(-1);
    try {
      edit();
    } finally {
      // Half of an edit that has failed can be taken back, too.
      if (undo.at(-1) !== last) this.join(undo, last);
    }
  }

  private join(undo: QZ_UndoDAO[], last: QZ_UndoDAO | undefined): void {
    // Each entry takes back only its own difference, so what others wrote in between stays.
    if (last && last === this.step) undo.push(new QZ_MetaUndo(undo.splice(-2)));
    this.step = undo.at(-1);
  }
}
