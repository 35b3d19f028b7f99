import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import { duplicateItem, trashItem } from '#subjects/workspaces/items.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** The copy stands beside it in every list; the open one stays open. */
export async function duplicateOpen(editor: EditorController): Promise<void> {
  const { projectObj } = editor;
  if (!projectObj) return;
  await editor.saveWork();
  if (await duplicateItem(projectObj)) notice(`A copy of “${projectObj.title}” is in your list`);
}

/** Everybody loses it, so the user is asked. */
export async function trashOpen(editor: EditorController): Promise<void> {
  const { projectObj } = editor;
  const detail = 'Whoever has it open can then only look at it. It can be restored from the trash.';
  if (!projectObj || !(await confirm(`Move “${projectObj.title}” to the trash?`, { detail, action: 'Move to trash', danger: true })))
    return;
  await editor.saveWork();
  // The window of all boards goes on to another one by itself.
  if ((await trashItem(projectObj)) && !qz_main.WORKSPACE_WINDOW) await qz_main.openDashboard?.();
}
