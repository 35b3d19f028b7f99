import { renewFrameKey } from '#common/frame-key.ts';
import { leaveProject } from '#common/kept/typing.ts';
import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { endNotice, notice, shownNotice } from '#common/widgets/notice.ts';
import type { JoinedRight } from '#contract/rooms/room.ts';
import { cancelPresses } from '#stage/run-gesture.ts';
import { onSignedIn } from '#subjects/account/on-signed-in.ts';
import { renewWindowKey } from '#subjects/account/window-key.ts';
import { awaitDrafts } from '../canvas/project/recovering.ts';
import { cannotSave } from '../canvas/project/saving.ts';
import { leaveReadonly } from '../canvas/text-editing/taken-away.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { RoomController } from './RoomController.ts';
import { newerThanService } from './set-back.ts';

const accessTime = 5000;

/** Stands its time: the refusals that follow from it say less. */
export const onlyLooking = 'You can only look at this project now.';

/** Follows the user's role in the project, which can change while the window is open. */
export const roleOperations = {
  /** The service tells the role at each join, and when it changes. */
  followRole({ role, sharePerm = null, checkPermission = false }: JoinedRight): void {
    const { editor } = this;
    if (editor.projectObj) Object.assign(editor.projectObj, { sharePerm, checkPermission });
    editor.redraw();
    if (role === qz_main.PERMISSION) return;
    const couldEdit = editor.EDITOR;
    const field = focusedElement();
    if (couldEdit && role === 'Reviewer' && isTextField(field)) leaveReadonly(editor, onlyLooking);
    editor.takeRole(role);
    // Nobody edits what is locked or in the trash.
    if (editor.EDITOR && editor.projectObj) Object.assign(editor.projectObj, { readonly: false, isdeleted: false });
    if (couldEdit && !editor.EDITOR) this.endEditing();
    if (!couldEdit && editor.EDITOR && !editor.drafts) void awaitDrafts(editor).catch(reportError);
    // A user who may still comment goes on with their words.
    if (isTextField(field) && field.isConnected) field.focus({ preventScroll: true });
    if (couldEdit !== editor.EDITOR) notice(editor.EDITOR ? 'You can edit this project now.' : onlyLooking);
    editor.redraw();
  },

  /** The user has no right to the project any more. What the window shows stays, so that nothing vanishes under the user's eyes. */
  loseAccess(reason: string): void {
    this.refusal = reason;
    this.unheard = [];
    // A save may have failed for it a moment before.
    if (shownNotice().startsWith(cannotSave)) endNotice(shownNotice());
    this.socket?.disconnect();
    this.loseCompany();
    this.awaitAccess();
    // The unsaved work is kept on this machine, in case the user gets their right back.
    void this.editor.keepDrafts();
    if (isTextField(focusedElement())) leaveReadonly(this.editor, reason);
    void leaveProject();
    this.giveUpWork(this.own.all, reason, true);
    // What is newer than the state to which the service went back is in no other place than its windows.
    if (this.isSetBack) this.offerShown(this.knownPages, newerThanService, true);
    this.forgetKnown();
    this.editor.takeRole('Reviewer');
    this.endEditing();
    this.editor.redraw();
  },

  /** The right may be given back while the window is still open. */
  awaitAccess(): void {
    const ask = async () => {
      const isBack = await this.editor.store?.open().then(
        () => true,
        () => false,
      );
      if (this.editor.lifetime.aborted) return;
      if (isBack) this.socket?.connect();
      else this.awaitAccess();
    };
    setTimeout(ask, accessTime);
  },

  /** What the user does stays on this machine until they have signed in again, in whichever window. */
  awaitSignIn(): void {
    if (this.isSignedOut) return;
    this.isSignedOut = true;
    const over = new AbortController();
    const goOn = async () => {
      over.abort();
      // With the key of the former sign-in the window would not open when it is loaded anew.
      await renewWindowKey().catch(reportError);
      void renewFrameKey();
      this.isSignedOut = false;
      this.socket?.connect();
      this.editor.redraw();
      // A window that was loaded meanwhile has got no project.
      if (!this.projectloaded) location.reload();
    };
    onSignedIn(() => void goOn().catch(reportError), AbortSignal.any([over.signal, this.editor.lifetime]));
    void this.editor.keepDrafts();
    this.editor.redraw();
  },

  /** Nothing that is unsaved could be saved: the window closes unasked. What somebody was writing is offered to them. */
  endEditing(): void {
    cancelPresses();
    this.editor.clearSelection();
    QZ_ChangeManager.CHANGED(false);
    void import('#common/kept/offer.ts').then(({ offerKept }) => offerKept());
  },
} satisfies ThisType<RoomController>;
