import { expect, test } from 'vitest';
import { tablesOfLines } from './table-lines.ts';

test('a column is read from its line, and one that was written to hurt takes no time', () => {
  const before = { diagramType: 'erd', title: '', nodeDataArray: [], linkDataArray: [] };
  const blanks = ' '.repeat(50_000);
  const columns = ['id', 'shop id:  integer --> bikes', `a${blanks}:${blanks}\u2028`, `b: ${'-'.repeat(50_000)}`];
  const start = process.cpuUsage();
  const { nodeDataArray, linkDataArray } = tablesOfLines({ title: '', lines: ['# bikes', ...columns].map((text) => ({ text })) }, before);
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(1000);
  expect(nodeDataArray[0]?.columns?.slice(0, 2)).toEqual([
    { name: 'id', type: 'text' },
    { name: 'shop id', type: 'integer' },
  ]);
  expect(linkDataArray).toMatchObject([{ text: 'shop id' }]);
});
