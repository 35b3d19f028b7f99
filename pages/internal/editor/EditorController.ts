/*
 * Assembles the editor's controller: withOperations combines EditorState with one set of
 * operations per topic, and the class adds three helpers and the order in which the topics begin.
 * Everything hangs on one object, so the topics share its state. Constructing it does not call
 * start; the editor's main object first builds the window and waits for openProject, and calls
 * start after that.
 */
import { withOperations } from '../common/with-operations.ts';
import { EditorState } from './EditorState.ts';
import { EditManager } from './edit/EditManager.ts';
import { QZ_SelectorResize } from './frames/QZ_SelectorResize.ts';
import { addingOperations } from './operations/adding.ts';
import { autoSaveOperations } from './operations/autosave.ts';
import { canvasOperations } from './operations/canvas.ts';
import { contextMenuOperations } from './operations/context-menu.ts';
import { drawingOperations } from './operations/drawing.ts';
import { findingOperations } from './operations/finding.ts';
import { fontOperations } from './operations/fonts.ts';
import { groupEditingOperations } from './operations/group-editing.ts';
import { guideOperations } from './operations/guides.ts';
import { keyboardOperations } from './operations/keyboard.ts';
import { leavingOperations } from './operations/leaving.ts';
import { loadingOperations } from './operations/loading.ts';
import { movingOperations } from './operations/moving.ts';
import { panelOperations } from './operations/panels.ts';
import { pictureOperations } from './operations/pictures.ts';
import { pointerOperations } from './operations/pointer.ts';
import { recoveringOperations } from './operations/recovering.ts';
import { resizingOperations } from './operations/resizing.ts';
import { rubberBandOperations } from './operations/rubber-band.ts';
import { savingOperations } from './operations/saving.ts';
import { selectionOperations } from './operations/selection.ts';
import { shortcutOperations } from './operations/shortcuts.ts';
import { sidePanelOperations } from './operations/side-panels.ts';
import { sightOperations } from './operations/sight.ts';
import { symbolOperations } from './operations/symbols.ts';
import { textEditingOperations } from './operations/text-editing.ts';
import { zoomOperations } from './operations/zoom.ts';
import { PageController } from './pages-panel/PageController.ts';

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
  symbolOperations,
  canvasOperations,
  panelOperations,
  sidePanelOperations,
  selectionOperations,
  pointerOperations,
  movingOperations,
  drawingOperations,
  guideOperations,
  resizingOperations,
  rubberBandOperations,
  groupEditingOperations,
  textEditingOperations,
  zoomOperations,
  sightOperations,
  keyboardOperations,
  contextMenuOperations,
  shortcutOperations,
) {
  /**
   * These fields are set in the order written, after the base class has been constructed. Each
   * helper receives the controller while the later fields are still undefined, so the constructor
   * of EditManager, for example, cannot rely on pageController.
   */
  readonly editManager = new EditManager(this);
  readonly selectorResize = new QZ_SelectorResize(this);
  readonly pageController = new PageController(this);

  /** Runs once, when the project is open. Topics that listen to the pointer, the keyboard or a timer start here. */
  start(): void {
    // None of these calls is awaited, and an exception in one keeps the later ones from running.
    // The first page is shown after the calls for the pointer, the context menu and the wheel.
    this.startAutoSave();
    this.followFocus();
    this.followPointer();
    this.followContextMenu();
    this.followWheel();
    this.showFirstPage();
    this.followSides();
    this.followSight();
    this.followKeys();
  }
}

/**
 * Makes the type name usable everywhere without an import. It serves the type checker only: no
 * value of this name is declared for run time.
 */
declare global {
  interface QZ_EditorController extends EditorController {}
}
