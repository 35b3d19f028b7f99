import type { Box } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';

export type Size = Readonly<Pick<Box, 'width' | 'height'>>;

/** The box of the whole picture, from the corner of the box that clips it. A crop is "top,right,bottom,left" in per cent. */
export function shownBy(crop: string, box: Size): Box {
  const [top = 0, right = 0, bottom = 0, left = 0] = numbersOf(crop);
  const [width, height] = [box.width * (1 + right / 100), box.height * (1 + bottom / 100)];
  return { x: 0 - (left * width) / 100, y: 0 - (top * height) / 100, width, height };
}

export function cropText({ x, y, width, height }: Box, box: Size): string {
  const more = (whole: number, part: number) => Math.max(0, ((whole - part) / part) * 100);
  return [(-y / height) * 100, more(width, box.width), more(height, box.height), (-x / width) * 100].join();
}

export const isCrop = (crop: string): boolean => numbersOf(crop).some(Boolean);

const numbersOf = (crop: string) =>
  String(crop)
    .split(',')
    .map((text) => Number(text) || 0);

/** The picture as small as it covers the box, in its middle. */
export function cover(natural: Size, box: Size): Box {
  const scale = Math.max(box.width / natural.width, box.height / natural.height);
  const [width, height] = [Math.max(box.width, natural.width * scale), Math.max(box.height, natural.height * scale)];
  return { x: (box.width - width) / 2, y: (box.height - height) / 2, width, height };
}

/** The crop after the box has got another size: the picture keeps its proportions, its zoom, and what shows in the middle. */
export function recrop(crop: string, from: Size, to: Size): string {
  const shown = shownBy(crop, from);
  const zoom = Math.min(shown.width / from.width, shown.height / from.height);
  const { width, height } = cover(shown, { width: to.width * zoom, height: to.height * zoom });
  const place = (start: number, whole: number, part: number, next: number, box: number) =>
    clamp(box / 2 - ((part / 2 - start) / whole) * next, box - next, 0);
  const x = place(shown.x, shown.width, from.width, width, to.width);
  const y = place(shown.y, shown.height, from.height, height, to.height);
  const isWhole = Math.abs(width - to.width) < 0.5 && Math.abs(height - to.height) < 0.5;
  return isWhole ? '' : cropText({ x, y, width, height }, to);
}

/** Moved so that no blank shows in the box. */
export const covering = (shown: Box, box: Size): Box => ({
  ...shown,
  x: clamp(shown.x, box.width - shown.width, 0),
  y: clamp(shown.y, box.height - shown.height, 0),
});

/** Zooms a cropped picture in by one step, up to its natural size. */
export function zoomedIn(shown: Box, box: Size, natural: Size): Box {
  let size: Size = { width: Math.trunc(shown.width * 1.1), height: Math.trunc(shown.height * 1.1) };
  if (size.height > natural.height) size = withHeight(shown, natural.height);
  if (size.width > natural.width) size = withWidth(shown, natural.width);
  return size.width < box.width || size.height < box.height ? shown : covering(aboutMiddle(shown, size), box);
}

/** Zooms a cropped picture out by one step, until it just fills the box. */
export function zoomedOut(shown: Box, box: Size): Box {
  let size: Size = { width: Math.trunc(shown.width / 1.1), height: Math.trunc(shown.height / 1.1) };
  if (size.height < box.height) size = withHeight(shown, box.height);
  if (size.width < box.width) size = withWidth(shown, box.width);
  return covering(aboutMiddle(shown, size), box);
}

export const canZoomIn = (shown: Size, box: Size, natural: Size): boolean => exceeds(natural, box) && exceeds(natural, shown);
export const canZoomOut = (shown: Size, box: Size): boolean => exceeds(shown, box);

/** What a stored percentage has lost does not count. */
const exceeds = (one: Size, other: Size) => one.width > other.width + 0.01 && one.height > other.height + 0.01;
const withHeight = (like: Size, height: number) => ({ width: Math.trunc((like.width / like.height) * height), height });
const withWidth = (like: Size, width: number) => ({ width, height: Math.trunc((like.height / like.width) * width) });

const aboutMiddle = (shown: Box, { width, height }: Size): Box => ({
  x: shown.x - Math.trunc((width - shown.width) / 2),
  y: shown.y - Math.trunc((height - shown.height) / 2),
  width,
  height,
});
