/*
 * Joins the shared cursor state with the operations for sending, showing, shared views, the chip
 * and chat in one class, so that they reach each other through `this`. Construction starts
 * tracking the local pointer. Changes from other windows enter through `receive`, which picks a
 * handler by type, page and whether this window follows a presenter.
 */
import './cursors.css';
import { withOperations } from '#common/with-operations.ts';
import { userOf } from '#contract/rooms/room.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { CursorState } from './CursorState.ts';
import { chatOperations } from './chat.ts';
import { chipOperations } from './chip.ts';
import type { Pointing } from './feature.ts';
import { sendingOperations } from './sending.ts';
import { pilotMark, showingOperations } from './showing.ts';
import { sharedViewOperations } from './views.ts';

/** `qz_main.cursorController`. Each topic is one file beside this. */
export class CursorController extends withOperations(
  CursorState,
  sendingOperations,
  showingOperations,
  sharedViewOperations,
  chipOperations,
  chatOperations,
) {
  constructor(editor: EditorController) {
    super(editor);
    this.followPointer();
    // `rtc` is read once here, so it must be set before construction; otherwise no presence
    // listener is attached.
    qz_main.rtc?.events.addEventListener('presence', () => this.hideLeft(), { signal: editor.lifetime });
  }

  /** Asking for a view and its answer cross pages; the rest is about the page on the screen. */
  receive({ changeobj: change, pageid, sessionID }: Pointing, connection: string): void {
    // Two cursors may come from one window.
    const isPilot = 'isPilot' in change && change.isPilot === true;
    // The mark gives the assistant's cursor a key of its own, so a `hideCursor` with `isPilot`
    // leaves the person's cursor alone.
    const from = { sessionID: isPilot ? sessionID + pilotMark : sessionID, sender: userOf(connection) };
    // The locate types must be tested before the page. After them, even a `showCursor` from
    // another page hides its sender's cursor here.
    if (change.type === 'locateCursor') this.locateRequestHandler(change, from);
    else if (change.type === 'locatedCursor') void this.locateReplyHandler(change, from);
    else if (change.type === 'hideCursor' || pageid !== this.editor.page?.eid) this.hideCursor(from);
    else if (change.type === 'showCursor' && (change.isPresenter || !this.isFollower)) this.showCursor({ ...change, ...from });
    else if (change.type === 'chatCursor' && (change.isPresenter || !this.isFollower)) this.chatReceiveHandler(change, from);
  }
}

declare global {
  interface QZ_Main {
    cursorController?: CursorController;
  }
}
