/*
 * Handles both ends of cursor chat. Locally, `openChat` puts an input into the shared `chatBox`,
 * the key handler sends or closes, and after sending the same box shows the plain text until its
 * timer ends. Remotely, `chatReceiveHandler` draws the cursor first and then puts the line beside
 * it. `chatOpen` means that the user is typing, not that the box is visible.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { ctrl } from '#common/utils/platform.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { cutText } from '#contract/cut-text.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { CursorController } from './CursorController.ts';
import type { RemoteCursor } from './CursorState.ts';
import type { Sender } from './showing.ts';

const idleTime = 15_000;
/**
 * Sender and receiver both work this out from the cut text: 'Hello' stays 4000 + 60 * 5 = 4300 ms,
 * and a full 80 characters 8800 ms.
 */
const chatDuration = (text: string) => 4000 + 60 * text.length;

/** A short line that the user types at the pointer, and the others see beside the cursor. */
export const chatOperations = {
  /** False when it cannot open here. */
  openChat(): boolean {
    const isAside = qz_main.PUBLIC || qz_main.RENDER || qz_main.SUGGESTMODE || this.isFollower;
    if (this.chatOpen || isAside || !this.displayCursors || !qz_main.rtc?.isShared || !this.lastPagePoint) return false;
    const { chatBox, chatMaxLength: maxLength } = this;
    const input = Object.assign(document.createElement('input'), {
      id: 'qzCursorChatInput',
      ariaLabel: 'Cursor chat',
      placeholder: 'Say something',
      maxLength,
    });
    input.onkeydown = (event) => this.chatKeyHandler(event, input.value);
    input.onkeyup = (event) => event.stopPropagation();
    input.oninput = () => this.closeChatAfter(idleTime);
    // Sending and closing clear `chatOpen` before the input loses focus, so this blur does not
    // hide a line that was just sent.
    input.onblur = () => this.chatOpen && this.closeChat();
    chatBox.style.setProperty('--peer', this.colorFor(QZ_UserSession.getUser().username));
    chatBox.replaceChildren(input);
    chatBox.hidden = false;
    document.body.append(chatBox);
    this.chatOpen = true;
    // The box must be visible by now, because `placeChatBox` skips a hidden one.
    this.placeChatBox();
    input.focus({ preventScroll: true });
    this.closeChatAfter(idleTime);
    return true;
  },

  /** Opens the chat at the pointer. A button calls this, so it says why nothing opens. */
  askForChat(): void {
    if (this.openChat()) return;
    if (!qz_main.rtc?.isShared) display_ActionIndicator('Nobody else is here to read it');
    else display_ActionIndicator(this.displayCursors ? `Point at the page and press ${ctrl('/')}` : 'Show cursors first');
  },

  // Keys typed here do not bubble on to listeners further up. Enter on blank text keeps the input
  // open and restarts the idle time.
  chatKeyHandler(event: KeyboardEvent, value: string): void {
    event.stopPropagation();
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    const text = cutText(value.trim(), this.chatMaxLength);
    if (event.key === 'Escape') this.closeChat();
    else if (text) this.sendChat(text);
    else this.closeChatAfter(idleTime);
  },

  sendChat(text: string): void {
    const place = this.lastCanvasPoint;
    if (!place) return;
    this.send({ type: 'chatCursor', ...this.identity(), text, ...place, isPresenter: this.isPresenter });
    // Typing ends before the text replaces the input; otherwise removing the focused input could
    // close the box through its blur handler.
    this.endTyping();
    this.chatBox.textContent = text;
    this.closeChatAfter(chatDuration(text));
  },

  endTyping(): void {
    this.chatOpen = false;
    if (this.chatBox.contains(document.activeElement)) focusCanvas(this.chatBox);
  },

  closeChat(): void {
    clearTimeout(this.chatTimer);
    this.endTyping();
    this.chatBox.hidden = true;
  },

  // One timer serves typing and the sent line, so each call replaces the earlier deadline.
  closeChatAfter(time: number): void {
    clearTimeout(this.chatTimer);
    this.chatTimer = window.setTimeout(() => this.closeChat(), time);
  },

  placeChatBox(): void {
    const { chatBox, lastPagePoint: at } = this;
    // The percentages refer to the box itself, so `min` keeps it inside the right and bottom
    // edges: with the pointer at 790 in an 800 px window, a 100 px box lands at 700, not 804.
    if (at && !chatBox.hidden) chatBox.style.translate = `min(${at.clientX + 14}px, 100vw - 100%) min(${at.clientY + 18}px, 100vh - 100%)`;
  },

  /** This window ends the line, so that it does not stay when its sender has gone. */
  chatReceiveHandler(record: Change<'chatCursor'>, from: Sender): void {
    // Without a text, or when `showCursor` returns no cursor, nothing is shown.
    const cursor = typeof record.text === 'string' && this.showCursor({ ...record, ...from });
    if (!cursor) return;
    const text = cutText(record.text, this.chatMaxLength);
    this.showLine(cursor, text);
    // `cursor.timer` is shared with the idle hiding. `showLine` has cleared the old one, so the
    // cursor cannot vanish while its line shows; when the line ends, the idle countdown starts
    // afresh.
    cursor.timer = window.setTimeout(() => {
      this.showLine(cursor, '');
      this.armIdleHide(from.sessionID, cursor);
    }, chatDuration(text));
  },

  showLine({ element, timer }: RemoteCursor, text: string): void {
    clearTimeout(timer);
    element.classList.toggle('qzCursorChatting', text !== '');
    element.querySelector('.qzCursorChatMsg')?.replaceChildren(text);
  },
} satisfies ThisType<CursorController>;
