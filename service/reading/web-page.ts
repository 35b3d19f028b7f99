/*
 * Turns fetched HTML into script-free markup with gaps for its style sheets, and HTML into plain
 * lines of text. `readPage` parses the page, strips what is active, makes addresses absolute and
 * cuts the markup where each linked sheet belongs. `readSheet` prepares the text for such a gap,
 * so sheet number i goes between parts i and i + 1. `wordsOf` works on its own, from a string.
 */
import { randomUUID } from 'node:crypto';
import { DomUtils } from 'htmlparser2';
import type { Fetched } from '../base/fetch-outside.ts';
import { parseShallow } from '../base/shallow.ts';
import { Refusal } from '../Refusal.ts';
import type { ParsedElement } from './dom.ts';
import { fetchedText } from './fetched-text.ts';

type Node = ParsedElement['children'][number];

/** A page without its scripts, which shows its pictures from their full addresses. */
export interface ReadPage {
  readonly title: string;
  /** The markup, cut within the tags that are to hold the style sheets. */
  readonly parts: readonly string[];
  /** Their addresses, in that order; empty for one that has none. */
  readonly sheets: readonly string[];
}

export function readPage(page: Fetched): ReadPage {
  const document = parseShallow(fetchedText(page));
  const all = (test: (element: ParsedElement) => boolean) => DomUtils.findAll(test, document.children);
  // Must be read before the active elements go, as `base` is one of them.
  const [base] = all(({ name, attribs }) => name === 'base' && Boolean(attribs.href));
  const from = URL.parse(base?.attribs.href ?? '', page.url)?.href ?? page.url;
  for (const element of all(isActive)) DomUtils.removeElement(element);
  const [body] = all(({ name }) => name === 'body');
  const shown = (body?.children ?? document.children).filter((node) => !isStyle(node));
  const hasPictures = all(({ name }) => name === 'img' || name === 'svg').length > 0;
  if (!hasPictures && !DomUtils.textContent(shown).trim()) throw new Refusal('This page shows nothing without its scripts.');
  for (const element of all(({ attribs }) => Boolean(attribs.src || attribs['data-src'] || attribs.style))) makeWhole(element, from);
  const [title] = all(({ name }) => name === 'title');
  const links = all(({ name, attribs }) => name === 'link' && /\bstylesheet\b/i.test(attribs.rel ?? '') && Boolean(attribs.href));
  // An address that cannot be parsed stays as an empty string, so that sheets and gaps keep the
  // same count.
  const sheets = links.map(({ attribs }) => URL.parse(attribs.href ?? '', from)?.href ?? '');
  // Random, so that no text of the page can be mistaken for a cut.
  const place = randomUUID();
  for (const link of links) {
    const { media } = link.attribs;
    link.name = 'style';
    // The marker comes last, so that the split takes the end of the tag with it: a part ends in
    // `<style media="print"`, still without its `>`.
    link.attribs = { ...(media && { media }), [place]: '' };
  }
  return {
    title: title ? DomUtils.textContent(title).replaceAll(/\s+/g, ' ').trim() : '',
    parts: DomUtils.getOuterHTML(document).split(` ${place}></style>`),
    sheets,
  };
}

/** A style sheet that can stand in any page. */
export const readSheet = (sheet: Fetched): string => withFullAddresses(fetchedText(sheet), sheet.url).replaceAll(/<(?=\/style)/gi, '‹');

/**
 * `source` goes too, as a `picture` would prefer it to its `img`.
 */
const isActive = ({ name, attribs }: ParsedElement) =>
  ['script', 'iframe', 'frame', 'object', 'embed', 'base', 'noscript', 'source'].includes(name) ||
  (name === 'meta' && 'http-equiv' in attribs);

const isStyle = (node: Node) => 'name' in node && node.name === 'style';

/** Has the pictures of an element load at once, from their own addresses. */
function makeWhole({ attribs }: ParsedElement, from: string): void {
  const { src, 'data-src': later, style } = attribs;
  // A `data:` picture gives way to `data-src`, but any other `src` wins: `a.png` with `b.png` as
  // `data-src` stays `a.png`.
  const address = !src || src.startsWith('data:') ? (later ?? src) : src;
  if (address) attribs.src = URL.parse(address, from)?.href ?? '';
  // A browser would choose from `srcset` before `src`.
  for (const name of ['srcset', 'loading', 'sizes']) delete attribs[name];
  if (style) attribs.style = withFullAddresses(style, from);
}

const withFullAddresses = (css: string, from: string) =>
  css.replaceAll(/url\(([^"'()]*|\s*"[^"'()]*"\s*|\s*'[^"'()]*'\s*)\)/g, (whole, given: string) => {
    const [, quote = '', address = ''] = /^(["']?)(.*?)["']?$/s.exec(given.trim()) ?? [];
    // `#` points into the document itself, and `data:` holds its content.
    const isWhole = !address || address.startsWith('data:') || address.startsWith('#');
    return isWhole ? whole : `url(${quote}${URL.parse(address, from)?.href ?? ''}${quote})`;
  });

const inLine = new Set('a abbr b bdi bdo cite code del dfn em font i ins kbd mark q s small span strong sub sup time u wbr'.split(' '));

/** What a page says, a line for each of its blocks. Cells stay beside each other. */
export function wordsOf(html: string): string {
  const gapAt = (name: string) => (inLine.has(name) ? '' : /^t[dh]$/.test(name) ? ' ' : '\n');
  // Closing tags get a gap too: `<td>a</td><td>b</td>` ends as `a b`, two paragraphs as two lines.
  const page = parseShallow(html.replaceAll(/<\/?([a-z]\w*)/gi, (tag, name: string) => gapAt(name.toLowerCase()) + tag));
  for (const title of DomUtils.getElementsByTagName('title', page)) DomUtils.removeElement(title);
  const lines = DomUtils.innerText(page).split('\n');
  return lines
    .map((line) => line.replaceAll(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join('\n');
}
