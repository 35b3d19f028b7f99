import type { Socket } from 'socket.io-client';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { AICreditsAnswer } from '#contract/ai/requests.ts';
import type { Edit, NumberedEdit, SavedPosition } from '#contract/rooms/edits.ts';
import type { ClientEvents, RoomMember, ServerEvents } from '#contract/rooms/room.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { Join, WaitingRequest } from '../generating/asking.ts';
import type { Reply } from '../generating/personas.ts';
import { OrderedList } from '../model/OrderedList.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { FetchedText } from './fetched-texts.ts';
import { OwnEdits } from './OwnEdits.ts';
import type { SharedPage } from './SharedPage.ts';
import type { SharedTree } from './SharedTree.ts';

/** The state that the topics of the room share, and other features read. */
export class RoomState {
  socket: Socket<ServerEvents, ClientEvents> | null = null;
  /** The address of the service that the socket belongs to. */
  address = '';
  /** Names this connection: a window that comes back from an outage takes a new one. */
  sessionID = guidGenerator();
  /** Live connections in the room. Nobody hears of a change while there is only this one; 0 while the service has not told. */
  sessionCount = 0;
  /** Every edit goes to the others at once. When false, a page that somebody changes is locked for the others until it is saved. */
  newRealtime = true;
  projectloaded = false;
  /** Somebody else has been here, or the service lacks work of an earlier window: from now on it gets every edit, before any saved text. */
  hadCompany = false;
  firstopen = false;
  /** What this window has announced while it was not in the room, the oldest first. What `isForNow` ends with the next outage. */
  unheard: { readonly cmd: string; readonly fields: object; readonly isForNow: boolean }[] = [];

  /** The connection was lost while the project was open. */
  socketDisconnected = false;
  /** The connection was lost because the machine is offline. */
  networkDisconnected = false;
  breakTimer = 0;
  banner: 'offline' | 'online' | null = null;
  /** The service refused the handshake. */
  authRejected = false;
  /** The service does not know the user any more, as after a new password on another computer. */
  isSignedOut = false;
  /** Why the user may not be in the room any more. */
  refusal = '';
  /** The state of the service's data, by its name, and whether that is another than when this window was last in the room. */
  dataName = '';
  isSetBack = false;
  /** The thing in the drawer that has what the service had as it was lost. */
  keptKnown = '';
  /** The service has let this window in, at least once. */
  wasIn = false;
  /** The sessions that this window had when it went offline, the oldest first. */
  readonly offlineSessionID: string[] = [];

  readonly memberCollection = new OrderedList<RoomMember>();
  /** Tells "presence" when somebody has come or gone. */
  readonly events = new EventTarget();
  /** The user name of each live connection, by the connection's name. */
  onlineSessions = new Map<string, string>();
  /** What co-editors are dragging or resizing, by the connection's name. Whoever rearranges the page leaves it to them. */
  readonly lockedComponents = new Map<string, readonly string[]>();
  /** What the AI was asked and has not answered yet, by its `reqid`. */
  readonly asked = new Map<string, WaitingRequest>();
  /** The functions that wait for what the service says of a persona or of a connected app, by the `reqid`. */
  readonly replies = new Map<string, (answer: Reply) => void>();
  /** Each of these functions adds what it knows to every request to the AI, in this order. */
  readonly joins: Join[] = [];
  /** The credits as the service last told them. */
  aiCredits: AICreditsAnswer | null = null;

  /** The service numbers the edits and keeps them until they are saved. Any other only passes them on. */
  isNumbered = false;
  /** True once this window has learnt what it has missed. */
  isInStep = false;
  /** Nobody there needs the whole of a long text whose patch is enough. */
  takePatches = false;
  /** The service takes what thousands of components come with packed. */
  unpacks = false;
  /** All windows there join by the same rule what several write at once. */
  mergesAlike = true;
  settleTimer = 0;
  readonly own = new OwnEdits(`${QZ_UserSession.getUser().username}/${qz_main.AUTOMATIONRUN ?? crypto.randomUUID()}`);
  /** The last edit that arrived in its turn. */
  arrived = 0;
  /** Edits that came before their turn, by their number. */
  readonly early = new Map<number, NumberedEdit>();
  /** Refused edits, which go back when all that has come before shows. */
  readonly refused: { readonly edit: Edit; readonly reason: string }[] = [];
  /** How many edits are still being written: those that come after them wait. */
  writing = 0;
  /** The last edit that the window shows, or is about to. */
  shown = 0;
  /** The last one that has come to its place. */
  drawn = 0;
  /** Those of others that have come there so lately that the user cannot have read them; the oldest first. */
  readonly unread = new Set<number>();
  /** Ends when all that has arrived is shown. */
  showing = Promise.resolve();
  /** What others have written up to this edit was compared with what this window has done since. */
  heard = 0;
  /** What the edits of this window that still waited have taken from a page when it was fetched. */
  readonly taken = new WeakMap<QZ_Page, readonly QZ_Component[]>();
  /** What this window has written in, on pages that are not at hand any more, as it was when they went. */
  readonly dropped = new Map<QZ_Page, readonly QZ_Component[]>();
  /** The texts of a page as it was fetched, in which these edits write. */
  readonly fetched = new WeakMap<QZ_Page, readonly FetchedText[]>();
  tree: SharedTree | null = null;
  /** Edits of the list of pages that have come since it was last asked for, until the answer is there. */
  sinceAsked: NumberedEdit[] | null = null;
  /** The last edit that the list of pages held when it was asked for. */
  askedAt = 0;
  readonly pages = new Map<QZ_Page, SharedPage>();
  /** What each page held when this window last saved it. */
  readonly saved = new Map<string, SavedPosition>();
  /** Pages with work that comes from elsewhere than the room: their next save takes the place of what the others have. */
  readonly replacing = new Set<string>();
  /** Pages that show while they are fetched anew, and whether they have to be fetched once more. */
  readonly renewing = new Map<QZ_Page, boolean>();
  /** Pages of which the service has an earlier state than they show, until they are fetched. */
  readonly setBack = new Set<QZ_Page>();
  /** Edits of pages that are being fetched. */
  readonly held = new Map<string, NumberedEdit[]>();

  constructor(readonly editor: EditorController) {}
}
