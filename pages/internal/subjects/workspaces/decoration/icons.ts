/*
 * Lists, stores and removes workspace icons. A built-in icon is first drawn onto coloured paper as
 * a PNG and then takes the same way as an uploaded file. Changes go to the service through
 * `attempt`, and only after it answers true does `announceLook` update the record and tell the
 * members. The list of built-in icons is one promise shared by all callers.
 */
import { QZ_AtelionManager, QZ_ImageManager } from '#common/managers.ts';
import { loadPicture, pictureAddress } from '#common/media/picture-address.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { confirm } from '#common/widgets/questions.ts';
import { type ArtworkEntry, assetPath } from '#contract/artwork.ts';
import { recordActivity } from '../../notices/activity.ts';
import { attempt } from '../attempt.ts';
import { announceLook, uploadSpacePicture } from './pictures.ts';

// What is done to the icon of a workspace. Each answers whether it was done.

let svgIconComponents: Promise<ArtworkEntry[]> | undefined;

/** Lists the built-in icons, only once; again only after a failure. */
export function listIcons(): Promise<ArtworkEntry[]> {
  // The promise itself is kept, so callers that come while the list is loading share one request.
  svgIconComponents ??= QZ_ImageManager.listArtwork('bootstrap5', 'icons').catch((error) => {
    svgIconComponents = undefined;
    // Thrown again so that those who wait for this promise hear of the failure; the next call
    // starts anew.
    throw error;
  });
  return svgIconComponents;
}

export const builtInIconAddress = ({ setid, n }: ArtworkEntry): string => pictureAddress(assetPath('icons', setid, n));

/** A built-in icon is stored like an uploaded one: as a picture, on paper of this colour. */
export async function setBuiltInIcon(space: QZ_Atelion, entry: ArtworkEntry, paper: string): Promise<boolean> {
  const drawn = drawIcon(entry, paper);
  // Both awaits take the same promise, so the icon is drawn once. The upload starts only if
  // `attempt` answered true.
  return (await attempt('The icon could not be loaded.', drawn)) && uploadIcon(space, await drawn);
}

export async function uploadIcon(space: QZ_Atelion, file: File): Promise<boolean> {
  if (!(await attempt('The icon could not be uploaded.', uploadSpacePicture('spaceiconupload', space, file)))) return false;
  await announceLook('atelion_icon', space, { icon: true });
  return true;
}

export async function removeIcon(space: QZ_Atelion): Promise<boolean> {
  if (!(await confirm('Remove space icon?', { action: 'Remove', danger: true }))) return false;
  const call = QZ_AtelionManager.deleteAtelionIcon(QZ_UserSession.getUser(), space.id, space.clientid);
  if (!(await attempt('The icon could not be removed.', call))) return false;
  // The activity is recorded only at this point, after the user agreed and the service removed the
  // icon.
  await announceLook('atelion_icon', space, { icon: false }, { activity: recordActivity(['icon', ''], space, null, { action: false }) });
  return true;
}

async function drawIcon(entry: ArtworkEntry, paper: string): Promise<File> {
  // The icon gets 176 - 2 * 40 = 96 pixels each way, in the middle of the square.
  const [side, margin] = [176, 40];
  const canvas = new OffscreenCanvas(side, side);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = paper;
  context.fillRect(0, 0, side, side);
  // Set after the paper is filled: the paper stays opaque, and only the icon lets some of it
  // through.
  context.globalAlpha = 0.85;
  context.drawImage(await loadPicture(builtInIconAddress(entry)), margin, margin, side - 2 * margin, side - 2 * margin);
  return new File([await canvas.convertToBlob()], 'icon.png', { type: 'image/png' });
}
