import { randomUUID } from 'node:crypto';
import type { AIAnswer, RequestData } from '#contract/ai/requests.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';

type Answer = Omit<AIAnswer, 'cmd' | 'reqid'>;
/** Which request it was. */
type Asked = Pick<AIAnswer, 'cmd'> & { readonly aitype?: string | undefined; readonly compid?: string | undefined };

/** Does the work of a request and tells the window how it ended. */
export async function answerWindow(
  socket: RoomSocket,
  about: Asked,
  asked: Partial<RequestData>,
  work: (asking: WindowAsking) => Promise<Answer>,
): Promise<void> {
  const data = { ...asked, prompt: asked.prompt ?? '', reqid: asked.reqid ?? randomUUID() };
  tellAnswer(socket, about, asked, await socket.data.caller.service.use(Requests).run(socket, data, work));
}

/** One of another version knows the answer by its session, and by what it has said itself. */
export function tellAnswer(socket: RoomSocket, { cmd, ...about }: Asked, asked: Partial<RequestData>, answer: Answer): void {
  const { reqid } = asked;
  if (reqid !== undefined) socket.data.caller.service.rooms.answer(socket, { cmd, reqid, ...answer });
  else {
    const message = { cmd, sessionID: socket.data.sessionID, ...about, ...answer, data: { ...marksOf(asked), ...answer.data } };
    socket.emit('updatemsg', '', message);
  }
}

/** The fields by which a window finds out what an answer is for: all that is short enough for a name. */
const marksOf = (asked: object): object =>
  Object.fromEntries(Object.entries(asked).filter(([, value]) => typeof value !== 'object' && String(value).length <= 100));
