import { writeCSV } from '#common/utils/csv.ts';
import { readDay } from '#contract/powerups/days.ts';
import type { GanttChart, Task, TaskGroup } from '#contract/powerups/gantt.ts';
import { cardOrder, type PlacedCard } from '#contract/powerups/lists.ts';
import { showDay } from '../planning/days.ts';

export function generateCSV(chart: GanttChart): string {
  return writeCSV<PlacedCard<TaskGroup>>(
    {
      Task: ({ card }) => card.title,
      Group: ({ column }) => column.title,
      'Start Date': ({ card }) => formatDateForExport(card.startDate),
      'End Date': ({ card }) => formatDateForExport(card.endDate),
      Priority: ({ card }) => priorityOf(card),
      Assignees: ({ card }) => assigneesOf(card).join('; '),
    },
    cardOrder(chart),
  );
}

export function generateJSON({ columns, settings }: GanttChart): string {
  const exported = (task: Task) => ({
    title: task.title ?? '',
    startDate: formatDateForExport(task.startDate),
    endDate: formatDateForExport(task.endDate),
    priority: priorityOf(task),
    assignees: assigneesOf(task),
    description: task.description ?? '',
  });
  const groups = columns.map(({ title, color, cards }) => ({ name: title ?? '', color: color ?? '', tasks: cards.map(exported) }));
  return JSON.stringify({ title: settings.boardTitle || 'Gantt Chart', groups }, null, 2);
}

const formatDateForExport = (stored: unknown) => showDay(readDay(stored));

const priorityOf = ({ priority }: Task) => priority || 'medium';

const assigneesOf = ({ assignees = [] }: Task) => assignees.map(({ name, email }) => name || email || '');
