import { DomUtils } from 'htmlparser2';
import type { Fetched } from '../base/fetch-outside.ts';
import { parseShallow } from '../base/shallow.ts';
import { fetchedText } from './fetched-text.ts';

/** How many pictures of a web page are offered. */
const most = 12;

/** The pictures of a web page, each once, with what it says of them. */
export function picturesIn(page: Fetched): { url: string; title: string }[] {
  const found = new Map<string, string>();
  for (const { attribs } of DomUtils.getElementsByTagName('img', parseShallow(fetchedText(page)))) {
    const { src, 'data-src': late, alt = '' } = attribs;
    const source = src?.startsWith('data:') ? late : src || late;
    const url = source && URL.canParse(source, page.url) ? new URL(source, page.url) : undefined;
    if (url && /^https?:$/.test(url.protocol) && !found.has(url.href)) found.set(url.href, alt);
  }
  return Array.from(found, ([url, title]) => ({ url, title })).slice(0, most);
}
