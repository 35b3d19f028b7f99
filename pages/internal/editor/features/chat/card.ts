/*
 * Draws the chat's card in the dock as lit templates, from state on the controller that these
 * operations reach through `this`. The card places the list element, the composer and one line for
 * Veka's status or those who type, and shows the members in place of the messages when `screen`
 * says so. The rows are built apart from it, by `listView`, which hands each message to
 * `messageRow` together with the one before.
 */
import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { pickEmoji } from '#common/widgets/emoji/pick-emoji.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { skeleton } from '#common/widgets/progress.ts';
import type { RoomMember } from '#contract/rooms/room.ts';
import type { Candidate } from '#subjects/mentions/mentions.ts';
import { dockHead } from '../../window/dock.ts';
import { listedMembers } from '../../window/member-list.ts';
import { spotOf } from './Pointer.ts';
import type { TextChatController } from './TextChatController.ts';
import { answerView, dateLabel, messageView, timeLabel } from './wording.ts';

/** The card of the chat in the dock. */
export const cardOperations = {
  // The messages screen is hidden, not removed, while the members show, so the list element and
  // the composer stay in the page. Veka's status comes before the typists on their shared line:
  // with both present, only the status is read.
  cardView(): unknown {
    const members = listedMembers(this.editor);
    const showsMembers = this.screen === 'members';
    const snooze = `Turn ${this.toggleSnoozeMode ? 'off' : 'on'} Do-not-Disturb`;
    const tools = html`<button id="qzMembersOnlineLabel" class="qz-btn is-plain" @click=${() => this.toggleMembersScreen()}>
          ${showsMembers ? 'Show messages' : html`<i class="message-online"></i>${members.filter(({ online }) => online).length} online`}
        </button>
        <button id="qzSnoozeToggleBtn" class="qz-tool" aria-label=${snooze} aria-pressed=${this.toggleSnoozeMode} @click=${() => this.toggleSnoozeModeHandler()}>
          ${icon(this.toggleSnoozeMode ? 'bell-off' : 'bell')}
        </button>`;
    return html`${dockHead(this.editor, this, tools)}
      ${qz_main.videoChatController?.callScreen() ?? nothing}
      ${showsMembers ? html`<ul id="qzChatMembersList" class="qz-scroll chat-members">${repeat(members, ({ id }) => id, this.memberRow.bind(this))}</ul>` : nothing}
      <div id="qzChatMessagesScreen" class="chat-screen" ?hidden=${showsMembers}>
        ${this.list}
        <p id="qzTeamChatTypingRow" class="qz-quiet qz-clip chat-typing" role="status">${this.agentStatus || this.typists.text}</p>
        ${this.composer()}
      </div>`;
  },

  listView(): unknown {
    const { textChatCollection: items, candidates } = this;
    // While the history is still to come and the room has `isNumbered`, a skeleton stands in for
    // it. Without `isNumbered` nothing is waited for, and an empty chat says so at once.
    if (items.length === 0 && this.history !== 'loaded' && qz_main.rtc?.isNumbered) return skeleton();
    if (items.length === 0)
      return emptyState('No messages yet', { icon: 'messages', text: 'Everybody in this project can read what you write here.' });
    // `guard` compares entries by identity, so the tokens go in as one string: a new array with
    // the same tokens leaves the rows alone.
    const tokens = candidates.map(({ token }) => token).join();
    const row = (item: QZ_VideoTextChatItem, index: number) => {
      const previous = items[index - 1];
      // A row is drawn again only when one of these changes. `receiveMessage` sets `createDate` on
      // the same item, so the item alone would not tell. The day of the month is there for the
      // label: a row drawn as "Today" on the 5th becomes "Yesterday" with the first render on the
      // 6th.
      const state = [item, item.createDate, previous, tokens, this.failures.get(item.id), new Date().getDate()];
      return guard(state, () => this.messageRow(item, previous, candidates));
    };
    return repeat(items, ({ id }) => id, row);
  },

  messageRow(item: QZ_VideoTextChatItem, previous: QZ_VideoTextChatItem | undefined, candidates: Candidate[]): unknown {
    const { id, creator, creatorFirstName, createDate, isCreator, message } = item;
    const day = dateLabel(createDate, previous?.createDate);
    const name = creatorFirstName || creator || '';
    const fullName = qz_main.rtc?.memberCollection.data.find(({ userid }) => userid === creator)?.uname ?? name;
    const failure = this.failures.get(id);
    const time = html`<time class="qz-quiet">${timeLabel(createDate)}</time>`;
    // A run of messages by one person on one day has a single header. If Grace writes at 10:00 and
    // 10:05, the second has an empty day label and the same creator, so it gets no avatar or name,
    // and its time moves to the hover line.
    const showUsername = day || previous?.creator !== creator;
    // Hears clicks from the whole body, which is why the "Click to show" button has no handler of
    // its own. A click in a link stops here and only follows the link.
    const show = ({ target }: Event) => (target as Element).closest('a') || this.pointer.showAnnotateForChat(item);
    const asComment =
      this.editor.hasFeature('commentController') && toolButton('Add as comment', 'message-circle', () => this.addAsComment(item));
    return html`${day ? html`<p class="chat-day">${day}</p>` : nothing}
      <article class="chat-message ${showUsername ? 'is-first' : ''}" data-chatid=${id ?? ''}>
        ${showUsername ? html`${item.halvoro ? html`<span class="qz-avatar chat-veka" role="img" aria-label="Veka">${icon('sparkles')}</span>` : avatar({ id: creator ?? '', name: fullName, picture: avatarURL(creator, 24) })}<header><b class="qz-clip">${isCreator ? 'You' : name}</b>${time}</header>` : nothing}
        <div class="chat-body" @click=${show}>
          ${item.halvoro ? html`<div class="message-text">${answerView(item)}</div>` : html`<p class="message-text">${messageView(message, candidates)}</p>`}
          ${item.components?.map(({ cid, label }) => html`<button class="qz-jump" @click=${() => this.goToComponent(cid)}>${icon('frame')}<span class="qz-clip qz-grow">${label}</span>${icon('arrow-up-right')}</button>`)}
          ${spotOf(item) ? html`<button class="qz-btn chat-spot">${icon('arrow-up-right')}Click to show</button>` : nothing}
        </div>
        ${failure ? html`<p class="chat-failure" role="alert">Not sent. ${failure} <button @click=${() => this.deliver(item)}>Try again</button></p>` : nothing}
        ${showUsername && !asComment ? nothing : html`<div class="chat-hover">${showUsername ? nothing : time}${asComment || nothing}</div>`}
      </article>`;
  },

  goToComponent(cid: string): void {
    const component = this.editor.getComponentByCId(cid);
    if (component) this.editor.scrollToComponent(component);
    else display_ActionIndicator('This is no longer on the page.');
  },

  // Being in the meeting is told before being online, and the user's own row has no invitation.
  memberRow({ userid, name, uname, online, profileImage }: RoomMember): unknown {
    const invite = html`<button class="qz-btn" aria-label="Invite ${uname}" @click=${() => this.sendInvite(userid)}>Invite</button>`;
    return html`<li class=${online ? 'is-online' : ''}>
      ${avatar({ id: userid, name: uname, picture: profileImage })}
      <div><span class="qz-clip">${name}</span><span class="qz-quiet"><i class="message-online"></i>${qz_main.videoChatController?.isInMeeting(userid) ? 'In the meeting' : online ? 'Online' : 'Offline'}</span></div>
      ${QZ_UserSession.isUser(userid) ? nothing : invite}
    </li>`;
  },

  composer(): unknown {
    const { box, pointer } = this;
    // A click can also come from the keyboard, where nothing can be dragged, so it aims at the
    // selection. Dragging starts earlier, on `pointerdown`.
    const point = () => {
      pointer.aimAtSelection();
      box.focus();
    };
    // The focus moves first: posting empties the box, which disables the button just pressed, and
    // the user can type on.
    const send = () => {
      box.focus();
      return this.postChatHandler();
    };
    return html`<div class="qz-composer chat-composer">
      ${box.element}
      <div class="qz-line">
        ${toolButton('Emoji', 'mood-smile', ({ currentTarget }) => pickEmoji(currentTarget as HTMLElement, (emoji) => box.insert(emoji)))}
        <button
          id="qzVideoTextChatAnnotateBtn"
          class="qz-tool"
          aria-label="Drag onto the page to point at something"
          aria-pressed=${Boolean(pointer.draggedPos)}
          @pointerdown=${(press: PointerEvent) => pointer.aim(press, () => box.focus())}
          @click=${point}
        >
          ${icon('arrow-up-right')}
        </button>
        <span class="qz-grow"></span>
        <button id="qzVideoTextChatPostBtn" class="qz-btn is-main" aria-label="Send" ?disabled=${!box.text.trim()} @click=${send}>${icon('arrow-up')}</button>
      </div>
    </div>`;
  },
} satisfies ThisType<TextChatController>;
