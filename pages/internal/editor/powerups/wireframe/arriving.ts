import { loadPicture, pictureAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { WireframeSize } from '#contract/powerups/wireframe.ts';

/** The largest side of a picture that nobody has given a size. */
const usual = 160;
/** A vector picture has no pixels: it arrives large, in its proportions. */
const large = 2000;

/** What a picture of the library panel measures on the screen. It is never enlarged. */
export function paletteSize({ width, height }: { readonly width: number; readonly height: number }): WireframeSize {
  const share = Math.min(usual / Math.max(width, 1), usual / Math.max(height, 1), 1);
  return { w: Math.round(width * share), h: Math.round(height * share) };
}

/** What a dropped picture measures; nothing when it does not load. */
export async function droppedPictureSize({ id, width, height }: QZ_Image): Promise<WireframeSize> {
  if (width > 0 && height > 0) return { w: width, h: height };
  const picture = await loadPicture(pictureAddress(id)).catch(() => undefined);
  if (!picture?.naturalWidth || !picture.naturalHeight) return { w: 0, h: 0 };
  const share = large / Math.max(picture.naturalWidth, picture.naturalHeight);
  return { w: picture.naturalWidth * share, h: picture.naturalHeight * share };
}
