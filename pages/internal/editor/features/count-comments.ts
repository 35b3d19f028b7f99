import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';

let requests = 0;

/** The number of comments on all pages of the project. */
export const commentsOfProject = (): number => QZ_PagePool.getPages().data.reduce((sum, { comments = 0 }) => sum + comments, 0);

/** Gives every page its number of `comments`. Without an answer the numbers stay. */
export async function countComments(editor: EditorController): Promise<void> {
  const { id = '', company = '' } = editor.projectObj ?? {};
  const request = ++requests;
  const counts = await QZ_ProjectManager.getCommentData(QZ_UserSession.getUser(), id, company, qz_main.PUBLIC ?? false).catch(() => null);
  if (!counts || request !== requests) return;
  for (const page of QZ_PagePool.getPages()) page.comments = Number(counts[page.eid]) || 0;
  editor.redraw();
  qz_main.pageController?.overview?.redraw();
}
