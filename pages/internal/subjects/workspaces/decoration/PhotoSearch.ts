import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import type { FoundPhotos, Photo } from '#contract/covers.ts';
import { PagedListing } from '../PagedListing.ts';
import { type ChosenPicture, measure } from './pictures.ts';

const photoListPageLimit = 24;
const photoListPageOrder = 'popular';

/** Photos page by page: the popular ones, or those that a text finds. */
export class PhotoSearch extends PagedListing<Photo> {
  protected async fetchPage(signal: AbortSignal): Promise<{ items: Photo[]; isLast: boolean }> {
    const page = this.pages + 1;
    const query = this.searchText;
    const paging = { page: String(page), per_page: String(photoListPageLimit) };
    if (!query) {
      const items = await ask<Photo[]>('spacephotos', { ...paging, order_by: photoListPageOrder }, signal);
      return { items, isLast: items.length === 0 };
    }
    const { total, results } = await ask<FoundPhotos>('searchSpacePhotos', { query, ...paging, order_by: 'relevant' }, signal);
    return { items: results, isLast: results.length === 0 || total < page * photoListPageLimit };
  }
}

/** Its file, 2000 pixels wide. Rejects with the reason. */
export async function downloadPhoto({ id, downloadUrl }: Photo): Promise<ChosenPicture> {
  const { url } = await ask<{ url: string }>('download', { downloadUrl });
  const response = await fetch(`${url}&w=2000`, { credentials: 'omit' });
  if (response.status !== 200) throw new Error(`The photo's host answers with status ${response.status}.`);
  const content = await response.blob();
  return measure(new File([content], `${id}.jpg`, { type: content.type }));
}

async function ask<Answer>(path: string, query: Record<string, string>, signal?: AbortSignal): Promise<Answer> {
  const response = await fetchFromService(`${QZ_Global.powerupServerURL()}unsplash/${path}?${new URLSearchParams(query)}`, { signal });
  if (!response.ok) throw new Error(await response.text());
  return response.json();
}
