/*
 * Answers two routes for signed-in users: which picture searches are configured, judged by whether
 * their environment variables are non-empty, and a web search for pictures. The latter asks the
 * server at QZ_AI_SEARCH, checks its answer and reshapes each usable result. Without an address it
 * refuses with 404, and a failed fetch becomes a 502.
 */
import { z } from 'zod';
import type { FoundPhotos, PictureSearches } from '#contract/covers.ts';
import { text } from '#contract/shapes.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { formPath, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';

const webAddress = z.url({ protocol: /^https?$/ });
/** What cannot be shown is left out. */
const found = z.object({ results: z.array(z.unknown()) });
/**
 * A result needs a title neither to be present nor to be a string's worth: null passes too. Both
 * addresses must be http or https.
 */
const picture = z.object({ title: z.string().nullish(), url: webAddress, img_src: webAddress, thumbnail_src: z.string().nullish() });

/** Pictures that a user looks for elsewhere. */
export const pictureSearch = {
  'GET /powerups/pictures/searches': formPath(
    {},
    signedIn((): PictureSearches => ({ photos: Boolean(process.env.QZ_PHOTO_SEARCH_KEY), web: Boolean(process.env.QZ_AI_SEARCH) })),
  ),
  'GET /powerups/pictures/web': formPath(
    { query: text, page: z.string().regex(/^\d{1,6}$/) },
    signedIn(async (_caller, { query, page }): Promise<FoundPhotos> => {
      const { QZ_AI_SEARCH: address } = process.env;
      if (!address) throw new Refusal('No web search is set up on this service.', 404);
      const search = new URL(`${address.replace(/\/+$/, '')}/search`);
      search.search = new URLSearchParams({ q: query, categories: 'images', format: 'json', pageno: page }).toString();
      const { body } = await fetchOutside(search.href, { largest: 2 ** 23, mayBePrivate: true }).catch(() => {
        throw new Refusal('The web search does not answer.', 502);
      });
      const results = found.parse(JSON.parse(body.toString())).results.flatMap((each) => {
        const { data } = picture.safeParse(each);
        if (!data) return [];
        const { title, url, img_src: downloadUrl, thumbnail_src: thumbnail } = data;
        // A thumbnail that is missing, empty or no web address gives way to the full picture.
        const thumbnailURL = thumbnail && webAddress.safeParse(thumbnail).success ? thumbnail : downloadUrl;
        return { id: downloadUrl, description: title ?? '', photographer: new URL(url).hostname, thumbnailURL, downloadUrl };
      });
      return { total: results.length, results };
    }),
  ),
};
