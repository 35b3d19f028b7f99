import { isWatching } from '#editor/window/presenting.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addPageLayer } from '../../canvas/view/page-layer.ts';
import type { PersonNotice } from './chip.ts';
import type { SharedView } from './views.ts';

/** A co-editor's pointer; its place is in page units. */
export interface RemoteCursor {
  left: number;
  top: number;
  name: string;
  clientid: string;
  readonly color: string;
  /** The cursor has left the board, or has been still for long. */
  gone: boolean;
  readonly element: HTMLElement;
  /** Hides it, or ends its line of chat. */
  timer: number;
}

/** The state that the topics of the cursor controller share. */
export class CursorState {
  readonly layer: HTMLElement;

  /** The other users' cursors by their session. */
  readonly remoteCursors = new Map<string, RemoteCursor>();
  displayCursors = true;
  /** The meeting identity of the member who speaks. */
  speakingClient: string | null = null;
  /** The page that the shown cursors point at. */
  pageId: string | undefined;

  /** The last position of the user's pointer over the board. */
  lastPagePoint: ScreenPoint | undefined;
  pointerInside = false;
  /** In milliseconds. */
  readonly sendInterval = 33;
  lastSendAt = Number.NEGATIVE_INFINITY;
  sendTimer = 0;
  /** Runs while the pointer is in a frame on the board; an opaque one does not tell where. */
  frameBeat: { readonly end: AbortController; isOpaque: boolean } | null = null;

  pendingLocate: { readonly reqid: string; readonly timer: number } | null = null;
  readonly locateTimeout = 4000;
  summonBackView: SharedView | undefined;

  shownChip: PersonNotice | null = null;
  chipTimer = 0;
  chipArmedAt = 0;

  chatOpen = false;
  readonly chatMaxLength = 80;
  readonly chatBox = Object.assign(document.createElement('div'), { id: 'qzCursorChatBox', className: 'cursor-chat', hidden: true });
  chatTimer = 0;

  constructor(readonly editor: EditorController) {
    this.layer = addPageLayer(editor, 'cursors');
    this.pageId = editor.page?.eid;
    this.lastPagePoint = editor.currentMousePosition;
  }

  /** Somebody else presents, and this window follows. */
  get isFollower(): boolean {
    return isWatching();
  }
}
