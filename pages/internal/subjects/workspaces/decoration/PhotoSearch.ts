/*
 * Finds photos through the service and fetches the chosen one as a file. Two paged listings supply
 * the search results, one for popular or searched photos and one for pictures of the web, and both
 * send their requests through a shared helper that turns a failed answer into an error. The two
 * download functions then take a found photo: one gives a plain file, the other a measured
 * picture.
 */
import { seenThroughService } from '#common/media/outside-picture.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import type { FoundPhotos, Photo, PictureSearches } from '#contract/covers.ts';
import { cutText } from '#contract/cut-text.ts';
import { PagedListing } from '../PagedListing.ts';
import { type ChosenPicture, measurePicture } from './pictures.ts';

const photoListPageLimit = 24;
const photoListPageOrder = 'popular';

/** Photos page by page: the popular ones, or those that a text finds. */
export class PhotoSearch extends PagedListing<Photo> {
  protected async fetchPage(signal: AbortSignal): Promise<{ items: Photo[]; isLast: boolean }> {
    // The service counts pages from 1, while the listing's own count is 0 before the first page.
    const page = this.pages + 1;
    const query = this.searchText;
    const paging = { page: String(page), per_page: String(photoListPageLimit) };
    if (!query) {
      const items = await ask<Photo[]>('unsplash/spacephotos', { ...paging, order_by: photoListPageOrder }, signal);
      // The popular list comes without a total, so only an empty page shows that it has ended.
      return { items, isLast: items.length === 0 };
    }
    const { total, results } = await ask<FoundPhotos>('unsplash/searchSpacePhotos', { query, ...paging, order_by: 'relevant' }, signal);
    // With a total of 50, page 2 reaches 48 and the search goes on; page 3 reaches 72 and is the
    // last. A total of exactly 48 costs one more request, whose empty page ends it.
    return { items: results, isLast: results.length === 0 || total < page * photoListPageLimit };
  }
}

/** Pictures of the web, for words. Each is fetched through the service. */
export class WebPictureSearch extends PagedListing<Photo> {
  protected async fetchPage(signal: AbortSignal): Promise<{ items: Photo[]; isLast: boolean }> {
    const query = this.searchText;
    // Without words there is nothing to look for, so no request is sent.
    if (!query) return { items: [], isLast: true };
    const { results } = await ask<FoundPhotos>('pictures/web', { query, page: String(this.pages + 1) }, signal);
    return { items: results, isLast: results.length === 0 };
  }
}

export const pictureSearches = (): Promise<PictureSearches> => ask<PictureSearches>('pictures/searches', {});

/** The file of a picture that was found on the web. Rejects with the reason. */
export async function downloadFromWeb({ downloadUrl, description }: Photo): Promise<File> {
  const response = await fetchFromService(seenThroughService(downloadUrl));
  const content = await response.blob();
  // A good status is not enough: the address may answer with something other than a picture, such
  // as a web page.
  if (!response.ok || !content.type.startsWith('image/')) throw new Error('This picture cannot be fetched from where it lies.');
  // Characters that file names may not hold become spaces before the text is cut to 60. A
  // description with nothing left gives "Picture".
  const name = cutText(description.replaceAll(/[\\/:*?"<>|]+/g, ' ').trim(), 60) || 'Picture';
  // The extension comes from the content type after "image/", without any suffix: "image/svg+xml"
  // gives "svg" and "image/jpeg" gives "jpg".
  return new File(
    [content],
    `${name}.${content.type
      .slice(6)
      .replace(/\+.*|;.*/, '')
      .replace('jpeg', 'jpg')}`,
    { type: content.type },
  );
}

/** Downloads a photo, 2000 pixels wide. Rejects with the reason. */
export async function downloadPhoto({ id, downloadUrl }: Photo): Promise<ChosenPicture> {
  const { url } = await ask<{ url: string }>('unsplash/download', { downloadUrl });
  // The width is appended with "&", so the address that the service returns must already have a
  // query. Cookies are left out of this request to another host.
  const response = await fetch(`${url}&w=2000`, { credentials: 'omit' });
  if (response.status !== 200) throw new Error(`The photo's host answers with status ${response.status}.`);
  const content = await response.blob();
  return measurePicture(new File([content], `${id}.jpg`, { type: content.type }));
}

/**
 * The text of a failed answer becomes the error's message. Without a signal the request cannot be
 * cancelled.
 */
async function ask<Answer>(path: string, query: Record<string, string>, signal?: AbortSignal): Promise<Answer> {
  const response = await fetchFromService(`${QZ_Global.powerupServerURL()}${path}?${new URLSearchParams(query)}`, { signal });
  if (!response.ok) throw new Error(await response.text());
  return response.json();
}
