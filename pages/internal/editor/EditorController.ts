import { withOperations } from '../common/with-operations.ts';
import { EditorState } from './EditorState.ts';
import { EditManager } from './edit/EditManager.ts';
import { addingOperations } from './operations/adding.ts';
import { autoSaveOperations } from './operations/autosave.ts';
import { canvasOperations } from './operations/canvas.ts';
import { contextMenuOperations } from './operations/context-menu.ts';
import { findingOperations } from './operations/finding.ts';
import { fontOperations } from './operations/fonts.ts';
import { leavingOperations } from './operations/leaving.ts';
import { loadingOperations } from './operations/loading.ts';
import { panelOperations } from './operations/panels.ts';
import { pictureOperations } from './operations/pictures.ts';
import { recoveringOperations } from './operations/recovering.ts';
import { savingOperations } from './operations/saving.ts';
import { shortcutOperations } from './operations/shortcuts.ts';

/** Runs the canvas of an editor window. Each topic is one file of `operations/`. */
export class EditorController extends withOperations(
  EditorState,
  loadingOperations,
  recoveringOperations,
  savingOperations,
  autoSaveOperations,
  leavingOperations,
  addingOperations,
  findingOperations,
  fontOperations,
  pictureOperations,
  canvasOperations,
  panelOperations,
  contextMenuOperations,
  shortcutOperations,
) {
  readonly editManager = new EditManager(this);

  /** Runs once, when the project is open. Topics that listen to the pointer, the keyboard or a timer start here. */
  start(): void {
    this.startAutoSave();
    this.followFocus();
  }
}

declare global {
  interface QZ_EditorController extends EditorController {}
}
