/*
 * Runs the one dialog that can be open on a pin. showCommentDialog() sets it up through
 * dialogOf(), overCanvas() fills the shared element for it, and closeCommentDialog() aborts its
 * signal, which the recorder, the player and the listener on the board were given. Typed words are
 * stored in drafts by `cid` at closing and put back at the next opening. leaveDialog() goes before
 * closing where a recording could be lost, as it asks first.
 */
import './pin-dialog.css';
import { html, nothing, render } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { focusCanvas, keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import { deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import { confirm } from '#common/widgets/questions.ts';
import { withOperations } from '#common/with-operations.ts';
import type { PinEntry } from '#contract/records/PinEntry.ts';
import { MediaPin } from '#editor/components/pins/MediaPin.ts';
import { Pin } from '#editor/components/pins/Pin.ts';
import { QZ_ReactionComp } from '#editor/components/pins/QZ_ReactionComp.ts';
import { ThreadPin } from '#editor/components/pins/ThreadPin.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { MessageField } from '#subjects/mentions/MessageField.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { MediaPlayer } from './MediaPlayer.ts';
import { ownPinOperations } from './own-pins.ts';
import { type PinDialog, PinState } from './PinState.ts';
import { pinPlacingOperations } from './placing.ts';
import { Recorder } from './Recorder.ts';
import { pinViewOperations } from './views.ts';
import { pinWritingOperations } from './writing.ts';

/** Opens the pins of a board, one at a time. */
export class PinController extends withOperations(
  PinState,
  pinPlacingOperations,
  ownPinOperations,
  pinWritingOperations,
  pinViewOperations,
) {
  private readonly element = Object.assign(document.createElement('div'), {
    id: 'qzPinCommentDialog',
    className: 'qz-float pin-dialog',
    role: 'dialog',
  });

  constructor(editor: BoardController) {
    super(editor);
    // Lets focusDialog() focus the dialog itself when it holds no field or button to focus.
    this.element.tabIndex = -1;
    this.element.addEventListener('keydown', (event) => {
      keepKeysFromCanvas(event);
      // An Escape that something inside the dialog has already handled does not leave it too.
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      // The same press would answer the question.
      event.preventDefault();
      void this.leaveDialog();
    });
    // When the editor ends, the dialog's signal ends with it, without a question or a redraw.
    editor.lifetime.addEventListener('abort', () => this.dialog?.end.abort());
  }

  get pins(): Pin[] {
    return this.editor.page?.childComponents.data.filter((component) => component instanceof Pin) ?? [];
  }

  /** A pin was changed, or has left the board. */
  followPins(): void {
    if (this.dialog || this.editor.currentNavBarEditorShown === 'qzNavCommentsBtn') this.editor.redraw();
  }

  /** Opens the thread that an alert or a list names; if there is no such pin, the list of all comments. */
  openThread(cid: string): void {
    const pin = this.pinOf(cid);
    if (pin) this.editor.scrollToComponent(pin);
    if (pin) this.showCommentDialog(pin);
    else this.viewAllComments();
  }

  viewAllComments(): void {
    this.editor.openNavBarContent('qzNavCommentsBtn');
  }

  showCommentDialog(pin: Pin): void {
    // Visitors do not learn who has reacted.
    if (qz_main.PUBLIC && !this.editor.projectObj?.enableComments) return;
    const { editor, dialog } = this;
    // Opening the same pin again keeps its dialog, with the words and the recording in it.
    if (dialog?.cid !== pin.cid) {
      // Tries again once the user has agreed to discard; by then the old dialog is closed, so this
      // branch is not taken twice.
      if (dialog?.recorder?.holdsTake) return void this.leaveDialog().then((isFree) => isFree && this.showCommentDialog(pin));
      this.closeCommentDialog();
      this.dialog = this.dialogOf(pin);
    }
    if (editor.EDITOR) pin.syncCount();
    editor.clearSelection();
    // Rendered at once, because focusDialog() looks for fields that must already stand in the
    // element.
    editor.view?.renderNow();
    this.focusDialog();
  }

  /** The user goes elsewhere. What they have recorded goes along only when they say so; false when they stay. */
  leaveDialog(): Promise<boolean> {
    // Calls made while the question is open share its promise, so the user is asked once. It is
    // cleared afterwards, and the next call asks anew.
    this.leaving ??= this.askToLeave().finally(() => {
      this.leaving = undefined;
    });
    return this.leaving;
  }

  private leaving: Promise<boolean> | undefined;

  private async askToLeave(): Promise<boolean> {
    const { dialog } = this;
    const question = 'Your recording is not posted. Discard it?';
    const isFree = !dialog?.recorder?.holdsTake || (await confirm(question, { action: 'Discard', danger: true }));
    // Another dialog may have opened while the question waited; only the one that was asked about
    // is closed.
    if (isFree && this.dialog === dialog) this.closeCommentDialog();
    return isFree;
  }

  /** False when none is open. A new pin on which nothing was posted goes with its dialog, unless a comment was begun there. */
  closeCommentDialog(): boolean {
    const { dialog, editor } = this;
    if (!dialog) return false;
    const pin = this.currentComp ?? this.ownPins.get(dialog.cid)?.pin;
    // Cleared before the abort, so whatever the abort sets off finds no open dialog, and a second
    // call returns false.
    this.dialog = null;
    dialog.end.abort();
    this.drafts.set(dialog.cid, dialog.box.text);
    if (this.element.contains(document.activeElement)) focusCanvas(this.element);
    // A pin stays while a post is under way. With a recorder it goes when it has no entries;
    // otherwise it goes when it is the user's new one and the field is blank: '  ' lets it go,
    // 'Hi' keeps it.
    const isLeft = pin && !dialog.underWay && (dialog.recorder ? pin.entries.length === 0 : pin.isOwnNew && !dialog.box.text.trim());
    if (isLeft && this.ownPins.has(pin.cid)) this.dropOwnPin(pin);
    else if (isLeft && editor.EDITOR) {
      QZ_ChangeManager.edit([pin], () => editor.removeComponent(pin));
      // Neither the removal nor the step stored for this pin stays in the undo list, so undoing
      // does not bring the empty pin back. That step is searched for, as later ones may lie on top
      // of it.
      QZ_ChangeManager.delLastUndo();
      const { undo = [] } = editor.page ?? {};
      const added = this.steps.get(pin);
      if (added && undo.includes(added)) undo.splice(undo.indexOf(added), 1);
    }
    editor.redraw();
    return true;
  }

  showReactionPicker(isPicking: boolean): void {
    if (this.dialog) this.dialog.isPicking = isPicking;
    this.editor.view?.renderNow();
    this.focusDialog();
  }

  overCanvas(): unknown {
    this.showOwnPins();
    const { dialog, currentComp: pin, element, editor } = this;
    // A page that is fetched anew is empty for a moment, and whoever writes writes on.
    if (dialog && !pin && !editor.pageloaded && editor.page === dialog.page) return element;
    // The pin is gone from the board. `dialog` was read before closing, so its text can still be
    // saved below, provided the user is on the same page.
    if (!pin) {
      this.closeCommentDialog();
      // Should the pin come back, they stand in its dialog again.
      if (dialog?.page === editor.page && dialog?.box.text.trim()) keepLostWords(deletedByOthers, dialog.box.text);
    }
    // The scale is left to the CSS variable: a length of 40 gives calc(40px * var(--scale)), which
    // is 80 pixels at scale 2.
    const inPixels = (length = 0) => `calc(${length}px * var(--scale))`;
    const box = `left: ${inPixels(pin?.x)}; top: ${inPixels(pin?.y)}; width: ${inPixels(pin?.width)}; height: ${inPixels(pin?.height)}`;
    render(pin ? html`<i class="pin-anchor" style=${box}></i>` : nothing, this.layer);
    if (!dialog || !pin) return nothing;
    const recording = pin instanceof MediaPin && !dialog.recorder && pin.getMediaComment();
    const isWithheld = qz_main.PUBLIC && !editor.projectObj?.enableComments;
    // Drawing happens again and again, so the player is made once for each dialog; a new one would
    // start the recording over.
    if (recording && !isWithheld) dialog.player ??= this.playerOf(pin, recording, dialog.end.signal);
    void this.checkAuthors(pin);
    element.ariaLabel = pin.kindTitle;
    element.dataset.about = pin.cid;
    if (pin instanceof QZ_ReactionComp) render(this.reactionView(pin, dialog), element);
    if (pin instanceof ThreadPin) {
      pin.markSeen();
      render(this.threadView(pin, dialog), element);
    }
    // The keys are in the field for the next one: what was said is read as the dialog opens.
    element.ariaDescribedByElements = [...element.querySelectorAll('.pin-entries')];
    return element;
  }

  private dialogOf(pin: Pin): PinDialog {
    const { editor } = this;
    const end = new AbortController();
    const { signal } = end;
    const box = new MessageField({
      id: 'qzPinCommentInput',
      candidates: () => this.candidates,
      send: () => this.postComment(),
      changed: () => editor.redraw(),
      escape: () => void this.leaveDialog(),
    });
    box.text = this.drafts.get(pin.cid) ?? '';
    const dialog: PinDialog = { cid: pin.cid, page: editor.page, end, box, isPicking: false, underWay: null, checked: '', forged: [] };
    // A recorder is offered on an empty media pin to somebody who may edit, if the pin is theirs
    // or names no creator.
    const isOwn = editor.EDITOR && !qz_main.FILEMODE && (!pin.creator || QZ_UserSession.isUser(pin.creator));
    if (pin instanceof MediaPin && pin.entries.length === 0 && isOwn) {
      dialog.recorder = new Recorder(
        pin.medium,
        signal,
        (take) => this.postTake(pin, take, signal),
        () => this.closeCommentDialog(),
      );
    }
    // A stray click does not cost a recording.
    const pressBoard = ({ button }: PointerEvent) =>
      button === 0 && (dialog.recorder?.step ?? 'idle') === 'idle' && this.closeCommentDialog();
    // Capturing lets this run before the handlers further inside the board, even if those stop the
    // event. The signal removes the listener with the dialog.
    editor.canvas.holder.addEventListener('pointerdown', pressBoard, { signal, capture: true });
    return dialog;
  }

  private playerOf({ medium }: MediaPin, { id, duration }: PinEntry, lifetime: AbortSignal): MediaPlayer {
    // A missing or unreadable duration becomes 0. The entry's `id` is the seed, so a recording
    // shows the same wave at each opening.
    const player = new MediaPlayer(medium, Number(duration) || 0, id, lifetime);
    const poster = medium === 'video' ? this.getSignedUrl('thumbnail', id) : undefined;
    // The addresses may come after the dialog has closed; load() ignores them then.
    void Promise.all([this.getSignedUrl(medium, id), poster]).then((addresses) => player.load(...addresses));
    return player;
  }

  private focusDialog(): void {
    const { element } = this;
    // The first match in the order of the document gets the focus, not the first in this list of
    // selectors. Scrolling is prevented so that the board stays where it is.
    (element.querySelector<HTMLElement>('textarea, .pin-recorder .is-main, .pin-choices > *, .pin-react') ?? element).focus({
      preventScroll: true,
    });
  }
}

declare global {
  interface QZ_Main {
    pinController?: PinController;
  }
}
