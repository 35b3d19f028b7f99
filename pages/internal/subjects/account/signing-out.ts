import { isAnythingWaiting } from '#common/kept/drawer.ts';
import { keepTyped } from '#common/kept/typing.ts';
import { shell } from '#common/shell.ts';
import { confirm } from '#common/widgets/questions.ts';
import { isEditorPage } from '../editor-pages.ts';
import { hasAnyDrafts } from './draft-folders.ts';

/** The other editors, each in front while it asks about unsaved work. False as soon as the user keeps one open. */
export async function closeOtherWindows(): Promise<boolean> {
  for (const { id, page } of await shell.listWindows()) {
    if (id === shellWindowId || !isEditorPage(page)) continue;
    // Both calls fail when the window has closed by itself meanwhile, which is as good.
    await shell.focusWindow(id).catch(() => {});
    if (!(await shell.closeWindow(id).catch(() => true))) return false;
  }
  return true;
}

/** What was never saved or sent waits on this machine, and signing out removes it. */
export async function mayLoseDrafts(): Promise<boolean> {
  await keepTyped();
  if (!(await hasAnyDrafts()) && !(await isAnythingWaiting())) return true;
  const detail = 'It comes back where you were writing or drawing it. Logging out removes it.';
  return confirm('This computer holds work that was never saved.', { detail, action: 'Log out', danger: true });
}
