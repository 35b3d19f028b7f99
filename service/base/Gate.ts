import { statfs } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import { setImmediate as letOthersIn, setTimeout as pause } from 'node:timers/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { tooManyAttempts } from '../store/GuessLimit.ts';
import { asker, askerNetwork, runForAsker } from './asker.ts';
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
/** In bytes. */
const roomOfMembers = 2 ** 30;
/** In milliseconds: a request has an end where nothing moves for so long, and where it takes so long in all. */
const [longestRest, longestRequest] = [minute, 30 * minute];

type Limit = ReturnType<FastifyInstance['createRateLimit']>;

/** The plug-in looks for settings of the route, of which there are none. */
const anyRequest = { routeOptions: {} } as FastifyRequest;

/**
 * The one door of a service that other computers reach. Members pass; strangers come in behind them, and each network has its share: of
 * requests and calls, of guesses, and of the memory that answers take. On one machine everybody passes.
 */
export class Gate {
  readonly #answers = new HeldAnswers();
  readonly #turns = inTurns(1, 5000);
  readonly #shares = new Map<string, Limit>();
  #refusals: Limit | undefined;
  #sockets: Limit | undefined;
  #guesses: Limit | undefined;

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
      const stranger = asker();
      stranger.isStranger = true;
      request.raw.socket.setTimeout(longestRest);
      const end = setTimeout(() => reply.raw.destroy(), longestRequest).unref();
      reply.raw.once('close', () => {
        clearTimeout(end);
        stranger.hasLeft = true;
      });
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

  /** What a stranger does not read is cut off where it becomes too much. */
  hold({ raw }: FastifyReply, size: number): void {
    if (asker().isStranger) this.#answers.hold(askerNetwork(), raw, size);
  }

  /** Strangers store nothing in the last of the disk: members go on working there. */
  async keepRoom(folder: string, size: number): Promise<void> {
    if (!asker().isStranger) return;
    const { bavail, bsize } = await statfs(folder);
    if (bavail * bsize < size + roomOfMembers) throw new Refusal('The service has no room for this now.', 507);
  }

  /** `guess` answers nothing where it was wrong. Whoever was right here before does not suffer from what others of their network try. */
  async guess<Answer>(isKnown: boolean, guess: () => Promise<Answer | null>): Promise<Answer | null> {
    if (isKnown || !askerNetwork()) return guess();
    if (await isSpent(this.#guesses)) throw new Refusal(tooManyAttempts);
    const answer = await guess();
    if (answer) await this.#guesses?.(anyRequest, { refund: true });
    return answer;
  }
}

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

async function isSpent(limit: Limit | undefined): Promise<boolean> {
  const state = await limit?.(anyRequest);
  return state?.isAllowed === false && state.isExceeded;
}
