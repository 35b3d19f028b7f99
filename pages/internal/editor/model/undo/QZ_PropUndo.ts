import type { Owner } from '../PropertyStore.ts';
import { mergeProperty } from '../sharing/merge.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Restores one property of one component or group, whatever the type of its value. */
export class QZ_PropUndo implements QZ_UndoDAO {
  constructor(
    readonly obj: Owner,
    readonly name: string,
    readonly val: unknown,
    /** What the step has made of a merged text: only that difference is taken back. */
    readonly written?: string,
  ) {}

  undoChange(): void {
    const { obj, name, val, written } = this;
    const store = obj.e2xml.current;
    store?.write(
      name,
      written === undefined ? val : mergeProperty(obj, name, written, String(val), String(store.settings.properties[name]), true),
    );
  }
}
