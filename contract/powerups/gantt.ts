import { clamp } from '../clamp.ts';
import { dayNumber, readDay, storedDay } from './days.ts';
import type { Changes } from './document.ts';
import { type Drop, findCard, moveCard, moveWithin, readLists, takeCardOut, takeOut } from './lists.ts';
import type { PlannedItem } from './planning.ts';

/** Each of its days is the ISO text, in UTC, of the midnight that began it for its writer. `dueDate` follows `endDate`. */
export interface Task extends PlannedItem {
  startDate?: string | null;
  endDate?: string | null;
  progress?: number;
  createdAt?: string;
}

export type TaskDate = 'startDate' | 'endDate';

export interface Group {
  id: string;
  title?: string;
  color?: string;
  cards: Task[];
}

export type ViewMode = 'day' | 'week' | 'month';

export interface ChartSettings {
  boardTitle?: string;
  leftPanelWidth?: number;
  viewMode?: ViewMode;
  theme?: 'light' | 'dark';
  /** Older documents have these two, and no theme. */
  backgroundColor?: string;
  fontColor?: string;
}

export interface Chart {
  columns: Group[];
  settings: ChartSettings;
}

export const readChart = readLists<Chart>;

export const defaultGroupColor = '#1c7ce2';

const groupColors = [defaultGroupColor, '#2e9e6b', '#e08a1e', '#8b5cd6', '#d9507a', '#1a9bb0', '#c9553d', '#6b7f2a'];

/** The list of tasks is as wide as the user has made it. */
export const listWidthOf = ({ leftPanelWidth }: ChartSettings): number => clamp(Number(leftPanelWidth) || 400, 200, 600);

/** The first and the last day of a task, as day numbers. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

/** A task with one day only lasts that day; one with none has no span. */
export function spanOf({ startDate, endDate }: Pick<Task, TaskDate>): Span | undefined {
  const days = [readDay(startDate), readDay(endDate)].filter((day) => day !== undefined);
  return days.length > 0 ? { start: Math.min(...days), end: Math.max(...days) } : undefined;
}

export const spanFields = ({ start, end }: Span): Pick<Task, TaskDate> => ({ startDate: storedDay(start), endDate: storedDay(end) });

type OfGroup = { groupId: string };
type OfTask = { taskId: string };

/** What can be done to a chart. A group or task that is gone by then is left alone. */
export const changes = {
  setboardtitle: (chart: Chart, { boardTitle }: { boardTitle: string }): void => set(chart, { boardTitle }),
  setviewmode: (chart: Chart, { viewMode }: { viewMode: ViewMode }): void => set(chart, { viewMode }),
  setlistwidth: (chart: Chart, { width }: { width: number }): void =>
    set(chart, { leftPanelWidth: listWidthOf({ leftPanelWidth: Math.round(width) }) }),

  /** It takes a colour that no other has, while there is one. Answers its id. */
  addgroup({ columns }: Chart, { title = 'New Group' }: { title?: string } = {}): string {
    const id = crypto.randomUUID();
    const isFree = (color: string) => columns.every((group) => group.color !== color);
    columns.push({ id, title, color: groupColors.find(isFree) ?? groupColors[columns.length % groupColors.length], cards: [] });
    return id;
  },
  setgrouptitle: (chart: Chart, { groupId, title }: OfGroup & { title: string }): void => setGroup(chart, groupId, { title }),
  setgroupcolor: (chart: Chart, { groupId, color }: OfGroup & { color: string }): void => setGroup(chart, groupId, { color }),
  movegroup: ({ columns }: Chart, drop: Omit<Drop, 'listId'>): void => moveWithin(columns, drop),
  /** With all its tasks. */
  deletegroup({ columns }: Chart, { groupId }: OfGroup): void {
    takeOut(columns, groupId);
  },

  /** From today for a week. Answers its id. */
  addtask({ columns }: Chart, { groupId, title }: OfGroup & { title: string }): string {
    const today = dayNumber(new Date());
    const dates = spanFields({ start: today, end: today + 7 });
    const task: Task = {
      id: crypto.randomUUID(),
      title,
      description: '',
      ...dates,
      dueDate: dates.endDate,
      progress: 0,
      priority: 'medium',
      assignees: [],
      labels: [],
      comments: [],
      createdAt: new Date().toISOString(),
    };
    columns.find(({ id }) => id === groupId)?.cards.push(task);
    return task.id;
  },
  /** With only the fields that are to change. */
  updatetask(chart: Chart, { taskId, task: fields }: OfTask & { task: Partial<Task> }): void {
    const task = findCard(chart, taskId)?.card;
    if (!task) return;
    Object.assign(task, fields, { id: taskId });
    if ('endDate' in fields) task.dueDate = fields.endDate;
    if (fields.priority === '') task.priority = null;
  },
  /** A day like 2027-03-14, or an empty text for none. An end before the start changes places with it. */
  settaskday(chart: Chart, { taskId, name, day }: OfTask & { name: TaskDate; day: string }): void {
    const task = findCard(chart, taskId)?.card;
    const picked = readDay(day);
    const text = picked === undefined ? null : storedDay(picked);
    const [start, end] = name === 'startDate' ? [picked, readDay(task?.endDate)] : [readDay(task?.startDate), picked];
    const isTurned = start !== undefined && end !== undefined && end < start;
    changes.updatetask(chart, { taskId, task: isTurned ? spanFields({ start: end, end: start }) : { [name]: text } });
  },
  movetask: (chart: Chart, drop: Drop): void => moveCard(chart, drop),
  deletetask(chart: Chart, { taskId }: OfTask): void {
    takeCardOut(chart, taskId);
  },
} satisfies Changes<Chart>;

function set({ settings }: Chart, fields: ChartSettings): void {
  Object.assign(settings, fields);
}

function setGroup({ columns }: Chart, groupId: string, fields: Partial<Group>): void {
  Object.assign(columns.find(({ id }) => id === groupId) ?? {}, fields);
}
