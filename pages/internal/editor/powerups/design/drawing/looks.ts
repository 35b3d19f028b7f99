import { rounded } from '#contract/powerups/design/fields.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { FX_FILTERS } from '#editor/components/pictures/looks.ts';
import { joinMarkup, type Markup, none, tag } from './markup.ts';

type Filter = NonNullable<ElementOf<'image'>['filter']>;

/** What each colour grade does to a picture, as the steps of an SVG filter. */
export const IMAGE_FILTERS: Readonly<Record<Filter, Markup>> = {
  grayscale: gradeOf('grayscale'),
  noir: gradeOf('noir'),
  sepia: gradeOf('sepia'),
  warm: scaled([1.08, 1.01, 0.86]),
  cool: scaled([0.88, 1, 1.1]),
  vivid: gradeOf('vivid'),
  fade: gradeOf('fade'),
};

/** The steps that make the look of a picture; none for one that stays as it is. */
export function imageFe({ filter, adj, w, h }: Pick<ElementOf<'image'>, 'filter' | 'adj' | 'w' | 'h'>): Markup {
  const { s = 0, b = 0, c = 0, blur = 0 } = adj ?? {};
  const [brightness, contrast] = [1 + b / 100, 1 + c / 100];
  return joinMarkup([
    filter ? IMAGE_FILTERS[filter] : none,
    s ? saturation(1 + s / 100) : none,
    b || c ? transfer(Array(3).fill(brightness * contrast), 0.5 - 0.5 * contrast) : none,
    blur ? tag('feGaussianBlur', { stdDeviation: softness(blur, w, h), edgeMode: 'duplicate' }) : none,
  ]);
}

/** A blur reads the same at any size. */
export const softness = (blur: number, w: number, h: number): number => rounded((blur / 100) * Math.min(w, h) * 0.05);

/**
 * The steps after a blur that make the edges of a picture as dense as its middle, since browsers blur them into nothing.
 * They divide by how much of the blur fell on the picture: 1/(1-u) is (1+u)(1+u²)(1+u⁴) and so on.
 */
export function denseEdges(stdDeviation: number): Markup {
  const sum = (name: string, part: string, result: string) =>
    tag('feComposite', { in: name, in2: part, operator: 'arithmetic', k1: 0, k2: 1, k3: 1, k4: 0, result });
  const within = (name: string, mask: string, result: string) => tag('feComposite', { in: name, in2: mask, operator: 'in', result });
  return joinMarkup([
    tag('feOffset', { result: 'b0' }),
    tag('feFlood', { 'flood-color': '#ffffff', result: 'all' }),
    tag('feGaussianBlur', { stdDeviation, edgeMode: 'duplicate', result: 'kept' }),
    tag('feComposite', { in: 'all', in2: 'kept', operator: 'out', result: 'u0' }),
    ...[0, 1, 2].flatMap((step) => [
      within(`b${step}`, `u${step}`, 'part'),
      sum(`b${step}`, 'part', `b${step + 1}`),
      ...(step < 2 ? [within(`u${step}`, `u${step}`, `u${step + 1}`)] : []),
    ]),
  ]);
}

/** The grades of pictures on boards are written for style sheets. */
function gradeOf(name: string): Markup {
  return joinMarkup(
    Array.from((FX_FILTERS[name] ?? '').matchAll(/([a-z]+)\(([\d.]+)\)/g), ([, change, value]) => {
      const amount = Number(value);
      if (change === 'grayscale') return saturation(1 - amount);
      if (change === 'saturate') return saturation(amount);
      if (change === 'brightness') return scaled([amount, amount, amount]);
      if (change === 'contrast') return transfer([amount, amount, amount], 0.5 - 0.5 * amount);
      return tag('feColorMatrix', { values: '.393 .769 .189 0 0 .349 .686 .168 0 0 .272 .534 .131 0 0 0 0 0 1 0' });
    }),
  );
}

function saturation(amount: number): Markup {
  return tag('feColorMatrix', { type: 'saturate', values: amount.toFixed(3) });
}

function scaled(slopes: readonly number[]): Markup {
  return transfer(slopes, 0);
}

function transfer(slopes: readonly number[], intercept: number): Markup {
  const channel = (name: string, slope = 1) =>
    tag(`feFunc${name}`, { type: 'linear', slope: slope.toFixed(3), intercept: intercept.toFixed(3) });
  return tag('feComponentTransfer', {}, channel('R', slopes[0]), channel('G', slopes[1]), channel('B', slopes[2]));
}
