import { expect, test } from 'vitest';
import { controls, normalize, viewTypes } from '#contract/powerups/simulator/model.ts';
import { problemOf } from '#contract/powerups/simulator.ts';
import { offers } from './models/offers.ts';

test('the models that one can begin with run, and together use every control and every view', async () => {
  const specs = await Promise.all(offers.map(({ load }) => load()));
  expect(specs.map(problemOf)).toEqual([undefined, undefined, undefined]);
  const models = specs.map((spec) => normalize(spec).spec);
  const used = models.flatMap(({ parameters }) => parameters.map(({ control = 'slider' }) => control));
  expect(new Set(used)).toEqual(new Set(controls));
  expect(new Set(models.flatMap(({ views }) => views.map(({ type }) => type)))).toEqual(new Set(viewTypes));
});
