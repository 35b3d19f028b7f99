import type { Namespace, Server } from 'socket.io';
import { type SavedNews, type VisitorEvents, visitorsPath } from '#contract/rooms/visitors.ts';
import type { Service } from '../Service.ts';
import { PublicLinks } from '../store/PublicLinks.ts';

/** The sockets of those who look at public links. They hear what is new, and the link says what of it they may fetch. */
export class Visitors {
  private readonly sockets: Namespace<Record<string, never>, VisitorEvents>;

  constructor(
    private readonly service: Service,
    server: Pick<Server, 'of'>,
  ) {
    this.sockets = server.of(visitorsPath) as Namespace;
    this.sockets.use(({ handshake, data }, next) => {
      const { project } = handshake.auth;
      const visited = typeof project === 'string' ? service.use(PublicLinks).visit(project, handshake.headers.cookie) : undefined;
      data.projectId = visited?.id;
      next(visited ? undefined : new Error('auth_invalid'));
    });
    this.sockets.on('connection', (socket) => void socket.join(roomOf(socket.data.projectId)));
  }

  /** Who came by a link that is off now hears no more. */
  tellSaved(projectId: string, news: SavedNews): void {
    const room = roomOf(projectId);
    if (!this.sockets.adapter.rooms.has(room)) return;
    if (this.service.use(PublicLinks).findById(projectId)) this.sockets.to(room).emit('updatemsg', '', news);
    else this.sockets.in(room).disconnectSockets();
  }
}

/** Every socket is also in a room that is called as it is. */
const roomOf = (projectId: string) => `visitors ${projectId}`;
