import type { Socket } from 'socket.io-client';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { ownTimeZone } from '#common/utils/time-zone.ts';
import { type Notice, type NoticeClientEvents, type NoticeServerEvents, noticePath } from '#contract/notices/channel.ts';
import { onSignedIn } from '../account/on-signed-in.ts';

export type Receivers = Readonly<Record<string, (notice: Notice) => void>>;

/** A window's one connection to the notices of workspaces. */
export class NoticeChannel {
  socket: Socket<NoticeServerEvents, NoticeClientEvents> | null = null;
  /** New with every connection. */
  sessionID = '';

  private readonly events = new EventTarget();
  /** What the window did while it had no connection. */
  private waiting: Notice[] = [];

  constructor(private readonly lifetime: AbortSignal) {}

  /** The window has drawn itself before the socket's code arrives. */
  async connect(): Promise<void> {
    const { io } = await import('socket.io-client');
    if (this.lifetime.aborted) return;
    const address = QZ_Global.getNodeServerURL();
    const socket = io(address, {
      path: noticePath,
      forceNew: true,
      auth: (answer) => {
        const { username, password, company } = QZ_UserSession.getUser();
        answer({ username, password, company, timeZone: ownTimeZone() });
      },
      transports: ['websocket'],
      reconnectionDelay: 300,
      reconnectionDelayMax: 3000,
    });
    this.socket = socket;
    socket.on('connect', () => this.join());
    socket.on('updatemsg', (_username, notice) => this.tell(notice));
    socket.on('ai-tool-start', (_username, data) => data.sessionID === this.sessionID && this.tell({ ...data, cmd: 'ai-tool-start' }));
    socket.on('disconnect', () => this.events.dispatchEvent(new Event('leave')));
    // The socket does not come back by itself when the service has ended it.
    socket.on('disconnect', (reason) => reason === 'io server disconnect' && setTimeout(() => socket.connect(), 1000));
    onSignedIn(() => socket.active || socket.connect(), this.lifetime);
    socket.on('connect_error', () => {
      // The service may have come back at another address.
      if (address === QZ_Global.getNodeServerURL()) return;
      socket.disconnect();
      void this.connect();
    });
    this.lifetime.addEventListener('abort', () => socket.disconnect(), { once: true });
  }

  disconnect(): void {
    this.socket?.disconnect();
  }

  /** Sends a notice, now or with the next connection. This window hears it too, so that every change reaches the screen by one way. */
  send(cmd: string, fields: Partial<Notice>): void {
    const notice = { ...fields, cmd, sessionID: this.sessionID };
    const sent = withoutRecords(notice);
    if (this.socket?.connected) this.socket.emit('sendmsg', sent);
    else this.waiting.push(sent);
    this.tell(notice);
  }

  /** Sends what is meant for the service alone. Answers why that has not taken it; one that never says has. */
  async ask(cmd: string, fields: object): Promise<string | undefined> {
    if (!this.sessionID) await this.firstJoin();
    if (!this.socket?.connected) return 'There is no connection to the service.';
    const sending = this.socket.timeout(15_000).emitWithAck('sendmsg', { ...fields, cmd, sessionID: this.sessionID });
    return (await sending.catch((): { refused?: string } => ({})))?.refused;
  }

  /** Hands each notice to one function, or to the one under its command. */
  follow(receivers: Receivers | ((notice: Notice) => void), lifetime: AbortSignal = this.lifetime): void {
    const receive = ({ detail: notice }: CustomEvent<Notice>) => {
      if (typeof receivers === 'function') receivers(notice);
      else if (Object.hasOwn(receivers, notice.cmd)) receivers[notice.cmd]?.(notice);
    };
    this.events.addEventListener('notice', receive as EventListener, { signal: lifetime });
  }

  /** Nothing that happened before a join is told afterwards: `isAgain` says that there was an outage. */
  onJoin(listener: (isAgain: boolean) => void, lifetime: AbortSignal = this.lifetime): void {
    this.events.addEventListener('join', (event) => listener((event as CustomEvent<boolean>).detail), { signal: lifetime });
  }

  /** The connection is lost, and comes back by itself. */
  onLeave(listener: () => void, lifetime: AbortSignal = this.lifetime): void {
    this.events.addEventListener('leave', listener, { signal: lifetime });
  }

  /** Resolves with the first connection, for code that asks earlier; after five seconds also without one. */
  private firstJoin(): Promise<void> {
    return new Promise((resolve) => {
      this.onJoin(() => resolve());
      setTimeout(resolve, 5000);
    });
  }

  private join(): void {
    const isAgain = this.sessionID !== '';
    this.sessionID = guidGenerator();
    this.socket?.emit('adduser', { sessionid: this.sessionID, username: QZ_UserSession.getUser().username });
    this.events.dispatchEvent(new CustomEvent('join', { detail: isAgain }));
    for (const notice of this.waiting.splice(0)) this.socket?.emit('sendmsg', { ...notice, sessionID: this.sessionID });
  }

  private tell(notice: Notice): void {
    this.events.dispatchEvent(new CustomEvent('notice', { detail: notice }));
  }
}

/** Others get the records of new items from the service: those of a thousand are more than a notice may hold. */
const withoutRecords = ({ projects, ...notice }: Notice): Notice => ({
  ...notice,
  ...(projects && { projects: projects.map((project) => (typeof project === 'string' ? project : { id: project.id })) }),
});
