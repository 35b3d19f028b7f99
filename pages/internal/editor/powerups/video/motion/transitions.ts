import { clamp } from '#contract/clamp.ts';
import type { DesignPage } from '#contract/powerups/design.ts';
import { look } from '../library/look.ts';
import { ease, transK } from './easing.ts';

/** What a transition does to two scenes and puts over them, besides what the scenes do by themselves. */
export interface TransitionPlan {
  /** The part of the frame in which the new scene shows. */
  readonly inClip?:
    | { readonly kind: 'circle'; readonly cx: number; readonly cy: number; readonly r: number }
    | { readonly kind: 'rect'; readonly x: number; readonly y: number; readonly w: number; readonly h: number };
  readonly outTx?: number;
  readonly inTx?: number;
  readonly blur?: number;
  /** The only scene that shows. */
  readonly show?: 'old' | 'new';
  readonly bars?: readonly TransitionBar[];
  readonly white?: number;
}

/** A bar of a transition, as high as the frame. */
export interface TransitionBar {
  readonly x: number;
  readonly w: number;
  readonly color: string;
}

/** The progress of a transition at which one scene gives way to the next at once. */
export const cutOf: Readonly<Record<string, number>> = { blocks: 0.575, flash: 0.5 };

const accent = '#1c7ce2';

/** How far the second of the two bars is behind. */
const lag = 0.15;

export function transPlan(
  kind: string,
  progress: number,
  W: number,
  H: number,
  transition?: { readonly color?: string },
  scene?: Pick<DesignPage, 'bg'>,
): TransitionPlan {
  const p = clamp(progress, 0, 1);
  const k = transK(p);
  const show = p < (cutOf[kind] ?? 0) ? 'old' : 'new';
  switch (kind) {
    case 'circle':
      return { inClip: { kind, cx: W / 2, cy: H / 2, r: (k * Math.hypot(W, H)) / 2 } };
    case 'split':
      return { inClip: { kind: 'rect', x: (W - k * W) / 2, y: 0, w: k * W, h: H } };
    case 'whip': {
      const way = ease('inout', p);
      return { outTx: -way * W, inTx: (1 - way) * W, blur: Math.sin(Math.PI * p) * Math.min(W, H) * 0.025 };
    }
    case 'blocks': {
      const colors = [transition?.color ?? accent, scene && look(scene).dk ? '#ffffff' : '#0d1017'];
      const bars = colors.map((color, index) => {
        const e = ease('inout', (p - index * lag) / (1 - lag));
        return { x: (-1.4 + e * 2.4) * W, w: 1.4 * W, color };
      });
      return { show, bars };
    }
    case 'flash': {
      const f = 1 - Math.abs(2 * p - 1);
      return { show, white: f ** 2 * (3 - 2 * f) };
    }
    default:
      return {};
  }
}
