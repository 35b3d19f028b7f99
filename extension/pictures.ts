import type { ShownPart } from './capture-page.ts';
import type { ChosenPart } from './choose-part.ts';

/** The browser takes two pictures a second at most. */
const pause = 550;
let last = 0;

/** What shows of a tab. */
export async function shoot(windowId: number): Promise<ImageBitmap> {
  await new Promise((resolve) => setTimeout(resolve, Math.max(0, last + pause - Date.now())));
  const address = await chrome.tabs.captureVisibleTab(windowId, { format: 'png' });
  last = Date.now();
  return createImageBitmap(await (await fetch(address)).blob());
}

/** In pixels: what lies below is left out. */
const highest = 16_000;

/** A page from its top to its foot, put together of what shows as it scrolls. */
export async function shootAll(windowId: number, pageHeight: number, show: (top: number) => Promise<ShownPart>): Promise<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (let end = 0; end < pageHeight; ) {
    const { top, width, height, windowWidth } = await show(end);
    const picture = await shoot(windowId);
    const scale = picture.width / windowWidth;
    if (end === 0) Object.assign(canvas, { width: Math.round(width * scale), height: Math.min(highest, Math.round(pageHeight * scale)) });
    context.drawImage(picture, 0, Math.round(top * scale));
    // A page may be lower than it said.
    if (top + height <= end || canvas.height <= (top + height) * scale) break;
    end = top + height;
  }
  return canvas;
}

export async function cropPicture(picture: ImageBitmap, { x, y, width, height, windowWidth }: ChosenPart): Promise<ImageBitmap> {
  const scale = picture.width / windowWidth;
  return createImageBitmap(
    picture,
    ...([x, y, width, height].map((length) => Math.round(length * scale)) as [number, number, number, number]),
  );
}

export const toFile = (picture: ImageBitmap | OffscreenCanvas): Promise<Blob> => {
  if (picture instanceof OffscreenCanvas) return picture.convertToBlob({ type: 'image/png' });
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
};

const thumbnail = { width: 240, height: 150 };

/** The top of a picture as a small data address. */
export async function thumbnailOf(picture: CanvasImageSource & { readonly width: number; readonly height: number }): Promise<string> {
  const scale = Math.min(1, thumbnail.width / picture.width);
  const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(Math.min(picture.height * scale, thumbnail.height))];
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.drawImage(picture, 0, 0, picture.width, height / scale, 0, 0, width, height);
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/webp', quality: 0.7 })).arrayBuffer());
  return `data:image/webp;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))}`;
}
