import { randomUUID } from 'node:crypto';
import { type QueryAnswer, type QueryName, queryEvents } from '#contract/rooms/queries.ts';
import type { RoomSocket } from './Rooms.ts';

/** How long a window has for its answer, in milliseconds. */
const patience = 20_000;

/**
 * Asks a window about the board that it shows. One that does not answer, or has gone, answers that it failed. `heard` is called as soon as it
 * has the question.
 */
export function askWindow(
  socket: RoomSocket,
  name: QueryName,
  fields: object,
  signal?: AbortSignal,
  heard: () => void = () => {},
): Promise<QueryAnswer> {
  const [event, reply] = queryEvents[name];
  const requestId = randomUUID();
  return new Promise((resolve) => {
    const end = (answer: QueryAnswer) => {
      clearTimeout(timer);
      socket.off(reply, hear);
      socket.off('disconnect', fail);
      signal?.removeEventListener('abort', fail);
      resolve(answer);
    };
    const hear = (answer: QueryAnswer) => {
      if (Object(answer).requestId === requestId) end(answer);
    };
    const fail = () => end({ ok: false });
    const timer = setTimeout(fail, patience);
    socket.on(reply, hear);
    socket.on('disconnect', fail);
    signal?.addEventListener('abort', fail);
    // The name of the asking connection comes first, as in all that the room sends; ours has none.
    socket.emit(event, '', { ...fields, requestId }, heard);
  });
}
