import { guardClose, shell } from '#common/shell.ts';
import { putUnfinishedAside, sendUnfinished } from '#common/unfinished.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { isWorkspacePage } from '#subjects/workspaces/layout.ts';
import { notSaved } from '../canvas/project/leaving.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** The project lacks something. */
let isArmed = false;
const goodbye = new AbortController();
/** What the window is being asked, until its user has answered. */
let asked: Promise<boolean> | undefined;

/** The window closes, or gives way to the dashboard, only when the user knows what is lost. */
export const closingOperations = {
  /** Has the window ask before it closes, also while the project is saved, if somebody still works on something. */
  startGuard(): void {
    const { editorController: editor } = this;
    const lifetime = AbortSignal.any([editor.lifetime, goodbye.signal]);
    guardClose(
      () => this.mayClose(),
      lifetime,
      () => isArmed || editor.hasLooseEnds,
    );
  },

  setUnSaveState(): void {
    isArmed = true;
  },

  setSaveState(): void {
    isArmed = false;
  },

  /** The application is to end, and nobody can be asked any more: what the service does not get in time lies on this machine. */
  async putAside(): Promise<void> {
    const { editorController: editor } = this;
    await editor.finishWork();
    await putUnfinishedAside();
    if (editor.projectObj && editor.EDITOR) await (qz_main.FILEMODE ? editor.keepFileDraft() : editor.keepDrafts());
    // Only now: the application does not wait for long, and a drawing is nowhere else.
    await sendUnfinished();
  },

  /** Another page takes the place of this one, as the user has agreed. */
  letGo(): void {
    goodbye.abort();
  },

  /** Further requests to close, while the question is on the screen, change nothing: its answer is theirs, too. */
  mayClose(): Promise<boolean> {
    asked ??= this.editorController
      .mayLeave(true)
      .catch((error) => {
        // Nobody knows what is stored, and a window that never closes would be no better.
        reportError(error);
        return confirm(notSaved, { action: 'Close', danger: true });
      })
      .finally(() => {
        asked = undefined;
      });
    return asked;
  },

  /** Leaves the project for the dashboard. */
  async openDashboard(): Promise<void> {
    if (qz_main.saveProgress) return alert('Saving in progress... Please wait');
    if (!(await this.editorController.mayLeave())) return;
    // A user without an account has the sign-in page in place of the dashboard.
    const isDashboard = ({ page }: { page: string }) => /^(dashboard|files|signin|signup)\.html/.test(page) || isWorkspacePage(page);
    const dashboard = this.WORKSPACE_WINDOW ? undefined : (await shell.listWindows()).find(isDashboard);
    // A new window takes three times as long. What a file was unpacked into is held until its window closes.
    if (!dashboard && !this.FILEMODE) {
      this.letGo();
      return location.replace('dashboard.html');
    }
    if (dashboard) await shell.focusWindow(dashboard.id);
    else await shell.openWindow('dashboard.html');
    await shell.destroyWindow();
  },
} satisfies ThisType<QZ_Main>;
