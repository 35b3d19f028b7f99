import type { EditorController } from '#editor/canvas/EditorController.ts';

/** What power-ups ask of the editor that shows them. A kind that needs all of it says so by its own `editor`. */
export type PowerUpEditor = Pick<
  EditorController,
  // What the user may do, and in which mode
  | 'EDITOR'
  | 'PLAYMODE'
  | 'VIEWER'
  | 'focusMode'
  | 'isHandlingPointer'
  | 'rights'
  // The project, and what of it is in view
  | 'SCALE'
  | 'areaAround'
  | 'canvas'
  | 'isThumbnail'
  | 'lifetime'
  | 'page'
  | 'projectObj'
  | 'showAll'
  | 'showBox'
  | 'view'
  // The way in and out
  | 'enterFocusMode'
  | 'exitFocusMode'
  | 'inside'
  | 'itemOf'
  | 'performGroupEditing'
  | 'selectItems'
  | 'selectedItems'
  | 'selectorResize'
  | 'stepInto'
  | 'stopEditingText'
  | 'workInside'
  // The toolbar and the panels
  | 'insidePanel'
  | 'keepsPanelOpen'
  | 'lastQuickSetting'
  | 'openSetting'
  | 'showInsidePanel'
  | 'updateFullSettings'
  | 'updateQuickSettings'
  // What they do beyond themselves
  | 'editManager'
  | 'invokeComponent'
  | 'newComponent'
  | 'save'
  | 'saveUnasked'
  | 'use'
>;
