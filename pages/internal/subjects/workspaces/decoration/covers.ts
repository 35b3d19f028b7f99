import { QZ_AtelionManager } from '#common/managers.ts';
import { loadPicture } from '#common/media/picture-address.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { smallGuidGenerator } from '#common/utils/ids.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { coverSeparator, plainCover } from '#contract/covers.ts';
import { attempt } from '../attempt.ts';
import { announceLook, type ChosenPicture, uploadSpacePicture } from './pictures.ts';

// What is done to the cover of a workspace. Each answers whether it was done; the record changes once the service has the change.

let coverArtJSON: Promise<{ id: string }[]> | undefined;
let randomCoverartIndex: number | undefined;

/** The ids of the built-in covers; none when their list cannot be read, which is tried again the next time. */
export async function listCovers(): Promise<string[]> {
  coverArtJSON ??= fetch('images/data/atelion.json').then(async (response) => (await response.json()).coverArt);
  try {
    return (await coverArtJSON).map(({ id }) => id);
  } catch {
    coverArtJSON = undefined;
    return [];
  }
}

/** The cover of the next new workspace: one after the other, from a place that chance picks. */
export async function offerCover(): Promise<string | undefined> {
  const ids = await listCovers();
  if (ids.length === 0) return undefined;
  randomCoverartIndex ??= Math.floor(Math.random() * (ids.length - 1));
  randomCoverartIndex = (randomCoverartIndex + 1) % ids.length;
  return ids[randomCoverartIndex];
}

/** A record that knows the addresses of a built-in cover. */
export const spaceWithCover = (coverArt: string): QZ_Atelion => Object.assign(new QZ_Atelion(), { coverArt });

export async function chooseCover(space: QZ_Atelion, artId: string): Promise<boolean> {
  if (!artId) return alert('No cover art selected!').then(() => false);
  const question = 'Your space already has a custom cover art. Do you want to delete this and apply this new cover art?';
  if (space.isCustomCoverArt && !(await confirm(question, { action: 'Replace', danger: true }))) return false;
  // The upload stays when the new picture cannot be had.
  const picture = await loadPicture(spaceWithCover(artId).coverArtImage).catch(() => undefined);
  if (!picture || (space.isCustomCoverArt && !(await deleteUpload(space)))) return false;
  return storeCover(space, [artId, `${picture.naturalWidth},${picture.naturalHeight}`]);
}

export async function removeCover(space: QZ_Atelion): Promise<boolean> {
  if (!(await confirm('Remove space cover art?', { action: 'Remove', danger: true })) || !(await deleteUpload(space))) return false;
  await announceLook('atelion_coverart', space, { coverArt: plainCover });
  return chooseCover(space, 'qzcoverart1');
}

export async function uploadCover(space: QZ_Atelion, { file, width, height }: ChosenPicture): Promise<boolean> {
  const imgid = smallGuidGenerator();
  const call = uploadSpacePicture('spacecoverupload', space, file, { imgid, imgwidth: String(width), imgheight: String(height) });
  if (!(await attempt('The cover art could not be uploaded.', call))) return false;
  await announceLook('atelion_coverart', space, { coverArt: ['custom', imgid, `${width},${height}`].join(coverSeparator) });
  void alert('Cover art has been uploaded');
  return true;
}

/** `top` is in pixels of the picture; its measured size counts only where none is stored. */
export function saveCoverPosition(space: QZ_Atelion, top: number, measured: { width: number; height: number }): Promise<boolean> {
  const parts = space.coverArt.split(coverSeparator);
  const picture = parts.splice(0, space.isCustomCoverArt ? 2 : 1);
  // The format takes -1 for "no position", so a value that would be read as that becomes 0.
  const position = Math.trunc(top) === -1 ? 0 : Number(top.toFixed(2));
  return storeCover(space, [...picture, parts[0] || `${measured.width},${measured.height}`, String(position)]);
}

function deleteUpload({ id, customCoverID, clientid }: QZ_Atelion): Promise<boolean> {
  const call = QZ_AtelionManager.deleteAtelionCover(QZ_UserSession.getUser(), id, customCoverID, clientid);
  return attempt('The cover art could not be removed.', call);
}

async function storeCover(space: QZ_Atelion, parts: string[]): Promise<boolean> {
  const coverArt = parts.join(coverSeparator);
  const call = QZ_AtelionManager.updateAtelionArt(QZ_UserSession.getUser(), space.id, coverArt, space.clientid);
  if (!(await attempt('The cover art could not be changed.', call))) return false;
  await announceLook('atelion_coverart', space, { coverArt });
  return true;
}
