/*
 * Checks `mergeTables` with pairs of edits to one small table.
 */
import { expect, test } from 'vitest';
import { mergeTables } from './merge-tables.ts';

const sales = ',Q1,Q2\nSales,1,2\nCosts,3,4';

// Each case has mine, theirs and the result. In the last, the row lengths 4,4 and 2,2,2 both
// differ from 3,3,3 and cells collide, so mine stays whole.
test.each([
  ['two cells', ',Q1,Q2\nSales,9,2\nCosts,3,4', ',Q1,Q2\nSales,1,8\nCosts,3,4', ',Q1,Q2\nSales,9,8\nCosts,3,4'],
  ['the same cell', ',Q1,Q2\nSales,9,2\nCosts,3,4', ',Q1,Q2\nSales,8,2\nCosts,3,5', ',Q1,Q2\nSales,9,2\nCosts,3,5'],
  [
    'a cell, and a new column',
    ',Q1,Q2\nSales,9,2\nCosts,3,4',
    ',Q1,Q2,Q3\nSales,1,2,5\nCosts,3,4,6',
    ',Q1,Q2,Q3\nSales,9,2,5\nCosts,3,4,6',
  ],
  ['two new rows', `${sales}\nTax,5,6`, `${sales}\nRent,7,8`, `${sales}\nTax,5,6\nRent,7,8`],
  ['two other tables', ',May,June,July\nRain,10,20,30', ',2026\nSun,7\nWind,8', ',May,June,July\nRain,10,20,30'],
])('merges %s', (_, mine, theirs, merged) => {
  expect(mergeTables(sales, mine, theirs)).toBe(merged);
});
