import { outsidePicturePath } from '#contract/outside-picture.ts';
import { text } from '#contract/shapes.ts';
import { asker, askerNetwork, followLeaving } from '../../base/asker.ts';
import { anybody, formPath } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { application, originOf } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { OutsideFiles } from './OutsideFiles.ts';

/** Anybody can say that they are a visitor's browser: for all strangers together a few are fetched at a time. */
const forStrangers = inTurns(16, 1000);
/** Who asks for pictures that never come has them wait for each other, and not everybody. */
const mostAtOnce = { ofMember: 6, ofNetwork: 4 };
const askers = new Map<string, { readonly turns: ReturnType<typeof inTurns>; asked: number }>();

async function inOwnTurn<Result>(name: string, most: number, address: string, work: () => Promise<Result>): Promise<Result> {
  const known = askers.get(name) ?? { turns: inTurns(most, 5000), asked: 0 };
  askers.set(name, known);
  known.asked++;
  try {
    // The pictures of one host do not wait for all those that another one never sends.
    return await known.turns(work, URL.parse(address)?.host);
  } finally {
    if (--known.asked === 0) askers.delete(name);
  }
}

/** Pictures and PDFs that boards have from elsewhere. Only our own pages show them, so the service fetches for nobody else. */
export const outsidePictures = {
  [`GET /${outsidePicturePath}` as const]: formPath(
    { u: text },
    anybody(async (service, { u: address, reply }, caller) => {
      const { referer = '', host } = reply.request.headers;
      const page = URL.canParse(referer) ? new URL(referer).origin : '';
      if (page !== application && page !== originOf(host)) throw new Refusal('There is no such picture.', 404);
      followLeaving(reply);
      const name = caller?.user.username ?? askerNetwork();
      const open = () => service.use(OutsideFiles).open(name, address);
      const { type, size, lasts, content } = asker().isStranger
        ? await inOwnTurn(name, mostAtOnce.ofNetwork, address, () => forStrangers(open, name))
        : await inOwnTurn(name, mostAtOnce.ofMember, address, open);
      reply.headers({
        'Cache-Control': `private, ${lasts}`,
        'Content-Length': size,
        'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
        'X-Content-Type-Options': 'nosniff',
      });
      return reply.type(type).send(content);
    }),
  ),
};
