/*
 * Connects the pins to the editor: its panel, buttons, commands, keys, menus and the events of the
 * board. The controller sits behind a `Lazy` and its module is imported on demand, so aiming,
 * clicks on pins and the reading of the address are handled here without it. Code that must not
 * cause the loading reads `qz_main.pinController`, and does without while that is absent.
 */
import { nothing } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { readStoredText } from '#common/utils/storage.ts';
import { notice } from '#common/widgets/notice.ts';
import { isWritable } from '#editor/canvas/text-editing/letters.ts';
import { addressPart, writeAddress } from '#editor/canvas/view/address.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { pillButton } from '../../window/tool-pill.ts';
import { aimPin } from './aiming.ts';
import { begunKey, isReviewing, whyReadonly } from './reviewing.ts';

const controller = new Lazy('pinController', async () => (await import('./PinController.ts')).PinController);

/**
 * The place was chosen while the controller may still have been loading, so it is kept and handed
 * over afterwards.
 */
const dropComment = async (place: Point) => (await controller.load())?.dropPin('QZ_CommentComp', place);
const aimComment = (editor: BoardController) => aimPin(editor, 'QZ_CommentComp', dropComment);

const addComment = (editor: BoardController) => {
  editor.makeWayForTool();
  aimComment(editor);
};

const showMenu = controller.run((pins) => pins.showCommentPopup());

/**
 * Matches `QZ_CommentComp`, `QZ_AudioCommentComp` and `QZ_ReactionComp`. Without a mode the text
 * is empty and does not match.
 */
const isAiming = ({ compMode }: BoardController) => /^QZ_(\w*Comment|Reaction)Comp$/.test(compMode ?? '');

/** Comments, recordings and reactions that are pinned to the board. */
export const pins: Feature<BoardController> = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  panel: { id: 'qzNavCommentsBtn', title: 'Comments', icon: 'message-circle', content: controller.draw((pins) => pins.allComments()) },
  parts: {
    barMiddle: (editor) =>
      pillButton('qzNavbarCommentBtn', 'Comment or react (C)', 'message-circle', showMenu, isAiming(editor) || undefined),
    reviewTools: (editor) =>
      isReviewing(editor)
        ? pillButton('qzNavbarCommentBtn', 'Comment (C)', 'message-circle', () => aimComment(editor), isAiming(editor))
        : nothing,
    overCanvas: () => qz_main.pinController?.overCanvas() ?? nothing,
  },
  commands: [
    { label: 'Add Comment/Reaction', keys: ['c'], menu: 'page', isOffered: ({ rights }) => rights.mayAdd, run: addComment },
    { label: 'Comment', keys: ['c'], works: 'viewing', isOffered: isReviewing, run: (editor) => isReviewing(editor) && aimComment(editor) },
  ],
  keys: {
    always: { Escape: () => (qz_main.pinController?.dialog ? void qz_main.pinController.leaveDialog() : false) },
  },
  menus: {
    project: (editor) => [{ label: 'Comments', icon: 'message-circle', run: () => editor.openNavBarContent('qzNavCommentsBtn') }],
  },
  // Tells why at the second click on something that could hold text. An empty reason means that
  // there is nothing to tell.
  viewerClick(component, { detail: clicks }) {
    const why = clicks === 2 && component && isWritable(component) ? whyReadonly(qz_main.editorController as BoardController) : '';
    if (why) notice(why, { icon: 'lock', time: 6000 });
  },
  // Runs at each change of view, so the module is imported just for a project file whose page has
  // an item with a `medium`.
  viewChanged(editor) {
    if (qz_main.FILEMODE && editor.page?.childComponents.data.some((each) => 'medium' in each))
      void import('#editor/canvas/project/later-recordings.ts').then(({ bringLacking }) => bringLacking(editor)).catch(reportError);
  },
  // `storeOwnPins` removes the key when no pin is left, so a Reviewer who has begun nothing does
  // not load the controller here.
  joined(editor) {
    if (isReviewing(editor) && readStoredText(begunKey(editor))) void controller.run((pins) => pins.restoreOwnPins())();
  },
  start(editor) {
    // By the time of the release a handle of the selection may lie under the pointer.
    let id: string | undefined;
    const press = ({ target }: Event) => {
      // A press beside the pins gives undefined, which also clears what an earlier press without a
      // click has left.
      id = (target as Element).closest('.pin')?.parentElement?.id;
    };
    const click = ({ shiftKey, ctrlKey, metaKey }: MouseEvent) => {
      const isFree = !shiftKey && !ctrlKey && !metaKey && (editor.isHandlingPointer || editor.isViewing);
      if (id && isFree) editor.page?.getComponentByID(id)?.openEditor?.(editor);
      // Forgotten after each click, so that one without a press before it, as from the keyboard,
      // does not open the last pin again.
      id = undefined;
    };
    editor.canvas.holder.addEventListener('pointerdown', press, { signal: editor.lifetime });
    editor.canvas.holder.addEventListener('click', click, { signal: editor.lifetime });
  },
  addressed() {
    const cid = addressPart('comment');
    if (!cid || qz_main.PUBLIC) return;
    // Taken out of the address before the thread opens, so that reading the address again does not
    // open it a second time.
    writeAddress({ comment: null });
    void controller.run((pins) => pins.openThread(cid))();
  },
};
