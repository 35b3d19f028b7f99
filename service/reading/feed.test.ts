import { expect, test } from 'vitest';
import { readFeed } from './feed.ts';

const read = (text: string) => readFeed({ url: 'https://news.example/feed', type: 'text/xml', body: Buffer.from(text) });

test.each([
  `<rss><channel><title>News</title><item><title>Tea &amp; cake</title><link>/a</link><pubDate>today</pubDate>
    <description><![CDATA[<p>One</p><p>two<script>x()</script><img src="a.png"></p>]]></description></item></channel></rss>`,
  `<feed><title>News</title><entry><title>Tea &amp; cake</title><link rel="edit" href="/b"/><link href="/a"/><updated>today</updated>
    <summary>One &lt;b>two&lt;/b></summary><media:thumbnail url="/a.png"/></entry></feed>`,
])('a feed gives plain texts and whole addresses', (text) => {
  const item = {
    title: 'Tea & cake',
    description: 'One two',
    link: 'https://news.example/a',
    image: 'https://news.example/a.png',
    date: 'today',
  };
  expect(read(text)).toEqual({ title: 'News', items: [item] });
});

test('an address that is none of the web is dropped, and a web page is no feed', () => {
  expect(read('<rss><channel><item><link>javascript:x()</link></item></channel></rss>').items[0]?.link).toBe('');
  expect(() => read('<html><title>News</title></html>')).toThrow('This address holds no feed.');
});

test('a feed that nests without end holds up nobody', () => {
  // Not by the clock: other programs may be at work.
  const start = process.cpuUsage();
  const deep = '<a>'.repeat(300_000);
  expect(() => read(`<rss><channel>${deep}`)).toThrow('nested too deeply');
  read(`<rss><channel><item><description><![CDATA[${deep}]]></description></item></channel></rss>`);
  // It is a fifth of a second, or more where the process has much memory to clean; the square of the depth took most of a minute.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(10_000);
});
