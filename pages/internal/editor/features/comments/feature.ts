/*
 * Registers comment mode with the editor: its button, key, panel, drawings and the notices it
 * reacts to. The controller is imported on first use, through `controller.run`. Everything else
 * asks `qz_main.commentController` and does nothing, or just counts, while that isn't there, so
 * drawing the editor never loads it.
 */
import { nothing } from 'lit';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addressPart, writeAddress } from '../../canvas/view/address.ts';
import { commentsOfProject, countComments } from '../count-comments.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('commentController', async () => (await import('./CommentController.ts')).CommentController);

/** What was written is the service's to say, not the message's. */
const refresh = () => qz_main.commentController?.refresh() ?? recount();
/**
 * Stands in for a refresh before the controller exists: the number on the button is then all that
 * can be out of date.
 */
const recount = () => qz_main.editorController && hasComments() && countComments(qz_main.editorController);
const openThread = controller.run((comments, id: string) => comments.openThread(id));

/** Comment mode: threads pinned to the page, and suggested designs. */
export const comments: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  notOffline: true,
  mode: {
    id: 'qzNavCommentsBtn',
    title: 'Comment',
    icon: 'message-circle',
    isOffered: () => hasComments(),
    count: commentsOfProject,
    isOn: (editor) => editor.CURRENTMODE === 'comment',
    enter: controller.run((comments) => comments.openCommentHandler()),
    leave: (editor) => editor.clearModes(),
  },
  parts: {
    rightSide: ({ CURRENTMODE }) => (CURRENTMODE === 'comment' ? qz_main.commentController?.panel() : nothing),
    overCanvas: () => qz_main.commentController?.overCanvas() ?? nothing,
    modeBar: () => qz_main.commentController?.suggestionBar() ?? nothing,
  },
  keys: {
    viewing: { Escape: ({ CURRENTMODE }) => CURRENTMODE === 'comment' && qz_main.commentController?.stepBack() },
  },
  commands: [
    {
      label: 'Comments',
      icon: 'message',
      keys: ['Ctrl+6'],
      works: 'always',
      menu: 'page',
      isOffered: () => hasComments(),
      run: toggleComments,
    },
  ],
  receivers: { addComment: refresh, editComment: refresh, delComment: refresh, resolveComment: refresh },
  reconnected: refresh,
  // Tells the controller, if there is one, that another page may be on show, so that it can
  // follow.
  viewChanged: () => qz_main.commentController?.followPage(),
  sideModeEnded: (mode) => mode === 'comment' && qz_main.commentController?.cleanupComment(),
  start: () => void recount(),
  addressed() {
    const id = addressPart('comment');
    if (!id || !hasComments()) return;
    // The id is taken out of the address before the thread opens, so a reload doesn't lead to the
    // comment again.
    writeAddress({ comment: null });
    void openThread(id);
  },
};

function toggleComments(editor: EditorController): unknown {
  // Passing undefined leaves the mode, passing the mode enters it.
  return hasComments() && editor.switchMode(editor.CURRENTMODE === 'comment' ? undefined : comments.mode);
}

/**
 * False for files, for rendering, and for visitors unless the project lets them comment. A visitor
 * whose project isn't loaded yet gets false as well, so the answer can change and is asked for
 * anew each time.
 */
export function hasComments(): boolean {
  const { FILEMODE, RENDER, PUBLIC, editorController } = qz_main;
  return !FILEMODE && !RENDER && !(PUBLIC && !editorController?.projectObj?.enableComments);
}
