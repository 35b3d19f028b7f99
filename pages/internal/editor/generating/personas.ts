import type { LibraryAnswer } from '#contract/rooms/persona-library.ts';
import { type HeardOf, type PersonaNews, personaEvents } from '#contract/rooms/personas.ts';
import type { RoomController } from '../room/RoomController.ts';
import { requestId } from './service-calls.ts';

export interface Reply {
  readonly reqid?: string | undefined;
  readonly error?: string;
}

/** The answer of the service about a persona, or about the library. */
export type PersonaReply = Partial<LibraryAnswer> & { readonly memory?: string };

interface Named {
  readonly cid: string;
  readonly [field: string]: unknown;
}

/** Tells the service about the personas of a board. */
export const personaOperations = {
  /** Answers why the service has not taken it. */
  async conceptBuilderCall(data: Named, calltype: string): Promise<string | undefined> {
    const key = `cb:${data.cid}`;
    const lose = () => {
      this.asked.delete(key);
      qz_main.personaController?.failActiveTurn(data.cid, 'The connection was lost before there was an answer.');
    };
    if (calltype === 'chat') this.asked.set(key, { key, sent: Date.now(), end: lose });
    if (calltype === 'cancelrequest') this.asked.delete(key);
    const fields = { ...this.askerFields, source: this.app };
    const refusal = await this.deliver('aiconceptbuilder', { ...fields, calltype, data });
    if (refusal && calltype === 'chat') this.asked.delete(key);
    return refusal;
  },

  /** What a model of the user's own has to know of a persona; nothing where the service does not say it in time. */
  async conceptBuilderLocalMemory(payload: Named): Promise<string> {
    const answer = await this.askPersonas('cbm', payload, 'localmemory', 8000).catch(() => undefined);
    return answer?.memory ?? '';
  },

  /** Hands the service what such a model has answered. It belongs to what was said. */
  async conceptBuilderFormatLocal(payload: Named): Promise<void> {
    await this.askPersonas('cbf', payload, 'formatlocal', 15_000, 'timeout');
  },

  /** Asks the library of personas. Rejects with what the user should read. */
  async conceptBuilderLibraryCall(payload: object, calltype: string): Promise<PersonaReply> {
    const fields = { ...this.askerFields, source: this.app };
    // A picture takes its time.
    const patience = calltype === 'generateIcon' ? 300_000 : 15_000;
    return this.awaitReply('cbl', patience, (reqid) =>
      this.deliver('conceptbuilderlibrary', { ...fields, calltype, data: { ...payload, reqid } }),
    );
  },

  askPersonas(mark: string, payload: Named, calltype: string, patience: number, late?: string): Promise<PersonaReply> {
    return this.awaitReply(mark, patience, (reqid) => this.conceptBuilderCall({ ...payload, reqid }, calltype), late);
  },

  /** `send` answers why the service has not taken the question. */
  async awaitReply<Answer extends Reply = PersonaReply>(
    mark: string,
    patience: number,
    send: (reqid: string) => Promise<string | undefined>,
    late = 'The service did not answer.',
  ): Promise<Answer> {
    const reqid = requestId(mark);
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      return await new Promise((resolve, reject) => {
        timer = setTimeout(() => reject(new Error(late)), patience);
        this.replies.set(reqid, (reply) => (reply.error ? reject(new Error(reply.error)) : resolve(reply as Answer)));
        void send(reqid).then((refusal) => refusal && reject(new Error(refusal)));
      });
    } finally {
      clearTimeout(timer);
      this.replies.delete(reqid);
    }
  },
} satisfies ThisType<RoomController>;

/** The turns of personas come as events of their own, which the feature hears like messages of the room. */
export function hearPersonas({ socket, asked, editor }: RoomController): void {
  for (const event of personaEvents) {
    socket?.on(event, (name: string, news: HeardOf<keyof PersonaNews>) => {
      if (event === 'conceptbuilder-done') asked.delete(`cb:${news.cid}`);
      for (const feature of editor.features) feature.receivers?.[event]?.(news as never, name);
    });
  }
}
