/*
 * Turns the address of a web site into a brand with its logos as data addresses. The page is read
 * and picked apart first; then the logos are fetched while a model is asked for the voice. What
 * fails among the logos or in the voice is left out or empty, whereas a page that cannot be read
 * fails the whole call.
 */
import { z } from 'zod';
import type { SiteBrand, SiteLogo } from '#contract/brand-kit-calls.ts';
import { largestLogo } from '#contract/brand-kits.ts';
import { cutText } from '#contract/cut-text.ts';
import { Requests } from '../../ai/Requests.ts';
import { modelInstructions } from '../../ai/writers.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import type { FoundLogo } from '../../reading/site-brand.ts';
import { readWebPage } from '../ai/web-page.ts';

const reading = inTurns(2);

/** What a web site tells of its brand. Only the voice needs a model. */
export async function readSiteBrand(caller: Caller, address: string): Promise<SiteBrand> {
  // Others need not wait for the model.
  const { brand, voice } = await reading(async () => {
    const beside = caller.service.use(Beside);
    const page = await readWebPage(address.trim().replace(/^(?!https?:\/\/)/i, 'https://'), beside);
    const { logo, dark, icon, words, ...told } = await beside.run('brandOfPage', page);
    // Started before the logos are fetched, so that the two run side by side.
    const voice = voiceOf(caller, words, page.title);
    // A logo that fails becomes undefined, and the spreads below then leave out its key
    // altogether.
    const [main, logoDark, logoIcon] = await Promise.all(
      [logo, dark, icon].map((found) => found && fetchLogo(found).catch(() => undefined)),
    );
    const brand = { ...told, ...(main && { logo: main }), ...(logoDark && { logoDark }), ...(logoIcon && { logoIcon }) };
    // The promise travels inside an object: returned by itself it would be awaited here, and the
    // turn would last as long as the model.
    return { brand, voice };
  }, caller.user.username);
  return { ...brand, voice: await voice };
}

async function fetchLogo({ name, address = '', drawing }: FoundLogo): Promise<SiteLogo | undefined> {
  if (drawing) return { name, dataUrl: addressOf('image/svg+xml', Buffer.from(drawing)) };
  if (/^data:image\/[\w+.-]+;base64,/.test(address)) return { name, dataUrl: address };
  const { type, body } = await fetchOutside(address, { largest: largestLogo, accept: 'image/*' });
  // "image/PNG; q=1" gives "image/png". A kind that is not in the list below yields no logo.
  const [kind = ''] = type.toLowerCase().split(';');
  return /^image\/(png|jpeg|webp|gif|svg\+xml)$/.test(kind) ? { name: cutText(name, 200), dataUrl: addressOf(kind, body) } : undefined;
}

const addressOf = (type: string, content: Buffer) => `data:${type};base64,${content.toString('base64')}`;

const voice = z.object({ voice: z.string().min(1).max(600) });

/** How the site speaks; nothing without a model, or when that does not answer in time. */
async function voiceOf({ service, user }: Caller, text: string, title: string): Promise<string> {
  const { model, credits } = service.use(Requests);
  // White space shrinks before the cut, so that the 4000 characters hold words and not
  // indentation.
  const content = `${title}\n${text.replaceAll(/\s+/g, ' ').trim().slice(0, 4000)}`;
  const words = 'How does this brand speak?';
  const signal = AbortSignal.timeout(40_000);
  return credits
    .spend(user.username, async () => (await model.fill(voice, { ...(await modelInstructions('voice')), words, content, signal })).voice)
    .catch(() => '');
}
