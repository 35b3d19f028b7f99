/*
 * Checks, in a real browser page, that the conversion turns away a user of another company before
 * it makes a controller, and that the reader turns site map XML into a tree and answers undefined
 * for other text.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { confirmSitemapConvert, readSiteMap } from './site-maps.ts';

// A dialog left open by one test would still be found by the page queries of the next.
afterEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
});

test('a site map of another team is left to that', async () => {
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'own' } as never);
  const creator = vi.fn();
  // Awaiting here would hang the test, because the promise settles only after the OK button below
  // is pressed.
  const answered = confirmSitemapConvert(new QZ_Project().cast({ id: 'p', company: 'other', drawingType: 'sitemap' } as never), creator);
  await expect.element(page.getByText(/Only the owning team can convert this SiteMap project into a board\.$/)).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await answered;
  expect(creator).not.toHaveBeenCalled();
});

test('a site map is read with its addresses, colours and notes; anything else is none', () => {
  const text =
    "<sitemap size='medium'><node name='Shop' id='p'><children><node name='A &lt;b&gt;' id='a' url='/a' background-color='#ff0000'><children></children></node></children></node></sitemap>";
  expect(readSiteMap(text, new Map([['a', 'First']]))).toMatchObject({
    name: 'Shop',
    children: [{ name: 'A <b>', url: '/a', backgroundColor: '#ff0000', note: 'First', children: [] }],
  });
  // An empty text and well-formed XML with another root both count as no site map.
  expect([readSiteMap(''), readSiteMap('<qzproject></qzproject>')]).toEqual([undefined, undefined]);
});
