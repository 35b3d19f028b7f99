import type { BoardController } from '../../canvas/BoardController.ts';

/** Whose chat is open in the dock, and how wide that is, in pixels. */
export interface DockState {
  readonly cid: string;
  readonly w?: number;
}

/** This machine remembers for each project with whom the user talks, so that the next start brings that back. */
const keyOf = ({ projectObj }: BoardController) => `qz_cb_${projectObj?.id}`;

/** A window that only shows the project neither keeps nor restores anything. */
const canPersist = (editor: BoardController) =>
  !qz_main.PUBLIC && !qz_main.FILEMODE && Boolean(editor.projectObj?.id) && editor.EDITOR && !editor.isViewing && !editor.RENDER;

export function saveDock(editor: BoardController, cid: string): void {
  if (!cid || !canPersist(editor)) return;
  const state: DockState = { cid, ...(editor.dockWidth && { w: Math.round(editor.dockWidth) }) };
  try {
    localStorage.setItem(keyOf(editor), JSON.stringify(state));
  } catch {
    // The store is full: the dock is closed at the next start.
  }
}

export function loadDock(editor: BoardController): DockState | undefined {
  try {
    const state = canPersist(editor) && JSON.parse(localStorage.getItem(keyOf(editor)) ?? 'null');
    return typeof state?.cid === 'string' ? state : undefined;
  } catch {
    return undefined;
  }
}

export const forgetDock = (editor: BoardController): void => localStorage.removeItem(keyOf(editor));
