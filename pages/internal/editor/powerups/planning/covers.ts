import type { Covered, Folders } from '#contract/powerups/planning.ts';

const storePath = 'lattico/store/';

export const hasCover = ({ coverType, coverFileID }: Covered): boolean => Boolean(coverType && coverFileID);

/** The address of a cover; empty for an id that would lead out of its folder. */
export function getCoverMediaUrl({ imageFolder, assetFolder }: Folders, fileID: string): string {
  const isOfStore = fileID.includes(storePath);
  const names = isOfStore ? fileID.split('/') : [fileID];
  if (names.some((name) => /^[.\s]*$|[/\\]/.test(name))) return '';
  return (isOfStore ? assetFolder : imageFolder) + names.map((name) => encodeURIComponent(name.toWellFormed())).join('/');
}

export function getCoverThumbnailUrl(folders: Folders, fileID: string, coverType: string): string {
  const whole = getCoverMediaUrl(folders, fileID);
  if (!whole || fileID.includes(storePath)) return whole;
  const endings = { video: ['.webm', '.mp4'], audio: ['.mp3', '.wav', '.ogg'] }[coverType];
  const name = Array.isArray(endings)
    ? endings.reduce((name, ending) => name.replace(ending, ''), fileID)
    : `${fileID.replace(/(?<=.)\.[^.]*$/, '')}_thumb.jpg`;
  return getCoverMediaUrl({ ...folders, imageFolder: `${folders.imageFolder}thumbnails/` }, name);
}

/** What may show a cover in small, the best first: some libraries keep a thumbnail under the picture's own name, and some have none. */
export function coverPictures(folders: Folders, { coverType, coverFileID }: Covered): string[] {
  if (!coverType || !coverFileID) return [];
  const thumbnail = getCoverThumbnailUrl(folders, coverFileID, coverType);
  const sameName = getCoverMediaUrl({ ...folders, imageFolder: `${folders.imageFolder}thumbnails/` }, coverFileID);
  const small = coverFileID.includes('.') ? [thumbnail, sameName] : [sameName, thumbnail];
  return [...new Set(coverType === 'image' ? [...small, getCoverMediaUrl(folders, coverFileID)] : [thumbnail])].filter(Boolean);
}

/** The files of the project among the covers; those of the store are shared. */
export const coverFiles = (items: readonly Covered[]): string[] =>
  items.flatMap(({ coverFileID }) => (coverFileID && !coverFileID.includes('/') ? coverFileID : []));

/** Lets the covers of the project lead to their copies in a template of the store. False when there are none. */
export function moveCoversToStore(items: readonly Covered[], templateID: string): boolean {
  const own = items.filter((item) => coverFiles([item]).length > 0);
  for (const item of own) item.coverFileID = `${storePath}${templateID}/images/${item.coverFileID}`;
  return own.length > 0;
}
