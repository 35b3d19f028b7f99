import { tag, wordsMarkup } from '../drawing/markup.ts';

/** A letter that one of the faces has. */
export interface FaceSample {
  readonly family: string;
  readonly weight: string;
  readonly style: string;
  readonly letter: string;
}

/** In milliseconds. After a while the browser itself paints with another font. */
const patience = 30_000;
const pause = 20;
/** In pixels. */
const side = 32;

/** The browser forgets fonts that no picture uses. */
let kept: { readonly css: string; readonly picture: HTMLImageElement } | undefined;

/**
 * Resolves when the browser paints with these rules. It reads the fonts of a picture a little later than the picture itself, which has no
 * letters until then, and tells nobody when that is: a sample of each face shows it.
 */
export async function whenPainted(css: string, samples: readonly FaceSample[]): Promise<void> {
  if (samples.length === 0 || kept?.css === css) return;
  const letters = samples.map(({ family, weight, style, letter }, index) => {
    const look = { 'font-family': `"${family}"`, 'font-weight': weight.split(' ')[0], 'font-style': style, 'font-size': side * 0.7 };
    return tag('text', { x: (index + 0.5) * side, y: side * 0.75, 'text-anchor': 'middle', ...look }, wordsMarkup(letter));
  });
  const [width, height] = [samples.length * side, side];
  const svg = tag('svg', { xmlns: 'http://www.w3.org/2000/svg', width, height }, tag('style', {}, wordsMarkup(css)), ...letters);
  const address = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml;charset=utf-8' }));
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode().catch(console.warn);
  URL.revokeObjectURL(address);
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  const isPainted = (index: number) => pen.getImageData(index * side, 0, side, side).data.some((value) => value > 0);
  const end = performance.now() + patience;
  do {
    pen.clearRect(0, 0, width, height);
    pen.drawImage(picture, 0, 0);
    if (samples.every((_, index) => isPainted(index))) break;
    await new Promise((resolve) => setTimeout(resolve, pause));
  } while (performance.now() < end);
  kept = { css, picture };
}
