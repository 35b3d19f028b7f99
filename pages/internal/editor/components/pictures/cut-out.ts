import { QZ_ImageManager } from '#common/managers.ts';
import { isLibraryID } from '#common/media/picture-address.ts';
import { problemText } from '#common/problems.ts';
import { projectImageURL } from '#common/records/asset-addresses.ts';
import { Unanswered } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

const tryAgain = "Couldn't remove the background. Please try again.";

/** A picture of the library without its background, which is a new one there. The user hears why there is none. */
export async function withoutBackground(eid: string, imageId: string): Promise<string | undefined> {
  const editor = qz_main.editorController;
  const project = editor?.projectObj;
  if (!project || !(await editor.use('imageController'))?.mayUpload()) return undefined;
  const newId = guidGenerator();
  const address = projectImageURL({ id: imageId, clientid: project.company, projectid: project.id });
  const remove = () => QZ_ImageManager.removeBackgroundImage(project.id, project.company, imageId, newId, address);
  try {
    const answer = await (qz_main.rtc?.glowing(eid, remove) ?? remove());
    if (!answer) throw new Error(tryAgain);
    qz_main.rtc?.imageSync('addImage');
    qz_main.imageController?.refresh();
    return newId;
  } catch (error) {
    display_ActionIndicator(error instanceof Unanswered ? tryAgain : problemText(error), 6000);
    return undefined;
  }
}

/** The service has only the pictures of the project's library. */
export const canCutOut = ({ imageID, isSVG, isBlank }: QZ_ImageComp): boolean =>
  !qz_main.FILEMODE && !isBlank && !isSVG && isLibraryID(imageID);

/** The picture without its background stands in its place, unless somebody has chosen another one meanwhile. */
export async function cutOut(image: QZ_ImageComp): Promise<void> {
  const { imageID, onPage: page } = image;
  const id = await withoutBackground(image.eid, imageID);
  if (id && page && image.onPage === page && image.imageID === imageID)
    QZ_ChangeManager.edit([image], () => Object.assign(image, { imageID: id }));
}
