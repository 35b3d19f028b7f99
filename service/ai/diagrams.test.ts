/*
 * Runs a reply with unlinked steps through the flow writer, then parses the resulting diagram to
 * check its links.
 */
import { expect, test } from 'vitest';
import { readDiagram } from '#contract/diagram.ts';
import flow from './writers/flow.ts';

test('steps of which the model does not say what follows them go on in their order', () => {
  const steps = ['Ask', 'Pay', 'Send'].map((text, index) => ({ id: index + 1, text, next: [] }));
  const { generateddiagram } = flow.reply({ title: 'Order', steps }, { asked: 'genflow', data: {} });
  // Arrays must match in length here, so a third link leading on from the last step would fail;
  // numeric ids come back as strings.
  expect(readDiagram(generateddiagram).linkDataArray).toMatchObject([
    { from: '1', to: '2' },
    { from: '2', to: '3' },
  ]);
});
