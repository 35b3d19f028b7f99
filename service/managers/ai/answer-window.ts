import { randomUUID } from 'node:crypto';
import type { AIAnswer, RequestData } from '#contract/ai/requests.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';

type Answer = Omit<AIAnswer, 'cmd' | 'reqid'>;

/**
 * Does the work of a request and tells the window how it ended. One of another version knows the answer by its session, and by
 * what it has said itself.
 */
export async function answerWindow(
  socket: RoomSocket,
  { cmd, ...about }: Pick<AIAnswer, 'cmd'> & { readonly aitype?: string | undefined; readonly compid?: string | undefined },
  { reqid, ...asked }: Omit<RequestData, 'reqid'> & { readonly reqid?: string | undefined; readonly prompt: string },
  work: (asking: WindowAsking) => Promise<Answer>,
): Promise<void> {
  const { service } = socket.data.caller;
  const data = { ...asked, reqid: reqid ?? randomUUID() };
  const answer: Answer = await service.use(Requests).run(socket, data, work);
  if (reqid !== undefined) service.rooms.answer(socket, { cmd, reqid, ...answer });
  else {
    const message = { cmd, sessionID: socket.data.sessionID, ...about, ...answer, data: { ...marksOf(asked), ...answer.data } };
    socket.emit('updatemsg', '', message);
  }
}

/** By which a window finds out what an answer is for: all that is short enough for a name. */
const marksOf = (asked: object): object =>
  Object.fromEntries(Object.entries(asked).filter(([, value]) => typeof value !== 'object' && String(value).length <= 100));
