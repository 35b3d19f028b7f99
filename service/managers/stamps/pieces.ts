import type { Stamp } from '../../../contract/powerups/floor-plan.ts';
import { svg } from '../artwork/Picture.ts';

// What stamps are drawn with: centimetres seen from above, in the colours of the plan's theme.

export interface DrawnStamp {
  readonly stamp: Stamp;
  draw(): string;
}

/** In one unit of a plan. */
const centimetres = 50;

export function drawn(stamp: Stamp, draw: (width: number, height: number) => string): DrawnStamp {
  const [width, height] = [stamp.w * centimetres, stamp.h * centimetres];
  return { stamp, draw: () => svg(width, height, draw(width, height)) };
}

/** What a part is made of; each with the colour that it has outside a plan. */
const materials = {
  body: 'var(--fp-item-body, #ffffff)',
  detail: 'var(--fp-item-detail, #e8ecea)',
  glass: 'var(--fp-glass, #cfe6f5)',
  plant: 'var(--fp-plant, #b9dcc0)',
  bg: 'var(--fp-bg, #ffffff)',
} as const;
export type Material = keyof typeof materials;

const stroke = 'stroke="currentColor" stroke-width="2"';

export function rect(x: number, y: number, width: number, height: number, material: Material, radius = 0): string {
  const round = radius ? ` rx="${radius}"` : '';
  return `<rect x="${x}" y="${y}" width="${width}" height="${height}"${round} fill="${materials[material]}" ${stroke}/>`;
}

/** A soft one says where something moves. */
export const line = (path: string, look?: 'soft'): string =>
  `<path d="${path}" fill="none" ${stroke}${look ? ' stroke-opacity="0.5"' : ''}/>`;
