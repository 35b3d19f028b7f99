import { DomUtils } from 'htmlparser2';
import type { WindowCalls } from '#contract/ai/hands.ts';
import { fetchedText, fetchOutside } from '../../base/fetch-outside.ts';
import { parseShallow } from '../../base/shallow.ts';

/** How many pictures of a web page are offered. */
const most = 12;

/** The pictures that a web page shows, each once. They are only fetched when somebody looks at them. */
export async function findWebPictures(address: string): Promise<WindowCalls['webimages']['images']> {
  const page = await fetchOutside(address, { largest: 3 * 2 ** 20, mayCut: true, accept: 'text/html, image/*' });
  if (page.type.startsWith('image/')) return [{ url: address, title: '' }];
  const found = new Map<string, string>();
  for (const { attribs } of DomUtils.getElementsByTagName('img', parseShallow(fetchedText(page)))) {
    const { src, 'data-src': late, alt = '' } = attribs;
    const source = src?.startsWith('data:') ? late : src || late;
    const url = source && URL.canParse(source, page.url) ? new URL(source, page.url) : undefined;
    if (url && /^https?:$/.test(url.protocol) && !found.has(url.href)) found.set(url.href, alt);
  }
  return Array.from(found, ([url, title]) => ({ url, title })).slice(0, most);
}
