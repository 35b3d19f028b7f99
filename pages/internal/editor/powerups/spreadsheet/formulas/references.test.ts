/*
 * Checks which cells a formula names, which colour a cell gets from them, and which part of the
 * text a range takes when the caret stands at some place.
 */
import { expect, test } from 'vitest';
import {
  parseFormulaReferences,
  parseFormulaRefGroups,
  placeForReference,
  referenceColorAt,
  referenceColors,
  referencesIn,
} from './references.ts';

// A1 beside A1:B1 makes no group, as it is a corner of that range.
test.each([
  ['=SUM(A1:B2)+C3', [['A1', 'B1', 'A2', 'B2'], ['C3']]],
  ['=$A$1+a1', [['A1'], ['A1']]],
  ['=A1+SUM(A1:B1)', [['A1', 'B1']]],
  ['=LOG10(B1)&"C3"', [['B1']]],
  ['A1', []],
])('%s names %j', (formula, groups) => {
  expect(parseFormulaRefGroups(formula)).toEqual(groups);
  expect(parseFormulaReferences(formula)).toEqual([...new Set(groups.flat())]);
});

test('a cell has the colour of the last reference that it lies in, and a seventh has the first again', () => {
  expect(referenceColorAt(referencesIn('=A1+$A$1'), { row: 0, col: 0 })).toBe(referenceColors[1]);
  // The seventh reference has index 6, and 6 % 6 is 0.
  expect(referenceColorAt(referencesIn('=A1+A2+A3+A4+A5+A6+A7'), { row: 6, col: 0 })).toBe(referenceColors[0]);
  expect(referenceColorAt(referencesIn('=A1'), { row: 1, col: 0 })).toBeUndefined();
});

// The bar is the caret, and brackets hold what the range takes: empty ones insert, and an empty
// text means no place.
test.each<[string, string]>([
  ['=SUM(|', '=SUM([])'.slice(0, -1)],
  ['=A1+B2|*2', '=A1+[B2]*2'],
  ['=SUM(A1:A3|)', '=SUM([A1:A3])'],
  ['=|', '=[]'],
  ['=SUM(A1:A3)|', ''],
  ['=12|', ''],
  ['sum(|', ''],
])('in %s a range goes to %s', (written, marked) => {
  const caret = written.indexOf('|');
  const text = written.replace('|', '');
  const [from, to] = placeForReference(text, caret) ?? [];
  expect(from === undefined || to === undefined ? '' : `${text.slice(0, from)}[${text.slice(from, to)}]${text.slice(to)}`).toBe(marked);
});
