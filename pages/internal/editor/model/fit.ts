import { type Box, getCorner } from '#common/utils/geometry.ts';
import { carryBox, carryPoint, growth, middleOf, type TurnedBox } from '#stage/boxes.ts';
import { isGroup, type Owner } from './PropertyStore.ts';
import type { QZ_Component, Resizes } from './QZ_Component.ts';

/**
 * Moves and stretches a component as the box around it goes from one place to another. `angle` is how far it is turned against
 * that box, in degrees.
 */
export function fitComponent(component: QZ_Component, from: Readonly<Box>, to: Readonly<Box>, angle = 0): void {
  const { ecoordinates: place, esize } = component;
  const [before, after] = [from, to].map((box) => ({ ...box, angle: 0 })) as [TurnedBox, TurnedBox];
  if ('startX' in place) {
    component.movePoints((point) => carryPoint(point, before, after));
    return;
  }
  const { x, y, width, height } = carryBox({ ...place, ...esize, angle }, before, after);
  component.ecoordinates = { x, y };
  component.resizeTo({ width, height });
}

/** Runs what gives a component another size from within. A turned one keeps its first corner on the page, as an upright one does. */
export function keepingCorner(component: QZ_Component, resize: () => void): void {
  const putBack = cornerOf(component);
  resize();
  putBack();
}

/** Answers what brings the first corner of a turned component back to where it lies now, once it has its new size. */
export function cornerOf(component: QZ_Component): () => void {
  const { width, height, angle } = component;
  return () => {
    const [x, y] = [(component.width - width) / 2, (component.height - height) / 2];
    if (!angle || (x === 0 && y === 0)) return;
    const turned = getCorner(0, 0, x, y, (angle * Math.PI) / 180);
    component.moveBy(turned.x - x, turned.y - y);
  };
}

/**
 * A `fitComponent` for the components of these items as they lie now. A group that keeps its size only moves with its middle.
 * Shares of a box and sides of a turned one come out in fractions: those are rounded, and what touched still does.
 */
export function fitterOf(items: readonly Owner[]): (component: QZ_Component, from: Readonly<Box>, to: Readonly<Box>) => void {
  const rigid = new Map(rigidGroups(items).flatMap(({ components, box }) => components.map((component) => [component, box] as const)));
  const isAlone = items.length === 1 && !items.some(isGroup);
  return (component, from, to) => {
    const box = rigid.get(component);
    if (!box) {
      fitComponent(component, from, to, isAlone ? 0 : component.angle);
      if (!isAlone || component.angle !== 0) roundPlace(component);
      return;
    }
    const middle = middleOf(box);
    const [across, down] = growth(from, to);
    const move = { x: to.x + (middle.x - from.x) * across - middle.x, y: to.y + (middle.y - from.y) * down - middle.y };
    component.moveBy(Math.round(move.x), Math.round(move.y));
  };
}

function roundPlace(component: QZ_Component): void {
  const { ecoordinates: place, esize } = component;
  if ('startX' in place) {
    component.movePoints(({ x, y }) => ({ x: Math.round(x), y: Math.round(y) }));
    return;
  }
  const [x, y] = [Math.round(place.x), Math.round(place.y)];
  const size = (length: number, start: number, from: number) => Math.max(1, Math.round(start + length) - from);
  component.ecoordinates = { x, y };
  component.resizeTo({ width: size(esize.width, place.x, x), height: size(esize.height, place.y, y) });
}

/** Whether the selection is one group that cannot be resized. */
export const keepsItsSize = ([item, other]: readonly Owner[]): boolean => item !== undefined && !other && isGroup(item) && item.size;

/** The groups among the items, and in them, that keep their size: each with the box that it has now. */
function rigidGroups(items: readonly Owner[]): { components: readonly QZ_Component[]; box: Box }[] {
  return items
    .filter(isGroup)
    .flatMap((group) => (group.size ? [{ components: group.components, box: group.box }] : rigidGroups(group.children.data)));
}

/** Whether the user can change this side of a component that restricts its resizing. */
export const isFree = (resizes: Resizes, side: 'width' | 'height'): boolean => resizes === 'both' || resizes === side;
