import { AsyncLocalStorage } from 'node:async_hooks';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { Readable } from 'node:stream';
import type { FastifyReply } from 'fastify';
import { outsidePicturePath } from '#contract/outside-picture.ts';
import { text } from '#contract/shapes.ts';
import { asker, askerNetwork } from '../../base/asker.ts';
import { type Fetched, fetchOutside } from '../../base/fetch-outside.ts';
import { anybody, formPath } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { application, originOf, publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { Allowance } from '../../store/Allowance.ts';

/** In bytes. */
const largest = 25 * 2 ** 20;
/** In bytes: what a member, or all visitors of a network, have fetched within an hour. A class of 300 may look at one board. */
const fetched = new Allowance(8 * 2 ** 30, 60);
/** Anybody can say that they are a visitor's browser: all strangers together get a few at a time, and no more memory than those take. */
const forStrangers = inTurns(8, 1000);
/** Who asks for pictures that never come has them wait for each other, and not everybody. So many of the largest fit into a member's memory. */
const mostAtOnce = { ofMember: 6, ofNetwork: 4 };
const askers = new Map<string, { readonly turns: ReturnType<typeof inTurns>; asked: number }>();

/** Without its address, which may be very long. */
type Found = Pick<Fetched, 'type' | 'body'>;

/** What is on a board is fetched once for all who open it within a minute, by a hash of its address. */
const underWay = new Map<string, Promise<Found>>();
const kept = new Map<string, Found>();
/** In bytes. */
const [mostKept, sizeOfEntry] = [128 * 2 ** 20, 1024];
let keptSize = 0;
/** Promises and timers hold the request in which they began, whose headers may be as large as a picture: what stays for long begins in none. */
const inNoRequest = AsyncLocalStorage.snapshot();

async function inOwnTurn(name: string, most: number, work: () => Promise<unknown>): Promise<void> {
  const known = askers.get(name) ?? { turns: inTurns(most, 5000), asked: 0 };
  askers.set(name, known);
  known.asked++;
  try {
    await known.turns(work);
  } finally {
    if (--known.asked === 0) askers.delete(name);
  }
}

/** Pictures and PDFs that boards have from elsewhere. Only our own pages show them, so the service fetches for nobody else. */
export const outsidePictures = {
  [`GET /${outsidePicturePath}` as const]: formPath(
    { u: text },
    anybody(async ({ gate }, { u: address, reply }, caller) => {
      const { referer = '', host } = reply.request.headers;
      const page = URL.canParse(referer) ? new URL(referer).origin : '';
      if (page !== application && page !== originOf(host)) throw new Refusal('There is no such picture.', 404);
      const name = caller?.user.username ?? askerNetwork();
      const fetchAndSend = async () => {
        const { type, body } = await fetchOnce(name, address);
        const isPicture = /^image\//i.test(type);
        if (!isPicture && !isPdf(body)) throw new Refusal('This address holds no picture.', 404);
        if (caller) gate.holdContent(reply, caller, body.length);
        reply.headers({
          'Cache-Control': 'private, max-age=86400',
          'Content-Length': body.length,
          'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
          'X-Content-Type-Options': 'nosniff',
        });
        // The gate would count a buffer at once, and cut off one of several large PDFs. A stranger's turn is their share while they read.
        void reply.type(isPicture ? type : 'application/pdf').send(Readable.from(body));
        if (!(await hasLeft(reply))) gate.holdContent(reply, caller, body.length);
      };
      if (asker().isStranger) await inOwnTurn(name, mostAtOnce.ofNetwork, () => forStrangers(fetchAndSend, name));
      else await inOwnTurn(name, mostAtOnce.ofMember, fetchAndSend);
      return reply;
    }),
  ),
};

async function fetchOnce(name: string, address: string): Promise<Found> {
  const key = createHash('sha256').update(address).digest('base64');
  const known = kept.get(key) ?? underWay.get(key);
  if (known) return known;
  const coming = fetchCounted(name, address);
  underWay.set(key, coming);
  try {
    const { type, body } = await coming;
    keep(key, { type, body });
    return { type, body };
  } finally {
    underWay.delete(key);
  }
}

/** What finds no room is fetched again for the next. */
function keep(key: string, found: Found): void {
  const size = found.body.length + sizeOfEntry;
  if (keptSize + size > mostKept) return;
  keptSize += size;
  kept.set(key, found);
  const forget = () => {
    kept.delete(key);
    keptSize -= size;
  };
  inNoRequest(() => setTimeout(forget, 60_000).unref());
}

/** Whoever runs a service for others pays for what it fetches. */
async function fetchCounted(name: string, address: string): Promise<Fetched> {
  if (publicAddress && !fetched.take(name, largest))
    throw new Refusal('Very much was fetched for you within an hour. Please go on later.', 429);
  let size = 0;
  const onBytes = (count: number) => {
    size += count;
  };
  try {
    return await fetchOutside(address, { largest, accept: 'image/*,application/pdf', onBytes });
  } finally {
    // What it did not need.
    if (publicAddress) fetched.take(name, size - largest);
  }
}

/** Many hosts do not say so, and many files begin with something else. */
const isPdf = (body: Buffer) => body.subarray(0, 1024).includes('%PDF-');

/** Resolves when the answer has left: until then the picture takes memory. A slow reader does not hold up the others for long. */
async function hasLeft({ raw }: FastifyReply): Promise<boolean> {
  if (!raw.closed) await once(raw, 'close', { signal: AbortSignal.timeout(20_000) }).catch(() => {});
  return raw.closed;
}
