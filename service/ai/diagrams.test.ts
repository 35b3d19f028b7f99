import { expect, test } from 'vitest';
import { readDiagram } from '#contract/diagram.ts';
import { formFor } from './diagrams.ts';
import type { Asking } from './Requests.ts';
import flow from './writers/flow.ts';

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

test('steps of which the model does not say what follows them go on in their order', () => {
  const steps = ['Ask', 'Pay', 'Send'].map((text, index) => ({ id: index + 1, text, next: [] }));
  const { generateddiagram } = flow.reply({ title: 'Order', steps }, { asked: 'genflow', data: {} });
  expect(readDiagram(generateddiagram).linkDataArray).toMatchObject([
    { from: '1', to: '2' },
    { from: '2', to: '3' },
  ]);
});
