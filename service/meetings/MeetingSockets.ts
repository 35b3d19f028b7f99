import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { Server } from 'socket.io';
import type { z } from 'zod';
import { type MeetingNotices, type MeetingRequest, meetingRequests } from '#contract/rooms/signalling.ts';
import { Caller } from '../base/Caller.ts';
import { checkShape } from '../base/rights.ts';
import { InTurn, limitMembers, limitStrangers } from '../base/sockets.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { Meetings } from './Meetings.ts';
import type { MeetingSocket } from './Participant.ts';
import { answers, joinMeeting } from './requests.ts';

const checkTime = 5000;

/** The sockets of the windows that are in a meeting. */
export class MeetingSockets {
  private readonly server: Server<Record<string, never>, MeetingNotices, object, MeetingSocket['data']>;
  private readonly timer = setInterval(() => this.checkRights(), checkTime);

  /** `isAllowed` says whether a page of this origin may connect. */
  constructor(
    private readonly service: Service,
    http: HttpServer,
    isAllowed: (request: IncomingMessage) => Promise<boolean>,
  ) {
    this.server = new Server(http, {
      path: '/meeting.io',
      transports: ['websocket'],
      serveClient: false,
      wsEngine: InTurn,
      pingInterval: 10_000,
      allowRequest: (request, answer) => void isAllowed(request).then((isKnown) => answer(null, isKnown)),
    });
    limitStrangers(this.server);
    limitMembers(this.server, service);
    this.server.use((socket, next) => {
      const caller = Caller.find(service, socket.handshake.auth);
      if (caller) socket.data = { caller };
      next(caller ? undefined : new Error('auth_invalid'));
    });
    this.server.on('connection', (socket) => this.listen(socket));
  }

  close(): void {
    clearInterval(this.timer);
    this.service.use(Meetings).close();
    this.server.disconnectSockets(true);
    this.server.engine.close();
  }

  /** Disconnects everybody who was signed out, or has lost the project. */
  checkRights(): void {
    for (const socket of this.server.sockets.sockets.values()) {
      const { caller, participant } = socket.data;
      const { user } = Caller.find(this.service, caller.credentials) ?? {};
      if (user && (!participant || this.service.projects.find(user, participant.meeting.projectId))) continue;
      participant?.meeting.remove(participant);
      socket.emit('meeting:removed', { error: 'forbidden' });
      socket.disconnect(true);
    }
  }

  private listen(socket: MeetingSocket): void {
    socket.onAny((name: string, ...values: unknown[]) => {
      const respond = typeof values.at(-1) === 'function' ? (values.pop() as (reply: unknown) => void) : () => {};
      const refuse = (error: unknown) => {
        if (!(error instanceof Refusal)) this.service.report(`A meeting failed: ${(error as Error).stack}`);
        respond({ error: error instanceof Refusal ? error.message : 'failed' });
      };
      this.answer(socket, name, values[0]).then(respond, refuse);
    });
    socket.on('disconnect', () => socket.data.participant?.meeting.remove(socket.data.participant, true));
  }

  private async answer(socket: MeetingSocket, name: string, value: unknown): Promise<unknown> {
    if (!Object.hasOwn(meetingRequests, name)) throw new Refusal('unknown');
    const given = checkShape(meetingRequests[name as MeetingRequest] as z.ZodType, value ?? {}) as never;
    if (name === 'meeting:join') return joinMeeting(socket, given);
    if (!socket.data.participant) throw new Refusal('not_joined');
    return answers[name as keyof typeof answers](socket.data.participant, given);
  }
}
