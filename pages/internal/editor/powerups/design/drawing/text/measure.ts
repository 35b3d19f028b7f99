import type { ElementOf } from '#contract/powerups/design.ts';
import { type FontSpec, faceOf } from './fonts.ts';

export type Lettering = FontSpec & Pick<ElementOf<'text'>, 'size' | 'ls'>;

const context = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;
// As the drawings have it: letters that are twice as high are twice as wide.
context.textRendering = 'geometricPrecision';

/** The widths at 100 pixels, by face and text. */
const widths = new Map<string, number>();
const metrics = new Map<string, { ascent: number; descent: number }>();

/** What the context has: setting a font costs as much as measuring a word. */
let present = '';
let [loads, faces] = [0, document.fonts.size];

function forget(): void {
  loads++;
  faces = document.fonts.size;
  present = '';
  widths.clear();
  metrics.clear();
}

document.fonts.addEventListener('loadingdone', forget);

/** Changes with further fonts: what was measured before may be wider or narrower then. */
export function fontLoads(): number {
  // No event tells of a face that has loaded before it joins the page.
  if (document.fonts.size !== faces) forget();
  return loads;
}

/** How wide a text is in one line. */
export function measure(text: string, lettering: Lettering): number {
  const { size, ls = 0 } = lettering;
  return text ? (widthAt100(text, faceOf(lettering, 100)) * size) / 100 + ls * size * text.length : 0;
}

function widthAt100(text: string, face: string): number {
  const key = `${face}|${text}`;
  const known = widths.get(key);
  if (known !== undefined) return known;
  if (widths.size > 20_000) widths.clear();
  const { width } = measured(text, face);
  widths.set(key, width);
  return width;
}

/** How far letters reach above and below their line, as shares of their size. */
export function vmetrics(face: FontSpec): { ascent: number; descent: number } {
  const known = metrics.get(face.font);
  if (known) return known;
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = measured('Hg', faceOf(face, 100));
  const found = { ascent: fontBoundingBoxAscent / 100, descent: fontBoundingBoxDescent / 100 };
  if (document.fonts.check(faceOf(face))) metrics.set(face.font, found);
  return found;
}

function measured(text: string, face: string): TextMetrics {
  if (face !== present) context.font = present = face;
  return context.measureText(text);
}
