/*
 * Checks that plain text and markdown yield the same links for the addresses in them, and that
 * markup hidden in either leaves no script, handler or javascript link behind.
 */
import { expect, test } from 'vitest';
import { autoLinkUrls } from './links.ts';
import { parseMarkdown } from './markdown.ts';

const parse = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body;
const targets = (markup: string) => Array.from(parse(markup).querySelectorAll('a[target=_blank]'), (link) => link.getAttribute('href'));

// A bare domain directly followed by a comma or full stop gets no link, while a full address keeps
// its final full stop.
test.each([
  ['see example.com now', ['https://example.com']],
  ['ada@example.com and example.com, or example.org.', []],
  ['at https://example.com/a_b_(c)?d=1&e=2.', ['https://example.com/a_b_(c)?d=1&e=2.']],
  ['my-site.example.com/path', ['https://my-site.example.com/path']],
])('links in “%s”', (text, links) => {
  expect([targets(autoLinkUrls(text)), targets(parseMarkdown(text))]).toEqual([links, links]);
});

test('a link in markdown stays one', () => {
  expect(targets(parseMarkdown('[see example.com now](https://example.org/a)'))).toEqual(['https://example.org/a']);
});

test.each([
  '<img src=x onerror=alert(1)>',
  'https://example.com/"onclick="alert(1)',
  '[a](javascript:alert(1))',
  '<script>alert(1)</script>',
])('%s never runs', (text) => {
  // Equal text shows that the input came through as characters, with none lost to a tag.
  expect(parse(autoLinkUrls(text)).textContent).toBe(text);
  for (const markup of [autoLinkUrls(text), parseMarkdown(text)])
    expect(parse(markup).querySelector('script, [onerror], [onclick], [href^=javascript]')).toBeNull();
});
