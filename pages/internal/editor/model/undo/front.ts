import { QZ_PagePool } from '../QZ_PagePool.ts';
import { openPage } from '../services.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

interface Front {
  readonly isOpen: () => boolean;
  /** What could be undone or redone before it opened. */
  readonly behind: ReadonlySet<QZ_UndoDAO>;
}

let fronts: readonly Front[] = [];

/** Something opens in front of the pages, as a card or the Play mode. While it `isOpen`, only what is done there is undone and redone. */
export function openInFront(isOpen: () => boolean): void {
  const pages = [openPage(), ...QZ_PagePool.getPages()];
  const behind = new Set(pages.flatMap((page) => (page ? [...page.undo, ...page.redo] : [])));
  fronts = [...fronts.filter((front) => front.isOpen()), { isOpen, behind }];
}

/** Whether a step was done behind what is open in front. */
export function isBehind(step: QZ_UndoDAO): boolean {
  fronts = fronts.filter((front) => front.isOpen());
  return fronts.some(({ behind }) => behind.has(step));
}
