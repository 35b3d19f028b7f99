import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { assistantCall } from '#contract/ai/assistant.ts';
import { type Notice, type NoticeClientEvents, type NoticeServerEvents, noticePath } from '#contract/notices/channel.ts';
import { Assistant } from '../ai/assistant/Assistant.ts';
import { Credits } from '../ai/Credits.ts';
import { Runner } from '../automations/Runner.ts';
import { Caller } from '../base/Caller.ts';
import { checkShape } from '../base/rights.ts';
import { InTurn, limitMembers, limitStrangers } from '../base/sockets.ts';
import { packsFor } from '../managers/packs/packs-for.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { deliveriesOf } from './deliveries.ts';

/** The connection of a dashboard, on which no project is open. */
type Connection = { caller: Caller; projectId: '' };

type NoticeSocket = Socket<NoticeClientEvents, NoticeServerEvents, object, Connection>;

/** How many windows of one user can be connected at a time. */
const mostConnections = 200;

/** The sockets on which windows hear of changes in workspaces. The handshake says whose a socket is, whatever it says later. */
export class Notices {
  private readonly server: Server<NoticeClientEvents, NoticeServerEvents, object, Connection>;

  /** `isAllowed` says whether a page of this origin may connect. */
  constructor(
    private readonly service: Service,
    http: HttpServer,
    isAllowed: (request: IncomingMessage) => Promise<boolean>,
  ) {
    this.server = new Server(http, {
      path: noticePath,
      transports: ['websocket'],
      serveClient: false,
      wsEngine: InTurn,
      maxHttpBufferSize: 4 * 2 ** 20,
      allowRequest: (request, answer) => void isAllowed(request).then((isKnown) => answer(null, isKnown)),
    });
    limitStrangers(this.server);
    limitMembers(this.server, service);
    this.server.use((socket, next) => {
      const caller = Caller.find(service, socket.handshake.auth);
      if (!caller) return next(new Error('auth_invalid'));
      socket.data = { caller, projectId: '' };
      next(this.socketsOf(caller.user.username).length < mostConnections ? undefined : new Error('rate_limited'));
    });
    this.server.on('connection', (socket) => this.listen(socket));
  }

  close(): void {
    this.server.disconnectSockets(true);
    this.server.engine.close();
  }

  /** Sends a notice to the windows of a user, written for that user's rights. */
  tell(username: string, write: (receiver: Caller) => Notice, except?: NoticeSocket): void {
    let notice: Notice | undefined;
    for (const socket of this.socketsOf(username)) {
      const receiver = socket !== except && this.callerOf(socket);
      if (!receiver) continue;
      notice ??= write(receiver);
      socket.emit('updatemsg', receiver.user.username, notice);
    }
  }

  /** The windows of a user who has just got another address come back under that one. */
  reconnect(username: string): void {
    for (const socket of this.socketsOf(username)) socket.conn.close();
  }

  private listen(socket: NoticeSocket): void {
    void socket.join(roomOf(socket.data.caller.user.username));
    socket.on('sendmsg', (given, answer) => {
      const respond = typeof answer === 'function' ? answer : () => {};
      const caller = this.callerOf(socket);
      if (!caller) return;
      try {
        const question = questions.get(given?.cmd);
        if (given?.cmd === 'halvoro') this.talk(socket, given);
        else if (question) socket.emit('updatemsg', caller.user.username, { cmd: given.cmd, sessionID: '', ...question(caller) });
        else for (const { username, write } of deliveriesOf(caller, given)) this.tell(username, write, socket);
        respond({});
      } catch (error) {
        if (!(error instanceof Refusal)) this.service.report(`A notice failed: ${(error as Error).stack}`);
        respond({ refused: sentenceOf(error) });
      }
    });
  }

  /** The assistant of the dashboard. */
  private talk(socket: NoticeSocket, given: Notice): void {
    const assistant = this.service.use(Assistant);
    const { username } = socket.data.caller.user;
    const showTool = (label: string) => socket.emit('ai-tool-start', username, { sessionID: given.sessionID, label });
    const call = checkShape(assistantCall, given);
    if (call.calltype === 'getresponse') void assistant.answerDashboard(socket, call.data.query, showTool, packsFor);
    if (call.calltype === 'cancelrequest') assistant.cancel(socket);
    if (call.calltype === 'resetmemory') assistant.forget(username, call.data.sessionid);
  }

  /** A window whose user was signed out neither says nor hears anything more. */
  private callerOf(socket: NoticeSocket): Caller | undefined {
    const caller = Caller.find(this.service, socket.data.caller.credentials);
    if (!caller) socket.disconnect(true);
    return caller;
  }

  private socketsOf(username: string): NoticeSocket[] {
    const { adapter, sockets } = this.server.of('/');
    return [...(adapter.rooms.get(roomOf(username)) ?? [])].flatMap((id) => sockets.get(id) ?? []);
  }
}

const roomOf = (username: string) => `user ${username.toLowerCase()}`;

/** What a window asks the service itself. Wireframes and boards have the same credits. */
const questions = new Map<unknown, (caller: Caller) => object>([
  ['getaicredits', ({ service, user }) => service.use(Credits).of(user.username)],
  ['automationdrawings', (caller) => ({ isWaiting: caller.service.use(Runner).hasDrawings(caller) })],
  [
    'getmindcoveaicredits',
    ({ service, user }) => {
      const { totalCredits, availableCredits } = service.use(Credits).of(user.username);
      return { totalMindcoveCredits: totalCredits, availableMindcoveCredits: availableCredits };
    },
  ],
]);
