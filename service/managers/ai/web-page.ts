import type { Reader } from '../../base/Beside.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { Refusal } from '../../Refusal.ts';
import type { StyledPage } from '../../reading/site-brand.ts';

const mostSheets = 20;

/** A page of the web as one text that a window can measure: its style sheets lie in it, its pictures at full addresses, and it runs no scripts. */
export async function readWebPage(address: string, beside: Reader): Promise<StyledPage> {
  const page = await fetchOutside(address, { largest: 10 * 2 ** 20, accept: 'text/html' });
  if (!/html/i.test(page.type)) throw new Refusal('This address holds no web page.');
  const { title, parts, sheets } = await beside.run('readPage', page);
  const texts = await Promise.all(sheets.slice(0, mostSheets).map((sheet) => readSheet(sheet, beside)));
  const html = parts.map((part, index) => (index === 0 ? part : `>${texts[index - 1] ?? ''}</style>${part}`)).join('');
  return { html, title, url: page.url };
}

/** A page does without one that cannot be had. */
const readSheet = async (address: string, beside: Reader): Promise<string> =>
  address &&
  fetchOutside(address, { largest: 3 * 2 ** 20, accept: 'text/css' })
    .then((sheet) => beside.run('readSheet', sheet))
    .catch(() => '');
