import { gunzipSync } from 'node:zlib';
import { Parser } from 'htmlparser2';
import type { Fetched } from '../base/fetch-outside.ts';
import { shallow } from '../base/shallow.ts';
import { Refusal } from '../Refusal.ts';
import { fetchedText } from './fetched-text.ts';

/** The most addresses that a map may have, as its format says, and the most bytes of one that is unpacked. */
const [mostAddresses, largest] = [50_000, 80 * 2 ** 20];

/** The maps that a robots.txt names. */
export const mapsNamedIn = (robots: Fetched): string[] =>
  fetchedText(robots)
    .split(/[\r\n]/)
    .map((line) => /^\s*sitemap:\s*(\S+)/i.exec(line)?.[1] ?? '')
    .flatMap((map) => (map && URL.canParse(map, robots.url) ? new URL(map, robots.url).href : []));

/** The pages of a site map, or the further maps of an index; also packed, or as a plain text. */
export function readSiteMap(fetched: Fetched): { isIndex: boolean; addresses: string[] } {
  const isPacked = fetched.body[0] === 0x1f && fetched.body[1] === 0x8b;
  const text = fetchedText(isPacked ? { ...fetched, body: gunzipSync(fetched.body, { maxOutputLength: largest }) } : fetched);
  const addresses: string[] = [];
  const note = (address: string) => {
    if (/^https?:\/\/\S+$/i.test(address) && addresses.length < mostAddresses) addresses.push(address);
  };
  if (!/^\s*</.test(text)) {
    for (const [word] of text.matchAll(/\S+/g)) note(word);
    return { isIndex: false, addresses };
  }
  const open: string[] = [];
  let [kind, address] = ['', ''];
  const handler = shallow({
    onopentag(tag) {
      const name = tag.replace(/^\w+:/, '');
      if (name === 'urlset' || name === 'sitemapindex') kind ||= name;
      open.push(name);
      address = '';
    },
    ontext(part) {
      if (open.at(-1) === 'loc') address += part;
    },
    onclosetag() {
      if (open.pop() === 'loc' && /^(url|sitemap)$/.test(open.at(-1) ?? '')) note(address.trim());
    },
  });
  new Parser(handler, { xmlMode: true }).end(text);
  if (!kind) throw new Refusal('What lies there is no site map.');
  return { isIndex: kind === 'sitemapindex', addresses };
}
