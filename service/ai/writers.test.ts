/*
 * Checks that each writer outside `inner` has a case in the wish tables, and that no writer lacks
 * instructions.
 */
import { expect, test } from 'vitest';
import { modelInstructions, writers } from './writers.ts';

/** Only the service itself asks these, while others write. */
const inner = ['cells', 'illustrations', 'skills'];

test('every writer tells the model what it writes, and has a wish for a new one in the tables', async () => {
  const tables = Object.values(import.meta.glob<string>('./wishes/*.test.ts', { eager: true, query: '?raw', import: 'default' })).join();
  // An entry whose next field is `has` does not count: "in: 'gencells', has" is passed over, as
  // only a case without it stands for new content.
  const wished = new Set(Array.from(tables.matchAll(/\bin: '(\w+)',(?!\s+has\b)/g), ([, asked]) => asked));
  const untested = [...writers].filter(([name, { asked }]) => !inner.includes(name) && !asked.some((each) => wished.has(each)));
  expect(untested.map(([name]) => name)).toEqual([]);
  for (const [name] of writers) expect((await modelInstructions(name)).instructions, name).not.toBe('');
});
