/*
 * Assembles the editor's controller from one shared state class and many groups of operations,
 * which `withOperations` joins into a single base class. The operations work on the same instance,
 * so a field that one topic writes is what another reads. The cast on `EditorState` makes its
 * fields read-only for whoever holds an `EditorController`; code that has to write them takes a
 * `WritableEditor`, as `start()` does. Helper objects are built with the controller and get it as
 * their argument, while `start()` later sets the topics going in a fixed order.
 */
import { withOperations } from '#common/with-operations.ts';
import { Nudge } from '#stage/Nudge.ts';
import { EditorState } from './EditorState.ts';
import { EditManager } from './edit/EditManager.ts';
import { featureOperations, startFeatures } from './features.ts';
import { contextMenuOperations, followContextMenu } from './input/context-menu.ts';
import { drawingOperations } from './input/drawing.ts';
import { keyboardOperations } from './input/keyboard.ts';
import { followPointer, pointerOperations } from './input/pointer.ts';
import { SlowClicks } from './input/SlowClicks.ts';
import { shortcutOperations } from './input/shortcuts.ts';
import { focusingOperations } from './modes/focusing.ts';
import { modeOperations } from './modes/modes.ts';
import { pickingOperations } from './modes/picking.ts';
import { suggestModeOperations } from './modes/suggesting.ts';
import { componentAddingOperations } from './project/adding.ts';
import { autoSaveOperations } from './project/autosave.ts';
import { fileDraftOperations } from './project/file-drafts.ts';
import { findingOperations } from './project/finding.ts';
import { fontOperations } from './project/fonts.ts';
import { leavingOperations } from './project/leaving.ts';
import { loadingOperations } from './project/loading.ts';
import { pagePictureOperations } from './project/page-pictures.ts';
import { pictureMakingOperations } from './project/pictures.ts';
import { prototypeOperations } from './project/prototypes.ts';
import { recoveringOperations } from './project/recovering.ts';
import { pageSavingOperations } from './project/saving.ts';
import { sectionOperations } from './project/sections.ts';
import { siteMapOperations } from './project/site-map.ts';
import { symbolInstanceOperations } from './project/symbols.ts';
import { titleOperations } from './project/title.ts';
import { Rights } from './Rights.ts';
import { followGroups, groupEditingOperations } from './selection/group-editing.ts';
import { holdingOperations } from './selection/holding.ts';
import { holdSelectionForKeys, movingOperations } from './selection/moving.ts';
import { QZ_SelectorResize } from './selection/QZ_SelectorResize.ts';
import { resizingOperations } from './selection/resizing.ts';
import { selectionOperations } from './selection/selection.ts';
import { textEditingOperations } from './text-editing/text-editing.ts';
import { canvasOperations } from './view/canvas.ts';
import { viewportOperations } from './view/drawn-area.ts';
import { fittingOperations } from './view/fitting.ts';
import { followFrames } from './view/frames.ts';
import { glowOperations } from './view/glows.ts';
import { propertiesPanelOperations } from './view/panels.ts';
import { followSides, scrollingOperations } from './view/scrolling.ts';
import { sidePanelOperations } from './view/side-panels.ts';
import { touchPinchOperations } from './view/touch-pinch.ts';
import { ViewportState } from './view/ViewportState.ts';
import { followWheel, zoomOperations } from './view/zoom.ts';
import type { WritableEditor } from './WritableEditor.ts';

/** Runs the canvas of an editor window. Each topic is one file of the folders beside this. */
export class EditorController extends withOperations(
  EditorState as new (
    lifetime?: AbortSignal,
  ) => Readonly<EditorState>,
  loadingOperations,
  siteMapOperations,
  recoveringOperations,
  prototypeOperations,
  pageSavingOperations,
  pagePictureOperations,
  sectionOperations,
  titleOperations,
  autoSaveOperations,
  fileDraftOperations,
  leavingOperations,
  componentAddingOperations,
  findingOperations,
  fontOperations,
  pictureMakingOperations,
  symbolInstanceOperations,
  canvasOperations,
  propertiesPanelOperations,
  sidePanelOperations,
  selectionOperations,
  pointerOperations,
  movingOperations,
  holdingOperations,
  drawingOperations,
  resizingOperations,
  groupEditingOperations,
  textEditingOperations,
  zoomOperations,
  fittingOperations,
  touchPinchOperations,
  glowOperations,
  scrollingOperations,
  viewportOperations,
  keyboardOperations,
  contextMenuOperations,
  shortcutOperations,
  modeOperations,
  focusingOperations,
  pickingOperations,
  suggestModeOperations,
  featureOperations,
) {
  /**
   * Keeps only the controller and works out each right when asked, so an answer should not be
   * stored. `pageloaded` begins as false, for example, so `mayChangePage` is false until a page
   * has loaded, and again whenever one is being replaced.
   */
  readonly rights = new Rights(this);
  /**
   * Has its own state for copying and adding, but takes page and selection from the controller.
   * While the page loads or a co-editor holds it, its `page` is null and its `selected` is empty.
   */
  readonly editManager = new EditManager(this);
  readonly slowClicks = new SlowClicks(this);
  /**
   * Passed as a function, so the selection is held when `Nudge` calls it and not while the
   * controller is being built.
   */
  readonly nudge = new Nudge(() => holdSelectionForKeys(this));
  readonly selectorResize = new QZ_SelectorResize(this);
  readonly viewportStateController = new ViewportState(this);

  /** Runs once, when the project is open. Topics that listen to the pointer, the keyboard or a timer start here. */
  start(this: WritableEditor): void {
    this.startAutoSave();
    this.followFocus();
    followPointer(this);
    followGroups(this);
    followContextMenu(this);
    followWheel(this);
    followFrames(this);
    // `start()` is synchronous and waits for nothing here: the lines below run even if the page is
    // still to come, so they must not count on `page` being set.
    this.showFirstPage();
    this.viewportStateController.follow();
    followSides(this);
    this.followViewport();
    this.followKeys();
    startFeatures(this);
    // Set last, so the flag stays false if a step above throws.
    this.hasStarted = true;
  }
}

/**
 * Lets other files name this type without importing it. It exists for the type checker alone:
 * creating a controller still takes the import of the class.
 */
declare global {
  interface QZ_EditorController extends EditorController {}
}
