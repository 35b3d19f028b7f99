import { hash } from '#contract/hash.ts';
import { hvoEscapeXMLAttr } from '#contract/markup.ts';
import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { gradientOf, type PaintGradient } from '../looks/colors.ts';
import { type ShadowLayer, shadowPrimitives } from '../looks/shadows.ts';

/** Rounds to one decimal, as all places and sizes of a picture are written. */
export const r1 = (value: number): number => Math.round(value * 10) / 10;

/** Escapes a text for XML. Most texts and all colours are fine as they are. */
export const escaped = (text: string): string => (/[^\w .,;:#()%/?=+-]/.test(text) ? hvoEscapeXMLAttr(text.toWellFormed()) : text);

/** The side from which on a shadow fits into the usual share around it. */
const lowest = 64;

let pictures = 0;

/**
 * The gradients, clips and shadows of one picture, each once. Their ids belong to this picture: were they shared by a page, all
 * pictures would lose theirs as soon as the first one is hidden.
 */
export class Definitions {
  private readonly bodies = new Map<string, string>();

  constructor(private readonly picture = `w${++pictures}`) {}

  toString(): string {
    return this.bodies.size ? `<defs>${[...this.bodies.values()].join('')}</defs>` : '';
  }

  /** A paint as an attribute takes it. */
  paint(paint: string): string {
    const gradient = gradientOf(paint);
    return gradient ? this.add('wfGr', gradient.css, (id) => gradientDefs({ [id]: gradient })) : escaped(paint);
  }

  /** A shadow for something of this size: what is small needs more room around it, in its own measures. */
  shadow(spec: readonly ShadowLayer[], { w, h }: WireframeSize): string {
    const across = w < lowest ? 'x="-100%" width="300%"' : 'x="-30%" width="160%"';
    const down = h < lowest ? 'y="-100%" height="300%"' : 'y="-30%" height="180%"';
    const body = ` ${across} ${down} color-interpolation-filters="sRGB">${shadowPrimitives(spec)}</filter>`;
    return this.add('wfSh', body, (id) => `<filter id="${id}"${body}`);
  }

  clip(body: string, prefix = 'wfBoxClip'): string {
    return this.add(prefix, body, (id) => `<clipPath id="${id}" clipPathUnits="userSpaceOnUse">${body}</clipPath>`);
  }

  private add(prefix: string, body: string, write: (id: string) => string): string {
    const id = `${prefix}${hash(body)}-${this.picture}`;
    if (!this.bodies.has(id)) this.bodies.set(id, write(id));
    return `url(#${id})`;
  }
}

/** Gradients by their ids. */
export const gradientDefs = (gradients: Readonly<Record<string, PaintGradient>>): string =>
  Object.entries(gradients)
    .map(([id, { angle, stops }]) => {
      const [x, y] = [Math.sin((angle * Math.PI) / 180) / 2, Math.cos((angle * Math.PI) / 180) / 2];
      const places = Object.entries({ x1: 0.5 - x, y1: 0.5 + y, x2: 0.5 + x, y2: 0.5 - y });
      const colors = stops.map((color, index) => `<stop offset="${index / (stops.length - 1)}" stop-color="${color}"/>`);
      const line = places.map(([name, place]) => `${name}="${Math.round(place * 1000) / 1000}"`).join(' ');
      return `<linearGradient id="${id}" ${line}>${colors.join('')}</linearGradient>`;
    })
    .join('');
