/*
 * Reads site maps over real requests from a small server that plays the site. Each test hands over
 * its files by path, and a path without a file is answered with 403. Server and environment are
 * put back when the test ends.
 */
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readingHere } from '../base/Beside.ts';
import { startTestServer } from '../startTestServer.ts';
import { findSiteMap } from './site-maps.ts';

/**
 * The address is known only once the server runs, so SITE is filled in while answering. Buffers go
 * out unchanged, which is why the packed map names a full address.
 */
async function serve(files: Record<string, string | Buffer>): Promise<string> {
  const { url: site, close } = await startTestServer(({ url = '' }, response) => {
    const file = files[url];
    response.writeHead(file === undefined ? 403 : 200).end(typeof file === 'string' ? file.replaceAll('SITE', site) : file);
  });
  onTestFinished(close);
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  onTestFinished(() => void vi.unstubAllEnvs());
  return site;
}

const pages = (...paths: string[]) => `<urlset>${paths.map((path) => `<url><loc>SITE${path}</loc></url>`).join('')}</urlset>`;

test('the maps that a site names are read with those that they refer to, and what it refuses is told', async () => {
  const packed = '<urlset><url><loc>https://example.org/packed</loc></url></urlset>';
  const site = await serve({
    '/robots.txt': 'User-agent: *\nSitemap: /maps.xml',
    '/maps.xml':
      '<sitemapindex><sitemap><loc>SITE/a.xml</loc></sitemap><sitemap><loc>SITE/b.xml.gz</loc></sitemap><sitemap><loc>SITE/no.xml</loc></sitemap><sitemap><loc>SITE/maps.xml</loc></sitemap></sitemapindex>',
    '/a.xml': pages('/', '/about', '/about'),
    '/b.xml.gz': gzipSync(packed),
  });
  // "/about" is listed twice but counted once, which makes three pages. The index also names
  // itself, and that must not lead round in a circle.
  expect(await findSiteMap(site, readingHere)).toEqual({
    pages: [`${site}/`, `${site}/about`, 'https://example.org/packed'],
    total: 3,
    blocked: [`${site}/no.xml`],
  });
});

test('without a word in robots.txt the usual place is tried, and a site without a map says so', async () => {
  const site = await serve({ '/sitemap.xml': pages('/one') });
  // Starting from a deeper page, the map is still looked for at the root of the site.
  expect((await findSiteMap(`${site}/some/page`, readingHere)).pages).toEqual([`${site}/one`]);
  await expect(findSiteMap(await serve({}), readingHere)).rejects.toThrow('No site map was found there.');
});
