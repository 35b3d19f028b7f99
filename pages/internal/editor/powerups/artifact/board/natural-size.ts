import { loadPicture, pictureAddress } from '#common/media/picture-address.ts';

export interface NaturalSize {
  readonly width: number;
  readonly height: number;
}

/** How long a picture may take to load, in milliseconds. */
const patience = 8000;

/** The size of a picture of the project. Nothing when it cannot be loaded, and in a local file, which has no pictures of the service. */
export async function naturalSize(id: string): Promise<NaturalSize | undefined> {
  if (qz_main.FILEMODE) return undefined;
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, patience));
  const picture = await Promise.race([loadPicture(pictureAddress(id)).catch(() => undefined), late]);
  const { naturalWidth: width = 0, naturalHeight: height = 0 } = picture ?? {};
  return width > 0 && height > 0 ? { width, height } : undefined;
}
