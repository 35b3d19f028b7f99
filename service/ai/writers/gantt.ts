import { gantt } from '#contract/ai/planning.ts';
import { readDay, storedDay } from '#contract/powerups/days.ts';
import { colourPart } from '../lines/parts.ts';
import { choicePart, dayPart, type Fields, progressPart, taskParts, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

const colors = ['#1c7ce2', '#3fa884', '#f0a03c', '#8b6fd1', '#de6470', '#4db5cf'];

/** A day is stored as the moment at which it began here. */
const stored = (day: string) => (day ? storedDay(readDay(day) as number) : null);

export default planningWriter({
  asked: 'QZ_GanttChart_ID',
  answers: gantt,
  given: ({ groups, ...chart }) => ({ ...chart, entries: groups.map(({ tasks, ...group }) => ({ ...group, cards: tasks })) }),
  list: 'columns',
  group: { parts: [titlePart, colourPart('color')], first: (index) => ({ color: colors[index % colors.length] }) },
  parts: (everybody) => [
    titlePart,
    dayPart('start', 'startDate', (day) => ({ startDate: stored(day) })),
    dayPart('end', 'endDate', (day): Fields => ({ endDate: stored(day), dueDate: stored(day) })),
    progressPart,
    ...taskParts(everybody),
  ],
  first: { progress: 0 },
  needs: ['start', 'end'],
  look: [choicePart('scale', 'viewMode', ['day', 'week', 'month'], 'week'), choicePart('theme', 'theme', ['light', 'dark'], 'light')],
});
