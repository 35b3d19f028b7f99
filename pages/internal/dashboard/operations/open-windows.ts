import { shell } from '#common/shell.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The editor windows, seen from the dashboard. */
export const openWindowsOperations = {
  /** Brings an editor window, or this one as "dashboard", to the front; one that has closed in the meantime is ignored. */
  async openWindow(windowid: string): Promise<void> {
    await shell.focusWindow(windowid === 'dashboard' ? undefined : windowid).catch(() => {});
  },

  /** One after another, each in front while it asks about unsaved work. False as soon as the user keeps one open. */
  async closeAllProjectWindows(): Promise<boolean> {
    for (;;) {
      const [next] = await this.atelionController.projectController.clearnDrawingWindows();
      if (!next) return true;
      await this.openWindow(next.windowid);
      // This fails for a window that has closed by itself.
      if (!(await shell.closeWindow(next.windowid).catch(() => true))) return false;
    }
  },

  /** The first that has the project. @public */
  async closeProjectWindow(projectid: string): Promise<void> {
    const open = await this.atelionController.projectController.clearnDrawingWindows();
    const found = open.find((window) => window.projectid === projectid);
    if (found) await shell.closeWindow(found.windowid).catch(reportError);
  },
} satisfies ThisType<QZ_Main>;
