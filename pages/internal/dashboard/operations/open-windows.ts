import { shell } from '../../common/shell.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The editor windows, seen from the dashboard. */
export const openWindowsOperations = {
  /** Brings an editor window to the front; one that has closed in the meantime is ignored. */
  async openWindow(windowid: string): Promise<void> {
    await shell.focusWindow(windowid).catch(() => {});
  },

  /** Each window may first ask about unsaved work. One that fails does not keep the others open. */
  async closeAllProjectWindows(): Promise<void> {
    const windows = await this.atelionController.projectController.clearnDrawingWindows();
    await Promise.allSettled(windows.map(({ windowid }) => shell.closeWindow(windowid)));
  },

  closeProjectWindow(projectid: string): Promise<void> {
    return closeFirst(this, (window) => window.projectid === projectid);
  },

  closeSpaceWindows(spaceid: string): Promise<void> {
    return closeFirst(this, (window) => window.spaceid === spaceid);
  },
} satisfies ThisType<QZ_Main>;

async function closeFirst(main: QZ_Main, isSought: (window: { projectid: string; spaceid: string }) => boolean): Promise<void> {
  const found = (await main.atelionController.projectController.clearnDrawingWindows()).find(isSought);
  if (found) await shell.closeWindow(found.windowid).catch(reportError);
}
