import { clamp } from '#contract/clamp.ts';

const side = 96;
const masks = new WeakMap<HTMLImageElement, Uint8ClampedArray | null>();

/**
 * Whether a loaded picture shows anything in a part of it, given in shares of its sides. A picture that cannot be read counts as opaque.
 */
export function hasInkIn(picture: HTMLImageElement, left: number, top: number, right: number, bottom: number): boolean {
  if (!masks.has(picture)) masks.set(picture, pixelsOf(picture));
  const pixels = masks.get(picture);
  if (!pixels) return true;
  const cell = (share: number) => clamp(Math.floor(share * side), 0, side - 1);
  for (let row = cell(top); row <= cell(bottom); row++) {
    for (let column = cell(left); column <= cell(right); column++) if ((pixels[(row * side + column) * 4 + 3] ?? 0) > 16) return true;
  }
  return false;
}

/** The shares of a shape's height, to either side of its middle, that a few lines take, and a single one. */
const bands = [0.18, 0.09];

/** The share of its width that a loaded shape has there for words. One that is drawn of lines alone has all. */
export function roomForWords(shape: HTMLImageElement): number {
  const isInside = (half: number, band: number) =>
    [0.5 - half, 0.5 + half].every((across) => [0.5 - band, 0.5 + band].every((down) => hasInkIn(shape, across, down, across, down)));
  for (const band of bands) for (let part = 50; part > 15; part--) if (isInside(part / 100, band)) return part / 50;
  return 1;
}

/** The element shows another picture now. */
export const forgetInk = (picture: HTMLImageElement): boolean => masks.delete(picture);

function pixelsOf(picture: HTMLImageElement): Uint8ClampedArray | null {
  try {
    const context = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true });
    context?.drawImage(picture, 0, 0, side, side);
    const pixels = context?.getImageData(0, 0, side, side).data;
    // A picture that shows nothing at all could never be selected again.
    return pixels?.some((value, index) => index % 4 === 3 && value > 16) ? pixels : null;
  } catch {
    return null;
  }
}
