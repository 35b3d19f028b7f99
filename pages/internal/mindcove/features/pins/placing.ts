/*
 * Puts new pins on the board and takes them off again. From the menu, aiming hands a place to
 * dropPin, which makes the component, loads it and opens its dialog for the user to fill. A
 * comment whose words are already known goes the other way round: its entry is made first, and the
 * pin is loaded with it.
 */
import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { pinProperties } from '#contract/records/PinEntry.ts';
import { MediaPin } from '#editor/components/pins/MediaPin.ts';
import { Pin } from '#editor/components/pins/Pin.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { aimPin } from './aiming.ts';
import type { PinController } from './PinController.ts';
import { isReviewing } from './reviewing.ts';

/** New pins come to the board. */
export const pinPlacingOperations = {
  showCommentPopup(): void {
    const button = document.getElementById('qzNavbarCommentBtn');
    if (!button || !this.editor.rights.mayAdd) return;
    // Read before other tools make way, as that may change it. A press while the menu is open thus
    // never opens it anew.
    const wasOpen = button.ariaExpanded === 'true';
    this.editor.makeWayForTool();
    if (wasOpen) return;
    const aim = (type: string) => () => aimPin(this.editor, type, (place) => this.dropPin(type, place));
    const canRecord = !qz_main.FILEMODE && !qz_main.OFFLINE;
    openMenu(button, [
      { label: 'Comment', icon: 'message-dots', shortcut: 'C', run: aim('QZ_CommentComp') },
      canRecord && { label: 'Voice comment', icon: 'microphone', run: aim('QZ_AudioCommentComp') },
      canRecord && { label: 'Video comment', icon: 'video', run: aim('QZ_VideoCommentComp') },
      { label: 'Reaction', icon: 'thumb-up', run: aim('QZ_ReactionComp') },
      'line',
      { label: 'All comments', icon: 'list', run: () => this.viewAllComments() },
    ]);
  },

  /** Drops a pin with its tip at the place. One for a recording is no step to undo: it goes by itself unless that is posted. */
  async dropPin(type: string, { x, y }: Point): Promise<void> {
    const { editor } = this;
    const pin = await editor.newComponent(type);
    // Checked after the wait, during which the rights may have changed.
    if (!(pin instanceof Pin) || !(editor.rights.mayAdd || isReviewing(editor))) return;
    const isReaction = pin.list === 'reactions';
    // A reaction is centred on the place, while other pins stand up and to the right of it. With a
    // width of 40, a place of 100, 200 gives the middle 120, 180.
    const toMiddle = isReaction ? 0 : pin.width / 2;
    const middle = { x: Math.round(x + toMiddle), y: Math.round(y - toMiddle) };
    // The two calls measure differently: loading takes the middle of the pin, placeOwnPin its
    // upper left corner.
    if (editor.rights.mayAdd) editor.loadNewComponent(pin, middle.x, middle.y);
    else this.placeOwnPin(pin, { x: middle.x - pin.width / 2, y: middle.y - pin.height / 2 });
    const isComment = !isReaction && !(pin instanceof MediaPin);
    if (pin instanceof MediaPin) QZ_ChangeManager.delLastUndo();
    this.showCommentDialog(pin);
    const step = editor.page?.undo.at(-1);
    if (isComment && step && editor.rights.mayAdd) this.steps.set(pin, step);
    if (isReaction) this.showReactionPicker(true);
  },

  /** A comment with a pin of its own, its corner at this place. The pin comes once the service has taken the comment, as one step. */
  async commentAt({ x, y }: Point, message: string): Promise<Pin | undefined> {
    const { editor } = this;
    const { page } = editor;
    const [pin, entry] = await Promise.all([editor.newComponent('QZ_CommentComp'), this.entryOf({ id: guidGenerator(), message })]);
    // The user may have turned to another page during the wait, and the pin would land there.
    if (!(pin instanceof Pin) || !editor.rights.mayAdd || editor.page !== page) return undefined;
    // The comment is set before the pin is loaded, so that one step covers both.
    pin.e2xml.setProperty(pinProperties.comments, JSON.stringify({ cid: pin.cid, comments: [entry] }));
    pin.e2xml.setProperty('commentCount', 1);
    QZ_ChangeManager.edit([pin], () => editor.loadNewComponent(pin, x + pin.width / 2, y + pin.height / 2));
    editor.saveUnasked();
    void this.tellWorkspace(pin, entry);
    return pin;
  },

  deletePin(pin: Pin): void {
    this.editor.editManager.deleteComponent([pin]);
    this.closeCommentDialog();
  },
} satisfies ThisType<PinController>;
