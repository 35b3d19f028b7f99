/*
 * Turns a picture's look into CSS and builds the SVG filters for stickers and colour fills. Stored
 * text passes through parseFx, whose result fxFilter and fxMask translate by way of the two
 * tables. Names without an entry have no effect.
 */
import { html, svg } from 'lit';

/** A colour grade, changes of saturation, brightness and contrast in percent, and a mask. */
export interface Fx {
  readonly f?: string;
  readonly s?: number;
  readonly b?: number;
  readonly c?: number;
  readonly m?: string;
}

export const FX_FILTERS: Readonly<Record<string, string>> = {
  grayscale: 'grayscale(1)',
  noir: 'grayscale(1) brightness(1.071) contrast(1.4)',
  sepia: 'sepia(1)',
  vivid: 'saturate(1.55)',
  fade: 'brightness(1.054) contrast(0.74)',
};

export const FX_MASKS: Readonly<Record<string, string>> = {
  ellipse: 'ellipse(50% 50% at 50% 50%)',
  triangle: 'polygon(50% 0, 100% 100%, 0 100%)',
  diamond: 'polygon(50% 0, 100% 50%, 50% 100%, 0 50%)',
  pentagon: 'polygon(50% 0, 100% 38%, 82% 100%, 18% 100%, 0 38%)',
  hexagon: 'polygon(25% 0, 75% 0, 100% 50%, 75% 100%, 25% 100%, 0 50%)',
  octagon: 'polygon(30% 0, 70% 0, 100% 30%, 100% 70%, 70% 100%, 30% 100%, 0 70%, 0 30%)',
  star: 'polygon(50% 0, 61% 35%, 98% 35%, 68% 57%, 79% 91%, 50% 70%, 21% 91%, 32% 57%, 2% 35%, 39% 35%)',
};

/** A look is stored as the JSON text of its object. */
export function parseFx(fx: string): Fx | undefined {
  try {
    // Object() makes an object even of a JSON null or number, so callers can take it apart. Empty
    // or broken text gives undefined.
    return fx ? Object(JSON.parse(fx)) : undefined;
  } catch {
    return undefined;
  }
}

export function fxFilter({ f, s, b, c }: Fx): string {
  const changes = Object.entries({ saturate: s, brightness: b, contrast: c });
  // A change of 20 gives 1.2 and one of -100 gives 0. Zero, missing and non-numeric changes are
  // falsy and get filtered out.
  const parts = changes.map(([name, change]) => Number(change) && `${name}(${1 + Number(change) / 100})`);
  return [named(FX_FILTERS, f), ...parts].filter(Boolean).join(' ');
}

export const fxMask = ({ m }: Fx): string | undefined => named(FX_MASKS, m);

/**
 * Asking for own keys keeps out inherited ones such as 'constructor', which would return a
 * function.
 */
const named = (table: Readonly<Record<string, string>>, name = '') => (Object.hasOwn(table, name) ? table[name] : undefined);

/** A white rim and a soft shadow around all that shows. */
export const stickerFilter = (id: string): unknown =>
  filter(
    id,
    svg`<feGaussianBlur in="SourceAlpha" stdDeviation="4" />
      <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  0 0 0 24 -1" />
      <feDropShadow dy="1.5" dx="0" stdDeviation="2" flood-opacity="0.3" />
      <feComposite in="SourceGraphic" />`,
  );

/** Gives everything the colour; with `keepsLight` only as far as it is dark, so that a photo stays one. */
export function fillFilter(id: string, rgb: string, keepsLight: boolean): unknown {
  const rows = [0, 1, 2].map((index) => {
    // For 255,0,0 with keepsLight, the red row is a constant 1 while green and blue get the
    // brightness of the pixel: black turns red and white stays white. An unreadable channel counts
    // as 0.
    const channel = (Number(String(rgb).split(',')[index]) || 0) / 255;
    return [...[0.3, 0.59, 0.11].map((weight) => (keepsLight ? weight * (1 - channel) : 0)), 0, channel].join(' ');
  });
  return filter(id, svg`<feColorMatrix values="${rows.join('  ')}  0 0 0 1 0" />`);
}

/**
 * The region reaches a quarter beyond each side, which leaves room for a rim and a shadow.
 */
const filter = (id: string, steps: unknown) =>
  html`<svg class="qzImageCompFilter" id=${id} aria-hidden="true">
    <filter id="${id}-filter" x="-25%" y="-25%" width="150%" height="150%" color-interpolation-filters="sRGB">${steps}</filter>
  </svg>`;

const alpha = String.raw`(?:\d?\.)?\d+`;
const [rgb, hsl] = [String.raw`\d+, *\d+, *\d+`, String.raw`\d+, *\d+%, *\d+%`];
const names = 'aqua|black|blue|fuchsia|gray|green|lime|maroon|navy|olive|orange|purple|red|silver|teal|white|yellow';
const notations = String.raw`#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})|rgb\(${rgb}\)|rgba\(${rgb}, *${alpha}\)|hsl\(${hsl}\)|hsla\(${hsl}, *${alpha}\)`;
/**
 * Anchored at both ends, so a colour with anything before or after it is refused.
 */
const cssColor = new RegExp(`^(?:${notations}|${names})$`, 'i');

export const isCssColor = (color: unknown): boolean => typeof color === 'string' && cssColor.test(color);
