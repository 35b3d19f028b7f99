import { type Box, getCorner } from '../../common/utils/geometry.ts';
import type { QZ_Component } from './QZ_Component.ts';

/**
 * Moves and stretches a component as the box around it goes from one place to another. `angle` is how far it is turned against
 * that box, in degrees.
 */
export function fit(component: QZ_Component, from: Readonly<Box>, to: Readonly<Box>, angle = 0): void {
  const [across, down] = [stretch(from.width, to.width), stretch(from.height, to.height)];
  const x = (old: number) => to.x + (old - from.x) * across;
  const y = (old: number) => to.y + (old - from.y) * down;
  const { ecoordinates: place, esize } = component;
  if ('startX' in place) {
    component.movePoints((point) => ({ x: x(point.x), y: y(point.y) }));
    return;
  }
  const side = getCorner(0, 0, 1, 0, (angle * Math.PI) / 180);
  const width = esize.width * Math.hypot(side.x * across, side.y * down);
  const height = esize.height * Math.hypot(side.y * across, side.x * down);
  component.ecoordinates = { x: x(place.x + esize.width / 2) - width / 2, y: y(place.y + esize.height / 2) - height / 2 };
  component.esize = { width, height };
}

const stretch = (from: number, to: number) => (from === 0 ? 1 : to / from);
