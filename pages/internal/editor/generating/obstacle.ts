import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The reason why nothing can be drawn on a page at this moment, for whoever has asked for it; undefined when there is none. */
export function obstacleIn(editor: EditorController, on = editor.page): string | undefined {
  const { EDITOR, pageloaded, page, pageEditorLocked, EDITCOMPMODE } = editor;
  if (!EDITOR) return 'You can only look at this project, so nothing can be added or changed.';
  if (!pageloaded || !page) return 'No page is open yet. Try again in a moment.';
  if (pageEditorLocked && on === page) return 'Somebody else is editing this page. Open another one, or try again later.';
  if (qz_main.SUGGESTMODE || EDITCOMPMODE) return 'A suggestion or a saved component is being drawn. Finish that first.';
  return undefined;
}

/** Whether something can be drawn on the page now. If not, the user reads why. */
export function admitsDrawing(editor: EditorController): boolean {
  const obstacle = obstacleIn(editor);
  if (obstacle) display_ActionIndicator(obstacle);
  return obstacle === undefined;
}
