import { nodesOf } from '#contract/powerups/tree.ts';
import type { TreeNode } from '#contract/powerups/tree-diagram.ts';

/** A name such as example.com, also with a path behind it; the name of a file is none. */
const bareDomain = /^((?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+(?!(?:html?|php|aspx?|jsp|pdf)\b)[a-z]{2,}(?::\d+)?)(\/\S*)?$/i;
const originOf = (address: string) => /^https?:\/\/[^/\s]+/i.exec(address.trim())?.[0] ?? '';

/** The origin for the paths of a site map: the root says it, or else the first page that has a whole address. Empty for none. */
export function siteOrigin(root: TreeNode | undefined): string {
  const url = root?.url.trim() ?? '';
  const domain = bareDomain.exec(url)?.[1];
  return (
    originOf(url) ||
    (domain && `https://${domain}`) ||
    (nodesOf(root)
      .map(({ url }) => originOf(url))
      .find(Boolean) ??
      '')
  );
}

/** The whole address that a node leads to; empty where there is none. */
export function nodeLink({ url }: Pick<TreeNode, 'url'>, origin: string): string {
  const address = url.trim();
  if (/^https?:\/\//i.test(address)) return address;
  if (bareDomain.test(address)) return `https://${address}`;
  return address.startsWith('/') && origin ? origin + (address === '/' ? '' : address) : '';
}
