import { z } from 'zod';
import { type SiteMap, siteMapPath } from '#contract/site-map.ts';
import { Beside, type Reader } from '../base/Beside.ts';
import { fetchOutside } from '../base/fetch-outside.ts';
import { formPath, type Manager, signedIn } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';

/** How many maps of one site are read, and how many of its pages are answered. */
const [mostMaps, mostPages] = [20, 5000];
const largest = 20 * 2 ** 20;
const accept = 'application/xml, text/xml, text/plain, */*';

/** Reads the site maps of web sites for tree diagrams. */
export default {
  paths: {
    [`POST ${siteMapPath}` as const]: formPath(
      { url: z.string().max(8000) },
      signedIn(({ service }, { url }) => findSiteMap(url, service.use(Beside))),
    ),
  },
} satisfies Manager;

/** A site names its maps in its robots.txt, or has one at the usual place. The address of a map itself will do too. */
export async function findSiteMap(address: string, beside: Reader): Promise<SiteMap> {
  const given = address.trim().replace(/^(?!https?:\/\/)/i, 'https://');
  if (!URL.canParse(given)) throw new Refusal('This is no web address.');
  const site = new URL(given);
  const isMap = /\.(xml|txt)(\.gz)?$/i.test(site.pathname);
  const waiting = isMap ? [site.href] : await mapsOf(site, beside);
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
      const { isIndex, addresses } = await beside.run('readSiteMap', await fetchOutside(map, { largest, accept }));
      for (const found of addresses) {
        if (isIndex) waiting.push(found);
        else pages.add(found);
      }
    } catch (error) {
      problem ??= error;
      if (seen.size > 1 || isMap) blocked.push(map);
    }
  }
  if (pages.size === 0 && blocked.length === 0)
    throw problem instanceof Refusal && !isMap ? new Refusal(`No site map was found there. ${problem.message}`) : problem;
  return { pages: [...pages].slice(0, mostPages), total: pages.size, blocked };
}

async function mapsOf({ origin }: URL, beside: Reader): Promise<string[]> {
  const robots = await fetchOutside(`${origin}/robots.txt`, { largest: 2 ** 19, mayCut: true }).catch(() => undefined);
  const maps = robots ? await beside.run('mapsNamedIn', robots) : [];
  return maps.length > 0 ? maps : [`${origin}/sitemap.xml`];
}
