import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { QZ_UndoDAO } from '../model/undo/QZ_UndoDAO.ts';

const own = new WeakSet<QZ_UndoDAO>();

/** An edit of the AI, whose undo step is told apart from what people do while more of its work arrives. */
export function editByAI<Item>(items: Iterable<Item>, change: (item: Item) => void, { page }: { readonly page: QZ_Page }): void {
  const last = page.undo.at(-1);
  QZ_ChangeManager.edit(items, change, { page });
  const step = page.undo.at(-1);
  if (step && step !== last) own.add(step);
}

/** What the AI has done to a page by other ways than `editByAI`. */
export function markByAI(page: QZ_Page, work: () => void): void {
  const before = new Set(page.undo);
  work();
  for (const step of page.undo) if (!before.has(step)) own.add(step);
}

/** Call the answer once the AI is done with a page: it answers how to take all of that back. */
export function watchOwnEdits(page: QZ_Page): () => () => boolean {
  const before = new Set(page.undo);
  return () => {
    const steps = page.undo.filter((step) => !before.has(step) && isByAI(step));
    return () => {
      const standing = QZ_PagePool.getPage(page.eid) ? steps.filter((step) => page.undo.includes(step)) : [];
      if (standing.length > 0) QZ_ChangeManager.takeBack(page, standing);
      return standing.length > 0;
    };
  };
}

export const isByAI = (step: QZ_UndoDAO): boolean => own.has(step);
