import type { Point } from '#common/utils/geometry.ts';
import { isLocked } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { turned } from '#stage/boxes.ts';

/**
 * A drawing that has grown to the left or upwards goes on there on the page too: what stood `before` at one place of the component,
 * and now stands at another, stays under the eyes of the user. It never leaves the page that way, nor the frame that it lies in.
 */
export function holdStill(component: QZ_Component, before: Point | undefined, after: Point | undefined): void {
  const { GROUPID, onPage, angle } = component;
  const around = onPage?.groupManager.withParents(GROUPID) ?? [];
  if (!before || !after || [component, ...around].some(isLocked)) return;
  const way = turned({ x: Math.round(before.x - after.x), y: Math.round(before.y - after.y) }, angle);
  const edge = onPage?.frames?.ownerOf(component)?.getClipRect() ?? { x: 0, y: 0 };
  const within = (by: number, room: number) => Math.max(by, Math.min(0, -room));
  const [x, y] = [within(way.x, component.x - edge.x), within(way.y, component.y - edge.y)];
  if (x !== 0 || y !== 0) component.moveBy(x, y);
}
