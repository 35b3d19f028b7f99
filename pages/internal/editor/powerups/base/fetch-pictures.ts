import { QZ_ImageManager } from '#common/managers.ts';
import { dataAddress } from '#common/media/data-file.ts';
import { addressNow, fetchFile, loadPicture } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';

export interface FetchedPicture {
  /** An address that holds it. */
  readonly src: string;
  readonly width: number;
  readonly height: number;
}

/** How long a picture is waited for, in milliseconds. The rest goes without it. */
const patience = 6000;

/** The pictures themselves, by their stored addresses; those that do not come in time are missing. `purpose` tells the service what they are for. */
export async function fetchPictures(stored: readonly string[], purpose: string, time = patience): Promise<Map<string, FetchedPicture>> {
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, time));
  const pictures = [...new Set(stored)].map(async (address) => {
    const picture = await Promise.race([fetchPicture(address, purpose).catch(() => undefined), late]);
    return picture ? [[address, picture] as const] : [];
  });
  return new Map((await Promise.all(pictures)).flat());
}

async function fetchPicture(stored: string, purpose: string): Promise<FetchedPicture> {
  const address = addressNow(stored) || stored;
  const src = address.startsWith('data:') ? address : await dataAddress(await fetchPictureFile(address, purpose));
  const { naturalWidth: width, naturalHeight: height } = await loadPicture(src, null);
  return { src, width, height };
}

/** Fetches a picture as a file with its type. */
export const fetchPictureFile = async (address: string, purpose: string): Promise<Blob> => withType(await fetchBlob(address, purpose));

/** Most other hosts hand their pictures only to the service. */
async function fetchBlob(address: string, purpose: string): Promise<Blob> {
  const isOwn = address.startsWith('/') || [QZ_Global.getS3CdnURL(), QZ_Global.serverURL()].some((host) => address.startsWith(host));
  if (!isOwn && !qz_main.PUBLIC && !qz_main.FILEMODE) {
    const { data, mimeType } = await QZ_ImageManager.downloadImageGenUI(address, purpose);
    return new Blob([Uint8Array.fromBase64(data)], { type: mimeType });
  }
  const response = await fetchFile(address);
  if (!response.ok) throw new Error(`Could not fetch ${address}`);
  return response.blob();
}

/** The file with its type: pictures in the folder of a project file have no ending that tells it. */
async function withType(file: Blob): Promise<Blob> {
  if (file.type.startsWith('image/')) return file;
  const { fileTypeFromBlob } = await import('file-type');
  const { mime = '' } = (await fileTypeFromBlob(file)) ?? {};
  return new Blob([file], { type: mime.startsWith('image/') ? mime : 'image/svg+xml' });
}
