import { loadPicture } from '#common/media/picture-address.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { uploadFile } from '#common/remote.ts';
import type { NoticeItem } from '../../notices/QZ_DashboardRTCController.ts';
import { logs } from '../attempt.ts';

/** A picture that waits for its upload, with its natural size. */
export interface ChosenPicture {
  file: File;
  width: number;
  height: number;
}

/** The reason why a file cannot be a cover or an icon, if it cannot. `largest` is in bytes. */
export function decorationRefusal({ name, type, size }: Pick<File, 'name' | 'type' | 'size'>, largest: number): string | undefined {
  if (!/\.(gif|png|jpe?g)$/i.test(name)) return 'Only gif, png, jpg extensions are allowed';
  if (!type.includes('image')) return 'Only images are allowed!';
  if (size > largest) return `The allowed file size is ${Math.round(largest / 2 ** 20)} MB or less. Compress your image before uploading.`;
  return undefined;
}

/** Reads the size of a picture file. Rejects when it holds no picture. */
export async function measurePicture(file: File): Promise<ChosenPicture> {
  const address = URL.createObjectURL(file);
  const picture = await loadPicture(address).finally(() => URL.revokeObjectURL(address));
  return { file, width: picture.naturalWidth, height: picture.naturalHeight };
}

export function uploadSpacePicture(
  path: string,
  { id, clientid }: QZ_Atelion,
  file: File,
  more: Record<string, string> = {},
): Promise<string> {
  const { username } = QZ_UserSession.getUser();
  const about = { size: String(Math.floor(file.size / 1024)), name: 'Html 5 File API/FormData', mime: file.type };
  return uploadFile(path, { id, clientid, ...about, username, ...more }, file);
}

/** Takes a change that the service has over into the record, and tells the members. */
export async function announceLook(
  cmd: 'atelion_coverart' | 'atelion_icon',
  space: QZ_Atelion,
  change: Partial<Pick<QZ_Atelion, 'coverArt' | 'icon'>>,
  more: Pick<NoticeItem, 'activity'> = {},
): Promise<void> {
  const { ids } = await logs().getSpaceAudience(space);
  logs().announceSpace(cmd, Object.assign(space, change), ids, more);
}
