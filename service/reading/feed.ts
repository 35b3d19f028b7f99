/*
 * Reads a fetched RSS or Atom feed into a title and a list of items. The decoded text is parsed as
 * XML and refused when it has no channel or feed element. Items and entries are then gathered from
 * the whole document, cut to mostFeedItems and passed through readItem, whose helpers resolve
 * relative links against the fetched address.
 */
import { DomUtils } from 'htmlparser2';
import { cutText } from '#contract/cut-text.ts';
import { type Feed, type FeedItem, mostFeedItems } from '#contract/feed.ts';
import type { Fetched } from '../base/fetch-outside.ts';
import { parseShallow } from '../base/shallow.ts';
import { Refusal } from '../Refusal.ts';
import { fetchedText } from './fetched-text.ts';

/** How much of an item is read, in characters: only its beginning and its first picture are shown. */
const longestMarkup = 20_000;

/** A news feed, in RSS or Atom. */
export function readFeed(fetched: Fetched): Feed {
  type Parent = Pick<ReturnType<typeof parseShallow>, 'children'>;
  const all = ({ children }: Parent, names: RegExp) => DomUtils.findAll(({ name }) => names.test(name), children);
  // Names are tried in the order given, and the first whose text is not blank wins. Only direct
  // children count, so a channel without a title does not take that of an item.
  const textIn = (parent: Parent, ...names: string[]) =>
    names.map((name) => DomUtils.textContent(DomUtils.getElementsByTagName(name, parent.children, false, 1)).trim()).find(Boolean) ?? '';
  // The blank before these tags keeps words apart: two paragraphs "One" and "two" would otherwise
  // become "Onetwo". Doubled blanks are folded afterwards.
  const plain = (markup: string, longest: number) =>
    cutText(
      DomUtils.innerText(parseShallow(markup.replace(/<(?=\/?(p|br|div|li)\b)/gi, ' <')).children)
        .replace(/\s+/g, ' ')
        .trim(),
      longest,
    );
  const address = (given = '') => {
    const url = given && URL.canParse(given, fetched.url) ? new URL(given, fetched.url).href : '';
    return /^https?:/.test(url) ? url : '';
  };
  const readItem = (item: Parent): FeedItem => {
    const markup = textIn(item, 'description', 'summary', 'content:encoded', 'content').slice(0, longestMarkup);
    // Atom has the address in href; RSS has it as the element's text, which is the fallback below.
    const page = all(item, /^link$/).find(({ attribs: { href, rel = 'alternate' } }) => href && rel === 'alternate');
    const media = all(item, /^(enclosure|media:(thumbnail|content))$/).find(({ name, attribs }) =>
      /^image|thumbnail/.test(attribs.type ?? attribs.medium ?? name),
    );
    return {
      title: plain(textIn(item, 'title'), 300),
      description: plain(markup, 500),
      link: address(page?.attribs.href ?? textIn(item, 'link')),
      image: address(media?.attribs.url ?? all(parseShallow(markup), /^img$/)[0]?.attribs.src),
      date: textIn(item, 'pubDate', 'published', 'updated', 'dc:date').slice(0, 100),
    };
  };
  const document = parseShallow(fetchedText(fetched), { xmlMode: true });
  const [channel] = all(document, /^(channel|feed)$/);
  if (!channel) throw new Refusal('This address holds no feed.');
  return {
    title: plain(textIn(channel, 'title'), 300),
    items: all(document, /^(item|entry)$/)
      .slice(0, mostFeedItems)
      .map(readItem),
  };
}
