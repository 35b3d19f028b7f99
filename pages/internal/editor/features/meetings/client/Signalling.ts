import { io, type Socket } from 'socket.io-client';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { MeetingNotices, MeetingRequest, ReplyTo, RequestOf } from '#contract/rooms/signalling.ts';

/** In milliseconds. */
const patience = 30_000;

/** A socket to the meeting service. It comes back by itself after an outage. */
export class Signalling {
  readonly address = QZ_Global.getAppDomain();
  readonly socket: Socket<MeetingNotices>;

  constructor() {
    const { username, password, company } = QZ_UserSession.getUser();
    this.socket = io(this.address, {
      path: QZ_Global.meetingSocketPath(),
      auth: { username, password, company },
      forceNew: true,
      transports: ['websocket'],
      reconnectionDelay: 300,
      reconnectionDelayMax: 3000,
    });
  }

  /** Rejects with the service's `error`. Nothing waits for a later connection, which would know nothing of it. */
  async request<Name extends MeetingRequest>(name: Name, given: RequestOf<Name>): Promise<ReplyTo<Name>> {
    if (!this.socket.connected) throw new Error('disconnected');
    const reply = await (this.socket as Socket).timeout(patience).emitWithAck(name as string, given);
    if (!reply || reply.error) throw new Error(reply?.error ?? 'failed');
    return reply;
  }

  /** Sends what needs no answer. */
  send<Name extends MeetingRequest>(name: Name, given: RequestOf<Name>): void {
    if (this.socket.connected) (this.socket as Socket).emit(name as string, given);
  }

  /** Ends this connection as an outage would. */
  startAnew(): void {
    this.socket.io.engine.close();
  }
}
