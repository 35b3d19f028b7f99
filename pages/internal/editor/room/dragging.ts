import type { Change } from '#contract/rooms/changes.ts';
import { releaseGesture } from '#stage/run-gesture.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { RoomController } from './RoomController.ts';
import type { Received, Receiver } from './receivers.ts';
import { subjectsOf } from './writes.ts';

/** A change by somebody else never leaves the user holding something that is no longer so. */
export const draggingOperations = {
  /** Whether a change is about a component that the user is dragging, or a group around it. */
  touchesDragged(change: Change, page: QZ_Page): boolean {
    const { draggedComponents: dragged } = this.editor;
    if (dragged.length === 0 || this.editor.page !== page) return false;
    const subjects = new Set(subjectsOf(change));
    const isInSubject = (gid: string) => page.groupManager.withParents(gid).some(({ GROUPID }) => subjects.has(GROUPID));
    return dragged.some(({ cid, GROUPID }) => subjects.has(cid) || isInSubject(GROUPID));
  },

  /** The others leave these alone until they are released. */
  tellHeld(components: readonly QZ_Component[]): void {
    if (this.isShared && this.isSharing) this.send('heldComponents', { cids: components.slice(0, 1000).map(({ cid }) => cid) });
  },

  /** Ends the drag where it is, as if the button were released, and lets go of the selection. */
  resetDragSelector(): void {
    releaseGesture();
    this.editor.closeGroupEditing();
    this.editor.clearSelection();
  },
} satisfies ThisType<RoomController>;

export const draggingReceivers = {
  heldComponents({ lockedComponents }, { cids }: Received<{ cids: string[] }>, name: string) {
    if (cids.length > 0) lockedComponents.set(name, cids);
    else lockedComponents.delete(name);
  },
} satisfies Record<string, Receiver>;
