/*
 * Draws the comment side as lit templates. The methods are typed to run on the comment controller:
 * they read its draft, selection, tab and lists on each render, and their handlers write that
 * state and ask for a redraw or hand over to the posting and selecting operations. The comments of
 * the open tab are grouped into threads, and a thread draws its comments in turn. The one open
 * draft appears in the place its kind calls for: the visitors' box, the foot of a thread, the
 * comment being edited, or a box above the tabs.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { counted } from '#common/utils/amounts.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { checkBox, dropDown, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { tabs } from '#common/widgets/tabs.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { commentsOfProject } from '../count-comments.ts';
import type { CommentController } from './CommentController.ts';
import { CommentDraft, threadOf } from './CommentDraft.ts';

/**
 * The keys are the values that `setFilter` takes, and they also go into the heading of an empty
 * list: `unresolved` gives "No unresolved comments".
 */
const filters = { all: 'All comments', unresolved: 'Unresolved', resolved: 'Resolved' };

/** The right side in comment mode. */
export const commentPanelOperations = {
  panel(): unknown {
    const { lists, editor } = this;
    // Pairs the current value of a controller property with its writer, for the checkbox and the
    // tabs. The value is read while rendering, so a change shows only after the redraw that
    // `write` asks for.
    const field = <Name extends 'commentFilter' | 'showAllMarkers'>(name: Name) => ({
      value: this[name],
      write: (value: CommentController[Name]) => {
        this[name] = value;
        // Switching the markers on or off lets go of the selected comment; changing the tab keeps
        // it.
        if (name === 'showAllMarkers') this.selectedId = null;
        editor.redraw();
      },
    });
    // Undefined until the page's comments are loaded. Both that and 0 give the plain label "This
    // page", while 3 gives "This page (3)".
    const count = lists.commentCollection?.length;
    const total = commentsOfProject();
    return html`<section class="comment-panel" aria-label="Comments">
      <div class="qz-side-head"><h2 class="qz-heading qz-grow">Comments</h2>${toolButton('Close comments', 'x', () => editor.clearModes())}</div>
      <div class="qz-line comment-tools">
        ${dropDown('Filter', { value: lists.filter, write: (filter) => lists.setFilter(filter) }, filters, { id: 'qzFeedbackFilter' })}
        ${checkBox('Show all markers', field('showAllMarkers'))}
      </div>
      ${qz_main.PUBLIC ? html`<div class="comment-tools">${this.visitorBox()}</div>` : nothing}
      ${this.isReadByVisitors ? html`<p class="qz-quiet qz-line comment-readers">${icon('world')}Visitors of the public link read along.</p>` : nothing}
      ${this.strayDraft()}
      ${tabs('Comments of', field('commentFilter'), { page: count ? `This page (${count})` : 'This page', allpages: total ? `All pages (${total})` : 'All pages' }, this.list())}
    </section>`;
  },

  /** A visitor comments on the page as a whole. */
  visitorBox(): unknown {
    const { draft, editor } = this;
    const begin = () => {
      // Goes through `beginDraft`, so that words left behind earlier are in the box again. The
      // undefined place is what makes this a comment on the whole page.
      this.draft = this.beginDraft(new CommentDraft('new', editor.page?.eid ?? '', undefined));
      editor.redraw();
    };
    // A reply or an edit is drawn elsewhere, so the button stays here while one is open.
    return draft?.kind === 'new'
      ? this.composer(draft)
      : html`<button class="qz-btn" @click=${begin}>${icon('plus')}Add a comment</button>`;
  },

  /** The comments of the open tab. */
  get listed(): QZ_Feedback[] | undefined {
    // Undefined means not loaded, which `list` must tell apart from an empty array: the first
    // shows a skeleton or the problem, the second the empty state.
    return this.commentFilter === 'allpages' ? this.lists.allCommentCollection : this.lists.commentCollection;
  },

  /** A reply or an edit stays in sight when its comment does not: on another page, filtered out, or deleted by somebody else. */
  strayDraft(): unknown {
    const { draft } = this;
    // A new comment has no `comment` and is never stray. While the tab is still loading, `listed`
    // is undefined and the box does show, so what is being typed stays on screen until its thread
    // can hold it.
    if (!draft?.comment || this.listed?.some(({ id }) => id === draft.comment?.id)) return nothing;
    return html`<div class="comment-thread is-selected is-stray">
      <p class="qz-quiet qz-clip">${draft.kind === 'reply' ? 'Reply to' : 'Editing'} “${draft.comment.message}”</p>
      ${this.composer(draft)}
    </div>`;
  },

  list(): unknown {
    const { lists, listed: comments } = this;
    const isAll = this.commentFilter === 'allpages';
    const again = html`<button class="qz-btn" @click=${() => lists.refresh()}>Try again</button>`;
    // The problem takes over only when there is nothing to show. Comments that are already loaded
    // stay in view even if `problem` is set.
    if (!comments && lists.problem)
      return emptyState('Comments could not be loaded', { icon: 'alert-circle', text: lists.problem, actions: again });
    if (!comments) return html`<div class="comment-list">${skeleton()}</div>`;
    if (comments.length === 0) {
      // Given only without a filter, because an empty filtered list does not mean that nobody has
      // commented. Visitors have a button of their own above the tabs.
      const text = lists.filter === 'all' && !qz_main.PUBLIC ? 'Click on the page to comment, or drag to point at something.' : undefined;
      // Zero in the tab of all pages, where a button leading to that same tab would be of no use.
      const others = isAll ? 0 : commentsOfProject();
      const showAll = () => {
        this.commentFilter = 'allpages';
        this.editor.redraw();
      };
      const actions = others
        ? html`<button class="qz-btn" @click=${showAll}>${counted(others, 'comment')} on other pages</button>`
        : undefined;
      return emptyState(lists.filter === 'all' ? 'No comments yet' : `No ${lists.filter} comments`, {
        icon: 'message-circle',
        text,
        actions,
      });
    }
    const loadCommentsOnScroll = ({ currentTarget }: Event) => {
      const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
      // Asks for more from 200 pixels before the end: with a height of 1700 and a view of 600,
      // from a scroll position of 900 on. Scroll events go on below that point, so `loadMore` can
      // be called several times in a row.
      if (isAll && scrollTop + clientHeight >= scrollHeight - 200) void lists.loadMore();
    };
    // A Map keeps the order in which its keys were first set, so threads stand in the order of
    // their first listed comment. Comments with the thread keys a, b, a become a with the first
    // and third, then b with the second.
    const threads = new Map<string, QZ_Feedback[]>();
    for (const comment of comments) threads.set(threadOf(comment), [...(threads.get(threadOf(comment)) ?? []), comment]);
    // Threads are keyed by id, so when their order changes lit moves the elements of a thread,
    // with a composer that is open in it, instead of filling them with another thread.
    return html`<div class="qz-scroll comment-list" @scroll=${loadCommentsOnScroll}>
      ${repeat(
        threads,
        ([id]) => id,
        ([id, thread]) => this.thread(id, thread, isAll),
      )}
      ${isAll && lists.listAllCommentsLoading && !lists.loadedAllComments ? skeleton(1) : nothing}
    </div>`;
  },

  thread(id: string, comments: QZ_Feedback[], namesPage: boolean): unknown {
    // Never empty, since `list` makes a thread only when it has a comment to put in. This first
    // one stands for the whole thread: its page name, its resolved state, and the target of Reply
    // and Resolve.
    const [first] = comments as [QZ_Feedback];
    const reply = this.draft?.kind === 'reply' && this.draft.thread === id ? this.draft : undefined;
    // Any comment of the thread will do, a reply included; `item` marks which one it is.
    const isSelected = comments.some((comment) => comment.id === this.selectedId);
    const pageName = QZ_PagePool.getPage(first.pageid ?? '')?.pageName ?? 'Deleted page';
    const resolve = html`<button class="qz-btn is-plain" @click=${() => this.commentResolveUpdate(first)}>
      ${icon(first.resolved ? 'restore' : 'circle-check')}${first.resolved ? 'Reopen' : 'Resolve'}
    </button>`;
    const actions = html`<div class="qz-line">
      <button class="qz-btn is-plain" @click=${() => this.toggleDraft('reply', first)}>${icon('corner-down-right')}Reply</button>
      ${qz_main.PUBLIC ? nothing : resolve}
    </div>`;
    // `Boolean` turns a missing value into "false", so the attribute always holds one of two
    // words. An open reply takes the place of the buttons.
    return html`<article class="comment-thread ${isSelected ? 'is-selected' : ''}" data-resolved=${Boolean(first.resolved)}>
      ${namesPage ? html`<p class="qz-quiet qz-clip">${pageName}</p>` : nothing}
      ${comments.map((comment) => this.item(comment))}${reply ? this.composer(reply) : actions}
    </article>`;
  },

  item(comment: QZ_Feedback): unknown {
    const { id, creator, creatorNameStr, createDatePast, createDateStr, canDelete, resolved, reply } = comment;
    // While a comment is edited, the composer stands in for both its text and its attachment.
    const edit = this.draft?.kind === 'edit' && this.draft.id === id ? this.draft : undefined;
    // Edit is offered to the comment's creator only. Delete needs no test here, because the button
    // that opens this menu is drawn only with `canDelete`; without that, the creator gets no Edit
    // either.
    const menu = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        QZ_UserSession.isUser(creator) && { label: 'Edit', icon: 'pencil', run: () => this.toggleDraft('edit', comment) },
        { label: 'Delete', icon: 'trash', danger: true, run: () => this.deleteCommentHandler(comment) },
      ]);
    // A click on a link or button inside the comment does its own work and must not select or let
    // go of the comment as well.
    const click = ({ target }: Event) => (target as Element).closest('a, button') || this.commentItemClick(comment);
    // Enter counts only when the comment itself has the focus. Keys bubble, so one pressed in the
    // composer or on a button inside arrives here too.
    const useKey = ({ key, target, currentTarget }: KeyboardEvent) =>
      key === 'Enter' && target === currentTarget && this.commentItemClick(comment);
    // `scrollToItem` finds a comment by this class and `data-id`; change them together.
    return html`<div class="comment" data-id=${id ?? ''} tabindex="0" aria-current=${id === this.selectedId} @click=${click} @keydown=${useKey}>
      ${creatorAvatar(comment)}
      <header>
        <b>${creatorNameStr}</b><time class="qz-quiet qz-grow" title=${createDateStr ?? ''}>${createDatePast}</time>
        ${resolved && !reply ? html`<span class="qz-tag">${icon('check')}Resolved</span>` : nothing}
        ${canDelete ? html`<button class="qz-tool is-small" aria-label="Comment actions" aria-haspopup="menu" @click=${menu}>${icon('dots')}</button>` : nothing}
      </header>
      ${edit ? this.composer(edit) : html`<p>${unsafeHTML(comment.messageStr)}</p>${this.attachment(comment)}`}
    </div>`;
  },

  attachment(comment: QZ_Feedback): unknown {
    const { attached, thumbnailURL } = comment;
    if (!attached) return nothing;
    // `attached` holds either the word "suggest" or a file extension. The posting code stores a
    // file whose extension is "suggest" as "bin", so the two can't be confused.
    const isSuggestion = attached === 'suggest';
    const open = () => (isSuggestion ? this.openSuggestHandler(comment) : this.openAttachmentHandler(comment));
    // The extension is stored in lower case, so the pattern needs no other. A "pdf" gets no
    // picture, just the label "attachment.pdf".
    const picture = /^(suggest|png|jpe?g|gif|webp)$/.test(attached) ? html`<img src=${thumbnailURL} alt="" loading="lazy" />` : nothing;
    return html`<button class="comment-attachment" @click=${open}>
      ${picture}<span>${icon(isSuggestion ? 'layers-difference' : 'download')}${isSuggestion ? 'Compare suggested design' : `attachment.${attached}`}</span>
    </button>`;
  },
} satisfies ThisType<CommentController>;

/**
 * Without a `creator` the name serves as the id, and no picture address is made.
 */
export const creatorAvatar = ({ creator, creatorName }: QZ_Feedback): unknown =>
  avatar({ id: creator ?? creatorName ?? '', name: creatorName ?? '', picture: creator ? avatarURL(creator, 32) : undefined });
