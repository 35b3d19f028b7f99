import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { debuglog, isDeepStrictEqual } from 'node:util';
import { Server, type Socket } from 'socket.io';
import { cutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Edit, SavedPosition } from '#contract/rooms/edits.ts';
import {
  type ClientEvents,
  type JoinedRight,
  type JoinReply,
  joinString,
  largestMessage,
  type MessageReply,
  type RoomMessage,
  type ServerEvents,
  userOf,
} from '#contract/rooms/room.ts';
import { singleMoves } from '#contract/rooms/single-moves.ts';
import { withoutWhole } from '#contract/rooms/without-whole.ts';
import { count, text } from '#contract/shapes.ts';
import { Caller } from '../base/Caller.ts';
import { iceServers } from '../base/ice-servers.ts';
import { checkShape } from '../base/rights.ts';
import { InTurn, limitMembers, limitStrangers } from '../base/sockets.ts';
import { tellInvited, whoIsInvited } from '../notices/let-join.ts';
import { isDiskFull, Later, NotSignedIn, Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { keepKnown, reachesRole, seesMembers } from '../store/members.ts';
import { feedback, generation, Ratings } from '../store/Ratings.ts';
import { askWindow } from './ask-window.ts';
import { Beginnings } from './Beginnings.ts';
import { checkWriter } from './commands.ts';
import { isWithoutWhole } from './EditLog.ts';
import { changingRights, guardRights } from './rights-guard.ts';
import { unpacked } from './unpacked.ts';
import { Visitors } from './Visitors.ts';

export interface RoomConnection {
  caller: Caller;
  /** Empty until it has joined the room of a project. */
  projectId: string;
  /** What the user can do there, as the window knows it. */
  right: JoinedRight;
  sessionID: string;
  /** The window, as it signs its edits. Empty until it has asked for what it missed. */
  writer: string;
  /** Whether it will ask. Older versions do not. */
  willCatchUp: boolean;
  /** Whether a patch that suffices is enough for it. Older versions pass over a change without its text, and would save the page without it. */
  takesPatches: boolean;
  /** Its `mergeRule`; nothing for the oldest versions. */
  mergesBy: unknown;
}

export type RoomSocket = Socket<ClientEvents, ServerEvents, object, RoomConnection>;

/** How many windows of one user can be connected at a time. */
const mostConnections = 200;
const checkTime = 10_000;
/** Nobody waits longer for a window that hangs, or does not know the question. One that has heard it may be on a slow computer. */
const longestSilence = 4000;

/** The sockets of the windows that have a project open, a room for each project. */
export class Rooms {
  private readonly server: Server<ClientEvents, ServerEvents, object, RoomConnection>;
  readonly visitors: Visitors;
  private readonly beginnings = new Beginnings();
  private readonly timer: NodeJS.Timeout;

  /** `isAllowed` says whether a page of this origin may connect. */
  constructor(
    readonly service: Service,
    http: HttpServer,
    isAllowed: (request: IncomingMessage) => Promise<boolean>,
  ) {
    this.server = new Server(http, {
      transports: ['websocket'],
      serveClient: false,
      wsEngine: InTurn,
      maxHttpBufferSize: largestMessage,
      allowRequest: (request, answer) => void isAllowed(request).then((isKnown) => answer(null, isKnown)),
    });
    guardRights(service.database);
    limitStrangers(this.server);
    limitMembers(this.server, service);
    this.server.use((socket, next) => next(this.admit(socket)));
    this.server.on('connection', (socket) => this.listen(socket));
    this.visitors = new Visitors(service, this.server as unknown as Server);
    this.timer = setInterval(() => this.checkRights(), checkTime);
  }

  close(): void {
    clearInterval(this.timer);
    this.server.disconnectSockets(true);
    this.server.engine.close();
  }

  /** The windows in all rooms. */
  get joined(): RoomSocket[] {
    return [...this.server.sockets.sockets.values()].filter(({ data }) => data.projectId);
  }

  /** Sends a message to the others in the sender's room, or to the windows of one user there. */
  relay(socket: RoomSocket, message: RoomMessage, username?: string): void {
    const { projectId } = socket.data;
    // An edit of thousands of things would be written out for nobody.
    if (!this.socketsOf(projectId).some((other) => other !== socket)) return;
    const isMeant = (other: RoomSocket) => other !== socket && other.data.caller.user.username === username;
    const others = username === undefined ? [socket.to(roomOf(projectId))] : this.socketsOf(projectId).filter(isMeant);
    for (const other of others) other.emit('updatemsg', nameOf(socket), message);
  }

  /** Sends a message of the service's own to everybody in a project's room. */
  tell<Message extends Pick<RoomMessage, 'cmd'>>(projectId: string, message: Message): void {
    this.server.to(roomOf(projectId)).emit('updatemsg', '', { ...message, sessionID: '' });
  }

  /** Sends a message of the service's own to one window alone. */
  answer<Message extends Pick<RoomMessage, 'cmd'>>(socket: RoomSocket, message: Message): void {
    socket.emit('updatemsg', '', { ...message, sessionID: '' });
  }

  /** Tells one window that something is stored: by then it would outlive a power cut. */
  confirm<Message extends Pick<RoomMessage, 'cmd'>>(socket: RoomSocket, message: Message): void {
    this.service.database.persist().then(
      () => this.answer(socket, message),
      (error) => this.answer(socket, { ...message, error: sentenceOf(error) }),
    );
  }

  /** Numbers an edit and sends it to the others. */
  edit(socket: RoomSocket, edit: Edit & RoomMessage): MessageReply {
    const change = edit.cmd === 'changesync' ? edit.changeobj : undefined;
    const short = change && withoutWhole(change);
    const { edits, gate, folder } = this.service;
    const kept = short ? ({ ...edit, changeobj: short } as typeof edit) : edit;
    const numbered = edits.append(socket.data.projectId, kept, (size) => gate.keepRoomForEdit(folder, socket.data.caller, size));
    if (!numbered) return {};
    const spelledOut = change && (short ? [change] : singleMoves(change));
    if (spelledOut) this.relaySpelledOut(socket, numbered as typeof numbered & RoomMessage, spelledOut, short !== undefined);
    else this.relay(socket, numbered as typeof numbered & RoomMessage);
    return { seq: numbered.seq };
  }

  /**
   * Windows of older versions know only single moves or whole texts. One that has come since the sender was told that nobody needs the text
   * connects anew, and takes its pages with all that is in them.
   */
  private relaySpelledOut(socket: RoomSocket, message: RoomMessage, changes: readonly Change[], isShort: boolean): void {
    const isLost = isShort && changes.some((change) => !('propValue' in change));
    for (const other of this.socketsOf(socket.data.projectId)) {
      if (other === socket) continue;
      const isKnown = isShort ? takesPatches(other) : other.data.willCatchUp;
      const messages = isKnown ? [message] : changes.map((changeobj) => ({ ...message, changeobj }));
      if (isLost && !isKnown) other.conn.close();
      else for (const each of messages) other.emit('updatemsg', nameOf(socket), each);
    }
  }

  /** Stores the text of a page, or with an empty `document` of the project, in step with the edits. False when it is out of date. */
  save(caller: Caller, projectId: string, document: string, position: SavedPosition | undefined, write: () => void): boolean {
    if (position) checkWriter(caller, position.writer);
    // A window that has yet to ask for what it missed counts too, though it may be the one that saves.
    const misses = ({ data }: RoomSocket) => (data.writer ? data.writer !== position?.writer : !data.willCatchUp);
    const isAlone = !this.socketsOf(projectId).some(misses);
    const saved = this.service.edits.save(projectId, document, position, isAlone, write);
    if (typeof saved === 'object') this.tell(projectId, saved);
    if (saved) this.visitors.tellSaved(projectId, { cmd: 'savePage', eid: document });
    return saved !== false;
  }

  /** Has the windows that edit a project store all that is being done there: what is made of it next, such as a copy, then has that. */
  async finishWork(projectId: string): Promise<void> {
    await finish(
      this.socketsOf(projectId).filter(({ data }) => data.right.role !== 'Reviewer'),
      true,
    );
  }

  /**
   * The one way to change who may do what, or to take away what people work on: the windows that lose a right finish first, and learn of
   * it at once. `change` only writes to the database, as it may run twice; `andFiles` runs once, and belongs to it.
   */
  async changeRights<Result>(change: () => Result, andFiles?: () => void): Promise<Result> {
    await finish(this.losingBy(change), false);
    const invited = whoIsInvited(this.service);
    const result = changingRights(this.service.database, () => {
      const changed = change();
      andFiles?.();
      return changed;
    });
    this.beginnings.forget((user, projectId) => !this.service.projects.find(user, projectId));
    this.checkRights();
    // An invitation ends with the right of whoever has sent it, and waits while what it leads to lies in the trash.
    tellInvited(this.service, invited);
    return result;
  }

  /** The windows that may do less after a change, which is taken back. */
  private losingBy(change: () => unknown): RoomSocket[] {
    let losing: RoomSocket[] = [];
    const tried = new Error();
    try {
      changingRights(this.service.database, () => {
        change();
        losing = this.joined.filter(({ data }) => isLess(this.rightNow(data), data.right));
        throw tried;
      });
    } catch (error) {
      if (error !== tried) throw error;
    }
    return losing;
  }

  /** A window is about to open the project as it is now. */
  begin({ user }: Caller, { id, sharePerm }: ProjectRecord): void {
    if (sharePerm?.canPreviewRevision === false) this.beginnings.note(user, id, this.service.edits.last(id));
  }

  /** Whether the user may have the edits since this one: they hold every earlier state. */
  private mayKnow(caller: Caller, project: ProjectRecord, seq: number): boolean {
    this.begin(caller, project);
    return project.sharePerm?.canPreviewRevision !== false || this.beginnings.isBefore(caller.user, project.id, seq);
  }

  private admit(socket: RoomSocket): Error | undefined {
    const credentials = socket.handshake.auth;
    if (!credentials.username || !credentials.password) return new Error('auth_required');
    try {
      const caller = Caller.find(this.service, credentials);
      if (!caller) return new Error('auth_invalid');
      const isSame = ({ data }: { data: RoomConnection }) => data.caller.user.username === caller.user.username;
      if ([...this.server.sockets.sockets.values()].filter(isSame).length >= mostConnections) return new Error('rate_limited');
      socket.data = {
        caller,
        projectId: '',
        right: { role: 'Reviewer' },
        sessionID: '',
        writer: '',
        willCatchUp: false,
        takesPatches: credentials.takesPatches === true,
        mergesBy: credentials.mergesBy,
      };
      return undefined;
    } catch {
      return new Error('auth_error');
    }
  }

  private listen(socket: RoomSocket): void {
    socket.emit('dataname', this.service.edits.dataName);
    // Each request that waits hears of the end of the connection.
    socket.setMaxListeners(0);
    socket.on('adduser', (name, answer) => {
      socket.data.willCatchUp = typeof answer === 'function';
      void reply(answer, () => this.join(socket, checkShape(text, name)));
    });
    socket.on('sendmsg', (message, answer) => {
      const tell = (said: MessageReply) => 'refused' in said && this.refuse(socket, message, said.refused);
      return reply(answer ?? tell, () => this.take(socket, message), socket);
    });
    socket.on('missededits', (seq, writer, answer) =>
      reply(answer, () => {
        const { caller, projectId } = socket.data;
        const project = caller.project(projectId);
        checkWriter(caller, writer);
        socket.data.writer = writer;
        const edits = this.mayKnow(caller, project, checkShape(count, seq)) ? this.service.edits.after(projectId, seq) : undefined;
        const isKnown = socket.data.takesPatches || !edits?.some(isWithoutWhole);
        return { seq: this.service.edits.last(projectId), edits: isKnown ? edits : undefined };
      }),
    );
    socket.on('hasedit', (edit, answer) =>
      reply(answer, () => {
        const { caller, projectId } = socket.data;
        return this.service.edits.hasOfWindow(caller.project(projectId).id, checkShape(cutEdit, edit));
      }),
    );
    socket.on('timesync', (answer) => reply(answer, () => Date.now()));
    socket.on('iceservers', (answer) =>
      reply(answer, () => {
        const { caller, projectId } = socket.data;
        caller.project(projectId);
        return iceServers(caller.user);
      }),
    );
    socket.on('qz-ai-mindcove-feedback', (given) =>
      reply(undefined, () => this.service.use(Ratings).take(socket, checkShape(feedback, given))),
    );
    socket.on('qz-ai-mindcove-gen', (given) =>
      reply(undefined, () => this.service.use(Ratings).note(socket, checkShape(generation, given))),
    );
    socket.on('disconnect', () => this.tellPresence(socket.data.projectId));
  }

  private join(socket: RoomSocket, name: string): JoinReply {
    const { caller } = socket.data;
    const [sessionID = ''] = name.split('#--__--#');
    const projectId = name.slice(name.lastIndexOf('/') + 1);
    const username = userOf(name);
    if (!sessionID || name !== joinString(sessionID, username, projectId) || !caller.isCalled(username))
      throw new Refusal('You can only join as yourself.');
    const right = this.rightOf(caller, projectId);
    const { projectId: before } = socket.data;
    if (before && before !== projectId) {
      void socket.leave(roomOf(before));
      this.tellPresence(before);
    }
    Object.assign(socket.data, { sessionID, projectId, right });
    void socket.join(roomOf(projectId));
    this.tellPresence(projectId);
    return right;
  }

  private take(socket: RoomSocket, sent: RoomMessage): MessageReply {
    const { caller, projectId, sessionID } = socket.data;
    const command = this.service.registry.commands.get(sent?.cmd);
    if (!command) throw new Refusal('The service does not know this message.');
    if (!Caller.find(this.service, caller.credentials)) throw new NotSignedIn();
    caller.project(projectId, command.role, { needs: command.needs });
    const given = unpacked(sent, (size) => {
      caller.project(projectId, 'Editor');
      this.service.gate.admitPacked(caller, size);
    });
    checkShape(command.shape, given);
    const { username, firstName, lastName } = caller.user;
    if ('sender' in given && !caller.isCalled(String(given.sender))) throw new Refusal('You can only write as yourself.');
    // The user may have been given another name since the window opened.
    const names = {
      ...('sender' in given && { sender: username }),
      ...('senderName' in given && { senderName: `${firstName} ${lastName}` }),
    };
    const message = { ...given, sessionID, ...names };
    return command.take(this, socket, message) ?? {};
  }

  /** Tells a window that waits for an answer alone, and not for whether its message is taken, why none will come. */
  private refuse(socket: RoomSocket, given: RoomMessage, error: string): void {
    const { cmd, data } = Object(given);
    const { reqid } = Object(data);
    const refuse = this.service.registry.commands.get(cmd)?.refuse;
    if (refuse) refuse(socket, given, error);
    else if (reqid !== undefined) this.answer(socket, { cmd, reqid, error });
    else debug('%s was refused: %s', cmd, error);
  }

  /** Tells all in a room who is there, and who could be. */
  tellPresence(projectId: string): void {
    const sockets = this.socketsOf(projectId);
    const records = sockets.map(({ data }) => this.service.projects.find(data.caller.user, projectId));
    if (!records[0]) return;
    const members = new Map(this.service.projects.listMembers(projectId).map((member) => [member.userid, member]));
    // The members of a workspace need not be members of its projects.
    for (const [index, { data }] of sockets.entries()) {
      const { username, firstName, lastName } = data.caller.user;
      const type = records[index]?.permissionType ?? 'Reviewer';
      if (!members.has(username)) members.set(username, { id: username, userid: username, name: `${firstName} ${lastName}`.trim(), type });
    }
    const presence = {
      members: [...members.values()],
      sessions: sockets.map(nameOf),
      takePatches: sockets.every(takesPatches),
      mergesAlike: new Set(sockets.map(({ data }) => data.mergesBy)).size === 1,
      unpacks: true,
    };
    const unaware = sockets.filter((_, index) => !seesMembers(records[index] ?? {})).map(({ id }) => id);
    this.server.to(roomOf(projectId)).except(unaware).emit('presence', presence);
    // Without a room it would be told to all.
    if (unaware.length === 0) return;
    const known = [...sockets.map(({ data }) => data.caller.user.username), ...this.writersOf(projectId)];
    this.server.to(unaware).emit('presence', { ...presence, members: keepKnown(presence.members, known) });
  }

  /** Whose comments and pages everybody in the project is shown. */
  private writersOf(projectId: string): (string | null)[] {
    const sql = 'SELECT creator FROM comments WHERE projectid = $id UNION SELECT updatedBy FROM pages WHERE projectid = $id';
    return this.service.database.all<{ creator: string | null }>(sql, { id: projectId }).map(({ creator }) => creator);
  }

  private socketsOf(projectId: string): RoomSocket[] {
    const ids = this.server.of('/').adapter.rooms.get(roomOf(projectId)) ?? [];
    return [...ids].flatMap((id) => this.server.sockets.sockets.get(id) ?? []);
  }

  /**
   * Tells each window what its user may do now. The connection ends for users who were signed out or may not be there any more, and for an
   * Editor who may only look now: what they have asked of the AI would still change the project.
   */
  checkRights(): void {
    for (const socket of this.server.sockets.sockets.values()) {
      const { caller: known, projectId, right: before } = socket.data;
      const right = this.rightNow(socket.data);
      if (!right || (right.role === 'Reviewer' && before.role !== 'Reviewer')) {
        socket.disconnect(true);
        continue;
      }
      const caller = Caller.find(this.service, known.credentials) ?? known;
      const hasNewAddress = caller.user.username !== known.user.username;
      const hasNewRight = !isDeepStrictEqual(right, before);
      Object.assign(socket.data, { caller, right });
      if (hasNewRight) socket.emit('rights', right);
      if (hasNewRight || hasNewAddress) this.tellPresence(projectId);
    }
    // Nobody listens on where they may not look.
    this.service.meetingSockets.checkRights();
    this.visitors.checkLinks();
  }

  /** Everybody only looks at a project that is locked or in the trash. */
  private rightOf(caller: Caller, projectId: string): JoinedRight {
    const project = caller.project(projectId);
    const isClosed = project.readonly || this.service.projects.isInTrash(project);
    const { permissionType, sharePerm, checkPermission } = project;
    return { role: isClosed ? 'Reviewer' : permissionType, sharePerm, checkPermission };
  }

  private rightNow({ caller, projectId, right }: RoomConnection): JoinedRight | undefined {
    try {
      const now = Caller.find(this.service, caller.credentials);
      return now && projectId ? this.rightOf(now, projectId) : now && right;
    } catch {
      return undefined;
    }
  }
}

/** Has windows store their work. With `goesOn` their users keep writing in the same field. */
const finish = (windows: RoomSocket[], goesOn: boolean) =>
  Promise.all(
    windows.map((socket) => {
      const silence = new AbortController();
      const timer = setTimeout(() => silence.abort(), longestSilence).unref();
      return askWindow(socket, 'savework', { goesOn }, silence.signal, () => clearTimeout(timer));
    }),
  );

function isLess(now: JoinedRight | undefined, before: JoinedRight): boolean {
  if (!now || !reachesRole(now.role, before.role)) return true;
  return Object.entries(now.sharePerm ?? {}).some(([name, isGranted]) => !isGranted && Object(before.sharePerm ?? {})[name] !== false);
}

/** Every socket is also in a room that is called as it is, and anybody can give a project that id. */
const roomOf = (projectId: string) => `project ${projectId}`;

const nameOf = ({ data }: { data: RoomConnection }) => joinString(data.sessionID, data.caller.user.username, data.projectId);

const takesPatches = ({ data }: RoomSocket) => data.willCatchUp && data.takesPatches;

/** `npm run dev` shows what no window is told. */
const debug = debuglog('quazel');

const keptInWindow = 'The disk of the service is full. Your changes are kept here until there is room on it.';

/**
 * A message that fails must not end the service. What a full disk cannot keep, or what is too much for now, is not refused, or the window
 * would take it back: with the end of its connection the window keeps it, and sends it again.
 */
async function reply<Answer>(
  answer: ((reply: Answer) => void) | undefined,
  work: () => Answer | { refused: string },
  sender?: RoomSocket,
): Promise<void> {
  const respond = typeof answer === 'function' ? answer : () => {};
  try {
    const result = work() as Answer;
    await sender?.data.caller.service.database.persist();
    respond(result);
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error);
    const kept = isDiskFull(error) ? keptInWindow : error instanceof Later && error.message;
    // The window keeps what it has sent, and learns from the next handshake that its user has to sign in again.
    if (sender && error instanceof NotSignedIn) return void sender.conn.close();
    respond((sender && kept ? { failed: kept } : { refused: sentenceOf(error) }) as Answer);
    if (kept) sender?.conn.close();
  }
}
