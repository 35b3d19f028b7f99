/*
 * Checks the offered models as a set and one by one: that they are valid and together cover all
 * controls and views, and that a trip through the AI's answer format changes nothing but what the
 * answer changed.
 */
import { expect, test } from 'vitest';
import { answerOf, modelOf } from '#contract/ai/simulation.ts';
import { controls, normalize, simulationViewTypes } from '#contract/powerups/simulator/model.ts';
import { problemOf } from '#contract/powerups/simulator.ts';
import { offers } from './models/offers.ts';

test('the models that one can begin with run, and together use every control and every view', async () => {
  const specs = await Promise.all(offers.map(({ load }) => load()));
  // One undefined, meaning no problem, for each offer; the list must grow with the offers.
  expect(specs.map(problemOf)).toEqual([undefined, undefined, undefined]);
  const models = specs.map((spec) => normalize(spec).spec);
  // A parameter without a control counts as a slider.
  const used = models.flatMap(({ parameters }) => parameters.map(({ control = 'slider' }) => control));
  expect(new Set(used)).toEqual(new Set(controls));
  expect(new Set(models.flatMap(({ views }) => views.map(({ type }) => type)))).toEqual(new Set(simulationViewTypes));
});

test('what the AI leaves as it was in such a model stays so, letter by letter', async () => {
  for (const { load } of offers) {
    const model = await load();
    expect(modelOf(answerOf(model), model)).toEqual(model);
    const answer = answerOf(model);
    // If the answer had no knobs, the change would go to a throwaway object and the last
    // comparison would fail.
    Object.assign(answer.knobs[0] ?? {}, { control: 'knob', max: 99 });
    const [first, ...others] = model.parameters as object[];
    expect(modelOf(answer, model)).toEqual({ ...model, parameters: [{ ...first, control: 'knob', max: 99 }, ...others] });
  }
});
