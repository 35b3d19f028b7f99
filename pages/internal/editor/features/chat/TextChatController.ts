import './chat.css';
import { render } from 'lit';
import { QZ_ProjectManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { withOperations } from '#common/with-operations.ts';
import { MessageField } from '#subjects/mentions/MessageField.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { renderSoon } from '../../model/render-queue.ts';
import type { DockAgent } from '../../window/dock.ts';
import { agentOperations } from './agent.ts';
import { ChatState } from './ChatState.ts';
import { cardOperations } from './card.ts';
import { messageOperations } from './messages.ts';
import { Pointer, spotOf } from './Pointer.ts';
import { Toast } from './Toast.ts';
import { Typists } from './Typists.ts';
import { plainTextMessage } from './wording.ts';

/** The team chat of either editor. */
export class TextChatController extends withOperations(ChatState, messageOperations, agentOperations, cardOperations) implements DockAgent {
  readonly vekaDockClass = 'qzVekaTeamChatActive';
  readonly dockTitle = 'Team Chat';
  readonly dockIcon = 'messages';
  readonly card = Object.assign(document.createElement('div'), { id: 'qzVideoTextChatWrapper', className: 'chat-screen' });
  readonly list = Object.assign(document.createElement('div'), {
    id: 'qzVideoTextChatConversationPanel',
    className: 'qz-scroll chat-list',
  });
  readonly typists = new Typists(() => this.redraw());
  readonly pointer = new Pointer(this.editor, () => this.redraw());
  readonly box: MessageField = new MessageField({
    id: 'qzVideoTextChatPost',
    candidates: () => this.candidates,
    send: () => this.postChatHandler(),
    changed: () => {
      this.typists.sendTypingState(this.box.text !== '');
      this.redraw();
    },
    escape: () => (this.pointer.draggedPos ? this.pointer.hideAnnotationPointer() : focusCanvas(this.card)),
  });
  private readonly toast = new Toast();

  constructor(editor: EditorController) {
    super(editor);
    Object.assign(this.list, { role: 'log', ariaLabel: 'Messages', tabIndex: 0 });
    this.box.hint = qz_main.IDEAMODE ? 'Message the team, @ to mention someone' : 'Enter to send, Shift+Enter for new line';
    this.list.addEventListener('scroll', () => this.historyScrollHandler());
    new ResizeObserver(() => this.scroll.isAtEnd && this.list.scrollTo({ top: this.list.scrollHeight })).observe(this.list);
    qz_main.rtc?.events.addEventListener('presence', () => this.redraw(), { signal: editor.lifetime });
  }

  get isOpen(): boolean {
    return this.editor.dockAgent === this;
  }

  /** The number on the badges; empty while nothing is unread. */
  get unreadLabel(): string {
    const count = this.messageUnreadCount;
    if (count === 0) return '';
    return this.mentionUnread ? '@' : count > 99 ? '99+' : String(count);
  }

  openTextChatHandler(): void {
    const { editor } = this;
    this.box.keepAs(`chat_${editor.projectObj?.id}`);
    this.messageUnreadCount = 0;
    this.mentionUnread = false;
    this.screen = 'messages';
    this.toast.hide();
    editor.enterAgentMode(this);
    editor.view?.renderNow();
    void this.showUnsent();
    this.showMessages();
    this.ensureHistoryLoaded();
    this.showVekaTip();
  }

  closeTextChatHandler(): void {
    if (this.isOpen) this.editor.enterAgentMode(null);
  }

  toggleTextChatHandler(): void {
    if (this.isOpen) this.closeTextChatHandler();
    else this.openTextChatHandler();
  }

  exitChatMode(): void {
    closePopovers();
    this.pointer.hideAnnotationPointer();
    this.typists.sendTypingState(false);
    if (this.card.contains(document.activeElement)) focusCanvas(this.card);
  }

  toggleMembersScreen(): void {
    this.screen = this.screen === 'members' ? 'messages' : 'members';
    if (this.screen === 'messages') this.showMessages();
    else this.redraw();
  }

  toggleSnoozeModeHandler(): void {
    this.toggleSnoozeMode = !this.toggleSnoozeMode;
    this.toast.hide();
    this.redraw();
  }

  /** Shows a message at the edge of the window. A click opens the chat, unless there is an action. */
  showChatToast({ creator }: { creator: string | null }, senderName: string, body: string, onClick?: () => unknown): void {
    this.toast.show(creator ?? '', senderName, body, onClick ?? (() => this.openTextChatHandler()));
  }

  async sendInvite(userid: string): Promise<void> {
    const sent = () => display_ActionIndicator(`Chat invite has been sent to ${userid}`);
    const { projectObj } = this.editor;
    if (projectObj) await QZ_ProjectManager.sendInvite(QZ_UserSession.getUser(), projectObj, userid).then(sent, tellProblem);
  }

  /** Begins a comment with the text of a message, at its spot if that is on this page. */
  async addAsComment(item: QZ_VideoTextChatItem): Promise<void> {
    const { editor } = this;
    const comments = await editor.use('commentController');
    if (!comments || qz_main.SUGGESTMODE) return;
    const { x, y, width, height } = editor.areaAround(0);
    const spot = item.annotatePageId === editor.page?.eid ? spotOf(item) : undefined;
    comments.openCommentHandler();
    const draft = comments.placeMarker(spot ?? { x: Math.max(0, x + width / 3), y: Math.max(0, y + height / 3) });
    draft.message = `${draft.message} ${plainTextMessage(item.message, Number.POSITIVE_INFINITY)}`.trim();
  }

  redraw(): void {
    if (this.isOpen) renderSoon(this);
  }

  renderNow(): void {
    render(this.cardView(), this.card);
    render(this.listView(), this.list);
    if (this.scroll.isAtEnd) this.list.scrollTop = this.list.scrollHeight;
  }

  /** What the user reads stays where it is while `draw` puts messages above it. */
  keepingPlace(draw: () => void): void {
    const { list } = this;
    const first = list.querySelector('.chat-body');
    const before = first?.getBoundingClientRect().top ?? 0;
    draw();
    if (first?.isConnected && !this.scroll.isAtEnd) list.scrollTop += first.getBoundingClientRect().top - before;
  }

  /** A list that was out of sight has forgotten how far it was scrolled. */
  private showMessages(): void {
    this.renderNow();
    if (!this.scroll.isAtEnd) this.list.scrollTop = this.scroll.top;
    this.box.focus();
  }

  private historyScrollHandler(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.list;
    if (clientHeight === 0) return;
    this.scroll = { top: scrollTop, isAtEnd: scrollHeight - scrollTop - clientHeight < 40 };
    if (scrollTop <= 40) this.loadOlder();
  }
}

declare global {
  interface QZ_Main {
    textChatController?: TextChatController;
  }
}
