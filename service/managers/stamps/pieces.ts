import type { Stamp } from '#contract/powerups/floor-plan.ts';
import { svg } from '../../stock/artwork/StockPicture.ts';

// What stamps are drawn with: centimetres seen from above, in the colours of the plan's theme.

export interface DrawnStamp {
  readonly stamp: Stamp;
  draw(): string;
  /** The stamp in a list: all have lines of one width, and small things stay small. */
  drawThumb(): string;
}

/** The centimetres in one unit of a plan. */
const centimetres = 50;

export function drawnStamp(stamp: Stamp, draw: (width: number, height: number) => string): DrawnStamp {
  const [width, height] = [stamp.w * centimetres, stamp.h * centimetres];
  return { stamp, draw: () => svg(width, height, draw(width, height)), drawThumb: () => thumb(width, height, draw(width, height)) };
}

/** The least size of a thumbnail's view in centimetres: what is smaller is not enlarged. */
const smallestThumb = 100;
/** The width of each thumb, in its heights. */
const thumbRatio = 1.6;

function thumb(width: number, height: number, content: string): string {
  const down = fine(Math.max(smallestThumb, width / thumbRatio, height) * 1.08);
  const across = fine(down * thumbRatio);
  const lines = content.replaceAll(lineWidth, `stroke-width="${fine(down * 0.014)}"`);
  return svg(across, down, put(lines, (across - width) / 2, (down - height) / 2), 'color="#4b5563"');
}

/**
 * A piece of furniture. The size is in centimetres, and `aliases` are more words by which it is found, with commas between them. What is
 * "fixed" keeps its proportions.
 */
type Furniture = readonly [key: string, label: string, width: number, height: number, aliases: string, draw: DrawFurniture, form?: 'fixed'];
export type DrawFurniture = (width: number, height: number) => string;

/** The stamps of a category. What leans on a wall has it above. */
export const furnitureStamps = (cat: string, stamps: readonly Furniture[]): DrawnStamp[] =>
  stamps.map(([key, label, width, height, aliases, draw, form]) =>
    drawnStamp(
      {
        key,
        label,
        aliases: aliases.split(', '),
        cat,
        w: width / centimetres,
        h: height / centimetres,
        ...(form && { keepsRatio: true }),
        file: `stamps/${key}.svg`,
      },
      // The outline lies within the size.
      (across, down) => put(draw(across - 2, down - 2), 1, 1),
    ),
  );

/** What a part is made of; each with the colour that it has outside a plan. */
const materials = {
  body: 'var(--fp-item-body, #ffffff)',
  detail: 'var(--fp-item-detail, #e8ecea)',
  glass: 'var(--fp-glass, #cfe6f5)',
  plant: 'var(--fp-plant, #b9dcc0)',
  bg: 'var(--fp-bg, #ffffff)',
} as const;
export type StampMaterial = keyof typeof materials;

/** A tenth of a millimeter. */
const fine = (length: number) => Math.round(length * 100) / 100;

const lineWidth = 'stroke-width="2"';
const stroke = `stroke="currentColor" ${lineWidth}`;

export function rect(x: number, y: number, width: number, height: number, material: StampMaterial, radius = 0): string {
  const round = radius ? ` rx="${radius}"` : '';
  const box = `x="${fine(x)}" y="${fine(y)}" width="${fine(width)}" height="${fine(height)}"`;
  return `<rect ${box}${round} fill="${materials[material]}" ${stroke}/>`;
}

export const drawOval = (x: number, y: number, across: number, down: number, material: StampMaterial): string =>
  `<ellipse cx="${fine(x)}" cy="${fine(y)}" rx="${fine(across)}" ry="${fine(down)}" fill="${materials[material]}" ${stroke}/>`;

export const drawDisc = (x: number, y: number, radius: number, material: StampMaterial): string => drawOval(x, y, radius, radius, material);

/** A closed path. */
export const closedPath = (path: string, material: StampMaterial): string =>
  `<path d="${path}Z" fill="${materials[material]}" ${stroke} stroke-linejoin="round"/>`;

/** Puts what was drawn about 0, 0 in its place. */
export const put = (content: string, x: number, y: number, angle = 0): string =>
  `<g transform="translate(${fine(x)} ${fine(y)})${angle ? ` rotate(${fine(angle)})` : ''}">${content}</g>`;

/** Repeats a drawing so many times side by side, between `from` and `to`: `draw` gets the start and the length of each. */
export function repeatBetween(count: number, from: number, to: number, draw: (at: number, length: number) => string): string {
  const length = (to - from) / count;
  return Array.from({ length: count }, (_, index) => draw(from + index * length, length)).join('');
}

/** A soft one says where something moves. */
export const strokedPath = (path: string, look?: 'soft'): string =>
  `<path d="${path}" fill="none" ${stroke}${look ? ' stroke-opacity="0.5"' : ''}/>`;
