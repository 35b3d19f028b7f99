import type { ElementOf } from './elements.ts';

/** A rectangle in the units of its page. */
export interface DesignRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Whether a box reaches over the whole page. */
export const coversPage = ({ w, h }: Pick<DesignRect, 'w' | 'h'>, box: DesignRect): boolean =>
  box.x <= 0 && box.y <= 0 && box.x + box.w >= w && box.y + box.h >= h;

/** What the picture of an element covers, also beyond its box; nothing while its own size is not known. */
export function imageRect(
  element: DesignRect & Pick<ElementOf<'image'>, 'nw' | 'nh' | 'fit' | 'zoom' | 'ox' | 'oy'>,
): DesignRect | undefined {
  const { x, y, w, h, nw, nh, fit, zoom = 1, ox = 0.5, oy = 0.5 } = element;
  if (!nw || !nh) return undefined;
  const scale = fit === 'contain' ? Math.min(w / nw, h / nh) : Math.max(w / nw, h / nh) * zoom;
  const [width, height] = [nw * scale, nh * scale];
  return { x: x + (w - width) * ox, y: y + (h - height) * oy, w: width, h: height };
}

/** The window of a recording, with a title bar over the video. */
export function clipLayout(element: DesignRect & Pick<ElementOf<'clip'>, 'vw' | 'vh' | 'screen'>): {
  bar: number;
  radius: number;
  win: DesignRect;
  video: DesignRect;
} {
  const { x, y, w, h, vw, vh, screen: { pad: share = 0, radius = 0, chrome } = {} } = element;
  const pad = Math.min(w, h) * share;
  const [width, height] = [Math.max(1, w - 2 * pad), Math.max(1, h - 2 * pad)];
  const bar = chrome === 'none' ? 0 : Math.max(10, 0.045 * Math.min(width, height));
  const scale = Math.min(width / vw, (height - bar) / vh);
  const [cw, ch] = [vw * scale, vh * scale];
  const win = { x: x + (w - cw) / 2, y: y + (h - ch - bar) / 2, w: cw, h: ch + bar };
  return {
    bar,
    radius: chrome === 'none' && !pad ? 0 : radius * Math.min(1, cw / 600 + 0.4),
    win,
    video: { x: win.x, y: win.y + bar, w: cw, h: ch },
  };
}
