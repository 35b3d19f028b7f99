import { clamp } from '../clamp.ts';
import { dayNumber, readDay, storedDay } from './days.ts';
import type { DocumentChanges } from './document.ts';
import { findCard, type ListDrop, moveCard, moveWithin, readLists, takeCardOut, takeOut } from './lists.ts';
import type { PlannedItem } from './planning.ts';

/** Each of its days is the ISO text, in UTC, of the midnight that began it for its writer. `dueDate` follows `endDate`. */
export interface Task extends PlannedItem {
  startDate?: string | null;
  endDate?: string | null;
  progress?: number;
  createdAt?: string;
}

export type TaskDate = 'startDate' | 'endDate';

export interface TaskGroup {
  id: string;
  title?: string;
  color?: string;
  cards: Task[];
}

export type GanttViewMode = 'day' | 'week' | 'month';

export interface GanttSettings {
  boardTitle?: string;
  leftPanelWidth?: number;
  viewMode?: GanttViewMode;
  theme?: 'light' | 'dark';
  /** Older documents have these two, and no theme. */
  backgroundColor?: string;
  fontColor?: string;
}

export interface GanttChart {
  columns: TaskGroup[];
  settings: GanttSettings;
}

export const readGanttChart = readLists<GanttChart>;

export const defaultGroupColor = '#1c7ce2';

const groupColors = [defaultGroupColor, '#2e9e6b', '#e08a1e', '#8b5cd6', '#d9507a', '#1a9bb0', '#c9553d', '#6b7f2a'];

/** The list of tasks is as wide as the user has made it. */
export const listWidthOf = ({ leftPanelWidth }: GanttSettings): number => clamp(Number(leftPanelWidth) || 400, 200, 600);

/** The first and the last day of a task, as day numbers. */
export interface DaySpan {
  readonly start: number;
  readonly end: number;
}

/** A task with one day only lasts that day; one with none has no span. */
export function taskSpan({ startDate, endDate }: Pick<Task, TaskDate>): DaySpan | undefined {
  const days = [readDay(startDate), readDay(endDate)].filter((day) => day !== undefined);
  return days.length > 0 ? { start: Math.min(...days), end: Math.max(...days) } : undefined;
}

export const taskDatesOf = ({ start, end }: DaySpan): Pick<Task, TaskDate> => ({ startDate: storedDay(start), endDate: storedDay(end) });

type OfGroup = { groupId: string };
type OfTask = { taskId: string };

/** What can be done to a chart. A group or task that is gone by then is left alone. */
export const ganttChanges = {
  setboardtitle: (chart: GanttChart, { boardTitle }: { boardTitle: string }): void => set(chart, { boardTitle }),
  setviewmode: (chart: GanttChart, { viewMode }: { viewMode: GanttViewMode }): void => set(chart, { viewMode }),
  setlistwidth: (chart: GanttChart, { width }: { width: number }): void =>
    set(chart, { leftPanelWidth: listWidthOf({ leftPanelWidth: Math.round(width) }) }),

  /** Adds a group in a colour that no other has, while there is one. Answers its id. */
  addgroup({ columns }: GanttChart, { title = 'New Group' }: { title?: string } = {}): string {
    const id = crypto.randomUUID();
    const isFree = (color: string) => columns.every((group) => group.color !== color);
    columns.push({ id, title, color: groupColors.find(isFree) ?? groupColors[columns.length % groupColors.length], cards: [] });
    return id;
  },
  setgrouptitle: (chart: GanttChart, { groupId, title }: OfGroup & { title: string }): void => setGroup(chart, groupId, { title }),
  setgroupcolor: (chart: GanttChart, { groupId, color }: OfGroup & { color: string }): void => setGroup(chart, groupId, { color }),
  movegroup: ({ columns }: GanttChart, drop: Omit<ListDrop, 'listId'>): void => moveWithin(columns, drop),
  /** Deletes a group with all its tasks. */
  deletegroup({ columns }: GanttChart, { groupId }: OfGroup): void {
    takeOut(columns, groupId);
  },

  /** Adds a task that takes a week from today. Answers its id. */
  addtask({ columns }: GanttChart, { groupId, title }: OfGroup & { title: string }): string {
    const task = newTask({ title });
    columns.find(({ id }) => id === groupId)?.cards.push(task);
    return task.id;
  },
  /** Adds tasks behind that one, or at the end of the group. Each has an id of its own. Answers them. */
  addtasks({ columns }: GanttChart, { groupId, after, tasks }: OfGroup & { after?: string; tasks: readonly Partial<Task>[] }): string[] {
    const cards = columns.find(({ id }) => id === groupId)?.cards ?? [];
    const added = tasks.map(newTask);
    cards.splice(cards.findIndex(({ id }) => id === after) + 1 || cards.length, 0, ...added);
    return added.map(({ id }) => id);
  },
  /** Changes only the given fields. */
  updatetask(chart: GanttChart, { taskId, task: fields }: OfTask & { task: Partial<Task> }): void {
    const task = findCard(chart, taskId)?.card;
    if (!task) return;
    Object.assign(task, fields, { id: taskId });
    if ('endDate' in fields) task.dueDate = fields.endDate;
    if (fields.priority === '') task.priority = null;
  },
  /** A day like 2027-03-14, or an empty text for none. The other day stays, also where the end comes before the start until that is set, too. */
  settaskday(chart: GanttChart, { taskId, name, day }: OfTask & { name: TaskDate; day: string }): void {
    const picked = readDay(day);
    ganttChanges.updatetask(chart, { taskId, task: { [name]: picked === undefined ? null : storedDay(picked) } });
  },
  movetask: (chart: GanttChart, drop: ListDrop): void => moveCard(chart, drop),
  deletetask(chart: GanttChart, { taskId }: OfTask): void {
    takeCardOut(chart, taskId);
  },
} satisfies DocumentChanges<GanttChart>;

function newTask(fields: Partial<Task>): Task {
  const today = dayNumber(new Date());
  const dates = taskDatesOf({ start: today, end: today + 7 });
  return {
    title: '',
    description: '',
    ...dates,
    dueDate: dates.endDate,
    progress: 0,
    priority: 'medium',
    assignees: [],
    labels: [],
    comments: [],
    ...fields,
    id: crypto.randomUUID(),
    createdAt: new Date().toISOString(),
  };
}

function set({ settings }: GanttChart, fields: GanttSettings): void {
  Object.assign(settings, fields);
}

function setGroup({ columns }: GanttChart, groupId: string, fields: Partial<TaskGroup>): void {
  Object.assign(columns.find(({ id }) => id === groupId) ?? {}, fields);
}
