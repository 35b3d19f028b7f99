import { DomUtils } from 'htmlparser2';
import { fetchedText, fetchOutside } from '../../base/fetch-outside.ts';
import { parseShallow } from '../../base/shallow.ts';
import { Refusal } from '../../Refusal.ts';

type Element = ReturnType<typeof DomUtils.getElementsByTagName>[number];
type Node = Element['children'][number];

const mostSheets = 20;

/** A page of the web as one text that a window can measure: its style sheets lie in it, its pictures at full addresses, and it runs no scripts. */
export async function readWebPage(address: string): Promise<{ html: string; title: string; url: URL }> {
  const page = await fetchOutside(address, { largest: 10 * 2 ** 20, accept: 'text/html' });
  if (!/html/i.test(page.type)) throw new Refusal('This address holds no web page.');
  const document = parseShallow(fetchedText(page));
  const all = (test: (element: Element) => boolean) => DomUtils.findAll(test, document.children);
  const [base] = all(({ name, attribs }) => name === 'base' && Boolean(attribs.href));
  const from = URL.parse(base?.attribs.href ?? '', page.url)?.href ?? page.url.href;
  for (const element of all(isActive)) DomUtils.removeElement(element);
  const [body] = all(({ name }) => name === 'body');
  const shown = (body?.children ?? document.children).filter((node) => !isStyle(node));
  const hasPictures = all(({ name }) => name === 'img' || name === 'svg').length > 0;
  if (!hasPictures && !DomUtils.textContent(shown).trim()) throw new Refusal('This page shows nothing without its scripts.');
  for (const element of all(({ attribs }) => Boolean(attribs.src || attribs['data-src'] || attribs.style))) makeWhole(element, from);
  const links = all(({ name, attribs }) => name === 'link' && /\bstylesheet\b/i.test(attribs.rel ?? '') && Boolean(attribs.href));
  const sheets = await Promise.all(links.slice(0, mostSheets).map(({ attribs }) => readSheet(URL.parse(attribs.href ?? '', from)?.href)));
  const html = links.reduce((text, link, index) => {
    const { media } = link.attribs;
    const sheet = (sheets[index] ?? '').replaceAll(/<(?=\/style)/gi, '‹');
    return text.replace(
      DomUtils.getOuterHTML(link),
      () => `<style${media ? ` media="${media.replaceAll('"', '')}"` : ''}>${sheet}</style>`,
    );
  }, DomUtils.getOuterHTML(document));
  const [title] = all(({ name }) => name === 'title');
  return { html, title: title ? DomUtils.textContent(title).replaceAll(/\s+/g, ' ').trim() : '', url: page.url };
}

const isActive = ({ name, attribs }: Element) =>
  ['script', 'iframe', 'frame', 'object', 'embed', 'base', 'noscript', 'source'].includes(name) ||
  (name === 'meta' && 'http-equiv' in attribs);

const isStyle = (node: Node) => 'name' in node && node.name === 'style';

/** Has the pictures of an element load at once, from their own addresses. */
function makeWhole({ attribs }: Element, from: string): void {
  const { src, 'data-src': later, style } = attribs;
  const address = !src || src.startsWith('data:') ? (later ?? src) : src;
  if (address) attribs.src = URL.parse(address, from)?.href ?? '';
  for (const name of ['srcset', 'loading', 'sizes']) delete attribs[name];
  if (style) attribs.style = withFullAddresses(style, from);
}

/** A page does without one that cannot be had. */
async function readSheet(address: string | undefined): Promise<string> {
  const sheet = address && (await fetchOutside(address, { largest: 3 * 2 ** 20, accept: 'text/css' }).catch(() => undefined));
  return sheet ? withFullAddresses(fetchedText(sheet), sheet.url.href) : '';
}

const withFullAddresses = (css: string, from: string) =>
  css.replaceAll(/url\(\s*(["']?)([^"')]+)\1\s*\)/g, (whole, quote: string, address: string) =>
    address.startsWith('data:') || address.startsWith('#') ? whole : `url(${quote}${URL.parse(address, from)?.href ?? ''}${quote})`,
  );
