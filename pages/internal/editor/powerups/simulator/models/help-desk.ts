/** A day of eight hours, minute by minute. */
export const model = {
  title: 'Waiting times at a help desk',
  description: 'Calls come by chance, so the same team has good days and bad ones. The last chart shows 200 of them.',
  seed: 7,
  parameters: [
    { id: 'calls', label: 'Calls an hour', value: 42, min: 5, max: 120, step: 1, format: 'integer' },
    { id: 'talk', label: 'Minutes a call takes', value: 5, min: 1, max: 15, step: 0.5, format: 'min', control: 'knob' },
    { id: 'team', label: 'People who answer', value: 4, min: 1, max: 15, step: 1, format: 'integer', control: 'stepper' },
    {
      ...{ id: 'rush', label: 'Rush at noon', value: 1.3, control: 'select', format: 'number' },
      options: [
        { value: 1, label: 'None' },
        { value: 1.3, label: 'A little' },
        { value: 1.8, label: 'A lot' },
      ],
    },
    { id: 'impatient', label: 'Some hang up', value: 1, control: 'toggle' },
  ],
  state: [
    { id: 'waiting', label: 'Waiting', init: 0, format: 'integer' },
    { id: 'talking', label: 'On the phone', init: 0, format: 'integer' },
    { id: 'came', label: 'Calls so far', init: 0, format: 'integer' },
    { id: 'answered', label: 'Calls answered', init: 0, format: 'integer' },
    { id: 'longest', label: 'Longest wait', init: 0, format: 'min' },
  ],
  rules: [
    { target: 'waiting', expr: 'max(0, waiting + coming - taken - lost)' },
    { target: 'talking', expr: 'min(team, talking - done + taken)' },
    { target: 'came', expr: 'came + coming' },
    { target: 'answered', expr: 'answered + taken' },
    { target: 'longest', expr: 'max(longest, wait)' },
  ],
  derived: [
    { id: 'coming', label: 'New calls', expr: 'poisson(calls / 60 * (t > 180 && t < 300 ? rush : 1))', format: 'integer' },
    { id: 'done', label: 'Calls that end', expr: 'min(talking, poisson(talking / talk))', format: 'integer' },
    { id: 'taken', label: 'Calls taken', expr: 'min(waiting + coming, team - talking + done)', format: 'integer' },
    { id: 'lost', label: 'Hung up', expr: 'impatient ? min(waiting, poisson(waiting * 0.04)) : 0', format: 'integer' },
    { id: 'wait', label: 'Wait for a new caller', expr: 'waiting * talk / team', format: 'min' },
    { id: 'load', label: 'Busy', expr: 'talking / team', format: 'percent' },
  ],
  time: { steps: 480, unit: 'minute' },
  layout: { columns: 4, controls: 'left' },
  views: [
    { type: 'gauge', title: 'The team is busy', value: 'load', min: 0, max: 1 },
    { type: 'metric', title: 'Longest wait', value: 'longest' },
    { type: 'sparkline', title: 'People who wait', value: 'waiting' },
    { type: 'progress', title: 'Calls answered', value: 'answered', target: 'came' },
    { type: 'line', title: 'The day', series: ['waiting', 'talking'] },
    { type: 'scatter', title: 'Longer waits, calls answered', x: 'answered', y: 'wait', size: 'medium' },
    { type: 'distribution', title: 'The longest wait on 200 days', metric: 'longest', runs: 200, bins: 14, span: 2 },
  ],
};
