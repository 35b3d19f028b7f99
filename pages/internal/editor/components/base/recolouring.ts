import { colord } from 'colord';
import { parsedJSON } from '#contract/plain-data.ts';

/** The colours of a picture, each with the one that is drawn in its place. */
export type ColorMap = Readonly<Record<string, string>>;

type Paint = readonly [property: 'fill' | 'stroke' | 'stop-color', color: string];
/** The colours of each element of a picture, in the order of the elements. */
export type Paints = readonly (readonly Paint[])[];

/** A colour in the notation "rgb(…)" as "#rrggbb"; any other text stays. */
export const rgbToHex = (color: string): string => (color.startsWith('rgb(') ? colord(color).toHex() : color);

/** Reads what paints a picture. Only one in the page has computed styles, which also know what classes and groups paint. */
export function readPaints(svg: SVGSVGElement): Paints {
  const host = Object.assign(document.createElement('div'), { hidden: true });
  document.body.appendChild(host).append(svg);
  const paints = Array.from(svg.querySelectorAll('*'), (element) => {
    const { fill, stroke, stopColor, color } = getComputedStyle(element);
    const stop = element.localName === 'stop' ? (element.getAttribute('stop-color') ?? stopColor) : '';
    const all: Paint[] = [
      ['fill', fill],
      ['stroke', stroke],
      ['stop-color', stop],
    ];
    return all
      .filter(([, value]) => value && value !== 'none' && !value.startsWith('url('))
      .map(([property, value]): Paint => [property, rgbToHex(/^currentcolor$/i.test(value) ? color : value).toLowerCase()]);
  });
  host.remove();
  return paints;
}

/** Each colour once, in the order in which they first occur. */
export const extractColors = (paints: Paints): string[] => [...new Set(paints.flat().map(([, color]) => color))];

/** The stored map; where it is empty, that in which every colour of the picture stands for itself. */
export function readColorMap(currentColorsData: string, paints: Paints = []): ColorMap {
  const stored = Object.entries<string>(Object(parsedJSON(currentColorsData))).filter(([, color]) => typeof color === 'string');
  return Object.fromEntries(stored.length > 0 ? stored : extractColors(paints).map((color) => [color, color]));
}

export const resetColorMap = (map: ColorMap): ColorMap =>
  Object.fromEntries(Object.keys(map).map((color) => [color, color === 'nocolor' ? '#000000' : color]));

/** Paints a fresh copy of a picture in other colours. Each is replaced once, so that two can change places. */
export function recolour(svg: SVGSVGElement, paints: Paints, replace: (color: string) => string | undefined): void {
  for (const [index, element] of svg.querySelectorAll<SVGElement>('*').entries()) {
    // A mask in other colours would hide other parts.
    if (element.closest('mask')) continue;
    for (const [property, color] of paints[index] ?? []) {
      const other = replace(color) ?? color;
      element.style.setProperty(property, CSS.supports('color', other) ? other : color);
    }
  }
}
