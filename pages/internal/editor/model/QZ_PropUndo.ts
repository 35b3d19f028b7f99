import type { QZ_Component } from '../components/base/QZ_Component.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';
import { openPage } from './services.ts';

/** Restores one property of one component, whatever the type of its value. */
export class QZ_PropUndo implements QZ_UndoDAO {
  constructor(
    readonly obj: QZ_Component,
    readonly name: string,
    readonly val: unknown,
  ) {}

  /** The component may have been deleted, also by a co-editor, or created anew meanwhile. */
  undoChange(): void {
    const component = openPage()?.getComponentByID(this.obj.eid);
    if (component?.NAME === this.obj.NAME) component.e2xml.write(this.name, this.val);
  }
}
