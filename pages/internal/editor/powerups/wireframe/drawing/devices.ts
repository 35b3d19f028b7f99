import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { num } from './values.ts';

/** A device; its size is the whole frame, with its bars. */
export interface WireframeDevice extends WireframeSize {
  readonly label: string;
  /** The corners of its body. */
  readonly r: number;
  /** How high its own bar above the screen is. */
  readonly bar: number;
  /** The strip below the screen, where a phone has its gesture bar. */
  readonly foot?: number;
  /** What is drawn in the bar. */
  readonly kind?: 'phone' | 'browser';
  /** Made from a key that names its size. */
  readonly custom?: true;
  readonly plain?: true;
  /** May take any size. */
  readonly fluid?: true;
  /** An earlier size, from which an older screen is laid out anew. */
  readonly former?: WireframeSize;
}

const phone = { kind: 'phone', bar: 44, foot: 20 } as const;

const known: Readonly<Record<string, WireframeDevice>> = {
  phone: { label: 'Phone', w: 390, h: 844, r: 44, ...phone },
  'phone-landscape': { label: 'Phone, turned', w: 844, h: 390, r: 44, ...phone, bar: 0 },
  android: { label: 'Android phone', w: 412, h: 915, r: 32, ...phone, bar: 36 },
  'android-landscape': { label: 'Android phone, turned', w: 915, h: 412, r: 32, ...phone, bar: 28 },
  tablet: { label: 'Tablet', w: 834, h: 1112, r: 24, ...phone, bar: 28 },
  'tablet-landscape': { label: 'Tablet, turned', w: 1112, h: 834, r: 24, ...phone, bar: 28 },
  desktop: { label: 'Desktop', w: 1280, h: 800, r: 10, kind: 'browser', bar: 44 },
  watch: { label: 'Watch', w: 198, h: 242, r: 48, bar: 0 },
  none: { label: 'No device', w: 800, h: 600, r: 0, bar: 0, plain: true, fluid: true },
};

/** The devices by the keys that documents store. A valid key with a size of its own joins them when it is first met. */
export const DEVICES = new Map(Object.entries(known));

const custom = /^([A-Za-z\d][A-Za-z\d-]*)-(\d{1,5})x(\d{1,5})(?:-r\d{1,4})?$/;
const isUsable = (side: number) => side >= 120 && side <= 4000;

export function device(key: unknown): WireframeDevice | undefined {
  if (typeof key !== 'string') return undefined;
  const [, name = '', width, height] = custom.exec(key) ?? [];
  const [w, h] = [Number(width), Number(height)];
  if (!DEVICES.has(key) && isUsable(w) && isUsable(h)) {
    DEVICES.set(key, { label: name.replaceAll('-', ' '), w, h, r: 0, bar: 0, custom: true, plain: true, fluid: true });
  }
  return DEVICES.get(key);
}

export const deviceOr = (key: unknown): WireframeDevice => device(key) ?? (DEVICES.get('none') as WireframeDevice);

type Measures = { readonly [Key in 'w' | 'width' | 'h' | 'height' | 'r']?: unknown };

/** The key for a device that somebody names or describes. */
export function deviceKey(spec: unknown, size: Measures = {}): string | undefined {
  if (typeof spec === 'string' && device(spec)) return spec;
  const wanted = (typeof spec === 'string' ? { name: spec } : spec) as (Measures & { name?: unknown }) | null | undefined;
  if (typeof wanted !== 'object' || wanted === null) return undefined;
  const name = String(wanted.name ?? '').trim();
  const small = name.toLowerCase();
  for (const [key, { label, custom: isCustom }] of DEVICES) {
    if (!isCustom && (key.toLowerCase() === small || label.toLowerCase() === small)) return key;
  }
  const short = name
    .replace(/[^A-Za-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40);
  const { w, h } = deviceOr('none');
  const side = (...values: unknown[]) =>
    Math.round(values.map((value) => num(value, Number.NaN)).find((value) => !Number.isNaN(value)) ?? 0);
  const r = Math.max(0, Math.round(num(wanted.r, 0)));
  const key = `${short}-${side(wanted.w, wanted.width, size.w, size.width, w)}x${side(wanted.h, wanted.height, size.h, size.height, h)}${r ? `-r${r}` : ''}`;
  return short && device(key) ? key : undefined;
}

export interface Inset {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

/** What of a device lies around its screen. */
export const inset = ({ bar, foot = 0 }: WireframeDevice): Inset => ({ l: 0, t: bar, r: 0, b: foot });

export type SizeMode = 'free' | 'fit' | 'scroll';
const sizeModes: readonly unknown[] = ['free', 'fit', 'scroll'] satisfies SizeMode[];

/** Whether a frame has any size, is one screen, or is as high as its content. */
export const sizeMode = (key: unknown, stored?: unknown): SizeMode =>
  sizeModes.includes(stored) ? (stored as SizeMode) : deviceOr(key).fluid ? 'free' : 'scroll';
