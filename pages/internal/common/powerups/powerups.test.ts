/*
 * Checks the addresses of covers, the links found in plain text and in markdown, and the
 * formatting of a day. Both ways of making links get the same inputs, and their markup is parsed
 * and searched for elements instead of being compared as text.
 */
import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { getCoverMediaUrl, getCoverThumbnailUrl } from './covers.ts';
import { formatDay } from './days.ts';
import { autoLinkUrls } from './links.ts';
import { parseMarkdown } from './markdown.ts';

const folders = { imageFolder: '/images/', assetFolder: '/app/' };

// A `?` or `#` in an id is encoded, else it would end the path. Store pictures come from the asset
// folder and serve as their own thumbnail; an id with `..` gives no address at all.
test.each([
  ['a.png', 'image', '/images/a.png', '/images/thumbnails/a_thumb.jpg'],
  ['v.mp4', 'video', '/images/v.mp4', '/images/thumbnails/v'],
  ['a?b#c', 'image', '/images/a%3Fb%23c', '/images/thumbnails/a%3Fb%23c_thumb.jpg'],
  ['lattico/store/t/images/a.png', 'image', '/app/lattico/store/t/images/a.png', '/app/lattico/store/t/images/a.png'],
  ['../../other/a.png', 'image', '', ''],
  ['lattico/store/../company/a.png', 'image', '', ''],
  ['..', 'image', '', ''],
])('the addresses of the cover %s', (id, type, whole, thumbnail) => {
  expect([getCoverMediaUrl(folders, id), getCoverThumbnailUrl(folders, id, type)]).toEqual([whole, thumbnail]);
});

/**
 * A document parsed this way runs no scripts, so hostile markup can be inspected here.
 */
const parse = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body;
const targets = (markup: string) => Array.from(parse(markup).querySelectorAll('a[target=_blank]'), (link) => link.getAttribute('href'));

// A bare host directly followed by a comma or full stop is not linked, while an address with a
// scheme keeps its final full stop.
test.each([
  ['see example.com now', ['https://example.com']],
  ['ada@example.com and example.com, or example.org.', []],
  ['at https://example.com/a_b_(c)?d=1&e=2.', ['https://example.com/a_b_(c)?d=1&e=2.']],
  ['my-site.example.com/path', ['https://my-site.example.com/path']],
])('links in “%s”', (text, links) => {
  expect([targets(autoLinkUrls(text)), targets(parseMarkdown(text))]).toEqual([links, links]);
});

// The label holds a host name too, which must not become a second link.
test('a link in markdown stays one', () => {
  expect(targets(parseMarkdown('[see example.com now](https://example.org/a)'))).toEqual(['https://example.org/a']);
});

test.each([
  '<img src=x onerror=alert(1)>',
  'https://example.com/"onclick="alert(1)',
  '[a](javascript:alert(1))',
  '<script>alert(1)</script>',
])('%s never runs', (text) => {
  // Plain text has to show every character as typed; markdown is only checked for elements that
  // could run.
  expect(parse(autoLinkUrls(text)).textContent).toBe(text);
  for (const markup of [autoLinkUrls(text), parseMarkdown(text)])
    expect(parse(markup).querySelector('script, [onerror], [onclick], [href^=javascript]')).toBeNull();
});

test('a day is the same west of Greenwich', async () => {
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId: 'America/Los_Angeles' });
  // The last entry shows that the zone is in force: `Date` takes the bare day as midnight UTC,
  // still 4 March in Los Angeles.
  const days = [formatDay('2026-03-05', 'MMM d, yy'), formatDay('soon', 'd'), new Date('2026-03-05').getDate()];
  // Comes before the check, so that a failed expectation does not leave the zone set.
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId: '' });
  expect(days).toEqual(['Mar 5, 26', '', 4]);
});
