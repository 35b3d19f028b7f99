import { expect, test } from 'vitest';
import { formFor } from './diagrams.ts';
import type { Asking } from './Requests.ts';

test.each([
  ['a cloud architecture on AWS with two regions and a database', 'cloudarchitecture'],
  ['the database of a library', 'dbdiagram'],
  ['the schema of our AWS bills', 'dbdiagram'],
  ['a flow chart of how the database is backed up', 'flow'],
  ['a sequence diagram of the sign-in page', 'sequence'],
  ['the sign-in page', 'screen'],
])('%s is drawn as %s without a question to the model', async (words, form) => {
  expect(await formFor(words, {} as Asking)).toBe(form);
});
