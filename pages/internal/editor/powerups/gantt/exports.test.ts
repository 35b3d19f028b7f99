import { expect, test } from 'vitest';
import type { GanttChart } from '#contract/powerups/gantt.ts';
import { generateCSV, generateJSON } from './exports.ts';

const assignees = [{ name: 'Ada Byron', email: 'ada@example.com' }, { email: 'grace@example.com' }];
const chart: GanttChart = {
  columns: [
    {
      id: 'a',
      title: 'Plan, "big"',
      color: '#112233',
      cards: [
        { id: '1', title: 'One', startDate: '2027-03-04T23:00:00.000Z', endDate: '2027-03-09T08:00:00.000Z', priority: 'high', assignees },
        { id: '2', priority: null },
      ],
    },
    { id: 'b', cards: [] },
  ],
  settings: {},
};

test('the CSV has a line for each task', () => {
  expect(generateCSV(chart).split('\r\n')).toEqual([
    'Task,Group,Start Date,End Date,Priority,Assignees',
    'One,"Plan, ""big""",2027-03-05,2027-03-09,high,"Ada Byron; grace@example.com"',
    ',"Plan, ""big""",,,medium,',
  ]);
});

test('the JSON has every group, and empty texts for what is missing', () => {
  const one = {
    title: 'One',
    startDate: '2027-03-05',
    endDate: '2027-03-09',
    priority: 'high',
    assignees: ['Ada Byron', 'grace@example.com'],
  };
  const two = { title: '', startDate: '', endDate: '', priority: 'medium', assignees: [] };
  expect(JSON.parse(generateJSON(chart))).toEqual({
    title: 'Gantt Chart',
    groups: [
      { name: 'Plan, "big"', color: '#112233', tasks: [one, two].map((task) => ({ ...task, description: '' })) },
      { name: '', color: '', tasks: [] },
    ],
  });
});
