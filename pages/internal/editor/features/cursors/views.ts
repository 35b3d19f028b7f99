import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { centerOnPlace } from '../../canvas/view/page-layer.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { CursorController } from './CursorController.ts';
import type { Sender } from './showing.ts';

/** The viewport of a window: the point in its middle, in page units, and its zoom. That of a board names no page. */
export interface SharedView {
  readonly pageId?: string;
  readonly cx: number;
  readonly cy: number;
  readonly s: number;
}

type Match = Change<'locateCursor'>['to'];
type Summon = SharedView & { readonly name: string; readonly profileImage?: string };

const ringTime = 1200;

/** Going to where somebody else is, and being called there. */
export const sharedViewOperations = {
  currentView(): SharedView | undefined {
    const { editor } = this;
    if (editor.EDITCOMPMODE) return undefined;
    // Focus mode is this window's alone: others are shown the view behind it.
    const { center, scale } = qz_main.focusController?.viewBefore ?? { center: editor.viewCenter, scale: editor.SCALE };
    return { ...(!this.isBoard && { pageId: editor.page?.eid }), cx: center.x, cy: center.y, s: scale };
  },

  /** False when the window stays where it is. */
  async goToView(view: SharedView | undefined): Promise<boolean> {
    const { editor } = this;
    if (!view || !Number.isFinite(view.cx) || !Number.isFinite(view.cy) || !(view.s > 0)) return false;
    if (editor.EDITCOMPMODE) {
      display_ActionIndicator('Finish editing the component first');
      return false;
    }
    if (view.pageId && view.pageId !== editor.page?.eid && !(await this.openPage(view.pageId))) return false;
    editor.exitFocusMode();
    editor.clearSelection();
    // The side that closes with the selection gives its room to the canvas first.
    editor.view?.renderNow();
    await editor.whenSidesRest();
    editor.zoomTo(view.s);
    centerOnPlace(editor, view.cx, view.cy);
    return true;
  },

  async openPage(pageId: string): Promise<boolean> {
    const { editor } = this;
    const page = QZ_PagePool.getPage(pageId);
    if (qz_main.SUGGESTMODE) {
      display_ActionIndicator('Post or cancel your suggestion first');
      return false;
    }
    if (!page || page.folder || (editor.VIEWER && page.navHide)) {
      display_ActionIndicator("That page isn't available");
      return false;
    }
    await editor.viewPage(page);
    return editor.page === page && editor.pageloaded;
  },

  /** A newer request takes the place of the one before. */
  goToUser(to: Match, name = ''): void {
    clearTimeout(this.pendingLocate?.timer);
    const reqid = `${Date.now()}${Math.floor(Math.random() * 1000)}`;
    const giveUp = () => {
      this.pendingLocate = null;
      display_ActionIndicator(`${name || 'Their'}'s view isn't available`);
    };
    this.pendingLocate = { reqid, timer: window.setTimeout(giveUp, this.locateTimeout) };
    this.send({ type: 'locateCursor', to, reqid });
  },

  isMe({ userid, clientid }: Match = {}): boolean {
    return userid ? QZ_UserSession.isUser(userid) : clientid === this.identity().clientid;
  },

  locateRequestHandler({ to, reqid }: Change<'locateCursor'>, { sessionID }: Sender): void {
    const view = this.isMe(to) && this.currentView();
    if (view) this.send({ type: 'locatedCursor', ...this.identity(), to: sessionID, reqid, view, ...this.lastCanvasPoint });
  },

  /** Goes to the view of somebody who was asked for it. If they have several windows, the first answer counts. */
  async locateReplyHandler(reply: Change<'locatedCursor'>, from: Sender): Promise<void> {
    const { to, reqid, view, left, top } = reply;
    if (to !== qz_main.rtc?.sessionID || reqid !== this.pendingLocate?.reqid) return;
    clearTimeout(this.pendingLocate.timer);
    this.pendingLocate = null;
    if (!(await this.goToView(view as SharedView)) || left === undefined || top === undefined) return;
    const { classList } = this.showCursor({ ...reply, ...from, left, top })?.element ?? {};
    classList?.add('qzUsersCursorFound');
    setTimeout(() => classList?.remove('qzUsersCursorFound'), ringTime);
  },

  isBusyEditing(): boolean {
    const { textEditor, draggedComponents, editingComponent } = this.editor;
    const isTyping = this.editor.isCursorInTextInput();
    return Boolean(textEditor || draggedComponents.length > 0 || editingComponent || isTyping || qz_main.SUGGESTMODE);
  },

  /** Nobody is moved in the middle of an edit, and a user who follows a presenter is there already. */
  summonedTo(info: Summon): void {
    if (this.isFollower) return;
    const { name, profileImage: image } = info;
    const run = () => this.moveForSummon(info);
    if (this.isBusyEditing()) this.showChip({ image, name, text: 'wants everyone here', action: 'Go to view', run });
    else void run();
  },

  async moveForSummon({ name, profileImage: image, ...view }: Summon): Promise<void> {
    this.summonBackView = this.currentView();
    if (!(await this.goToView(view))) return;
    const run = () => {
      void this.goToView(this.summonBackView);
      this.summonBackView = undefined;
    };
    this.showChip({ image, name, text: 'brought everyone here', action: 'Go back', run, isQuiet: true });
  },
} satisfies ThisType<CursorController>;
