import type { ArtifactFiles, ArtifactVersion } from '#contract/ai/agent-frames.ts';
import type { AIAnswer, RequestData } from '#contract/ai/requests.ts';
import type { Caller } from '../base/Caller.ts';
import { inTurns } from '../base/one-at-a-time.ts';
import { inTimeZone } from '../base/time-zone.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { Credits } from './Credits.ts';
import { Model } from './model/Model.ts';
import { Together } from './Together.ts';

/** The reason of a request that was cancelled: nobody waits for its answer any more. */
export const cancelled = 'cancelled';

/** How many of a user's requests run at a time; the rest wait their turn. */
const mostAtOnce = 3;
/** In characters: what the requests of a user say together. One alone may be as long as it is. */
const mostSaid = 2 ** 26;

/** The window that asks: in the room of a project, or the dashboard, which is in none. */
export interface AskingSocket {
  readonly id: string;
  readonly data: { readonly caller: Caller; readonly projectId: string };
  readonly handshake: { readonly auth: { readonly timeZone?: unknown } };
  once(event: 'disconnect', listener: () => void): unknown;
  off(event: 'disconnect', listener: () => void): unknown;
  emit(event: 'updatemsg', sender: string, message: { cmd: string; sessionID: string }): unknown;
}

/** Tells that window alone. */
export function tellWindow<Message extends { readonly cmd: string }>(socket: AskingSocket, message: Message): void {
  socket.emit('updatemsg', '', { ...message, sessionID: '' });
}

interface Request {
  readonly model: Model;
  readonly data: RequestData;
  readonly signal: AbortSignal;
}

/** A step of longer work, and how much is done, from 0 to 1. */
interface Phase {
  readonly caption: string;
  readonly share: number;
}

/** A request of a window, with what answers it. */
export interface WindowAsking extends Request {
  readonly caller: Caller;
  readonly projectId: string;
  readonly desk?: undefined;
  /** Has it made, unless somebody has the same made in this project right now: then it answers that, which costs nothing more. */
  together<Result>(wish: unknown, make: () => Promise<Result>): Promise<Result>;
  /** Lets the window hear how many letters of something long are written, and what is being done. */
  tellProgress?(letters: number, phase?: Phase): void;
}

/** A request that the user's own agent answers, which knows no projects. */
export interface AgentAsking extends Request {
  readonly desk: Desk;
  readonly tellProgress?: undefined;
}

/** What an agent has the board do. Each refuses where that cannot be had. */
export interface Desk {
  readArtifact(version: ArtifactVersion): Promise<ArtifactFiles>;
  /** Answers the fields of its tile. */
  storeArtifact(stored: { version: ArtifactVersion; merge: boolean; files: ArtifactFiles }): Promise<Record<string, unknown>>;
  /** Refuses where no pictures can be drawn. */
  require(): void;
  /** Has one drawn into the library of the project. Answers its fields for a component. */
  draw(data: RequestData): Promise<Record<string, unknown>>;
  /** Answers one as a data address. */
  sketch(data: RequestData): Promise<string>;
  read(address: string): Promise<Uint8Array>;
}

/** What writes content needs no more. */
export type AnyAsking = WindowAsking | AgentAsking;

/** What windows have asked of the AI. A request ends with its answer, its cancel, or its window's place in the project. */
export class Requests {
  readonly model = new Model();
  readonly credits: Credits;
  private readonly running = new Map<string, AbortController>();
  private readonly turns = new Map<string, ReturnType<typeof inTurns>>();
  private readonly together = new Together();
  /** How much each user has said that is not answered yet: it takes memory for as long as a model takes its time. */
  private readonly said = new Map<string, number>();

  constructor(private readonly service: Service) {
    this.credits = service.use(Credits);
  }

  /** Refuses with the reason for which nothing could be answered now. */
  async check(username: string): Promise<void> {
    await this.model.check(AbortSignal.timeout(15_000));
    this.credits.check(username);
  }

  /** Does the work and tells the window how it ended. */
  async answer(
    socket: AskingSocket,
    cmd: string,
    data: RequestData,
    work: (asking: WindowAsking) => Promise<Omit<AIAnswer, 'cmd' | 'reqid'>>,
  ): Promise<void> {
    tellWindow(socket, { cmd, reqid: data.reqid, ...(await this.run(socket, data, work)) });
  }

  /** Does the work in its turn. Answers what came of it, or in a word why nothing did. */
  async run<Result>(
    socket: AskingSocket,
    data: RequestData,
    work: (asking: WindowAsking) => Promise<Result>,
  ): Promise<Result | { error: string }> {
    const { model } = this;
    const { reqid } = data;
    const { caller, projectId } = socket.data;
    const { username } = caller.user;
    const [before, size] = [this.said.get(username) ?? 0, JSON.stringify(data).length];
    if (before > 0 && before + size > mostSaid)
      return { error: 'Very much is waiting for the AI already. Please ask again when that is done.' };
    this.said.set(username, before + size);
    const [key, controller] = [`${socket.id} ${reqid}`, new AbortController()];
    const { signal } = controller;
    const abort = () => controller.abort();
    this.running.set(key, controller);
    socket.once('disconnect', abort);
    const answer = await this.inTurn(username, async () => {
      signal.throwIfAborted();
      const result = await this.credits.spend(username, (waive) => {
        const together: WindowAsking['together'] = (wish, make) =>
          this.together.make(JSON.stringify([projectId, wish]), make, signal, waive);
        const asking = { caller, projectId, model, data, signal, together };
        return inTimeZone(socket.handshake.auth.timeZone, () => work(asking));
      });
      // The answer may name what was stored just now.
      await this.service.database.persist();
      return result;
    }).catch((error: Error) => ({ error: signal.aborted ? cancelled : this.explain(error) }));
    socket.off('disconnect', abort);
    this.running.delete(key);
    const left = (this.said.get(username) ?? 0) - size;
    if (left > 0) this.said.set(username, left);
    else this.said.delete(username);
    return answer;
  }

  cancel(socket: AskingSocket, reqid: string): void {
    this.running.get(`${socket.id} ${reqid}`)?.abort();
  }

  private explain(error: Error): string {
    if (!(error instanceof Refusal)) this.service.report(`The AI failed: ${error.stack}`);
    return sentenceOf(error);
  }

  /** Starts the work once fewer of the user's requests run. */
  inTurn<Result>(username: string, work: () => Promise<Result>): Promise<Result> {
    const turns = this.turns.get(username) ?? inTurns(mostAtOnce);
    this.turns.set(username, turns);
    return turns(work);
  }
}
