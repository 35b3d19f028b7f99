import { io, type Socket } from 'socket.io-client';
import { QZ_Global } from '#common/QZ_Global.ts';
import { type VisitorEvents, visitorsPath } from '#contract/rooms/visitors.ts';
import { returnFromInside } from './public-page.ts';

/**
 * On it a visitor hears what is new. The service ends it when the link is closed or gets a key, also for what the window shows already: `ask`
 * fetches something by the link, to see whether that is so.
 */
export function openVisitorLine(project: string | undefined, ask: () => Promise<unknown>): Socket<VisitorEvents> {
  const socket: Socket<VisitorEvents> = io(new URL(visitorsPath, QZ_Global.roomServerURL()).href, {
    forceNew: true,
    auth: { project },
    transports: ['websocket'],
  });
  socket.on('disconnect', (reason) => {
    if (reason === 'io server disconnect') ask().then(() => socket.connect(), returnFromInside);
  });
  socket.on('connect_error', ({ message }) => {
    if (message === 'auth_invalid') ask().catch(returnFromInside);
  });
  return socket;
}
