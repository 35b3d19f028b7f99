import { countText } from '#common/utils/amounts.ts';
import { decoded } from '#contract/decoded.ts';
import type { Seed } from '#contract/powerups/tree-diagram.ts';
import { countNodes, type ImportedTree, pruneTree, TreeImportProblem } from './imported.ts';

/** The most pages that come onto the board. Of a large site these are the ones near its home page. */
export const mostPages = 400;

/** Reads the site map of a web site. One that only lists others offers these as links. */
export function parseSiteMap(text: string): ImportedTree {
  const map = new DOMParser().parseFromString(text.trim(), 'text/xml');
  const addresses = Array.from(map.getElementsByTagNameNS('*', 'loc'), (loc) => loc.textContent.trim()).filter(Boolean);
  if (map.querySelector('parsererror') || addresses.length === 0) throw new TreeImportProblem('This is no site map that can be read.');
  if (map.documentElement.localName === 'sitemapindex')
    throw new TreeImportProblem('This file lists other site maps. Open them, and drop their files here:', addresses);
  return treeOfPages(addresses);
}

/** Whether each line of a text is an address. */
export const isListOfPages = (text: string): boolean => {
  const lines = linesOf(text);
  return lines.length > 0 && lines.every((line) => /^https?:\/\/\S+$/i.test(line));
};

export const linesOf = (text: string): string[] => text.split('\n').flatMap((line) => line.trim() || []);

/** Makes a tree of pages, each beneath the one that its address lies in. `total` counts also those that the service has left out. */
export function treeOfPages(addresses: readonly string[], total = addresses.length): ImportedTree {
  type Page = Seed & { children: Page[]; url?: string };
  const urls = [...new Set(addresses)].flatMap((address) => (URL.canParse(address) ? [new URL(address)] : []));
  const hosts = new Map<string, Page>();
  const pages = new Map<string, Page>();
  for (const url of urls) {
    const home = hosts.get(url.origin) ?? { name: url.hostname.replace(/^www\./, ''), url: `${url.origin}/`, children: [] };
    hosts.set(url.origin, home);
    let [at, path] = [home, url.origin];
    const names = url.pathname.split('/').filter(Boolean);
    if (url.search) names.push(url.search);
    for (const name of names) {
      path += `/${name}`;
      const page = pages.get(path) ?? { name: titleOf(name), children: [] };
      if (!pages.has(path)) at.children.push(page);
      pages.set(path, page);
      at = page;
    }
    if (at !== home) at.url = url.href;
  }
  const [only, other] = hosts.values();
  if (!only) throw new TreeImportProblem('There is no page in this site map.');
  const root = other ? { name: 'Sites', children: [...hosts.values()] } : only;
  const missing = Math.max(0, countNodes(root) - mostPages) + total - addresses.length;
  const notes = missing > 0 ? [`${countText(missing)} pages further down are left out.`] : [];
  return { root: pruneTree(root, mostPages), flavor: 'sitemap', notes };
}

/** "about-us.html" reads "About us". */
function titleOf(part: string): string {
  const words = decoded(part)
    .replace(/\.(html?|php|aspx?|jsp)$/i, '')
    .replace(/[-_+]+/g, ' ')
    .trim();
  return words.replace(/^./u, (first) => first.toUpperCase()) || part;
}
