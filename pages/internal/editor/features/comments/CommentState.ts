import type { EditorController } from '../../canvas/EditorController.ts';
import { addPageLayer } from '../../canvas/view/page-layer.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { CommentDraft } from './CommentDraft.ts';
import { CommentLists } from './CommentLists.ts';

/** The state that the topics of the comment controller share. */
export class CommentState {
  readonly lists: CommentLists;
  /** Holds markers and arrows. */
  readonly layer: HTMLElement;
  /** The open tab. */
  commentFilter: 'page' | 'allpages' = 'page';
  showAllMarkers = true;
  /** The project has a public link that shows its comments. */
  isReadByVisitors = false;
  selectedId: string | null = null;
  /** The comment that a notice has named, until its page is listed. */
  feedbackId: string | null = null;
  /** One at a time. */
  draft: CommentDraft | null = null;
  /** What was left without posting or cancelling it: one for a new comment, and one for each reply and edit. */
  leftDrafts: CommentDraft[] = [];
  /** The user changes `copy`, which stands in for the page of the same id and is no part of the project. */
  suggestion: { readonly draft: CommentDraft; readonly copy: QZ_Page } | null = null;

  constructor(readonly editor: EditorController) {
    this.lists = new CommentLists(editor);
    this.layer = addPageLayer(editor, 'comment-layer');
  }

  get isOpen(): boolean {
    return this.editor.CURRENTMODE === 'comment';
  }
}
