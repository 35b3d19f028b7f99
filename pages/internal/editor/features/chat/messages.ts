import { dropWork, leaveWork, takeWork } from '#common/kept/typing.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { markupOf } from '#contract/markup.ts';
import type { ChatHistory, ChatMessage } from '#contract/rooms/chat.ts';
import { findMentions } from '#subjects/mentions/mentions.ts';
import type { TextChatController } from './TextChatController.ts';
import { messageOf, plainTextMessage } from './wording.ts';

const unsentMessages = 'unsent messages';

/** Messages go out, come in, and are fetched from the history. */
export const messageOperations = {
  async postChatHandler(): Promise<void> {
    const { text } = this.box;
    const message = messageOf(text);
    if (!message) return;
    const spot = this.pointer.draggedPos;
    const item = Object.assign(this.itemFor(message), {
      ...(spot && { isAnnotate: true, pos: `${spot.x},${spot.y}` }),
      ...(qz_main.IDEAMODE && { mentions: findMentions(text, this.members) }),
    });
    this.box.text = '';
    this.pointer.hideAnnotationPointer();
    this.scroll.isAtEnd = true;
    this.updateMessage(item);
    const veka = this.forVeka(item, text);
    if (veka) this.askedVeka.set(item.id, veka);
    const delivery = this.deliver(item);
    this.typists.sendTypingState(false);
    await delivery;
  },

  /** Says something for the user that they have not typed here: without links and mentions. False when the service has not taken it. */
  async postPlain(text: string): Promise<boolean> {
    const item = this.itemFor(markupOf(text));
    this.updateMessage(item);
    await this.deliver(item);
    return !this.failures.has(item.id);
  },

  itemFor(message: string): QZ_VideoTextChatItem {
    const { username: creator, firstName: creatorFirstName } = QZ_UserSession.getUser();
    return Object.assign(new QZ_VideoTextChatItem(), {
      id: guidGenerator(),
      message,
      creator,
      creatorFirstName,
      imageUrl: avatarURL(creator, 24),
      createDate: new Date(),
      annotatePageId: this.editor.page?.eid,
    });
  },

  /** A message that the service has not taken says so, and can be sent again. */
  async deliver(item: QZ_VideoTextChatItem): Promise<void> {
    this.failures.delete(item.id);
    this.redraw();
    const failure = await qz_main.rtc?.deliver('textmsg', {
      ...item,
      createDate: item.createDate?.toISOString(),
      veka: this.askedVeka.get(item.id),
    });
    if (failure) this.failures.set(item.id, failure);
    this.keepUnsent();
    this.redraw();
  },

  /** The next window has them, too. */
  keepUnsent(): void {
    const unsent = this.textChatCollection.filter(({ id }) => this.failures.has(id));
    dropWork(unsentMessages);
    if (unsent.length > 0) void leaveWork(unsentMessages, unsent);
  },

  async showUnsent(): Promise<void> {
    for (const message of (await takeWork<ChatMessage[]>(unsentMessages)) ?? []) {
      if (this.textChatCollection.some(({ id }) => id === message.id)) continue;
      this.failures.set(message.id, 'The window had closed.');
      this.updateMessage(itemOf(message));
    }
    this.keepUnsent();
  },

  updateMessage(item: QZ_VideoTextChatItem): void {
    item.isCreator = QZ_UserSession.isUser(item.creator);
    this.textChatCollection.push(item);
    if (!item.isCreator && !this.isOpen) {
      this.messageUnreadCount++;
      this.mentionUnread ||= mentionsMe(item);
      this.editor.redraw();
    }
    this.typists.receiveTypingState({ creator: item.creator ?? '' });
    this.pointer.hideAnnotationPointer(true);
    this.redraw();
  },

  /** One of the user's own comes back as the service has kept it. */
  receiveMessage(message: ChatMessage): void {
    const item = itemOf(message);
    const known = this.textChatCollection.find(({ id }) => id === item.id);
    if (!known) {
      this.updateMessage(item);
      this.notifyIncomingMessage(item);
    } else if (known.isCreator) {
      known.createDate = item.createDate;
      this.redraw();
    }
  },

  notifyIncomingMessage(item: QZ_VideoTextChatItem): void {
    const body = plainTextMessage(item.message);
    if (this.toggleSnoozeMode || item.isCreator || this.isOpen || !body) return;
    const name = `${item.creatorFirstName || item.creator}${mentionsMe(item) ? ' mentioned you' : ''}`;
    this.showChatToast(item, name, body);
    if (!document.hasFocus()) void qz_main.rtc?.showNotification(item.creator ?? '', name, body, () => this.openTextChatHandler());
  },

  ensureHistoryLoaded(): void {
    if (this.history !== 'unasked') return;
    this.history = 'asked';
    qz_main.rtc?.sendChatMsg('teamchathistory', {});
  },

  /** The window has come into the room: what was said while it was away is fetched, and what could not go out does now. */
  catchUp(): void {
    if (this.history !== 'unasked') qz_main.rtc?.sendChatMsg('teamchathistory', {});
    for (const item of this.textChatCollection) if (this.failures.has(item.id)) void this.deliver(item);
  },

  /** The service answers nothing when it fails, so after a while one may ask again. */
  loadOlder(): void {
    if (!this.historyHasOlder || !this.historyCursor || Date.now() - this.olderAskedAt < 8000) return;
    this.olderAskedAt = Date.now();
    qz_main.rtc?.sendChatMsg('teamchathistory', { before: this.historyCursor });
  },

  receiveHistory({ before, messages, cursor, hasOlder }: ChatHistory): void {
    // A service that only passes messages on brings the requests of others.
    if (!Array.isArray(messages) || (before && before !== this.historyCursor)) return;
    const page = messages.map(itemOf);
    const known = this.textChatCollection;
    const isIn = (list: QZ_VideoTextChatItem[], item: QZ_VideoTextChatItem) => list.some(({ id }) => id === item.id);
    const missed = this.history === 'loaded' && !before ? page.filter((item) => !isIn(known, item)) : [];
    if (missed.length < page.length && this.history === 'loaded' && !before) {
      for (const item of missed) this.updateMessage(item);
      return;
    }
    // What does not join on to the newest page comes again by scrolling.
    const isKept = (item: QZ_VideoTextChatItem) =>
      before || this.failures.has(item.id) || Number(item.createDate) >= Number(page.at(-1)?.createDate ?? 0);
    const rest = known.filter((item) => !isIn(page, item) && isKept(item));
    this.textChatCollection = [];
    for (const item of page) missed.includes(item) ? this.updateMessage(item) : this.textChatCollection.push(item);
    this.textChatCollection.push(...rest);
    this.history = 'loaded';
    this.historyCursor = cursor;
    this.historyHasOlder = hasOlder;
    this.olderAskedAt = Number.NEGATIVE_INFINITY;
    this.keepingPlace(() => this.renderNow());
  },
} satisfies ThisType<TextChatController>;

function itemOf(message: ChatMessage): QZ_VideoTextChatItem {
  const item = new QZ_VideoTextChatItem().cast(message as never);
  return Object.assign(item, { isCreator: QZ_UserSession.isUser(item.creator) });
}

const mentionsMe = ({ mentions }: QZ_VideoTextChatItem) => Array.isArray(mentions) && mentions.some(QZ_UserSession.isUser);
