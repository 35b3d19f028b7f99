/*
 * Draws the cursors of the other sessions as elements in one layer and keeps them in
 * `remoteCursors`, one entry per session. A position record creates the entry at first sight and
 * later moves the same element, then starts the idle timer anew. Hiding keeps both entry and
 * element, so the next record brings the cursor back. Chat lines, the page and the layer are state
 * of the controller that these operations are mixed into, reached through `this`.
 */
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { peerColor } from '#common/widgets/avatar.ts';
import { pageTranslation } from '../../canvas/view/page-layer.ts';
import type { CursorController } from './CursorController.ts';
import type { RemoteCursor } from './CursorState.ts';

/** The sender of a record. */
export interface Sender {
  readonly sessionID: string;
  readonly sender?: string;
}

type Position = Sender & { left: number; top: number; firstName: string; clientid: string; inFrame?: boolean };

/** Ends the name of the session whose assistant a cursor belongs to. */
export const pilotMark = '~pilot';

/**
 * In milliseconds: a cursor that gets no record for ten seconds is hidden.
 */
const idleTime = 10_000;

/** The cursors of the others. They lie on the page, so scrolling moves them by itself, and a move only writes one style. */
export const showingOperations = {
  showCursor({ sessionID, sender, left, top, firstName: name, clientid, inFrame = false }: Position): RemoteCursor | undefined {
    if (!this.displayCursors) return undefined;
    // Name and colour are set here, when the session is first seen. Without a `sender`, the
    // session id is the key of the colour.
    const cursor = this.remoteCursors.get(sessionID) ?? this.addCursor(sessionID, sender || sessionID, name, clientid);
    Object.assign(cursor, { left, top, clientid, gone: false });
    cursor.element.style.translate = pageTranslation(left, top);
    cursor.element.hidden = inFrame;
    qz_main.minimapController?.cursorMoved(sessionID);
    // A chatting cursor gets no new timer. One armed before the chat may still fire, but
    // `hideCursor` then returns without doing anything.
    if (!isChatting(cursor)) this.armIdleHide(sessionID, cursor);
    return cursor;
  },

  addCursor(sessionID: string, key: string, name: string, clientid: string): RemoteCursor {
    const element = Object.assign(document.createElement('div'), { id: `qzCursor_${sessionID}`, className: 'qz-cursor' });
    const cursor = { left: 0, top: 0, name, clientid, color: this.colorFor(key), gone: false, element, timer: 0 };
    element.dataset.clientid = clientid;
    element.style.setProperty('--peer', cursor.color);
    element.classList.toggle('is-speaking', clientid === this.speakingClient);
    render(html`${icon('pointer-filled')}<span>${name}<span class="qzCursorChatMsg" role="status"></span></span>`, element);
    this.layer.append(element);
    this.remoteCursors.set(sessionID, cursor);
    return cursor;
  },

  armIdleHide(sessionID: string, cursor: RemoteCursor): void {
    // Clearing first leaves one timer per cursor. Otherwise the timer of an earlier move would
    // hide a cursor that is still moving.
    clearTimeout(cursor.timer);
    cursor.timer = window.setTimeout(() => this.hideCursor({ sessionID }), idleTime);
  },

  /** Hides a cursor, which a record or the name of a connection tells. One with a line of chat stays until that ends. */
  hideCursor(sender: Sender | string): void {
    // The name of a connection begins with the session id: 'ab#--__--#x' gives 'ab'.
    const sessionID = typeof sender === 'string' ? (sender.split('#--__--#')[0] ?? '') : sender.sessionID;
    const cursor = this.remoteCursors.get(sessionID);
    if (!cursor || isChatting(cursor)) return;
    // `hidden` is also set for a cursor inside a frame, so `gone` is what marks one that was
    // really put away.
    cursor.gone = cursor.element.hidden = true;
    qz_main.minimapController?.hideCursor(sessionID);
  },

  hideAllCursor(): void {
    for (const [sessionID, cursor] of this.remoteCursors) {
      // The line is emptied first, because `hideCursor` passes over a cursor that is still
      // chatting.
      this.showLine(cursor, '');
      this.hideCursor({ sessionID });
    }
  },

  hideLeft(): void {
    const present = [...(qz_main.rtc?.onlineSessions.keys() ?? [])];
    for (const sessionID of this.remoteCursors.keys()) {
      // An assistant's cursor stays as long as the session of its user: 'ab~pilot' looks for a
      // name that starts with 'ab#'. The '#' keeps 'ab' from matching 'abc#…'. Without a
      // connection the list is empty, and no session counts as present.
      if (!present.some((name) => name.startsWith(`${sessionID.replace(pilotMark, '')}#`))) this.hideCursor({ sessionID });
    }
  },

  followPage(): void {
    if (this.pageId === this.editor.page?.eid) return;
    this.pageId = this.editor.page?.eid;
    this.hideAllCursor();
    if (this.pointerInside) this.queueSend();
  },

  toggleCursors(): void {
    this.displayCursors = !this.displayCursors;
    if (!this.displayCursors) this.hideAllCursor();
  },

  setSpeaking(clientid: string | null): void {
    // Kept for `addCursor` too, so that a cursor which appears while its user is speaking is
    // marked from the start.
    this.speakingClient = clientid;
    for (const cursor of this.remoteCursors.values()) cursor.element.classList.toggle('is-speaking', cursor.clientid === clientid);
  },

  colorFor: peerColor,
} satisfies ThisType<CursorController>;

const isChatting = ({ element }: RemoteCursor) => element.classList.contains('qzCursorChatting');
