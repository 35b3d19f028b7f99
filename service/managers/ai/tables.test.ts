import { expect, test } from 'vitest';
import type { Writing } from '../../ai/Requests.ts';
import { writeInTable } from './tables.ts';

test('more rows of a table are others than it has, without the names of their fields before the texts', async () => {
  const wanted = { names: ['City', 'Country'], lines: [{ name: 'Rome', about: 'City: Rome | Country: Italy' }] };
  const written = {
    fields: [{ name: 'City' }, { name: 'Country' }],
    rows: [
      ['City: Rome', 'Country: Italy'],
      ['City: Oslo', 'Norway: north'],
    ],
  };
  const asking = { data: { tableOp: { kind: 'rows', count: 2 }, wanted } } as unknown as Writing;
  const { generatedboardtable } = await writeInTable(asking, async () => ({ generatedboardtable: JSON.stringify(written) }));
  expect(JSON.parse(String(generatedboardtable)).rows).toEqual([['Oslo', 'Norway: north']]);
});
