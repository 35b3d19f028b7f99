import { longestSide, pictureRefusals, thumbnailSide } from '#contract/records/ImageRecord.ts';
import { loadPicture } from './picture-address.ts';

export interface PictureFile {
  readonly file: File;
  readonly width: number;
  readonly height: number;
  /** Its pixels per point of a page: 2 for a screenshot of double density. */
  readonly pointScale: number;
  /** A vector picture has none. */
  readonly thumbnail?: Blob;
}

export const pictureTypes = ['image/jpeg', 'image/webp', 'image/png', 'image/gif', 'image/svg+xml'];

/** Rejects with a sentence for the user when the file is no whole picture, or too large to draw. */
export async function readPictureFile(file: File): Promise<PictureFile> {
  const damaged = () => Promise.reject(new Error(pictureRefusals.damaged));
  const address = URL.createObjectURL(file);
  // Loading reads only as far as the size.
  const { naturalWidth: width, naturalHeight: height } = await loadPicture(address)
    .catch(damaged)
    .finally(() => URL.revokeObjectURL(address));
  if (file.type.includes('svg')) return { file, pointScale: 1, width, height, ...sizeOfVector(await file.text()) };
  if (Math.max(width, height) > longestSide) throw new Error(pictureRefusals.huge);
  const fitted = (side: number) => Math.ceil(side * Math.min(1, thumbnailSide / Math.max(width, height)));
  const small = await createImageBitmap(file, { resizeWidth: fitted(width), resizeHeight: fitted(height), resizeQuality: 'medium' }).catch(
    damaged,
  );
  const canvas = new OffscreenCanvas(small.width, small.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(small);
  const pointScale = file.type === 'image/png' ? getImagePointScale(await file.slice(0, headerBytes).arrayBuffer()) : 1;
  return { file, width, height, pointScale, thumbnail: await canvas.convertToBlob({ type: 'image/webp' }) };
}

/** Enough to reach the density behind a colour profile. */
const headerBytes = 12_288;

/** The density that the beginning of a PNG states, in halves from 1.5 to 4; any other counts as 1. */
export function getImagePointScale(header: ArrayBuffer): number {
  const bytes = new DataView(header);
  for (let at = 8; at + 17 <= bytes.byteLength; at += 12 + bytes.getUint32(at)) {
    const type = new TextDecoder().decode(header.slice(at + 4, at + 8));
    if (type === 'IDAT') break;
    if (type !== 'pHYs') continue;
    const scale = (bytes.getUint32(at + 8) * 0.0254) / 72;
    const half = Math.round(scale * 2) / 2;
    const isInMetres = bytes.getUint8(at + 16) === 1;
    return isInMetres && Math.abs(scale - half) <= 0.05 && half >= 1.5 && half <= 4 ? half : 1;
  }
  return 1;
}

/** By its own size, or else by its view box. */
function sizeOfVector(text: string): { width: number; height: number } | undefined {
  const root = new DOMParser().parseFromString(text, 'image/svg+xml').documentElement;
  const own = ['width', 'height'].map((name) => root.getAttribute(name)?.replace(/px$/i, ''));
  const viewed = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .slice(2);
  const sizes = [own, viewed].map((texts) => texts.map((side) => Math.trunc(Number(side))));
  const [width, height] = sizes.find(([width = 0, height = 0]) => width > 0 && height > 0) ?? [];
  return width && height ? { width, height } : undefined;
}
