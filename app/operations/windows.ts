/*
 * Lets pages open, list, move, close and picture windows. An operation with an id works on that
 * window, one without on the window that asks; `find` decides this. Pictures and PDFs go through
 * `findToLookAt`, which refuses dialogs.
 */
import type { WindowOperations } from '#contract/main/windows.ts';
import type { AppWindow } from '../shell/app-window.ts';
import { openInSystemBrowser } from '../shell/open-in-system-browser.ts';
import type { Asker, Implementation } from './asker.ts';

export const windowOperations: Implementation<WindowOperations> = {
  async openWindow({ shell }, page, options) {
    return (await shell.openWindow(page, options)).id;
  },
  listWindows({ shell }) {
    const shown = shell.windows.filter(({ page, isHidden }) => page && !isHidden);
    // A title that cannot be read becomes empty, so one failing window does not spoil the whole
    // list.
    return Promise.all(shown.map(async (window) => ({ id: window.id, page: window.page, title: await window.title().catch(() => '') })));
  },
  focusWindow: (asker, id) => find(asker, id).focus(),
  showMainWindow: ({ shell }) => shell.showMainWindow(),
  async closeAllWindows({ shell, window }) {
    // The asking window goes last, and only if `closeWindows` reports success for the others;
    // otherwise it stays open.
    if (await shell.closeWindows((other) => other !== window)) await window.close();
  },
  closeWindow: (asker, id) => find(asker, id).close(),
  keepWindow: ({ window }) => void window.emit('kept'),
  destroyWindow: (asker, id) => find(asker, id).destroy(),
  getWindowBounds: (asker, id) => find(asker, id).bounds(),
  setWindowBounds: (asker, bounds, id) => find(asker, id).setBounds(bounds),
  // The id goes last to the bridge, which limits the message to that window.
  sendToWindow: ({ shell }, id, name, value) => shell.bridge.tell(name, value, id),
  hideApplications: ({ shell }, hidden) => shell.hideApplications(hidden),
  takePicture: async (asker, id, part) => (await findToLookAt(asker, id)).takePicture(part),
  printToPdf: async (asker, options, id) => (await findToLookAt(asker, id)).printToPdf(options),
  openInSystemBrowser: (_asker, address) => openInSystemBrowser(address),
};

const find = ({ shell, window }: Asker, id?: string) => (id ? shell.findWindow(id) : window);

async function findToLookAt(asker: Asker, id?: string): Promise<AppWindow> {
  const window = find(asker, id);
  // Checked before the window is handed out, so nothing is captured from a dialog. The check also
  // covers an asker that names no id and is itself a dialog.
  if (await asker.shell.dialogs.isDialog(window)) throw new Error('A dialog is for the user alone');
  return window;
}
