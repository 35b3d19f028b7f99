import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { type Notice, type NoticeClientEvents, type NoticeServerEvents, noticePath } from '../../contract/notices/channel.ts';
import { Credits } from '../ai/Credits.ts';
import { Caller } from '../base/Caller.ts';
import { limitStrangers } from '../base/sockets.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import { MessageLimit } from '../rooms/MessageLimit.ts';
import type { Service } from '../Service.ts';
import { deliveriesOf } from './deliveries.ts';

type NoticeSocket = Socket<NoticeClientEvents, NoticeServerEvents, object, { caller: Caller }>;

/** So many windows of one user can be connected at a time. */
const mostConnections = 200;

/** The sockets on which windows hear of changes in workspaces. The handshake says whose a socket is, whatever it says later. */
export class Notices {
  private readonly server: Server<NoticeClientEvents, NoticeServerEvents, object, { caller: Caller }>;

  /** `isAllowed` says whether a page of this origin may connect. */
  constructor(
    private readonly service: Service,
    http: HttpServer,
    isAllowed: (request: IncomingMessage) => boolean,
  ) {
    this.server = new Server(http, {
      path: noticePath,
      transports: ['websocket'],
      serveClient: false,
      maxHttpBufferSize: 4 * 2 ** 20,
      allowRequest: (request, answer) => answer(null, isAllowed(request)),
    });
    limitStrangers(this.server);
    this.server.use((socket, next) => {
      const caller = Caller.find(service, socket.handshake.auth);
      if (!caller) return next(new Error('auth_invalid'));
      socket.data = { caller };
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

  private listen(socket: NoticeSocket): void {
    const limit = new MessageLimit();
    void socket.join(roomOf(socket.data.caller.user.username));
    socket.on('sendmsg', (given, answer) => {
      const respond = typeof answer === 'function' ? answer : () => {};
      if (!limit.allows()) socket.disconnect(true);
      const caller = socket.connected && this.callerOf(socket);
      if (!caller) return;
      try {
        const question = questions.get(given?.cmd);
        if (question) socket.emit('updatemsg', caller.user.username, { cmd: given.cmd, sessionID: '', ...question(caller) });
        else for (const { username, write } of deliveriesOf(caller, given)) this.tell(username, write, socket);
        respond({});
      } catch (error) {
        if (!(error instanceof Refusal)) this.service.report(`A notice failed: ${(error as Error).stack}`);
        respond({ refused: sentenceOf(error) });
      }
    });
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
  [
    'getmindcoveaicredits',
    ({ service, user }) => {
      const { totalCredits, availableCredits } = service.use(Credits).of(user.username);
      return { totalMindcoveCredits: totalCredits, availableMindcoveCredits: availableCredits };
    },
  ],
]);
