import { QZ_FeedbackManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { CutThreads } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';

/** How long a paste waits for the service, in milliseconds. */
const patience = 3000;

/**
 * Asks which threads of a cut copy stand on pages that this window does not have: they were pasted there, or the cut was undone. Only the
 * service knows what all windows have done. Where it does not answer, the threads come along: none may be lost. Pages for
 * which `isKnown` is false are not asked about.
 */
export async function findStanding(
  { projectObj }: EditorController,
  { cids, edit }: CutThreads,
  isKnown = (_eid: string) => true,
): Promise<ReadonlySet<string>> {
  const pages = QZ_PagePool.getPages().data.flatMap(({ loaded, folder, eid }) => (loaded || folder || !isKnown(eid) ? [] : eid));
  if (!projectObj || qz_main.FILEMODE || pages.length === 0) return new Set();
  const asked = QZ_FeedbackManager.findStandingPins(QZ_UserSession.getUser(), projectObj.id, pages, cids, edit).catch(() => []);
  return new Set(await Promise.race([asked, new Promise<string[]>((resolve) => setTimeout(resolve, patience, []))]));
}
