import { type StatsFs, statfsSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import type { Socket } from 'node:net';
import type { Readable } from 'node:stream';
import { setImmediate as letOthersIn, setTimeout as pause } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { Later, Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { Allowance } from '../store/Allowance.ts';
import { TooManyAttempts } from '../store/GuessLimit.ts';
import { asker, askerNetwork, followLeaving, runForAsker } from './asker.ts';
import type { Caller } from './Caller.ts';
import { hasFileKey } from './file-key.ts';
import { HeldAnswers } from './HeldAnswers.ts';
import { inTurns } from './one-at-a-time.ts';
import { publicAddress } from './origins.ts';
import { callerOf } from './requests.ts';
import { mostRefusals, mostSockets, mostWrongGuesses, requestLimitOf } from './strangers.ts';

declare module 'fastify' {
  interface FastifyContextConfig {
    /** What comes in it is let in one by one. */
    isBatch?: boolean;
  }
}

const minute = 60_000;
/** In bytes: what uploads leave of the disk, as edits need it. Strangers leave as much again to the files of members. */
const lastRoom = 2 ** 30;
/** In bytes: what may be on its way at once. */
const [ofNetwork, ofStrangers, ofMember, ofMembers] = [32, 256, 192, 512].map((size) => size * 2 ** 20) as [number, number, number, number];
/** In bytes: what a member may upload within an hour, and how much text they may add: nobody who has brought films writes in vain. */
const [mostUploads, mostText] = [4 * 2 ** 30, 4 * 2 ** 30];
/** In bytes: what a member may have unpacked within a minute. A few kilobytes can hold a text that keeps the thread busy for a second. */
const mostUnpacked = 2 ** 28;
/** In bytes: a text up to this size is an edit, for which the last room is there. */
export const smallText = 2 ** 20;
/** In characters. */
const shortCall = 2000;
/** In milliseconds: a request has an end where nothing moves for so long, and where it takes so long in all. */
const [longestRest, longestRequest] = [minute, 30 * minute];

type Limit = ReturnType<FastifyInstance['createRateLimit']>;

/** The plug-in looks for settings of the route, of which there are none. */
const anyRequest = { routeOptions: {} } as FastifyRequest;

/**
 * The one door of a service that other computers reach. Members pass, and have a share of its memory and its disk that nobody needs; strangers
 * come in behind them, and each network has its share: of requests and calls, of guesses, and of the memory that answers take. On one machine
 * everybody passes.
 */
export class Gate {
  readonly #answers = new HeldAnswers(ofNetwork, ofStrangers);
  readonly #contents;
  readonly #uploads = new Allowance(mostUploads, 60);
  readonly #texts = new Allowance(mostText, 60);
  readonly #unpacked = new Allowance(mostUnpacked, 1);
  readonly #turns = inTurns(1, 5000);
  /** A guess counts as wrong until it is answered: of a class that signs in at once only these few do. */
  readonly #guessing = inTurns(4, 1000);
  readonly #shares = new Map<string, Limit>();
  #refusals: Limit | undefined;
  #sockets: Limit | undefined;
  #guesses: Limit | undefined;

  constructor(mostOfMember = ofMember, mostOfMembers = ofMembers) {
    this.#contents = new HeldAnswers(mostOfMember, mostOfMembers);
  }

  async guard(server: FastifyInstance, service: Service): Promise<void> {
    if (!publicAddress) return;
    const { default: rateLimit } = await import('@fastify/rate-limit');
    await server.register(rateLimit, { global: false, keyGenerator: askerNetwork, timeWindow: minute });
    for (const [name, { isOpen }] of service.registry.entrances)
      if (isOpen) this.#shares.set(name, server.createRateLimit({ max: requestLimitOf(name) }));
    this.#refusals = server.createRateLimit({ max: mostRefusals });
    this.#sockets = server.createRateLimit({ max: mostSockets });
    this.#guesses = server.createRateLimit({ max: mostWrongGuesses, timeWindow: 10 * minute });

    server.addHook('onRequest', async (request, reply) => {
      // What asks past the proxy is a program of this machine.
      if (!askerNetwork() || callerOf(service, request) || hasFileKey(service, request.headers)) return;
      asker().isStranger = true;
      followLeaving(reply);
      request.raw.socket.setTimeout(longestRest);
      const end = setTimeout(() => reply.raw.destroy(), longestRequest).unref();
      reply.raw.once('close', () => clearTimeout(end));
      this.hold(reply, 0);
      const { url, config } = request.routeOptions;
      if (config?.isBatch) return;
      await this.enter(`${request.method.replace('HEAD', 'GET')} ${url}`);
    });
    server.addHook('onSend', async ({ raw }, reply, payload) => {
      if (!asker().isStranger) return;
      if (!raw.complete) void dropSlowly(raw);
      if (typeof payload === 'string' || Buffer.isBuffer(payload)) this.hold(reply, payload.length);
      // A program that is refused at once asks again at once. The pause is random, as a hundred with the same one would come back together.
      if ([401, 403, 429].includes(reply.statusCode)) await pause(1000 * (1 + Math.random()));
    });
  }

  /** Lets a request or call in, once it is its turn. */
  async enter(name: string): Promise<void> {
    if (!asker().isStranger) return;
    // One comes in with each round of the thread, which hears all members in between.
    await this.#turns(letOthersIn, askerNetwork());
    if (await isSpent(this.#shares.get(name) ?? this.#refusals))
      throw new Refusal('Your network asks for too much. Please try again in a minute.', 429);
  }

  /** Whether one more socket may be opened. Windows of members show their cookie there. */
  mayConnect(service: Service, headers: IncomingHttpHeaders): Promise<boolean> {
    const isKnown = async () => !askerNetwork() || hasFileKey(service, headers) || !(await isSpent(this.#sockets));
    return runForAsker(headers, isKnown).catch(() => false);
  }

  /** What a stranger does not read is cut off where it becomes too much. What they have sent counts, too. */
  hold({ raw, request }: FastifyReply, size: number): void {
    if (asker().isStranger) this.#answers.hold(askerNetwork(), raw, size + sizeOfStart(request));
  }

  /** What a request sends, has the service fetch, or is answered takes memory whoever asks. */
  holdContent(reply: FastifyReply, caller: Caller | undefined, size: number): void {
    if (!caller) this.hold(reply, size);
    else if (publicAddress) this.#contents.hold(caller.user.username, reply.raw, size + sizeOfStart(reply.request));
  }

  /** A line that stays open takes as much as has not arrived yet, in either direction. */
  holdLine({ user }: Caller, line: Socket, size: number): void {
    if (publicAddress) this.#contents.hold(user.username, line, size);
  }

  /** Files are refused where the disk is nearly full, and where a member brings more than anybody needs. */
  async keepRoom(folder: string, caller: Caller | undefined, size: number): Promise<void> {
    if (!publicAddress) return;
    if (!hasRoom(await statfs(folder), size, caller ? 1 : 2)) throw new Refusal(noRoom, 507);
    if (caller && !this.#uploads.take(caller.user.username, size)) throw new Refusal(tooMuch, 429);
  }

  /** What a member adds to the texts of projects counts, too, as a short request can bring very much. A small one takes the last room. */
  keepRoomForText(folder: string, { user }: Caller, size: number): void {
    if (!publicAddress || size <= 0) return;
    if (size > smallText && !hasRoom(statfsSync(folder), size)) throw new Refusal(noRoom, 507);
    if (!this.#texts.take(user.username, size)) throw new Refusal(tooMuch, 429);
  }

  /** Whatever a call says may be stored, so it counts as a text. Short ones are let in at any time. */
  keepRoomForCall(folder: string, caller: Caller, given: unknown): void {
    const size = publicAddress ? sizeOfAll(given) : 0;
    if (size > shortCall) this.keepRoomForText(folder, caller, size);
  }

  /** An edit in a room waits in its window where the text of a call would be refused. */
  keepRoomForEdit(folder: string, caller: Caller, size: number): void {
    try {
      this.keepRoomForText(folder, caller, size);
    } catch (error) {
      throw error instanceof Refusal ? new Later(`${error.message} Your changes are kept in this window until then.`) : error;
    }
  }

  /** An edit that comes packed waits in its window, too, where its sender has had very much unpacked just now, whatever became of that. */
  admitPacked({ user }: Caller, size: number): void {
    if (publicAddress && !this.#unpacked.take(user.username, size))
      throw new Later('You have added very much within a minute. Your changes are kept in this window until they can be sent.');
  }

  rename(username: string, newUsername: string): void {
    for (const share of [this.#uploads, this.#texts, this.#unpacked]) share.rename(username, newUsername);
  }

  /** `guess` answers nothing where it was wrong. Whoever was right here before does not suffer from what others of their network try. */
  async guess<Answer>(isKnown: boolean, guess: () => Promise<Answer | null>): Promise<Answer | null> {
    if (isKnown || !askerNetwork()) return guess();
    return this.#guessing(async () => {
      if (await isSpent(this.#guesses)) throw new TooManyAttempts();
      const answer = await guess();
      if (answer) await this.#guesses?.(anyRequest, { refund: true });
      return answer;
    }, askerNetwork());
  }
}

const noRoom = 'The service has no room for this now.';
const tooMuch = 'You have uploaded very much within an hour. Please go on later.';

const hasRoom = ({ bavail, bsize }: StatsFs, size: number, rooms = 1): boolean => bavail * bsize >= size + rooms * lastRoom;

/** A sender that is cut off would not hear why it is refused, and one that is read at once would keep everybody busy with what it sends. */
async function dropSlowly(body: Readable): Promise<void> {
  const end = Date.now() + minute;
  try {
    for await (const _ of body) {
      // Leaving the loop cuts the connection.
      if (Date.now() > end) break;
      await pause(50);
    }
  } catch {
    // The sender has gone.
  }
}

/** In characters, about. */
function sizeOfAll(value: unknown): number {
  if (typeof value === 'string') return value.length;
  return typeof value === 'object' && value !== null ? Object.values(value).reduce((size: number, each) => size + sizeOfAll(each), 0) : 8;
}

/** The start of a request may be a megabyte. */
const sizeOfStart = ({ raw: { url = '', rawHeaders } }: FastifyRequest) =>
  rawHeaders.reduce((size, text) => size + text.length, url.length);

async function isSpent(limit: Limit | undefined): Promise<boolean> {
  const state = await limit?.(anyRequest);
  return state?.isAllowed === false && state.isExceeded;
}
