import type { Wireframe, WireframeSize } from '#contract/powerups/wireframe.ts';
import type { WireframeNodes } from '../document/blocks.ts';
import type { WireframeScreen } from '../document/screen.ts';
import { deviceOr, inset, type SizeMode, sizeMode } from '../drawing/devices.ts';

/** The margin that is left free below and beside what has made a frame larger. */
export const GUTTER = 24;
/** The shortest side of a frame, whatever the user pulls at. */
export const leastSide = 120;
/** The size of a frame that has no screen yet, and offers devices instead. */
export const chooserSize: WireframeSize = { w: 520, h: 300 };

/** What the component keeps beside its document. */
export interface Setting {
  readonly device: string;
  /** The mode as it is stored: empty for the device's own. */
  readonly sizeMode: string;
  /** What the frame measures on the board. */
  readonly hand: WireframeSize;
}

/** Whether nobody has chosen a screen for a frame yet. */
export const needsLayout = ({ nodes, device, frame }: Wireframe): boolean => nodes.length === 0 && !device && !frame;

/** How far the widgets reach in the frame, with the device's bars around them. */
export function screenExtent(nodes: WireframeNodes, key: string): { readonly r: number; readonly b: number } {
  const { l, t, r, b } = inset(deviceOr(key));
  return {
    r: Math.max(0, ...nodes.map(({ x, w }) => x + w + l + r)),
    b: Math.max(0, ...nodes.map(({ y, h }) => y + h + t + b)),
  };
}

/** The whole frame with its device. What ends at its very edge does not make it larger. */
export function frameSize(wireframe: Wireframe, { device: key, sizeMode: stored, hand }: Setting): WireframeSize {
  if (needsLayout(wireframe)) return chooserSize;
  const device = deviceOr(key);
  const mode = sizeMode(key, stored);
  const isByHand = (device.fluid || mode === 'free') && hand.w > 0;
  const kept = wireframe.frame ?? device;
  const w = isByHand ? Math.max(leastSide, hand.w) : kept.w;
  const isHeightByHand = isByHand && mode !== 'scroll' && hand.h > 0;
  const h = isHeightByHand ? Math.max(leastSide, hand.h) : kept.h;
  if (mode === 'free') return rounded({ w, h });
  if (mode === 'fit') return rounded({ w, h: device.fluid ? h : Math.max(device.h, h) });
  const { b } = screenExtent(wireframe.nodes, key);
  return rounded({ w, h: b > h ? b + GUTTER : h });
}

/** A free frame after its widgets have come to reach further: it never becomes smaller by that. */
export function grownBy(hand: WireframeSize, before: WireframeNodes, after: WireframeNodes, key: string): WireframeSize {
  const [old, now] = [screenExtent(before, key), screenExtent(after, key)];
  return rounded({
    w: now.r > hand.w && now.r > old.r ? now.r + GUTTER : hand.w,
    h: now.b > hand.h && now.b > old.b ? now.b + GUTTER : hand.h,
  });
}

/** Fixes the frame as it is now, for a screen that turns to another size mode. */
export function keepFrame(screen: WireframeScreen, next: SizeMode): void {
  const device = deviceOr(screen.device);
  const { w, h } = screen.size;
  const { b } = screenExtent(screen.nodes, screen.device);
  if (device.fluid || next === 'free') screen.frame = { w, h };
  else if (next === 'fit') screen.frame = { w, h: b > device.h ? Math.max(h, b) : device.h };
}

const rounded = ({ w, h }: WireframeSize): WireframeSize => ({ w: Math.round(w), h: Math.round(h) });
