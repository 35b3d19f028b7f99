/*
 * Draws the comments of an item as a Lit template, newest state in and user actions out. Nothing
 * is stored here: the form and the delete buttons hand a comment to the caller's `talk`, and the
 * list changes once the caller draws it again with other comments. A style supplies the ids of new
 * comments and the wording of their dates.
 */
import { html, nothing } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { Comment } from '#contract/powerups/planning.ts';
import { projectMembers, signedInMember } from '../base/project.ts';
import { autoLinkUrls } from '../links.ts';
import { formatDay } from './days.ts';
import { assigneeAvatar } from './item-parts.ts';

/** How the comments of a kind are named and dated. */
export interface CommentStyle {
  newId(): string;
  /**
   * Gets undefined for a comment without a time, so it must cope with that; the default style then
   * gives an empty text.
   */
  when(createdAt: string | undefined): string;
}

const dated: CommentStyle = { newId: () => guidGenerator(), when: (createdAt) => formatDay(createdAt, 'MMM d, p') };

/** What the user does to the comments of an item. */
export interface Talk {
  add(comment: Comment): void;
  remove(comment: Comment): void;
}

/** The comments of an item. With `talk` the user adds some, and deletes their own. */
export function itemComments(comments: readonly Comment[], talk?: Talk, style = dated): unknown {
  // A read-only list without comments shows no heading either, while with `talk` the form must
  // appear even for an empty list.
  if (!talk && comments.length === 0) return nothing;
  const user = signedInMember();
  const members = projectMembers();
  const entry = (comment: Comment) => {
    const { author = 'User', authorEmail, text, createdAt } = comment;
    const removal = html`<button class="qz-tool is-small" aria-label="Delete comment" @click=${() => talk?.remove(comment)}>${icon('trash')}</button>`;
    return html`<li>
      ${assigneeAvatar({ name: author, email: authorEmail }, members)}
      <div class="qz-grow"><b>${author}</b> <small class="qz-quiet">${style.when(createdAt)}</small>
        <p>${unsafeHTML(autoLinkUrls(text))}</p></div>
      ${talk && authorEmail === user.email ? removal : nothing}
    </li>`;
  };
  const add = (event: Event) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    const field = (event.currentTarget as HTMLElement).querySelector('input') as HTMLInputElement;
    const text = field.value.trim();
    // The time is kept in UTC, and the default style turns it into the reader's local time when it
    // is drawn.
    const signed = { author: user.name || 'User', authorEmail: user.email, createdAt: new Date().toISOString() };
    if (text) talk?.add({ id: style.newId(), text, ...signed });
    // The template binds no value to the input, so drawing again would leave the typed text
    // standing. Blank input is cleared too, though it adds nothing.
    field.value = '';
  };
  const form = html`<form class="qz-line" @submit=${add}>
    <span class="qz-field qz-grow"><input aria-label="Comment" placeholder="Write a comment" /></span><button class="qz-btn">Add</button>
  </form>`;
  return html`<section class="item-comments"><h3 class="qz-heading">Comments</h3><ul>${comments.map(entry)}</ul>${talk ? form : nothing}</section>`;
}
