import { clamp } from '../../../../../../contract/clamp.ts';
import type { Box } from '../../../../common/utils/geometry.ts';
import type { TableData } from '../chart-text.ts';
import { type Shape, segment } from '../plots/marks.ts';

export const padding = 10;

/** The values of a simple list. A blank one keeps no place. */
export const cellsOf = (table: TableData): string[] => table.slice(1).map(([, value = '']) => value);

/** The left and the lower edge of the frame. */
export const axesOf = ({ x, y, width, height }: Readonly<Box>, stroke: string): Shape[] => [
  { part: 'axis', d: segment(x, y, x, y + height), stroke, width: 2 },
  { part: 'axis', d: segment(x, y + height, x + width, y + height), stroke, width: 2 },
];

/** Each channel grows by the share `lum` of itself. */
export function colorLuminance(hex: string, lum = 0): string {
  const digits = hex.replace(/[^0-9a-f]/gi, '');
  const pairs = [0, 1, 2].map((index) => (digits.length < 6 ? digits.charAt(index).repeat(2) : digits.slice(2 * index, 2 * index + 2)));
  const channels = pairs.map((pair) => Math.round(clamp((Number.parseInt(pair, 16) || 0) * (1 + lum), 0, 255)));
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}
