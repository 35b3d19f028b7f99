/*
 * Passes the photo searches of signed-in users on to the search service and gives back only the
 * fields that the pages need. All three routes end in `ask`, which adds the key, fetches and
 * checks the answer against a schema. The `downloadUrl` of a found photo is what the download
 * route takes back later, to exchange it for the address of the picture.
 */
import { z } from 'zod';
import type { FoundPhotos, Photo } from '#contract/covers.ts';
import { text } from '#contract/shapes.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { formPath, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';

/**
 * These stay texts, as they are only passed on in the query. Two digits limit a page to 99 photos.
 */
const paging = { page: z.string().regex(/^\d{1,6}$/), per_page: z.string().regex(/^\d{1,2}$/), order_by: text };

const webAddress = z.url({ protocol: /^https?$/ });
const photos = z.array(
  z
    .object({
      id: z.string(),
      alt_description: z.string().nullish(),
      urls: z.object({ small: webAddress }),
      links: z.object({ download_location: webAddress }),
      user: z.object({ name: z.string() }),
    })
    .transform(
      ({ id, alt_description, urls, links, user }): Photo => ({
        id,
        description: alt_description ?? '',
        photographer: user.name,
        thumbnailURL: urls.small,
        downloadUrl: links.download_location,
      }),
    ),
);

/** The photo search. Its key stays in the service, and goes to no other host than the search's own. */
export const photoPaths: Manager['paths'] = {
  'GET /powerups/unsplash/spacephotos': formPath(
    paging,
    signedIn((_caller, { page, per_page, order_by }) => ask('photos', photos, { page, per_page, order_by })),
  ),
  'GET /powerups/unsplash/searchSpacePhotos': formPath(
    { ...paging, query: text },
    signedIn(
      (_caller, { query, page, per_page, order_by }): Promise<FoundPhotos> =>
        ask('search/photos', z.object({ total: z.number(), results: photos }), { query, page, per_page, order_by }),
    ),
  ),
  'GET /powerups/unsplash/download': formPath(
    { downloadUrl: text },
    signedIn((_caller, { downloadUrl }) => {
      // Keeps only what follows the search's own address, such as `photos/ab-1/download?x=1`. Any
      // other address becomes an empty path, which the test below refuses.
      const path = downloadUrl.startsWith(searchAddress()) ? downloadUrl.slice(searchAddress().length) : '';
      if (!/^photos\/[\w-]+\/download(\?|$)/.test(path)) throw new Refusal('This is no photo of the photo search.');
      return ask(path, z.object({ url: webAddress }));
    }),
  ),
};

/**
 * The slash at the end matters twice: without it `new URL` would drop the last part of a
 * configured path, and the prefix test above would accept a longer host name that merely begins
 * alike.
 */
const searchAddress = () => (process.env.QZ_PHOTO_SEARCH || 'https://api.unsplash.com/').replace(/\/?$/, '/');

async function ask<Answer>(path: string, shape: z.ZodType<Answer>, query: Record<string, string> = {}): Promise<Answer> {
  const key = process.env.QZ_PHOTO_SEARCH_KEY;
  if (!key) throw new Refusal('Photo search is not set up on this service: it has no key.', 404);
  const address = new URL(path, searchAddress());
  // The key comes last, and `set` replaces a parameter of the same name, so neither the query nor
  // the path can put another in its place.
  for (const [name, value] of Object.entries({ ...query, client_id: key })) address.searchParams.set(name, value);
  try {
    // The key is part of this address, so a redirect is not followed.
    const { body } = await fetchOutside(address.href, { largest: 2 ** 22, mayBePrivate: true, refusesRedirects: true });
    // An answer of another shape fails here and ends, like a failed fetch or broken JSON, in the
    // same 502.
    return shape.parse(JSON.parse(body.toString()));
  } catch {
    throw new Refusal('The photo search does not answer.', 502);
  }
}
