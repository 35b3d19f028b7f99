import type { Task } from '../../../../contract/powerups/gantt.ts';
import { readDay, storedDay } from './days.ts';

/** The first and the last day of a task, as day numbers. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

export type TaskDate = 'startDate' | 'endDate';

/** A task with one day only lasts that day; one with none has no span. */
export function spanOf({ startDate, endDate }: Task): Span | undefined {
  const days = [readDay(startDate), readDay(endDate)].filter((day) => day !== undefined);
  return days.length > 0 ? { start: Math.min(...days), end: Math.max(...days) } : undefined;
}

export const joinSpans = (one: Span, other: Span): Span => ({ start: Math.min(one.start, other.start), end: Math.max(one.end, other.end) });

export function spanFields({ start, end }: Span): Partial<Task> {
  const endDate = storedDay(end);
  return { startDate: storedDay(start), endDate, dueDate: endDate };
}

/** The fields for a day that the user has picked, like 2027-03-14, or cleared. An end before the start changes places with it. */
export function pickedDayFields(task: Task, name: TaskDate, picked: string): Partial<Task> {
  const day = readDay(picked);
  const [start, end] = name === 'startDate' ? [day, readDay(task.endDate)] : [readDay(task.startDate), day];
  if (start !== undefined && end !== undefined && end < start) return spanFields({ start: end, end: start });
  const text = day === undefined ? null : storedDay(day);
  return name === 'startDate' ? { startDate: text } : { endDate: text, dueDate: text };
}
