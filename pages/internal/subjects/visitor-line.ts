import { io, type Socket } from 'socket.io-client';
import { QZ_Global } from '#common/QZ_Global.ts';
import { type VisitedLink, type VisitorEvents, visitorsPath } from '#contract/rooms/visitors.ts';
import { returnFromInside } from './return-from-inside.ts';

/** In milliseconds: many look at one link, and do not all come back at once. */
const rest = 60_000;
/** The first one after a question that has failed: the link may be closed, and the window still shows what it had. */
const shortRest = 2000;

/**
 * On it a visitor hears what is new. The service ends it when the link is closed or gets a key, also for what the window shows already: `ask`
 * fetches something by the link, to see whether that is so.
 */
export function openVisitorLine(link: VisitedLink, ask: () => Promise<unknown>): Socket<VisitorEvents> {
  const socket: Socket<VisitorEvents> = io(new URL(visitorsPath, QZ_Global.roomServerURL()).href, {
    forceNew: true,
    auth: link,
    transports: ['websocket'],
  });
  let nextRest = shortRest;
  // A line that the service has ended or refused does not begin again by itself. The link may be open again, and the question may have failed.
  const askAndReturn = async (longest: number) => {
    let pause = longest;
    try {
      await ask();
      nextRest = shortRest;
    } catch (problem) {
      returnFromInside(problem);
      pause = Math.min(longest, nextRest);
      nextRest *= 2;
    }
    setTimeout(() => socket.connect(), pause * (1 + Math.random()));
  };
  socket.on('disconnect', (reason) => {
    if (reason === 'io server disconnect') void askAndReturn(0);
  });
  socket.on('connect_error', () => {
    if (!socket.active) void askAndReturn(rest);
  });
  return socket;
}
