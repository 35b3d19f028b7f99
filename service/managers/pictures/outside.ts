import { once } from 'node:events';
import type { FastifyReply } from 'fastify';
import { outsidePicturePath } from '#contract/outside-picture.ts';
import { text } from '#contract/shapes.ts';
import { asker, askerNetwork } from '../../base/asker.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { anybody, formPath } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { application, originOf } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';

/** Anybody can say that they are a visitor's browser: all strangers together get a few at a time, and no more memory than those take. */
const forStrangers = inTurns(8, 1000);
/** Who asks for pictures that never come has them wait for each other, and not everybody. */
const mostOfNetwork = 4;
const networks = new Map<string, { readonly turns: ReturnType<typeof inTurns>; asked: number }>();

async function forStranger(work: () => Promise<unknown>): Promise<void> {
  const name = askerNetwork();
  const network = networks.get(name) ?? { turns: inTurns(mostOfNetwork, 1000), asked: 0 };
  networks.set(name, network);
  network.asked++;
  try {
    await network.turns(() => forStrangers(work, name));
  } finally {
    if (--network.asked === 0) networks.delete(name);
  }
}

/** Pictures and PDFs that boards have from elsewhere. Only our own pages show them, so the service fetches for nobody else. */
export const outsidePictures = {
  [`GET /${outsidePicturePath}` as const]: formPath(
    { u: text },
    anybody(async (_service, { u: address, reply }) => {
      const { referer = '', host } = reply.request.headers;
      const page = URL.canParse(referer) ? new URL(referer).origin : '';
      if (page !== application && page !== originOf(host)) throw new Refusal('There is no such picture.', 404);
      const fetchAndSend = async () => {
        const { type, body } = await fetchOutside(address, { largest: 25 * 2 ** 20, accept: 'image/*,application/pdf' });
        // Many hosts do not say what it is.
        const isPdf = body.subarray(0, 5).toString('latin1') === '%PDF-';
        if (!isPdf && !/^image\//i.test(type)) throw new Refusal('This address holds no picture.', 404);
        reply.headers({
          'Cache-Control': 'private, max-age=86400',
          'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
          'X-Content-Type-Options': 'nosniff',
        });
        void reply.type(isPdf ? 'application/pdf' : type).send(body);
      };
      const { isStranger } = asker();
      if (!isStranger) await fetchAndSend();
      else await forStranger(() => fetchAndSend().then(() => hasLeft(reply)));
      return reply;
    }),
  ),
};

/** Resolves when the answer has left: until then the picture takes memory. A slow reader does not hold up the others for long. */
const hasLeft = ({ raw }: FastifyReply) =>
  raw.closed ? undefined : once(raw, 'close', { signal: AbortSignal.timeout(20_000) }).catch(() => {});
