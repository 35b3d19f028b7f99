import type { EditorController } from '../canvas/EditorController.ts';
import type { Feature } from '../features/Feature.ts';

/** The setup of an editor, by which it differs from others. */
export interface EditorSetup<Editor extends EditorController = EditorController> {
  readonly Controller: new () => Editor;
  readonly Window: new (editor: Editor, element: HTMLElement) => unknown;
  /** The features, whose panels, parts and menu entries stand in this order. */
  readonly features: readonly Feature<Editor>[];
}

/** Checks that the window and the features ask for no more than this controller has. */
export function defineEditor<Editor extends EditorController>(setup: EditorSetup<Editor>): EditorSetup {
  return setup as never;
}
