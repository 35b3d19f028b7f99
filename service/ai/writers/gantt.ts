import { gantt } from '#contract/ai/planning.ts';
import { dayOf } from '../lines.ts';
import { planningWriter } from '../planning-writer.ts';

const colors = ['#1c7ce2', '#3fa884', '#f0a03c', '#8b6fd1', '#de6470', '#4db5cf'];
const group = (title: string, index: number) => ({ title, color: colors[index % colors.length], cards: [] });

/** A day is stored as the moment at which it began here. */
const midnight = (day: string) => new Date(`${day}T00:00`).toISOString();
const span = (start: string, end: string) => {
  const [first = start, last = start] = [start, end].sort();
  return { startDate: midnight(first), endDate: midnight(last), dueDate: midnight(last) };
};

export default planningWriter({
  asked: 'QZ_GanttChart_ID',
  answers: gantt,
  list: 'columns',
  group,
  write: ({ title, groups }) => ({
    columns: groups.map(({ name, tasks }, index) => ({
      ...group(name, index),
      cards: tasks.map(({ title, start, end }) => ({ title, progress: 0, ...span(start, end) })),
    })),
    settings: { boardTitle: title },
  }),
  timeOf: ({ startDate, endDate }) =>
    [startDate, endDate].flatMap((moment) => (typeof moment === 'string' && moment ? dayOf(new Date(moment)) : [])).join(' to '),
  undated: () => span(dayOf(new Date()), dayOf(new Date(Date.now() + 7 * 86_400_000))),
  readTime(time) {
    const [start, end = start] = time.match(/\d{4}-\d{2}-\d{2}/g) ?? [];
    return start && end ? span(start, end) : {};
  },
});
