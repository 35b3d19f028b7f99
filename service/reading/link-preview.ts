/*
 * Streams a fetched page through an HTML parser without building a tree, to learn how the page
 * wants to be shown where it is linked. One function collects title, description and icon, the
 * other only the offered picture. Both keep the first value they meet and resolve addresses
 * against that of the page.
 */
import { Parser } from 'htmlparser2';
import { cutText } from '#contract/cut-text.ts';
import type { LinkPreview } from '#contract/link-preview.ts';
import type { Fetched } from '../base/fetch-outside.ts';
import { shallow } from '../base/shallow.ts';
import { fetchedText } from './fetched-text.ts';

/** What a page says about itself where it is linked. */
export function describePage(page: Fetched): LinkPreview {
  if (!/html/i.test(page.type)) return { error: 'This address holds no web page.' };
  const found = new Map<string, string>();
  // The first value that is not empty stays, whatever the case of its name; the short circuit
  // skips the set for later ones.
  const note = (name = '', value = '') => found.has(name.toLowerCase()) || !value || found.set(name.toLowerCase(), value);
  let title: string | undefined;
  let isInTitle = false;
  const handler = shallow({
    onopentag(tag, { property, name, content, rel = '', href }) {
      // Once a title has text, later title elements, such as those within drawings, add nothing.
      // Text may come in several pieces, hence the appending in ontext.
      isInTitle = tag === 'title' && title === undefined;
      if (tag === 'meta') note(property ?? name, content);
      if (tag === 'link' && /(^|\s)icon(\s|$)/i.test(rel)) note('<icon>', href);
    },
    ontext(text) {
      if (isInTitle) title = (title ?? '') + text;
    },
    onclosetag() {
      isInTitle = false;
    },
  });
  new Parser(handler).end(fetchedText(page));
  const tidy = (text = '') => cutText(text.replace(/\s+/g, ' ').trim(), 500);
  const named = found.get('<icon>') ?? '/favicon.ico';
  const icon = URL.canParse(named, page.url) ? new URL(named, page.url).href : '';
  return {
    icon: /^https?:/.test(icon) ? icon : '',
    ogTitle: tidy(found.get('og:title') ?? title),
    metaDesc: tidy(found.get('description') ?? found.get('og:description')),
  };
}

/** The picture that a page wants shown where it is linked. */
export function offeredPicture(page: Fetched): string | undefined {
  let offered: string | undefined;
  const onopentag = (tag: string, { property, name, content }: Partial<Record<string, string>>) => {
    if (tag === 'meta' && /^(og|twitter):image$/.test(property ?? name ?? '')) offered ??= content;
  };
  new Parser(shallow({ onopentag })).end(fetchedText(page));
  return offered && URL.parse(offered, page.url)?.href;
}
