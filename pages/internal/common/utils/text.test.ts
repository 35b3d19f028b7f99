import { expect, test } from 'vitest';
import { searchObjArray, searchObjArrayCollection } from './lists.ts';
import { capitalizeWords, getMonthByName, isValidEmailAddress, isValidURL, resolveUrls, truncateMessage, xmlToString } from './text.ts';

const link = (address: string, text = address) => `<a href="${address}" target="_blank">${text}</a>`;

const cases: [call: string, answer: unknown, expected: unknown][] = [
  ['truncateMessage at a word', truncateMessage('one two three', 9), 'one two...'],
  ['truncateMessage within a long word', truncateMessage('abcdefghijklmnopqrst', 9), 'abcdefghi...'],
  ['truncateMessage with only a first space', truncateMessage(' abcdefghijkl', 5), ' abcd...'],
  ['truncateMessage of a short text', truncateMessage('one two', 7), 'one two'],
  [
    'resolveUrls, the same address twice',
    resolveUrls('a.example/b, a.example/b'),
    `${link('http://a.example/b,', 'a.example/b,')} ${link('http://a.example/b', 'a.example/b')}`,
  ],
  ['resolveUrls with a scheme', resolveUrls('see HTTPS://A.example?b=c. <b>'), `see ${link('HTTPS://A.example?b=c')}. <b>`],
  ['resolveUrls with a harmful scheme', resolveUrls('javascript:a.b'), link('http://javascript:a.b', 'javascript:a.b')],
  ['capitalizeWords', capitalizeWords("été  at joe's"), "Été  At Joe's"],
  ['getMonthByName', [getMonthByName(0), getMonthByName(11), getMonthByName(Number.NaN)], ['Jan', 'Dec', '']],
  ['xmlToString', xmlToString(new DOMParser().parseFromString('<a><b c="&lt;"/></a>', 'text/xml').documentElement), '<a><b c="&lt;"/></a>'],
  ['xmlToString of nothing', xmlToString(null), ''],
  ['searchObjArray', searchObjArray([{ id: 'a' }, { id: 'b' }], 'id', 'b'), 1],
  ['searchObjArray without a match', searchObjArray([{ id: 'a' }], 'id', 'A'), -1],
  ['searchObjArrayCollection', searchObjArrayCollection(new Set([{ id: null }, { id: 'Ab' }]), 'id', 'aB'), 1],
];

for (const [call, answer, expected] of cases) test(call, () => expect(answer).toEqual(expected));

test('a long word does not hold up the search for addresses', () => {
  const start = performance.now();
  expect(resolveUrls('a'.repeat(100_000))).toHaveLength(100_000);
  expect(performance.now() - start).toBeLessThan(200);
});

const publicAddresses = [
  'https://www.example.com/a/b?c=d#e',
  '//example.com',
  'ftp://user:secret@example.com:8080',
  'http://8.8.8.8',
  'HTTP://münchen.example?x',
  'http://a-b.example',
  'http://172.32.0.1/',
];
const otherTexts = [
  '',
  'example.com',
  'http://localhost',
  'http://localhost:8080/a',
  'http://127.0.0.1:80',
  'http://10.1.2.3',
  'http://192.168.0.1/a',
  'http://169.254.1.1',
  'http://172.16.0.1',
  'http://8.8.8.255',
  'http://224.1.1.1',
  'http://-a.example',
  'http://a.example:1',
  'http://a.example/b c',
  'javascript://a.example',
  'http://a.b1',
];

for (const [addresses, isValid] of [
  [publicAddresses, true],
  [otherTexts, false],
] as const) {
  for (const address of addresses)
    test(`"${address}" is ${isValid ? '' : 'not '}a public web address`, () => expect(isValidURL(address)).toBe(isValid));
}

test('e-mail addresses', () => {
  for (const text of ["o'neil+a@mail.example.com", 'a@b.co']) expect([text, isValidEmailAddress(text)]).toEqual([text, true]);
  for (const text of ['', 'a', 'a@b', 'a@b.c', 'a b@c.de', 'a@b..de', '<a@b.de>', 'a@b.de, c@d.ef'])
    expect([text, isValidEmailAddress(text)]).toEqual([text, false]);
});
