import type { QZ_Component } from '../../model/QZ_Component.ts';
import { followers } from '../../model/render-queue.ts';

/**
 * While a frame is dragged, its element and those of its contents lie in one that moves: hundreds that each move by themselves would
 * be painted anew for every picture. Answers what puts them back. `moveBefore` keeps what runs in them running.
 */
export function carryContents(frame: QZ_Component, components: readonly QZ_Component[]): () => void {
  const layer = frame.onPage?.layer;
  const drawn = components.filter(({ isDrawn }) => isDrawn);
  if (!layer?.isConnected) return () => {};
  const start = { x: frame.x, y: frame.y };
  const offset = () => ({ x: frame.x - start.x, y: frame.y - start.y });
  const carrier = Object.assign(document.createElement('div'), { className: 'frame-carrier' });
  carrier.style.zIndex = String(drawn.reduce((top, { element }) => Math.max(top, Number(element.style.zIndex)), 0));
  layer.append(carrier);
  for (const component of drawn) {
    carrier.moveBefore(component.element, null);
    component.carriedBy = offset;
  }
  const follower = {
    followed: [frame],
    renderNow(): void {
      const { x, y } = offset();
      carrier.style.translate = `${x}px ${y}px`;
    },
  };
  followers.add(follower);
  return () => {
    followers.delete(follower);
    for (const component of drawn) component.carriedBy = null;
    for (const element of [...carrier.children]) layer.moveBefore(element, null);
    carrier.remove();
  };
}
