import { readStored, removeStored, writeStored } from '#common/utils/storage.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** The state of the dock: whose chat is open, and how wide it is, in pixels. */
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
  writeStored(keyOf(editor), state);
}

export function loadDock(editor: BoardController): DockState | undefined {
  return canPersist(editor) ? readStored<DockState>(keyOf(editor)) : undefined;
}

export const forgetDock = (editor: BoardController): void => removeStored(keyOf(editor));
