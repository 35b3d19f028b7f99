import { longestPictureSide, pictureRefusals, thumbnailSide } from '#contract/records/ImageRecord.ts';
import { loadPicture } from './picture-address.ts';

export interface PictureFile {
  readonly file: File;
  readonly width: number;
  readonly height: number;
  /** The pixels of the file for each point of a page: 2 for a screenshot of double density. */
  readonly pointScale: number;
  /** A vector picture has none. */
  readonly thumbnail?: Blob;
}

export const pictureTypes = ['image/jpeg', 'image/webp', 'image/png', 'image/gif', 'image/svg+xml'];
/** Boards take these too. */
export const boardPictureTypes = [...pictureTypes, 'image/avif', 'image/bmp'];

/** Reads a picture file. Rejects with a sentence for the user when the file is damaged, or too large to draw. */
export async function readPictureFile(file: File): Promise<PictureFile> {
  const damaged = () => Promise.reject(new Error(pictureRefusals.damaged));
  if (file.type === 'image/bmp') return readPictureFile(await createImageBitmap(file).then((pixels) => asPNG(pixels, file.name), damaged));
  const address = URL.createObjectURL(file);
  // Loading reads only as far as the size.
  const { naturalWidth: width, naturalHeight: height } = await loadPicture(address)
    .catch(damaged)
    .finally(() => URL.revokeObjectURL(address));
  if (file.type.includes('svg')) return { file, pointScale: 1, width, height, ...sizeOfVector(await file.text()) };
  if (Math.max(width, height) > longestPictureSide) throw new Error(pictureRefusals.huge);
  const fitted = (side: number) => Math.ceil(side * Math.min(1, thumbnailSide / Math.max(width, height)));
  const small = await createImageBitmap(file, { resizeWidth: fitted(width), resizeHeight: fitted(height), resizeQuality: 'medium' }).catch(
    damaged,
  );
  const canvas = new OffscreenCanvas(small.width, small.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(small);
  const pointScale = file.type === 'image/png' ? getImagePointScale(await file.slice(0, headerBytes).arrayBuffer()) : 1;
  return { file, width, height, pointScale, thumbnail: await canvas.convertToBlob({ type: 'image/webp' }) };
}

/** Hardly another program reads a bitmap, and it is as large as its pixels. */
async function asPNG(pixels: ImageBitmap, name: string): Promise<File> {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(pixels);
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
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

/** Each unit in which a drawing may say its size, in pixels of a page. */
const pixelsOf: Readonly<Record<string, number>> = { px: 1, in: 96, cm: 96 / 2.54, mm: 96 / 25.4, q: 96 / 101.6, pt: 96 / 72, pc: 16 };

/** The size that the drawing gives itself, or else that of its view box. */
function sizeOfVector(text: string): { width: number; height: number } | undefined {
  const root = new DOMParser().parseFromString(text, 'image/svg+xml').documentElement;
  const own = ['width', 'height'].map((name) => {
    const [, count, unit = 'px'] = /^\s*([\d.]+)\s*(px|mm|cm|in|pt|pc|q)?\s*$/i.exec(root.getAttribute(name) ?? '') ?? [];
    return Number(count) * (pixelsOf[unit.toLowerCase()] ?? 1);
  });
  const viewed = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .slice(2);
  const sizes = [own, viewed].map((texts) => texts.map((side) => Math.trunc(Number(side))));
  const [width, height] = sizes.find(([width = 0, height = 0]) => width > 0 && height > 0) ?? [];
  return width && height ? { width, height } : undefined;
}
