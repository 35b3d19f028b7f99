import type { Owner } from './PropertyStore.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Restores one property of one component or group, whatever the type of its value. */
export class QZ_PropUndo implements QZ_UndoDAO {
  constructor(
    readonly obj: Owner,
    readonly name: string,
    readonly val: unknown,
  ) {}

  undoChange(): void {
    this.obj.e2xml.current?.write(this.name, this.val);
  }
}
