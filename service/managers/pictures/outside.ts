import { once } from 'node:events';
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
/** Who asks for pictures that never come has them wait for each other, and not everybody. */
const mostAtOnce = { ofMember: 8, ofNetwork: 4 };
const askers = new Map<string, { readonly turns: ReturnType<typeof inTurns>; asked: number }>();

async function inOwnTurn(name: string, most: number, work: () => Promise<unknown>): Promise<void> {
  const known = askers.get(name) ?? { turns: inTurns(most, 1000), asked: 0 };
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
        const { type, body } = await fetchCounted(name, address);
        const isPicture = /^image\//i.test(type);
        if (!isPicture && !isPdf(body)) throw new Refusal('This address holds no picture.', 404);
        gate.holdContent(reply, caller, body.length);
        reply.headers({
          'Cache-Control': 'private, max-age=86400',
          'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
          'X-Content-Type-Options': 'nosniff',
        });
        void reply.type(isPicture ? type : 'application/pdf').send(body);
      };
      if (asker().isStranger)
        await inOwnTurn(name, mostAtOnce.ofNetwork, () => forStrangers(() => fetchAndSend().then(() => hasLeft(reply)), name));
      else await inOwnTurn(name, mostAtOnce.ofMember, fetchAndSend);
      return reply;
    }),
  ),
};

/** Whoever runs a service for others pays for what it fetches. */
async function fetchCounted(name: string, address: string): Promise<Fetched> {
  if (publicAddress && !fetched.take(name, largest))
    throw new Refusal('Very much was fetched for you within an hour. Please go on later.', 429);
  let size = 0;
  try {
    const found = await fetchOutside(address, { largest, accept: 'image/*,application/pdf' });
    size = found.body.length;
    return found;
  } finally {
    // What it did not need.
    if (publicAddress) fetched.take(name, size - largest);
  }
}

/** Many hosts do not say so, and many files begin with something else. */
const isPdf = (body: Buffer) => body.subarray(0, 1024).includes('%PDF-');

/** Resolves when the answer has left: until then the picture takes memory. A slow reader does not hold up the others for long. */
const hasLeft = ({ raw }: FastifyReply) =>
  raw.closed ? undefined : once(raw, 'close', { signal: AbortSignal.timeout(20_000) }).catch(() => {});
