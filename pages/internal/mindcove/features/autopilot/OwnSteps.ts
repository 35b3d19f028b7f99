import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import { untouched } from '#editor/model/undo/untouched.ts';

/** The steps that a run has made, by page, apart from what the user has done meanwhile. */
export class OwnSteps {
  private readonly pages = new Map<QZ_Page, QZ_UndoDAO[]>();

  /** Keeps these steps of a page, which were just recorded. */
  add(page: QZ_Page, steps: readonly QZ_UndoDAO[]): void {
    const guarded = untouched(steps);
    for (const [index, step] of steps.entries()) page.undo[page.undo.indexOf(step)] = guarded[index] as QZ_UndoDAO;
    this.pages.set(page, [...(this.pages.get(page) ?? []), ...guarded]);
  }

  /** Makes one step of them on each page, so that one undo takes back the run. Answers how many there are. */
  group(): number {
    for (const [page, own] of this.pages) {
      const steps = own.filter((step) => page.undo.includes(step));
      const [last] = steps.slice(-1);
      if (!last) this.pages.delete(page);
      else if (steps.length === 1) this.pages.set(page, steps);
      else {
        const group = new QZ_MetaUndo(steps, true);
        page.undo[page.undo.indexOf(last)] = group;
        const left = page.undo.filter((step) => !steps.includes(step));
        page.undo.splice(0, page.undo.length, ...left);
        this.pages.set(page, [group]);
      }
    }
    return this.pages.size;
  }

  /** Takes all of it back, and nothing else. */
  undo(): void {
    for (const [page, steps] of this.pages) QZ_ChangeManager.takeBack(page, steps);
    this.pages.clear();
  }
}
