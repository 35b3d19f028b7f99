/*
 * Compares what `numberAnew` makes of changed lists with the same `agenda` as the text before;
 * lists it cannot match to an ordered one there keep their numbers.
 */
import { expect, test } from 'vitest';
import { numberAnew } from './numbered-lists.ts';

/**
 * The first list and the nested one count up by one, so their items are remembered. The last has 1
 * twice and is not.
 */
const agenda = '# Agenda\n1. Goals\n2. Team\n   1. Ada\n   2. Tom\n3. Budget\n\nAt 3. pm:\n1. Lunch\n1. Nap';

test.each([
  [
    'what moves to the top',
    '# Agenda\n2. Team\n   1. Ada\n   2. Tom\n1. Goals\n3. Budget',
    '# Agenda\n1. Team\n   1. Ada\n   2. Tom\n2. Goals\n3. Budget',
  ],
  ['what follows one that is gone', '2. Team\n   2. Tom\n3. Budget', '1. Team\n   1. Tom\n2. Budget'],
  ['what comes between two others', '1. Goals\n2. Cake\n2. Team', '1. Goals\n2. Cake\n3. Team'],
  ['a list that the model has numbered otherwise', '5. Goals\n6. Team', '5. Goals\n6. Team'],
  [
    'lists that were not in order, and code',
    '1. Nap\n1. Lunch\n```\n2. Team\n1. Goals\n```',
    '1. Nap\n1. Lunch\n```\n2. Team\n1. Goals\n```',
  ],
  ['what did not change', agenda, agenda],
])('numbers of %s', (_, changed, numbered) => {
  expect(numberAnew(changed, agenda)).toBe(numbered);
});
