import { QZ_Global } from '#common/QZ_Global.ts';
import { onShared, shared } from '#common/shell.ts';
import { findModel } from '#common/utils/ai.ts';
import { isTextField, targetOf } from '#common/utils/focus.ts';
import { doesServiceAnswer, shortBreak } from '#common/utils/network.ts';
import { openOutside } from '#common/utils/open-outside.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { pasteAsWords } from '../canvas/input/paste-as-words.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** Handles what concerns the whole window, such as closing dialogs and menus. */
export const editorWindowOperations = {
  /** Closes dialogs, menus and other pop-ups; with `force` also while `NOCLOSEDIALOG` is set. */
  closeDialog(force = false): void {
    if (this.NOCLOSEDIALOG && !force) return;
    closePopovers();
    closeDialogs();
  },

  interfaceResize(): void {
    this.editorController.resizeEditor();
    // An open panel lies beside the canvas or over it.
    this.editorController.redraw();
  },

  followNetwork(): void {
    let lastCheck = 0;
    const follow = async () => {
      const check = ++lastCheck;
      const isReachable = !shared.offline.prop && (navigator.onLine || (await doesServiceAnswer()));
      // The window opens without it, or works on: a break may be short.
      if (!isReachable && check > 1) await new Promise((resolve) => setTimeout(resolve, shortBreak));
      // An earlier check may answer later, and tells what no longer holds.
      if (check === lastCheck) this.setOffline(!isReachable);
    };
    for (const type of ['online', 'offline']) addEventListener(type, follow, { signal: this.editorController.lifetime });
    onShared('offline', follow, this.editorController.lifetime);
    void follow();
  },

  /** Tools that need the service are hidden while it is out of reach. */
  setOffline(isOffline: boolean): void {
    if (isOffline === this.OFFLINE) return;
    const editor = this.editorController;
    this.OFFLINE = isOffline;
    if (isOffline) qz_main.videoChatController?.closeVideoChatHandler();
    if (isOffline && editor.projectObj) void qz_main.componentList?.addComponents('offline');
    qz_main.componentList?.redraw();
    if (!isOffline && editor.failedSaves > 0) void editor.saveProject();
    editor.redraw();
  },

  async openAISettings(): Promise<void> {
    const { openAccountFrame } = await import('#subjects/account/account-frame.ts');
    if (await openAccountFrame('ai')) await (await this.editorController.use('derezBarController'))?.logout();
    void findModel();
  },

  /** A text from the main process. */
  receiveRTS(text: string): void {
    void alert(text);
  },

  guardPasting(): void {
    // What somebody works in takes no components either.
    const guard = (event: ClipboardEvent) => (isTextField(targetOf(event)) || this.editorController.inside) && pasteAsWords(event);
    addEventListener('paste', guard, { capture: true, signal: this.editorController.lifetime });
  },

  /**
   * Opens an address in the user's own browser. With `safe` the user sees it first, and the service checks it. `isUnasked` says that the
   * user may have pressed nothing, and may be typing.
   */
  async openURL(url: string, safe = false, isUnasked = false): Promise<void> {
    if (!safe) return openOutside(url);
    const address = /https?:/i.test(url) ? url : `http://${url}`;
    if (!(await confirm('This link leads outside Quazel.', { detail: address, action: 'Open', isUnasked }))) return;
    await openOutside(`${QZ_Global.serverURL()}safeurlcheck.jsp?url=${encodeURIComponent(address)}`);
  },
} satisfies ThisType<QZ_Main>;
