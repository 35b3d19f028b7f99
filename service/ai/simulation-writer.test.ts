import { expect, test } from 'vitest';
import { answerOf, modelOf, simulation } from '#contract/ai/simulation.ts';
import { normalize } from '#contract/powerups/simulator/model.ts';
import { compileSpec, run } from '#contract/powerups/simulator/runs.ts';
import { problemOf } from '#contract/powerups/simulator.ts';
import { check } from './Model.ts';
import { instructionsOf } from './writers.ts';

test('its examples run, and a model that does not is refused with the reason', async () => {
  const { instructions, examples } = await instructionsOf('simulation');
  expect(instructions).toContain('clamp(x, low, high)');
  expect(examples.length).toBeGreaterThan(1);
  for (const { answer } of examples) expect(check(simulation, JSON.stringify(answer))).toHaveProperty('answer');
  const broken = JSON.stringify(examples[0]?.answer).replace('saved - paid', 'saved - spent');
  expect(check(simulation, broken)).toMatchObject({ reason: expect.stringContaining("'earned' uses 'spent', which is not there") });
});

test('a change keeps what the AI does not know of a model', () => {
  const present = {
    title: 'Shop',
    seed: 7,
    time: { steps: 12, unit: 'month' },
    layout: { columns: 3 },
    parameters: [{ id: 'open', value: 1, control: 'toggle', group: 'Shop' }],
    state: [{ id: 'sales', init: 10, format: '$' }],
    rules: [{ target: 'sales', expr: 'sales * (open ? 1.1 : 0)' }],
    views: [
      { type: 'distribution', title: 'Luck', metric: 'sales', runs: 300, bins: 9, span: 2 },
      { type: 'mappoints', title: 'Where', points: [{ lat: 52, lng: 13, label: 'Berlin', value: 'sales' }] },
    ],
  };
  const answer = answerOf(present);
  answer.steps = 24;
  const changed = modelOf(answer, present);
  expect(problemOf(changed)).toBeUndefined();
  expect(changed).toMatchObject({
    seed: 7,
    time: { steps: 24, unit: 'month' },
    layout: { columns: 3 },
    parameters: present.parameters,
    rules: present.rules,
    views: present.views,
  });
});

test('a knob with the name of a quantity sets its start', () => {
  const rabbits = { id: 'rabbits', label: 'Rabbits', shown: '' };
  const model = modelOf({
    title: 'Meadow',
    about: 'Rabbits',
    unit: 'month',
    steps: 2,
    knobs: [{ ...rabbits, value: 80, min: 0, max: 200 }],
    quantities: [{ ...rabbits, start: '100', next: 'rabbits * 2' }],
    results: [{ ...rabbits, formula: 'rabbits' }],
    cards: [{ type: 'sensitivity', title: 'At first', shows: ['rabbits', 'rabbits'], places: [] }],
  });
  const { spec } = normalize(model);
  expect(run(spec, compileSpec(spec)).series.rabbits).toEqual([80, 160, 320]);
  expect(spec.views).toMatchObject([{ parameter: 'first_rabbits', metric: 'rabbits' }]);
});
