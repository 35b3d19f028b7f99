import type { WindowCalls } from '#contract/ai/hands.ts';
import type { Reader } from '../../base/Beside.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';

/** The pictures that a web page shows, each once. They are only fetched when somebody looks at them. */
export async function findWebPictures(address: string, beside: Reader): Promise<WindowCalls['webimages']['images']> {
  const page = await fetchOutside(address, { largest: 3 * 2 ** 20, mayCut: true, accept: 'text/html, image/*' });
  return page.type.startsWith('image/') ? [{ url: address, title: '' }] : beside.run('picturesIn', page);
}
