import type { Point } from '#common/utils/geometry.ts';
import { isGroup } from './PropertyStore.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Page } from './QZ_Page.ts';
import type { Copy } from './saved/copy-document.ts';
import { withPageOpen } from './services.ts';
import { shareStep } from './sharing/share-step.ts';
import { updateInstances } from './symbols.ts';
import type { QZ_UndoDAO } from './undo/QZ_UndoDAO.ts';
import { gather } from './undo/step.ts';
import { untouched } from './undo/untouched.ts';

/** The steps by which the instances of a symbol on a page have followed a change of it. */
export interface Followed {
  readonly steps: readonly QZ_UndoDAO[];
  /** The position of each instance at that time, by its group. */
  readonly places: ReadonlyMap<string, Point>;
}

/**
 * The instances on a page follow the master of their symbol. When that goes back to what it was, they first take back how they have
 * `followed` it: so a part that comes back is the one that went, with all that it had of its own, and the steps before know it.
 */
export function followMaster(symbolid: string, master: Copy, page: QZ_Page, followed?: Followed): Followed {
  let steps: readonly QZ_UndoDAO[] = [];
  const follow = () => {
    if (followed) takeBack(symbolid, page, followed);
    updateInstances(symbolid, master, page);
  };
  const finish = (entries: readonly QZ_UndoDAO[]) => {
    // Other windows follow the master by themselves, but do not have what went.
    if (followed) shareStep(entries);
    steps = untouched(entries);
  };
  withPageOpen(page, () => gather(follow, finish));
  return { steps, places: placesOf(symbolid, page) };
}

function takeBack(symbolid: string, page: QZ_Page, { steps, places }: Followed): void {
  const now = placesOf(symbolid, page);
  const gone = steps.flatMap(({ obj }) => (obj && !isGroup(obj) && !obj.onPage ? obj : []));
  for (const step of steps.toReversed()) step.undoChange();
  // An instance that has been moved since takes along what comes back.
  for (const component of new Set<QZ_Component>(gone)) {
    const [before, after] = [places.get(component.GROUPID), now.get(component.GROUPID)];
    if (component.onPage && before && after) component.moveBy(after.x - before.x, after.y - before.y);
  }
}

const placesOf = (symbolid: string, { groupManager }: QZ_Page) =>
  new Map(groupManager.groups.flatMap((group) => (group.symbolid === symbolid ? [[group.GROUPID, group.box] as const] : [])));
