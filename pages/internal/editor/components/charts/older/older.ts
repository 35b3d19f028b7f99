import { colord } from 'colord';
import type { Box } from '#common/utils/geometry.ts';
import type { TableData } from '../chart-text.ts';
import { type ChartShape, segment } from '../plots/marks.ts';

export const padding = 10;

/** The values of a simple list. A blank one keeps no place. */
export const cellsOf = (table: TableData): string[] => table.slice(1).map(([, value = '']) => value);

/** The left and the lower edge of the frame. */
export const axesOf = ({ x, y, width, height }: Readonly<Box>, stroke: string): ChartShape[] => [
  { part: 'axis', d: segment(x, y, x, y + height), stroke, width: 2 },
  { part: 'axis', d: segment(x, y + height, x + width, y + height), stroke, width: 2 },
];

/** Lightens or darkens a colour: each channel grows by the share `lum` of itself. */
export function colorLuminance(hex: string, lum = 0): string {
  const { r, g, b } = colord(`#${hex.replace(/[^\da-f]/gi, '')}`).toRgb();
  return colord({ r: r * (1 + lum), g: g * (1 + lum), b: b * (1 + lum) }).toHex();
}
