/*
 * Checks the text helpers by a table of answers, and then the two patterns that need more: the
 * search for addresses by its speed, the one for e-mail by what it accepts and refuses.
 */
import { expect, test } from 'vitest';
import { capitalizeWords, getMonthByName, isValidEmailAddress, resolveUrls, truncateMessage } from './text.ts';

const link = (address: string, text = address) => `<a href="${address}" target="_blank">${text}</a>`;

/**
 * The answers are worked out while this table is built, so a helper that throws stops the whole
 * file and not just its own case.
 */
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
];

for (const [call, answer, expected] of cases) test(call, () => expect(answer).toEqual(expected));

test('a long word does not hold up the search for addresses', () => {
  const start = performance.now();
  // Without a dot there is no link, and the length stays. If the search began anew at each letter,
  // the time would grow with the square of the length.
  expect(resolveUrls('a'.repeat(1_000_000))).toHaveLength(1_000_000);
  expect(performance.now() - start).toBeLessThan(10_000);
});

test('e-mail addresses', () => {
  for (const text of ["o'neil+a@mail.example.com", 'a@b.co']) expect([text, isValidEmailAddress(text)]).toEqual([text, true]);
  for (const text of ['', 'a', 'a@b', 'a@b.c', 'a b@c.de', 'a@b..de', '<a@b.de>', 'a@b.de, c@d.ef'])
    expect([text, isValidEmailAddress(text)]).toEqual([text, false]);
});
