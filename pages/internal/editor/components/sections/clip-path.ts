import { type Box, getCorner } from '#common/utils/geometry.ts';
import { type TurnedBox, uprightBox } from '../../model/box-around.ts';

/** The CSS that shows of a component what lies in the region; empty when all of it does. */
export function regionClipPath(box: TurnedBox, region: Readonly<Box>): string {
  const over = (shape: Readonly<Box>) => [
    region.y - shape.y,
    shape.x + shape.width - region.x - region.width,
    shape.y + shape.height - region.y - region.height,
    region.x - shape.x,
  ];
  if (over(uprightBox(box)).every((length) => length <= 0)) return '';
  if (region.width <= 0 || region.height <= 0) return 'inset(100%)';
  // Below 0 it shows what stands out of the box there, such as a shadow or a toolbar.
  if (!box.angle) return `inset(${over(box).map(pixels).join(' ')})`;
  const [left, top] = [region.x - box.x - box.width / 2, region.y - box.y - box.height / 2];
  const [right, bottom] = [left + region.width, top + region.height];
  const corner = (x: number, y: number) => {
    const turned = getCorner(0, 0, x, y, (-box.angle * Math.PI) / 180);
    return `${pixels(turned.x + box.width / 2)} ${pixels(turned.y + box.height / 2)}`;
  };
  return `polygon(${[corner(left, top), corner(right, top), corner(right, bottom), corner(left, bottom)].join(', ')})`;
}

const pixels = (length: number) => `${length.toFixed(2)}px`;
