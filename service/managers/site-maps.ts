import { gunzipSync } from 'node:zlib';
import { z } from 'zod';
import { type SiteMap, siteMapPath } from '#contract/site-map.ts';
import { fetchedText, fetchOutside } from '../base/fetch-outside.ts';
import { formPath, type Manager, signedIn } from '../base/manager.ts';
import { parseShallow } from '../base/shallow.ts';
import { Refusal } from '../Refusal.ts';

/** How many maps of one site are read, and how many of its pages are answered. */
const [mostMaps, mostPages] = [20, 5000];
const largest = 20 * 2 ** 20;

/** Reads the site maps of web sites for tree diagrams. */
export default {
  paths: {
    [`POST ${siteMapPath}` as const]: formPath(
      { url: z.string().max(8000) },
      signedIn((_caller, { url }) => findSiteMap(url)),
    ),
  },
} satisfies Manager;

/** A site names its maps in its robots.txt, or has one at the usual place. The address of a map itself will do too. */
export async function findSiteMap(address: string): Promise<SiteMap> {
  const given = address.trim().replace(/^(?!https?:\/\/)/i, 'https://');
  if (!URL.canParse(given)) throw new Refusal('This is no web address.');
  const site = new URL(given);
  const isMap = /\.(xml|txt)(\.gz)?$/i.test(site.pathname);
  const waiting = isMap ? [site.href] : await mapsOf(site);
  const seen = new Set<string>();
  const pages = new Set<string>();
  const blocked: string[] = [];
  let problem: unknown;
  for (let map = waiting.shift(); map; map = waiting.shift()) {
    if (seen.has(map)) continue;
    seen.add(map);
    if (seen.size > mostMaps) {
      blocked.push(map);
      continue;
    }
    try {
      const { isIndex, addresses } = await readMap(map);
      if (isIndex) waiting.push(...addresses);
      else for (const page of addresses) pages.add(page);
    } catch (error) {
      problem ??= error;
      if (seen.size > 1 || isMap) blocked.push(map);
    }
  }
  if (pages.size === 0 && blocked.length === 0)
    throw problem instanceof Refusal && !isMap ? new Refusal(`No site map was found there. ${problem.message}`) : problem;
  return { pages: [...pages].slice(0, mostPages), total: pages.size, blocked };
}

async function mapsOf({ origin }: URL): Promise<string[]> {
  const robots = await fetchOutside(`${origin}/robots.txt`, { largest: 2 ** 19, mayCut: true }).then(fetchedText, () => '');
  const named = Array.from(robots.matchAll(/^\s*sitemap:\s*(\S+)/gim), ([, map = '']) =>
    URL.canParse(map, origin) ? new URL(map, origin).href : '',
  );
  const maps = named.filter(Boolean);
  return maps.length > 0 ? maps : [`${origin}/sitemap.xml`];
}

async function readMap(address: string): Promise<{ isIndex: boolean; addresses: string[] }> {
  const { DomUtils } = await import('htmlparser2');
  const fetched = await fetchOutside(address, { largest, accept: 'application/xml, text/xml, text/plain, */*' });
  const isPacked = fetched.body[0] === 0x1f && fetched.body[1] === 0x8b;
  const text = fetchedText(isPacked ? { ...fetched, body: gunzipSync(fetched.body, { maxOutputLength: 4 * largest }) } : fetched);
  const isAddress = (line: string) => /^https?:\/\/\S+$/i.test(line);
  if (!/^\s*</.test(text.replace(/^\uFEFF/, ''))) return { isIndex: false, addresses: text.split(/\s+/).filter(isAddress) };
  const document = parseShallow(text, { xmlMode: true });
  const all = (names: RegExp) => DomUtils.findAll(({ name }) => names.test(name), document.children);
  if (all(/^(\w+:)?(urlset|sitemapindex)$/).length === 0) throw new Refusal('What lies there is no site map.');
  const addresses = all(/^(\w+:)?loc$/).filter(({ parent }) => /^(\w+:)?(url|sitemap)$/.test(Reflect.get(parent ?? {}, 'name')));
  return {
    isIndex: all(/^(\w+:)?sitemapindex$/).length > 0,
    addresses: addresses.map((loc) => DomUtils.textContent(loc).trim()).filter(isAddress),
  };
}
