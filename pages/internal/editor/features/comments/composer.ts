/*
 * Draws the box for writing comments, replies and edits, and the name field that visitors get. The
 * draft object holds all that is entered: typing writes the message into it without a redraw,
 * while files, tags and the arrow go through `change`, which redraws. Posting, cancelling and
 * stepping back are left to the controller, into which these operations are mixed as its methods.
 */
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { focusWhenShown } from '#common/utils/focus.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { keepWords, readStoredText, writeStoredText } from '#common/utils/storage.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { CommentController } from './CommentController.ts';
import type { CommentDraft } from './CommentDraft.ts';

const actions = { new: 'Post', reply: 'Reply', edit: 'Save' };
const prompts = { new: 'Add a comment', reply: 'Write a reply', edit: 'Edit the comment' };

/** The box in which a comment, a reply or an edit is written. */
export const composerOperations = {
  /** The box in which a new comment is written. It hangs on the new marker, on the side that has room. */
  newCommentDialog(draft: CommentDraft): unknown {
    // A new place gives a new key, so the box is built afresh there and takes the focus again. The
    // words survive, as they are in the draft.
    const box = keyed(`${draft.place?.x} ${draft.place?.y}`, this.composer(draft));
    return html`<div id="qzNewCommentDialog" class="qz-float comment-new" role="dialog" aria-label="New comment">${box}</div>`;
  },

  composer(draft: CommentDraft): unknown {
    const change = (values: Partial<CommentDraft>) => {
      Object.assign(draft, values);
      this.editor.redraw();
    };
    const post = () => this.postCommentHandler(draft);
    // Closing the file picker without a choice keeps the file that was attached before.
    const attach = async () => change({ file: (await pickFiles())[0] ?? draft.file });
    // Pasted text has no files and goes on into the message box as usual.
    const paste = ({ clipboardData }: ClipboardEvent) =>
      clipboardData?.files[0] && !isSuggestion && !qz_main.PUBLIC && change({ file: clipboardData.files[0] });
    const isSuggestion = draft.attached === 'suggest';
    // A file just chosen shows its name; one that is already stored is known by its type alone, so
    // `png` reads "attachment.png". A suggestion gets no tag, and so can't be removed here.
    const attachment = isSuggestion ? '' : (draft.file?.name ?? (draft.attached && `attachment.${draft.attached}`));
    // `inert` blocks the whole box while the draft is being posted, so it can be neither changed
    // nor sent twice. Clicks stop here and don't reach the elements around the box.
    return html`<div class="comment-composer" data-about=${draft.comment?.id ?? nothing} ?inert=${draft.isPosting} @click=${(event: Event) => event.stopPropagation()} @paste=${paste}>
      ${qz_main.PUBLIC ? nameBox() : nothing}
      ${keyed(
        draft,
        this.messageBox(draft, prompts[draft.kind], post, () => this.stepBack()),
      )}
      ${attachment ? tag(icon('paperclip'), attachment, () => change({ file: undefined, attached: null })) : nothing}
      ${draft.arrow ? tag(icon('arrow-up-right'), 'Arrow', () => change({ arrow: undefined })) : nothing}
      <div class="qz-line">
        ${isSuggestion || qz_main.PUBLIC ? nothing : toolButton('Attach a file', 'paperclip', attach)}
        ${draft.kind === 'edit' || qz_main.PUBLIC ? nothing : toolButton('Suggest a design', 'pencil', () => this.makeSuggestionHandler(draft))}
        <span class="qz-grow"></span>
        <button class="qz-btn is-plain" @click=${() => this.cancelDraft()}>Cancel</button>
        <button class="qz-btn is-main" @click=${post}>${draft.isPosting ? 'Posting…' : actions[draft.kind]}</button>
      </div>
    </div>`;
  },

  /** Enter posts; with Shift it begins a line. */
  messageBox(draft: CommentDraft, prompt: string, post: () => unknown, leave?: () => void): unknown {
    // A visitor's words are also stored in the browser at each input, under a key for this draft.
    const type = ({ target }: Event) => {
      draft.message = (target as HTMLTextAreaElement).value;
      if (qz_main.PUBLIC) keepWords(this.visitorKey(draft), draft.message);
    };
    const useKey = (event: KeyboardEvent) => {
      // Plain keys stay in the box, or typing would set off the editor's shortcuts. Combinations
      // with Ctrl or Meta pass, so Ctrl+6 still leaves the comments.
      if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
      if (event.key === 'Escape') leave?.();
      if (event.key !== 'Enter' || event.shiftKey) return;
      // Keeps the Enter that posts from adding a line break to the message.
      event.preventDefault();
      post();
    };
    // `leave` also decides about the focus: a box that can be left with Escape takes it when
    // shown, one without `leave` waits for a click.
    return html`<textarea
      class="qz-field qz-scroll comment-box"
      aria-label=${prompt}
      placeholder=${prompt}
      .value=${draft.message}
      @input=${type}
      @keydown=${useKey}
      ${leave ? ref(focusWhenShown) : nothing}
    ></textarea>`;
  },
} satisfies ThisType<CommentController>;

const nameKey = 'qzVisitorName';

/** A visitor has no account, and says once who writes: the browser knows it the next day. */
function nameBox(): unknown {
  const user = QZ_UserSession.getUser();
  // Changes the session's user in place. The whole name goes into `firstName`, so a last name from
  // before must not remain.
  const take = (firstName: string) => Object.assign(user, { firstName, lastName: '' });
  // Fills in the stored name while the user has none. Emptying the field stores the empty text
  // too, so the old name doesn't come back with the next drawing.
  if (!user.firstName) take(readStoredText(nameKey));
  const type = ({ target }: Event) => {
    const { value } = target as HTMLInputElement;
    take(value);
    writeStoredText(nameKey, value);
  };
  return html`<label class="qz-field">
    <input aria-label="Your name" placeholder="Your name" maxlength="60" .value=${user.firstName ?? ''} @input=${type} @keydown=${(event: Event) => event.stopPropagation()} />
  </label>`;
}

const tag = (picture: unknown, text: string, remove: () => void) =>
  html`<span class="comment-tag">
    ${picture}<span class="qz-clip qz-grow">${text}</span>
    <button class="qz-tool is-small" aria-label="Remove ${text}" @click=${remove}>${icon('x')}</button>
  </span>`;
