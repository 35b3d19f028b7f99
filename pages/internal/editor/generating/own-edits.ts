import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { QZ_UndoDAO } from '../model/undo/QZ_UndoDAO.ts';

const own = new WeakSet<QZ_UndoDAO>();

/** An edit of the AI, whose undo step is told apart from what people do while more of its work arrives. */
export function editByAI<Item>(items: Iterable<Item>, change: (item: Item) => void, { page }: { readonly page: QZ_Page }): void {
  const last = page.undo.at(-1);
  QZ_ChangeManager.edit(items, change, { page });
  const step = page.undo.at(-1);
  if (step && step !== last) own.add(step);
}

export const isByAI = (step: QZ_UndoDAO): boolean => own.has(step);
