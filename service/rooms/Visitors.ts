import type { Namespace, Server } from 'socket.io';
import { type SavedNews, type VisitorEvents, visitorsPath } from '#contract/rooms/visitors.ts';
import { askerNetwork, runForAsker } from '../base/asker.ts';
import { mostVisitors } from '../base/strangers.ts';
import type { Service } from '../Service.ts';
import { PublicLinks } from '../store/PublicLinks.ts';

/** The sockets of those who look at public links. They hear what is new, and the link says what of it they may fetch. */
export class Visitors {
  private readonly sockets: Namespace<Record<string, never>, VisitorEvents>;
  /** The open lines, which take memory for as long as their visitors like, with their networks. */
  private readonly lines = new Map<unknown, string>();

  constructor(
    private readonly service: Service,
    server: Pick<Server, 'of'>,
  ) {
    this.sockets = server.of(visitorsPath) as Namespace;
    this.sockets.use(({ handshake, data, conn }, next) => {
      const { project, space } = handshake.auth;
      const links = service.use(PublicLinks);
      const projectId = typeof project === 'string' ? links.visit(project, handshake.headers.cookie)?.id : undefined;
      const isOpen = typeof space === 'string' ? links.findSpace(space) : projectId;
      if (!isOpen) return next(new Error('auth_invalid'));
      const network = runForAsker(handshake.headers, askerNetwork);
      if (!this.hasRoomFor(network)) return next(new Error('rate_limited'));
      if (!this.lines.has(conn)) conn.once('close', () => this.lines.delete(conn));
      this.lines.set(conn, network);
      Object.assign(data, projectId === undefined ? { space } : { projectId });
      next();
    });
    this.sockets.on('connection', (socket) => {
      const { projectId, space } = socket.data;
      void socket.join(space === undefined ? roomOf(projectId) : roomOfSpace(space));
    });
  }

  /** Who came by a link that is off now hears no more. */
  tellSaved(projectId: string, news: SavedNews): void {
    const room = roomOf(projectId);
    if (!this.sockets.adapter.rooms.has(room)) return;
    if (this.service.use(PublicLinks).findById(projectId)) this.sockets.to(room).emit('updatemsg', '', news);
    else this.sockets.in(room).disconnectSockets();
  }

  /** The link has changed: those who may still look see what it shows now with the list of pages. */
  tellLink(projectId: string): void {
    this.checkLink(projectId);
    this.tellSaved(projectId, { cmd: 'savePage', eid: '' });
  }

  /** Links also end with what they show, and with the place where it lies. */
  checkLinks(): void {
    const shown = [...this.sockets.sockets.values()].map(({ data }) => data);
    for (const projectId of new Set(shown.flatMap((each) => each.projectId ?? []))) this.checkLink(projectId);
    for (const space of new Set(shown.flatMap((each) => each.space ?? [])))
      if (!this.service.use(PublicLinks).findSpace(space)) this.sockets.in(roomOfSpace(space)).disconnectSockets();
  }

  /** Ends the lines of those who may not look any more, whose windows then close; also of who came before the link had its key. */
  private checkLink(projectId: string): void {
    const links = this.service.use(PublicLinks);
    const project = links.findById(projectId);
    for (const id of [...(this.sockets.adapter.rooms.get(roomOf(projectId)) ?? [])]) {
      const socket = this.sockets.sockets.get(id);
      if (!project || !links.isOpenTo(project, socket?.handshake.headers.cookie)) socket?.disconnect();
    }
  }

  /** Whoever finds none sees what is saved when they load the page again. */
  private hasRoomFor(network: string): boolean {
    if (!network) return true;
    const ofNetwork = [...this.lines.values()].filter((each) => each === network).length;
    return ofNetwork < mostVisitors.ofNetwork && this.lines.size < mostVisitors.ofAll;
  }
}

/** Every socket is also in a room that is called as it is. */
const roomOf = (projectId: string) => `visitors ${projectId}`;
const roomOfSpace = (link: string) => `visitors of space ${link}`;
