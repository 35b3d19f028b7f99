import { luminanceOf, mixHex } from '#contract/powerups/design.ts';

/** A picture of the project's library. */
export interface BrandPicture {
  readonly id: string;
  readonly url: string;
  readonly w: number;
  readonly h: number;
}

/** What new content takes of the brand that the user has applied: only what its kind has room for. */
export interface Brand {
  /** What the model reads. It draws no logo; and colours that its answer does not name follow from here. */
  readonly words: string;
  /** The most important first, in six digits. */
  readonly colors: readonly string[];
  readonly headingFont: string;
  readonly bodyFont: string;
  readonly logo?: BrandPicture | undefined;
  readonly logoDark?: BrandPicture | undefined;
}

/** The colour that a brand is known by: the first that can be seen on white. */
export const mainColorOf = ({ colors }: Brand): string | undefined => colors.find(isSeen) ?? colors[0];

const isSeen = (color: string) => luminanceOf(color) < 0.8;

/** The colours of a brand for so many things side by side. Where the brand has too few, other shades of the same follow. */
export function seriesColors({ colors }: Brand, count: number): string[] {
  const seen = colors.filter(isSeen);
  if (seen.length === 0) return [];
  return Array.from({ length: count }, (_, index) => {
    const [ground, share] = shades[Math.floor(index / seen.length) % shades.length] as (typeof shades)[number];
    return mixHex(seen[index % seen.length] as string, ground, share);
  });
}

/** The colours themselves, then lighter and darker ones. */
const shades = [
  ['#ffffff', 0],
  ['#ffffff', 0.4],
  ['#000000', 0.35],
  ['#ffffff', 0.65],
  ['#000000', 0.6],
] as const;

/** The colours that a chart takes from the brand: more than most charts have legends. */
export function brandChartColors(brand: Brand | undefined): { chartColors?: string[] } {
  const colors = brand ? seriesColors(brand, 12) : [];
  return colors.length > 0 ? { chartColors: colors } : {};
}

/** The logo that can be seen on such a ground. */
export const logoOn = ({ logo, logoDark }: Brand, ground: string): BrandPicture | undefined =>
  luminanceOf(ground) < 0.3 ? (logoDark ?? logo) : logo;

/** The largest size at which a logo fits into a box. A vector picture need not say how large it is. */
export function fitLogo({ w, h }: BrandPicture, most: { w: number; h: number }): { w: number; h: number } {
  const [width, height] = w > 0 && h > 0 ? [w, h] : [3, 1];
  const scale = Math.min(most.w / width, most.h / height);
  return { w: Math.round(width * scale), h: Math.round(height * scale) };
}
