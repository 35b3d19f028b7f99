import { videoColours } from '#contract/ai/video.ts';
import { type DesignPage, fillColor, hex6, luminanceOf } from '#contract/powerups/design.ts';
import type { VideoLook } from '#contract/powerups/video.ts';
import { type Brand, logoOn, pageColors } from '../brand.ts';

type Pair = readonly [ground: string, accent: string];
type Named = readonly [name: string, pair: Pair];

const palettes: readonly Named[] = Object.entries(videoColours);

/** Where there is a brand, its colours take the place of those that a model has named. */
export function lookOf(named: keyof typeof videoColours, brand: Brand | undefined): VideoLook {
  const [background, own] = videoColours[named];
  if (!brand) return { ground: background, accent: own };
  const { background: ground, accent } = pageColors(brand, { background, accent: own });
  const { headingFont, bodyFont } = brand;
  // It stands on the accent, at the end.
  const logo = logoOn(brand, accent);
  return {
    ground,
    accent,
    ...(headingFont && { headingFont }),
    ...(bodyFont && { bodyFont }),
    ...(logo && { logo: { src: logo.url, nw: logo.w || 300, nh: logo.h || 100 } }),
  };
}

/** What the ground of a scene is most alike. */
export function colourName({ bg }: DesignPage): string {
  const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(hex6(color).slice(at, at + 2), 16) || 0);
  const own = channels(groundOf(bg));
  const distance = ([, [ground]]: Named) => Math.hypot(...channels(ground).map((value, index) => value - (own[index] ?? 0)));
  return palettes.reduce((best, next) => (distance(next) < distance(best) ? next : best))[0];
}

/** What somebody means by a name that may be none of ours: most words in common, and of these what is about as bright as the scene. */
export function coloursFor(name: string, scene: DesignPage): Pick<VideoLook, 'ground' | 'accent'> | undefined {
  const present = colourName(scene);
  const wanted = (name.toLowerCase().match(/\p{L}{3,}/gu) ?? []).filter((word) => !present.includes(word));
  const inCommon = ([known]: Named) => wanted.filter((word) => known.includes(word)).length;
  const brightness = luminanceOf(groundOf(scene.bg));
  const rank = (each: Named) => inCommon(each) * 2 - Math.abs(luminanceOf(each[1][0]) - brightness);
  const [best] = palettes.filter(inCommon).sort((one, other) => rank(other) - rank(one));
  return best && { ground: best[1][0], accent: best[1][1] };
}

const groundOf = (bg: DesignPage['bg']) => fillColor(bg) ?? '#ffffff';
