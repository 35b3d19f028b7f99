import type { LookSpec, Wireframe, WireframeSize } from '#contract/powerups/wireframe.ts';
import { deviceOr, inset } from '../drawing/devices.ts';
import type { Rect } from './blocks.ts';

/** A wireframe as it is worked on: with what the component keeps beside its document. */
export interface WireframeScreen extends Wireframe {
  look: LookSpec;
  device: string;
  /** The size of the whole frame, with its device. */
  size: WireframeSize;
}

/** The frame as its widgets see it, whose places begin inside of the device's bars. */
export function screenGround({ device, size }: Pick<WireframeScreen, 'device' | 'size'>): Rect {
  const { l, t } = inset(deviceOr(device));
  return { x: -l, y: -t, ...size };
}

/** The part of the frame that is screen. */
export function screenOf({ device, size }: Pick<WireframeScreen, 'device' | 'size'>): Rect {
  const { l, t, r, b } = inset(deviceOr(device));
  return { x: 0, y: 0, w: Math.max(1, size.w - l - r), h: Math.max(1, size.h - t - b) };
}
