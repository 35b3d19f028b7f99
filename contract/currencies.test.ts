/*
 * Checks the currency guessed from a locale, and the one read from written amounts.
 */
import { expect, test } from 'vitest';
import { currencyOf, currencyOfAll } from './currencies.ts';

test.each([
  ['de-DE', 'EUR'],
  ['de-CH', 'CHF'],
  ['pt-BR', 'BRL'],
  ['hi', 'INR'],
  ['ar-EG', 'EGP'],
  ['en', 'USD'],
])('in %s people calculate in %s', (locale, code) => expect(currencyOf(locale)).toBe(code));

// With EUR as the user's own, `$` and `¥` fall to USD and JPY, while `kr` belongs to several
// currencies and gives nothing.
test.each([
  [['1.250,00 €', '€7'], 'EUR'],
  [['R$ 7,50', '-R$ 1.200,00'], 'BRL'],
  [['EGP 7', '12 EGP'], 'EGP'],
  [['₹1,23,456.50'], 'INR'],
  [['\u200f١٬٢٥٠٫٥٠ ج.م.\u200f', '-٧ ج.م'], 'EGP'],
  [['7 €', '$7'], undefined],
  [['7 €', '7'], undefined],
  [['$7', '$1,200.50'], 'USD'],
  [['¥700'], 'JPY'],
  [['7 kr'], undefined],
  [['7'], undefined],
  [[], undefined],
])('%j are amounts in %s', (texts, code) => expect(currencyOfAll(texts, 'EUR')).toBe(code));

// Here the user's own currency is among those that share the sign, and so decides.
test.each([
  ['$7', 'CAD'],
  ['7 kr', 'SEK'],
  ['7 kr.', 'DKK'],
])('%s may be an amount in %s', (text, own) => expect(currencyOfAll([text], own)).toBe(own));
