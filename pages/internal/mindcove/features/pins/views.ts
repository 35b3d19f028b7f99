/*
 * Builds the lit templates for the dialog of a pin and for the list of all threads. A dialog is
 * put together from a head, the list of entries and a control for writing; which of them appear
 * depends on the entries, the user's rights and the state that the dialog carries between redraws.
 * Buttons call the controller's operations for writing, and those redraw once they are done, so
 * the views read the pin afresh instead of keeping a copy.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { dropDown, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { assetPath } from '#contract/artwork.ts';
import type { PinEntry } from '#contract/records/PinEntry.ts';
import { svgAddress } from '#editor/components/base/svg-file.ts';
import { MediaPin } from '#editor/components/pins/MediaPin.ts';
import type { Pin } from '#editor/components/pins/Pin.ts';
import type { QZ_ReactionComp } from '#editor/components/pins/QZ_ReactionComp.ts';
import { ThreadPin } from '#editor/components/pins/ThreadPin.ts';
import { decorateMentions } from '#subjects/mentions/mentions.ts';
import type { PinController } from './PinController.ts';
import type { PinDialog } from './PinState.ts';
import { formatTimeAgo, pinAuthorName, resolvedText } from './wording.ts';

/**
 * Each name is both a file name and a label: 'red-heart' leads to red-heart.svg and is read out as
 * "red heart". A name added here needs a picture of the same name.
 */
const usualReactions = [
  'thumbs-up',
  'thumbs-down',
  'red-heart',
  'party-popper',
  'fire',
  'star',
  'clapping-hands',
  'light-bulb',
  'thinking-face',
  'eyes',
  'check-mark-button',
  'red-question-mark',
];

/**
 * The keys are the values that the controller's filter takes, and they also appear in the text for
 * an empty list.
 */
const filters = { all: 'All comments', unresolved: 'Unresolved', resolved: 'Resolved' };

/** The views of a pin's dialog, and the list of all threads. */
export const pinViewOperations = {
  threadView(pin: ThreadPin, dialog: PinDialog): unknown {
    const { entries, resolved } = pin;
    const { box, recorder } = dialog;
    // A thread without entries has nothing to resolve, so it gets neither of the two buttons.
    const canResolve = this.canWrite && entries.length > 0;
    const resolve = html`<button class="qz-btn is-plain" aria-pressed=${resolved} title=${resolved ? 'Reopen this comment' : 'Mark as resolved'} @click=${() => this.resolve(pin, !resolved)}>
      ${icon('circle-check')}${resolved ? 'Resolved' : 'Resolve'}
    </button>`;
    // A recorder takes the place of the entries and the composer for as long as the dialog has
    // one.
    if (recorder) return [this.head(pin), recorder.element];
    if (pin instanceof MediaPin && entries.length === 0)
      return [this.head(pin), html`<p class="qz-quiet pin-empty">Nothing is recorded here yet.</p>`];
    const reopen = html`<button class="qz-btn is-plain" @click=${() => this.resolve(pin, false)}>Reopen</button>`;
    // The box belongs to the dialog and is used again at each redraw, so its hint has to follow
    // the number of entries.
    box.hint = entries.length > 0 ? 'Reply, @ to mention' : 'Add a comment, @ to mention';
    // Send is disabled for blank text by the same test with which postComment drops it.
    const composer = html`<div class="qz-composer pin-composer">
      ${box.element}<button class="qz-btn is-main" aria-label="Send" ?disabled=${!box.text.trim()} @click=${() => this.postComment()}>${icon('arrow-up')}</button>
    </div>`;
    return [
      this.head(pin, canResolve ? resolve : nothing),
      resolved
        ? html`<p class="pin-resolved"><span class="qz-grow">${resolvedText(pin)}</span>${doubt(dialog, pin.resolution)}${canResolve ? reopen : nothing}</p>`
        : nothing,
      this.entryList(pin, dialog, 'No comments yet.'),
      this.canWrite ? composer : nothing,
    ];
  },

  reactionView(pin: QZ_ReactionComp, dialog: PinDialog): unknown {
    const { EDITOR } = this.editor;
    if (dialog.isPicking) return [this.head(pin), this.reactionPicker(pin)];
    // addReactionHandler decides by the same entries, so the label says what a press will do.
    const isPresent = pin.ownEntries.length > 0;
    const toggle = html`<button class="qz-btn is-large pin-react" aria-pressed=${isPresent} @click=${() => this.addReactionHandler(pin)}>
      <img src=${pin.picture} alt="" />${isPresent ? 'Remove my reaction' : 'Add my reaction'}
    </button>`;
    return [
      this.head(pin, EDITOR ? toolButton('Change picture', 'mood-smile', () => this.showReactionPicker(true)) : nothing),
      this.entryList(pin, dialog, 'Nobody has reacted yet.'),
      this.canWrite ? toggle : nothing,
    ];
  },

  reactionPicker(pin: QZ_ReactionComp): unknown {
    const choice = (name: string) => {
      // This path is what the pin stores and what the pressed state is compared with. The address
      // made from it serves only to show the picture.
      const path = assetPath('illustrations', 'emoji', `${name}.svg`);
      return html`<button class="qz-tool" aria-label=${name.replaceAll('-', ' ')} aria-pressed=${path === pin.reactionType} @click=${() => this.changeReaction(pin, path)}>
        <img src=${svgAddress(path)} alt="" />
      </button>`;
    };
    // The button is taken from the event in the parameter, before the await, because the browser
    // clears currentTarget once the event has been dispatched.
    const more = async ({ currentTarget }: Event) =>
      (await this.editor.use('artworkController'))?.pick(
        currentTarget as HTMLElement,
        'illustrations',
        (path) => this.changeReaction(pin, path),
        pin.reactionType,
      );
    return html`<div class="pin-choices">${usualReactions.map(choice)}</div>
      <button class="qz-btn pin-react" aria-haspopup="dialog" @click=${more}>More pictures</button>`;
  },

  head(pin: Pin, tools: unknown = nothing): unknown {
    // Zero is turned into nothing below, so a new pin shows no count.
    const { length } = pin.entries;
    return html`<header class="pin-head">
      <h2 class="qz-heading qz-clip">${pin.kindTitle}</h2>
      <span class="qz-count qz-grow">${length || nothing}</span>${tools}
      ${this.editor.isEditing ? toolButton('Delete pin', 'trash', () => this.deletePin(pin)) : nothing}
      ${toolButton('Close', 'x', () => void this.leaveDialog())}
    </header>`;
  },

  entryList(pin: Pin, dialog: PinDialog, emptyText: string): unknown {
    const { entries } = pin;
    if (entries.length === 0) return html`<p class="qz-quiet pin-empty">${emptyText}</p>`;
    // Compared by identity below, so it has to be the very object that stands in the entries. For
    // pins without media it is undefined and matches none of them.
    const recording = pin instanceof MediaPin ? pin.getMediaComment() : undefined;
    const { mayManage } = this.editor.rights;
    const { candidates } = this;
    const item = (entry: PinEntry) => {
      // The recording gets no delete button, not even for those who manage the board. Other
      // entries can be deleted by a manager or by their own author, if the user can write at all.
      const canDelete = entry !== recording && this.canWrite && (mayManage || QZ_UserSession.isUser(String(entry.username)));
      const label = pin.list === 'comments' ? 'Delete comment' : 'Remove reaction';
      return html`<li class="pin-entry" data-id=${entry.id}>
        ${byLine(entry, [
          doubt(dialog, entry),
          canDelete
            ? html`<button class="qz-tool is-small" aria-label=${label} @click=${() => this.deleteEntries(pin, [entry])}>${icon('trash')}</button>`
            : nothing,
        ])}
        ${entry === recording ? (dialog.player?.element ?? html`<p class="qz-quiet">This link does not share recordings.</p>`) : nothing}
        ${entry.message ? html`<p class="message-text">${decorateMentions(String(entry.message), candidates)}</p>` : nothing}
      </li>`;
    };
    // Keyed by id, so that lit keeps the element of an entry, such as one with a player in it,
    // when another entry is removed. The ids must differ within a pin.
    return html`<div class="qz-scroll pin-entries"><ul>${repeat(entries, ({ id }) => id, item)}</ul></div>`;
  },

  /** The threads of the board, the one that was last written in first. */
  allComments(): unknown {
    const { filter, editor } = this;
    // New entries are appended, so the last one is the latest. A missing or unreadable date counts
    // as 0 and puts the thread at the end; NaN would upset the sorting.
    const lastOf = (pin: Pin) => Date.parse(pin.entries.at(-1)?.createDate ?? '') || 0;
    // Threads without entries are left out here, and the row relies on that when it takes the
    // first entry.
    const threads = this.pins.filter((pin) => pin instanceof ThreadPin).filter(({ entries }) => entries.length > 0);
    // For 'resolved' the right side is true and for 'unresolved' it is false, so one comparison
    // serves both.
    const shown = threads.filter(({ resolved }) => filter === 'all' || resolved === (filter === 'resolved'));
    const write = (filter: keyof typeof filters) => {
      this.filter = filter;
      editor.redraw();
    };
    const row = (pin: ThreadPin) => {
      const [first, ...replies] = pin.entries as [PinEntry, ...PinEntry[]];
      // A recording is posted with an empty message, so its kind and length stand in for the
      // words.
      const text = first.duration ? `${pin.kindTitle} · ${formatMediaTime(first.duration)}` : first.message;
      return html`<button class="pin-entry pin-thread" aria-current=${pin === this.currentComp} @click=${() => this.openThread(pin.cid)}>
        ${byLine(first, [pin.resolved ? html`<span class="qz-tag">Resolved</span>` : nothing, pin.hasUnread() ? html`<span class="qz-tag">New</span>` : nothing])}
        <span class="message-text">${text}</span>
        ${replies.length > 0 ? html`<span class="qz-quiet">${replies.length} ${replies.length > 1 ? 'replies' : 'reply'}</span>` : nothing}
      </button>`;
    };
    if (threads.length === 0)
      return emptyState('No comments yet', {
        icon: 'message-circle',
        text: editor.EDITOR ? 'Press C to pin one to the board.' : undefined,
      });
    // The sort works in place, which is harmless to the controller's pins because the filter made
    // a new array. The empty text cannot appear under 'all', since a board without threads has
    // returned above.
    return html`<div class="pin-filter">${dropDown('Filter', { value: filter, write }, filters)}</div>
      <div class="qz-scroll pin-threads">
        ${shown.length > 0 ? shown.sort((one, other) => lastOf(other) - lastOf(one)).map(row) : html`<p class="qz-quiet pin-empty">No ${filter} comments</p>`}
      </div>`;
  },
} satisfies ThisType<PinController>;

/**
 * Marks an entry, or the resolution of a thread, whose id is in the dialog's forged list.
 * checkAuthors fills that list later and redraws, so the tag may appear a moment after the entry.
 */
function doubt({ forged }: PinDialog, { id }: Pick<PinEntry, 'id'>): unknown {
  const reason = 'The service has no record of who did this. It may come from another board, or have been changed.';
  return forged.includes(id) ? html`<span class="qz-tag" title=${reason}>Unconfirmed</span>` : nothing;
}

/**
 * Shared by the entries of a dialog and the rows of the list; whatever is passed as the end
 * follows the time.
 */
function byLine(entry: PinEntry, end: unknown): unknown {
  const id = String(entry.username ?? '');
  return html`<span class="pin-by">
    ${avatar({ id, name: pinAuthorName(entry), picture: avatarURL(id, 52) })}<b class="qz-clip">${pinAuthorName(entry)}</b>
    <time class="qz-quiet qz-grow">${formatTimeAgo(entry.createDate)}</time>${end}
  </span>`;
}
