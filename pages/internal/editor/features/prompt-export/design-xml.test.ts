/*
 * Runs the XML helpers on short literal strings, with no editor and no network. The table gives
 * the strong reduction one input and one exact output per case, so leftover blanks fail it too.
 * The last test sends one string through both the address list and the id replacement.
 */
import { expect, test } from 'vitest';
import { aggressiveReduceXML, extractImageUrls, fixXML } from './design-xml.ts';

// In the third case the fillColors property goes first, which leaves an empty settings pair, and
// that goes next.
test.each([
  ['a look in either form', '<s><p n="f">["#fff"]</p><p n="text">Send</p></s>', '<s><p n="text">Send</p></s>'],
  ['only whole names', '<s><p n="fx">1</p><p n="fw">bold</p></s>', '<s><p n="fx">1</p></s>'],
  [
    'a list with its items',
    '<settings><property name="fillColors" type="Array"><array><item>#fff</item></array></property></settings><a/>',
    '<a/>',
  ],
  ['settings that are left empty, and blanks between tags', '<c>\n  <settings><p n="op"/></settings>\n  <s/> </c>', '<c></c>'],
  ['no settings that say something themselves', '<s id="1"></s>', '<s id="1"></s>'],
])('the strong reduction takes out %s', (_case, xml, reduced) => {
  expect(aggressiveReduceXML(xml)).toBe(reduced);
});

test('images come before icons, each address once; an id is none until it has one', () => {
  // The icon stands first here and comes out last; cat.png stands under iid and ic, and dog has no
  // http address.
  const xml = `<p n="icon"> https://a/star.svg </p><p n="iid">https://a/cat.png</p><property name="imageID" type="String">dog</property><p n="ic">https://a/cat.png</p>`;
  expect(extractImageUrls(xml)).toEqual(['https://a/cat.png', 'https://a/star.svg']);
  const fixed = fixXML(xml, (id) => (id.startsWith('http') ? id : `https://b/${id}?a&b`));
  expect(fixed).toContain('>https://b/dog?a&amp;b</property>');
  expect(extractImageUrls('')).toEqual([]);
});
