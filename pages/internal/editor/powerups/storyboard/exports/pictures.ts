/*
 * Finds the frames whose cover is a picture and packs such pictures into one zip. The list keeps
 * the order of the frames, and the packing fetches one picture after the other, passing over those
 * that fail.
 */
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { cutText } from '#contract/cut-text.ts';
import { frameOrder, type Storyboard } from '#contract/powerups/storyboard.ts';
import { fetchPictureFile } from '../../base/fetch-pictures.ts';
import { projectFolders } from '../../base/project.ts';
import { getCoverMediaUrl } from '../../planning/covers.ts';

export interface FramePicture {
  readonly sequence: number;
  readonly title: string;
  readonly url: string;
}

/** The covers that are pictures, in their whole size. */
export function storyboardCovers(board: Storyboard): FramePicture[] {
  const folders = projectFolders();
  return frameOrder(board).flatMap(({ frame: { sequence, title, coverType, coverFileID } }) => {
    // A cover of another type, a missing file or an empty address all end as a false value, and
    // the frame drops out of the list.
    const url = coverType === 'image' && coverFileID && getCoverMediaUrl(folders, coverFileID);
    return url ? { sequence, title: title || `frame_${sequence}`, url } : [];
  });
}

/** Packs pictures into one file, one after the other, and also answers how many could not be fetched. Rejects when none could. */
export async function zipPictures(
  pictures: readonly FramePicture[],
  progress: (share: number) => void,
  cancelled: AbortSignal,
): Promise<{ file: Blob; missing: number }> {
  const files: Record<string, Uint8Array> = {};
  for (const [index, { title, url }] of pictures.entries()) {
    // Asked before each picture. A fetch that is already running goes on to its end, since it does
    // not get the signal.
    cancelled.throwIfAborted();
    // The share counts what is done before this picture: with four it goes 0, 0.25, 0.5, 0.75 and
    // does not reach 1 here.
    progress(index / pictures.length);
    const file = await fetchPictureFile(url, 'storyboard').catch(() => undefined);
    if (!file) continue;
    // The number comes from the place in the list, so a failed second picture leaves 001 and 003.
    // It also keeps equal titles apart, without which one file would replace another and be
    // counted as missing.
    const number = String(index + 1).padStart(3, '0');
    // Makes an ending of the type: image/jpeg gives jpg, image/svg+xml gives svg.
    const ending = file.type.replace(/^image\/(?:x-|vnd\.)?|\+xml$/g, '').replace('jpeg', 'jpg');
    files[`${number} ${cutText(sanitizeFilename(title, 'frame'), 80)}.${ending}`] = new Uint8Array(await file.arrayBuffer());
  }
  const missing = pictures.length - Object.keys(files).length;
  // An empty list ends here too, as 0 equals 0.
  if (missing === pictures.length) throw new Error('No picture could be fetched');
  const { zipSync } = await import('fflate');
  // Pictures are packed already.
  return { file: new Blob([zipSync(files, { level: 0 })], { type: 'application/zip' }), missing };
}
