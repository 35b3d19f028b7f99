import { expect, test } from 'vitest';
import {
  htmlDecode,
  htmlEncode,
  htmlEscape,
  htmlspecialchars_reverse,
  htmlUnescape,
  hvoEscapeXMLAttr,
  hvoEscapeXMLText,
} from './escaping.ts';

const texts = ['', 'plain', `<b title="a" class='b'>&amp; &lt; &#039;</b>`, '\n\ttwo\r\nlines\r ', 'Grüße 🎈'];

for (const text of texts) {
  test(`${JSON.stringify(text)} reads back unchanged`, () => {
    expect(htmlUnescape(htmlEscape(text))).toBe(text);
    const markup = `<property a="${hvoEscapeXMLAttr(text)}" b='${hvoEscapeXMLAttr(text)}'>${hvoEscapeXMLText(text)}</property>`;
    for (const type of ['text/html', 'text/xml'] as const) {
      const property = new DOMParser().parseFromString(markup, type).querySelector('property');
      expect([property?.getAttribute('a'), property?.getAttribute('b'), property?.textContent]).toEqual([text, text, text]);
    }
  });
}

test('characters that XML cannot hold do not make a page unreadable', () => {
  expect(hvoEscapeXMLText('a\u000bb\u0000c')).toBe('abc');
});

test('entities', () => {
  expect(htmlEncode(`<a b="c" d='e'>&`)).toBe('&lt;a b=&quot;c&quot; d=&#039;e&#039;&gt;&amp;');
  expect(htmlDecode('&nbsp;1 &lt; 2 &#x3D; <b>&eacute;</b></textarea>')).toBe('\u00a01 < 2 = <b>é</b></textarea>');
  expect(htmlspecialchars_reverse(7)).toBe(7);
});
