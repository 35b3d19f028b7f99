/*
 * Replaces the picture on an embed's card, either with the one its page offers or with a file the
 * user picks. Both ways announce 'atelion_updatedesignembed' with the project's id, and only once
 * the change itself has succeeded.
 */
import { QZ_DesignEmbedManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { uploadFile } from '#common/remote.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { notice } from '#common/widgets/notice.ts';
import { announceChange } from '../announce.ts';

/** The card of an embed takes the picture that the embedded page offers. */
export async function updateThumbnail({ id, spaceId, company }: QZ_Project): Promise<void> {
  await QZ_DesignEmbedManager.updateThumbnail(QZ_UserSession.getUser(), spaceId, id, company);
  // Awaited, so that a failed announcement rejects to the caller just as a failed update does.
  await announceChange('atelion_updatedesignembed', id);
}

/**
 * Failures go to `tellProblem` here; a caller that must react to one itself needs
 * `updateThumbnail`.
 */
export function refreshThumbnailHandler(project: QZ_Project): Promise<void> {
  notice('Updating thumbnail for this embed...');
  return updateThumbnail(project).catch(tellProblem);
}

export async function chooseThumbnail({ id }: QZ_Project): Promise<void> {
  const [picture] = await pickFiles({ accept: '.jpg,.jpeg,.gif,.png,.webp' });
  if (!picture) return;
  await uploadFile('designembedthumbupload', { projectid: id }, picture)
    .then(() => announceChange('atelion_updatedesignembed', id))
    .catch(tellProblem);
}
