/*
 * Turns a press on a node into a drag that ends in a new place for its branch. While the gesture
 * runs, `landingAt` works out a landing from the last pointer position, and the tree holds it in
 * `landing` so that it can be drawn. Letting go hands that landing to `dropBranch`; a cancelled or
 * reset gesture only clears it.
 */
import { type Branch, type DropZone, isBesideDropAcceptable, isDropAcceptable } from '#contract/powerups/tree.ts';
import { isSame } from '#editor/model/values.ts';
import { runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { carryCopy, scrollAtEdges } from '../base/dragging.ts';
import { boxInside, placeInside } from '../base/places.ts';
import type { Branching, Landing } from './Branching.ts';

/** Whether a branch lands before a node, after it or beneath it: by how far the pointer has come across it. */
export function dropZone(across: number, isRoot: boolean): DropZone {
  // Both limits belong to the middle: 0.2 is before, 0.3 and 0.7 are beneath, 0.8 is after. A root
  // has no siblings, so it takes children anywhere.
  if (isRoot || (across >= 0.3 && across <= 0.7)) return 'child';
  return across < 0.3 ? 'before' : 'after';
}

/** Drags a branch from the `pointerdown` on its node: it follows the pointer, and the node that would take it shows where. */
export function dragBranch<Node extends Branch<Node>>(tree: Branching<unknown, never, Node>, press: PointerEvent): void {
  const pressed = press.target as Element;
  const element = pressed.closest<HTMLElement>('.tree-node');
  const id = element?.dataset.id ?? '';
  if (!element || press.button !== 0 || tree.isReadonly || id === tree.tree?.id || pressed.closest('button, input, textarea, a')) return;
  const start = (from: ScreenPoint) => {
    const carried = carryCopy(tree, element, from);
    let last = from;
    tree.heldId = id;
    const land = (landing?: Landing) => {
      // The pointer moves far more often than the landing changes, and each change costs a redraw.
      if (isSame(landing, tree.landing)) return;
      tree.landing = landing;
      tree.redraw();
    };
    const show = () => land(landingAt(tree, last, id));
    // Near an edge the tree scrolls beneath a resting pointer, so the landing must be found again
    // without a move.
    const scrolling = setInterval(() => scrollAtEdges(tree, last) && show(), 16);
    const finish = (isKept: boolean) => {
      clearInterval(scrolling);
      // Must be read before `land()` clears it. The redraw after the drop gives the node its new
      // place, to which the carried copy is then sent; `heldId` stays until that has ended.
      const { landing } = tree;
      land();
      if (isKept && landing) tree.dropBranch(id, landing);
      tree.redrawNow();
      carried.end(tree.nodeElement(id) ?? undefined, () => {
        tree.heldId = '';
        tree.redraw();
      });
    };
    const move = (event: ScreenPoint) => {
      last = event;
      carried.move(event);
      show();
    };
    tree.redraw();
    return { cursor: 'grabbing', move, end: (isReset?: boolean) => finish(!isReset), cancel: () => finish(false) };
  };
  runGesture(press, tree.editor.lifetime, start);
}

/** The node under the pointer, if the branch may go there. */
function landingAt<Node extends Branch<Node>>(tree: Branching<unknown, never, Node>, at: ScreenPoint, dragId: string): Landing | undefined {
  const { x, y } = placeInside(tree, at);
  const own = tree.landingAt?.({ x, y }, dragId);
  if (own) return own;
  for (const element of tree.ground.querySelectorAll<HTMLElement>('.tree-node')) {
    const box = boxInside(tree, element);
    if (x < box.x || y < box.y || x > box.x + box.width || y > box.y + box.height) continue;
    const dropId = element.dataset.id ?? '';
    // Stacked nodes have their neighbours above and below, so the way down counts: 6 pixels into a
    // height of 30 is 0.2, which means before.
    const across = element.classList.contains('td-stacked') ? (y - box.y) / box.height : (x - box.x) / box.width;
    const zone = dropZone(across, dropId === tree.tree?.id);
    const isAcceptable = zone === 'child' ? isDropAcceptable : isBesideDropAcceptable;
    return isAcceptable(tree.tree, dragId, dropId) ? { dropId, zone } : undefined;
  }
  return undefined;
}
