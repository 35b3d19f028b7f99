import { AsyncLocalStorage } from 'node:async_hooks';
import type { IncomingHttpHeaders } from 'node:http';
import { isIPv6 } from 'node:net';
import type { FastifyInstance, FastifyReply } from 'fastify';
import { publicAddress } from './origins.ts';

interface Asker {
  /** Empty where everybody is on this machine. */
  readonly address: string;
  /** Comes from another computer, and is not signed in. */
  isStranger: boolean;
  /** Aborted as soon as nobody waits for the answer any more. What is done for a member goes on, unless it asks to follow them. */
  left?: AbortSignal;
}

const askers = new AsyncLocalStorage<Asker>();

/** The sender of the request that is being answered. */
export const asker = (): Asker => askers.getStore() ?? { address: '', isStranger: false };

export const askerAddress = (): string => asker().address;

/** Limits go by it, so that nobody closes a door to those who come from elsewhere. */
export const askerNetwork = (): string => networkOf(askerAddress());

export function followAskers(server: FastifyInstance): void {
  server.addHook('onRequest', ({ headers }, _reply, next) => runForAsker(headers, next));
}

export const runForAsker = <Result>(headers: IncomingHttpHeaders, work: () => Result): Result =>
  publicAddress ? askers.run({ address: addressIn(headers), isStranger: false }, work) : work();

/** Only this machine reaches the service, so the last address comes from what speaks TLS in front of it. What stands before that anybody can write. */
const addressIn = ({ 'x-forwarded-for': list = '' }: IncomingHttpHeaders) =>
  String(list)
    .replace(/^.*,/, '')
    .trim()
    .replace(/^::ffff:(?=[\d.]+$)/i, '');

/** Has the sender give up their place among those who wait, should they go away. */
export function followLeaving({ raw }: FastifyReply): void {
  const leaving = new AbortController();
  asker().left = leaving.signal;
  // An error would hold the whole request, by the lines at which it was made.
  raw.once('close', () => leaving.abort('closed'));
}

function networkOf(address: string): string {
  if (!isIPv6(address)) return address;
  // A subscriber may have all IPv6 addresses with the same first 48 bits.
  const [start, end] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const missing = end ? 8 - (start?.length ?? 0) - end.length : 0;
  return [...(start ?? []), ...Array(missing).fill('0'), ...(end ?? [])].slice(0, 3).join(':');
}
