import type { QZ_Component } from '../QZ_Component.ts';
import { openPage } from '../services.ts';
import { leaveInUse } from './in-use.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** A component that others may use without writing in it, such as a poll. */
export interface UsedComponent {
  /** Called when it comes to a page. The answer tells a later undo whether others have used it since: then it stays. */
  watchUse(): () => boolean;
}

/** Puts a component back to its place among the layers. One that had none goes off the page again. */
export class QZ_PositionUndo implements QZ_UndoDAO {
  private readonly isInUse: (() => boolean) | undefined;

  constructor(
    readonly obj: QZ_Component & Partial<UsedComponent>,
    /** -1 for a component that was not on the page. */
    readonly index: number,
    /** Whether the change left it on the page. When a co-editor has changed that, there is nothing to put back. */
    private readonly isThere: boolean,
  ) {
    this.isInUse = index === -1 ? (obj.watchUse?.() ?? watchWriting(obj)) : undefined;
  }

  undoChange(): void {
    const page = openPage();
    const component = page?.getComponentByID(this.obj.eid) ?? this.obj;
    if (page && (component.onPage === page) === this.isThere && !this.isInUse?.()) page.place(component, this.index);
  }
}

/** What others have written would be gone for them too, and they could not bring it back. */
function watchWriting({ eid, writtenByOthers }: QZ_Component): () => boolean {
  return () => {
    const isWritten = (openPage()?.getComponentByID(eid)?.writtenByOthers ?? 0) > writtenByOthers;
    if (isWritten) leaveInUse('Others have written in this meanwhile, so it stays');
    return isWritten;
  };
}
