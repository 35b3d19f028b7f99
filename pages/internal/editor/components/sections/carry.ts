import { overAll } from '../../model/levels.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { followers } from '../../model/render-queue.ts';
import { isFrame } from './holding.ts';

/**
 * Puts the elements of a dragged frame and of its contents into two that move: hundreds that each move by themselves would be painted anew
 * for every picture. On a board the contents lie over all else, and the frame beneath what it may take in. Answers what puts them back.
 * `moveBefore` keeps what runs in them running.
 */
export function carryContents(frame: QZ_Component, components: readonly QZ_Component[]): () => void {
  const { onPage: page } = frame;
  const layer = page?.layer;
  const drawn = components.filter(({ isDrawn }) => isDrawn);
  if (!layer?.isConnected) return () => {};
  const start = { x: frame.x, y: frame.y };
  const offset = () => ({ x: frame.x - start.x, y: frame.y - start.y });
  const carry = (carried: readonly QZ_Component[], lift = 0) => {
    const carrier = Object.assign(document.createElement('div'), { className: 'frame-carrier' });
    const [top] = carried.toSorted((one, other) => other.level - one.level);
    carrier.style.zIndex = String(lift + (top?.level ?? 0));
    // In a layer with parts, its place among the others is one in theirs.
    ((!lift && top?.element.parentElement) || layer).append(carrier);
    for (const { element } of carried) carrier.moveBefore(element, null);
    return carrier;
  };
  const contents = drawn.filter((component) => !isFrame(component));
  const carriers = [carry(drawn.filter(isFrame)), carry(contents, qz_main.IDEAMODE ? overAll : 0)];
  for (const component of drawn) component.carriedBy = offset;
  const follower = {
    followed: [frame],
    renderNow(): void {
      const { x, y } = offset();
      for (const carrier of carriers) carrier.style.translate = `${x}px ${y}px`;
    },
  };
  followers.add(follower);
  return () => {
    followers.delete(follower);
    for (const component of drawn) {
      component.carriedBy = null;
      component.lieInLayer();
    }
    for (const carrier of carriers) {
      for (const element of [...carrier.children]) layer.moveBefore(element, null);
      carrier.remove();
    }
  };
}
