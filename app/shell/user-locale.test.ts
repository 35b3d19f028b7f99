import { expect, test } from 'vitest';
import { readLocale, readLocales } from './user-locale.ts';

test.each([
  [{ LANG: 'de_CH.UTF-8' }, 'de-CH'],
  // An English desktop with the formats of Germany.
  [{ LANG: 'en_US.UTF-8', LC_NUMERIC: 'de_DE.UTF-8', LC_TIME: 'de_DE.UTF-8' }, 'de-DE'],
  // Programmers keep points in their numbers, and the days of their country.
  [{ LANG: 'en_US.UTF-8', LC_NUMERIC: 'C', LC_TIME: 'fr_FR@euro' }, 'fr-FR'],
  [{ LC_ALL: 'en_IN', LANG: 'de_DE' }, 'en-IN'],
  [{ LANG: 'C.UTF-8' }, ''],
  [{ LANG: 'd_1' }, ''],
  [{}, ''],
])('the formats of %j are those of "%s"', (env, locale) => {
  expect(readLocales(env)).toBe(locale);
});

test.each([
  ['zh-Hans_CN\n', 'zh-Hans-CN'],
  ['en_US@rg=dezzzz\n', 'en-DE'],
  ['de_DE@calendar=gregorian;rg=chzzzz', 'de-CH'],
])('macOS says %j for %s', (name, locale) => {
  expect(readLocale(name)).toBe(locale);
});
