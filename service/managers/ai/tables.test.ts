/*
 * Checks how `writeInTable` matches values to lines, with a stub in place of the model.
 */
import { expect, test } from 'vitest';
import type { AnyAsking } from '../../ai/Requests.ts';
import { writeInTable } from './tables.ts';

test('the values of a column find their lines by number, and the user hears of those that are missing', async () => {
  const lines = ['Rome', 'Rome', 'Oslo'].map((name) => ({ name, about: `City: ${name}` }));
  const asking = { data: { tableOp: { kind: 'fill' }, wanted: { field: 'Country', names: [], lines } } } as unknown as AnyAsking;
  const written = {
    name: 'Country',
    values: [
      { line: 3, value: 'Norway' },
      { line: 1, value: 'Italy' },
    ],
  };
  const { generatedboardtable, problem } = await writeInTable(asking, async () => written);
  expect(JSON.parse(String(generatedboardtable)).rows).toEqual([['Italy'], [''], ['Norway']]);
  expect(problem).toBe('The AI has left 1 of 3 rows as they were.');
});
