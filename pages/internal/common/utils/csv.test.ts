import { expect, test } from 'vitest';
import { escapeCSV } from './csv.ts';

test.each([
  ['-12.5', '-12.5'],
  ['+49 (0)30 1234', '+49 (0)30 1234'],
  ['-1.5e-7', '-1.5e-7'],
  ['=1+1', "'=1+1"],
  ['-1+cmd|A1', "'-1+cmd|A1"],
  ['@SUM(A1)', "'@SUM(A1)"],
  [' =A1, B1', `"' =A1, B1"`],
])('%s is written as %s', (text, field) => expect(escapeCSV(text)).toBe(field));
