import { quotedFamily, whenFontsUsable, whenSheetReady } from '#common/fonts/local-fonts.ts';
import { isFromRight } from '#common/utils/from-right.ts';
import { isFontName } from '../looks/style.ts';
import { forgetOthers, METRICS, setMetrics } from './measure.ts';

/** Every font that was asked for; it is measured whenever it arrives. */
const wanted = new Set<string>();
const underWay = new Set<string>();

/**
 * Brings a font and measures it. Until then its words count as wide as words usually are; `onMetrics` tells when to draw them anew.
 * One that cannot be had is asked for again by the next call.
 */
export async function loadFont(family: string): Promise<void> {
  if (!isFontName(family) || METRICS.has(family) || underWay.has(family)) return;
  if (wanted.size === 0) document.fonts.addEventListener('loadingdone', measureLate);
  wanted.add(family);
  underWay.add(family);
  const isDeclared = [...document.fonts].some((face) => nameOf(face) === family);
  // One without a sheet may be a font of the system.
  if (!isDeclared) await whenSheetReady(family);
  await measureFont(family);
  underWay.delete(family);
}

/** A slow connection brings a font after nobody waits for it any more. */
function measureLate({ fontfaces }: FontFaceSetLoadEvent): void {
  for (const family of new Set(fontfaces.map(nameOf))) {
    if (METRICS.has(family)) forgetOthers(family);
    else if (wanted.has(family)) void measureFont(family);
  }
}

const nameOf = ({ family }: FontFace) => family.replaceAll('"', '');

/** Some fonts have wider letters for small words. */
const usual = 14;
const letters = Array.from({ length: 95 }, (_, index) => String.fromCharCode(32 + index));
const alphabet = 'abcdefghijklmnopqrstuvwxyz';

/** Measures a font that the page knows. */
export async function measureFont(family: string): Promise<void> {
  if (METRICS.has(family)) return;
  await whenFontsUsable([family]);
  if (METRICS.has(family)) return;
  const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.textRendering = 'geometricPrecision';
  const widthOf = (text: string, weight = 400, other = 'serif') => {
    context.font = `${weight} ${usual}px ${quotedFamily(family)}, ${other}`;
    return context.measureText(text).width / usual;
  };
  // Another font stands in for one that is missing, and shows itself by its widths.
  if (widthOf(alphabet) !== widthOf(alphabet, 400, 'monospace')) return;
  const widths = letters.map((letter) => [letter.charCodeAt(0), widthOf(letter)]);
  // Widgets have words in both of these weights, which are one in most fonts.
  const bold = (widthOf(alphabet, 600) + widthOf(alphabet, 700)) / 2;
  // Within a word, Arabic letters are narrower than alone.
  const measure = (letter: string) => widthOf(isFromRight(letter) ? `\u200d${letter}\u200d` : letter, 400, 'system-ui, sans-serif');
  setMetrics(family, Object.fromEntries(widths), bold / widthOf(alphabet), measure);
}
