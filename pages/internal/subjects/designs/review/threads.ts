/*
 * Draws what image and video comments share: the button for comment mode, the author's picture,
 * and the box with a thread's messages and the field to write in. Text that is typed goes to the
 * controller at once, as `draft` for a new message or `onEdit` for a rewritten one, and a redraw
 * puts it back into the field. Sending is left to the `send` that the caller gives, because a
 * video adds its second and a picture to it.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import type { QZ_DesignFileCommentMarker as Marker, QZ_DesignFileCommentMessage as Message } from '#common/records/design-files.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { longestWords } from '#contract/records/ProjectRecord.ts';
import { onEscape, takeFocus, typed } from '../fields.ts';
import type { CommentsController } from './CommentsController.ts';

/** Visitors have none. */
export function commentButton(comments: CommentsController): unknown {
  if (qz_main.PUBLIC) return nothing;
  const { COMMENT_MODE: isOn, markers, file } = comments;
  const hint = file.project.category === 'image' ? 'Add inline comments by clicking on the image' : nothing;
  return html`<button class="qz-btn" aria-pressed=${isOn} title=${hint} @click=${() => (isOn ? comments.closeCommentMode() : comments.openCommentMode())}>
    ${icon('message-circle')}${isOn ? 'Hide Comments' : markers.length > 0 ? 'View Comments' : 'Add Comments'}
    ${markers.length > 0 ? html`<span class="qz-tag">${markers.length}</span>` : nothing}
  </button>`;
}

export const authorOf = (message: Message | undefined): TemplateResult =>
  avatar({ id: message?.creator ?? '', name: message?.creatorName ?? '', picture: message?.profileImage });

/** The open thread with the field for a reply, or only the field of a new comment. `note` stands beside its buttons. */
export function threadBox(comments: CommentsController, send: () => void, note = ''): TemplateResult {
  const { thread, draft, isSending } = comments;
  // Each input redraws, since the label of the closing button and the state of the sending button
  // depend on the draft.
  const write = (event: Event) => {
    comments.draft = typed(event);
    comments.file.redraw();
  };
  // Escape closes the box but leaves the draft for later, whereas the Cancel button goes through
  // `cancel`, which empties it first.
  const useKey = (event: KeyboardEvent) => (isSubmit(event) ? send() : onEscape(event, () => comments.closeThread()));
  // A thread that opens while its video plays leaves the keys with the player.
  const takesFocus = !thread || comments.file.project.category === 'image';
  // `live` compares the draft with what the field really holds, so a redraw while typing changes
  // nothing and a draft emptied after sending clears the field. The field is read-only during
  // sending, because success empties the draft and would take words typed in the meantime with it.
  return html`<div class="design-thread" data-about=${thread?.id ?? comments.file.project.id}>
    ${thread ? html`<ol class="qz-scroll">${thread.messages.map((message) => messageRow(comments, thread, message))}</ol>` : nothing}
    <textarea class="qz-field design-text" aria-label=${thread ? 'Reply' : 'Comment'} placeholder=${thread ? 'Reply' : 'Write a comment'} maxlength=${longestWords}
      ?readonly=${isSending} .value=${live(draft)} ${takesFocus ? ref(takeFocus) : nothing} @input=${write} @keydown=${useKey}></textarea>
    <div class="qz-line">
      <span class="qz-count qz-grow">${note}</span>
      <button class="qz-btn" @click=${() => comments.cancel()}>${thread && !draft ? 'Close' : 'Cancel'}</button>
      <button class="qz-btn is-main" ?disabled=${isSending || !draft.trim()} @click=${send}>${thread ? 'Reply' : 'Post'}</button>
    </div>
  </div>`;
}

function messageRow(comments: CommentsController, thread: Marker, message: Message): TemplateResult {
  const { id, creatorName, displayDateTime } = message;
  const { onEdit, file } = comments;
  const edit = (text?: string) => {
    // Called without text, this ends the rewriting; an empty string keeps the field open with
    // nothing in it.
    comments.onEdit = text === undefined ? undefined : { id: id ?? '', message: text };
    file.redraw();
  };
  // Enter submits, and the field that then leaves the page may submit again through its blur. The
  // handler clears `onEdit` before it waits for anything, so the second call finds no edit and
  // returns. Escape clears it in the same way, and the blur after it stores nothing.
  const submit = () => comments.editCommentSubmitHandler();
  const field = (text: string) =>
    html`<textarea class="qz-field design-text" aria-label="Edit comment" maxlength=${longestWords} .value=${live(text)} ${ref(takeFocus)}
      @input=${(event: Event) => edit(typed(event))} @blur=${submit}
      @keydown=${(event: KeyboardEvent) => (isSubmit(event) ? submit() : onEscape(event, edit))}></textarea>`;
  return html`<li>
    <div class="qz-line">
      ${authorOf(message)}<span class="qz-clip qz-grow"><b>${creatorName}</b> <small class="qz-quiet">${displayDateTime}</small></span>
      ${comments.isOwn(message) ? toolButton('Edit', 'pencil', () => edit(message.message)) : nothing}
      ${comments.mayDelete(message) ? toolButton('Delete', 'trash', () => comments.deleteCommentHandler(thread, message)) : nothing}
    </div>
    ${onEdit?.id === id ? field(onEdit.message) : html`<p>${message.message}</p>`}
  </li>`;
}

/** Enter sends; with Shift it begins a new line. */
function isSubmit(event: KeyboardEvent): boolean {
  const isMeant = event.key === 'Enter' && !event.shiftKey;
  // Otherwise the key would also put a line break into the text that is being sent.
  if (isMeant) event.preventDefault();
  return isMeant;
}
