import { type QueryAnswer, type QueryName, queryEvents, type RoomQuery } from '#contract/rooms/queries.ts';
import type { RoomController } from '../room/RoomController.ts';

/** The service hears about the board from this window. It always gets an answer: whoever asks for an assistant waits for it. */
export function answerQueries({ socket, editor }: RoomController): void {
  for (const name of Object.keys(queryEvents) as QueryName[]) {
    const [event, reply] = queryEvents[name];
    socket?.on(event, async (_asking, query, hear) => {
      hear?.();
      const { requestId } = Object(query) as RoomQuery;
      let answer: QueryAnswer = { ok: false };
      try {
        const { queries } = await import('./queries.ts');
        answer = await queries[name](editor, Object(query));
      } catch (error) {
        if (name === 'boardsearch') answer = { ok: false, total: 0, truncated: false, components: [] };
        if (name === 'modifydata') answer = { ok: false, cid: Object(query).cid };
        console.error(`${event} handler failed`, error);
      }
      socket.emit(reply, { ...answer, ...(requestId !== undefined && { requestId }) });
    });
  }
}
