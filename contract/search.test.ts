/*
 * Checks which texts a search finds despite capitals, accents and vowel signs.
 */
import { expect, test } from 'vitest';
import { matchesSearch } from './search.ts';

test.each([
  ['muller', 'Jürgen Müller'],
  ['MÜLLER ', 'Mu\u0308ller'],
  ['cafe', 'Café'],
  ['strasse', 'Hauptstraße'],
  ['lodz', 'Łódź'],
  ['istanbul', 'İstanbul'],
  ['елка', 'Ёлка'],
  ['محمد', 'مُحَمَّد'],
  ['한', '한글'],
  ['', 'Anything'],
])('%j finds %s', (sought, text) => expect(matchesSearch(text, sought)).toBe(true));

// Stripping every mark would leave か of が and ท of ที่, and both would wrongly match.
test.each([
  ['か', 'が'],
  ['ที่', 'ทา'],
  ['ad', 'Müller'],
])('%j does not find %s', (sought, text) => expect(matchesSearch(text, sought)).toBe(false));
