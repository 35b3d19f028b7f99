import { calendarChanges } from '../powerups/calendar.ts';
import { dayNumber, readDay } from '../powerups/days.ts';
import { ganttChanges, taskDatesOf } from '../powerups/gantt.ts';
import { kanbanChanges } from '../powerups/kanban.ts';

/** A part of what is placed, which takes a field of the app's item. */
export interface ItemSlot {
  readonly key: string;
  readonly label: string;
  readonly required?: boolean;
  readonly type: 'text' | 'day';
}

/** The texts that go into the slots, by their keys. Days are like 2027-03-14. */
export type PlacedItem = Readonly<Record<string, string>>;

/** How the items of an app are placed as they are. */
export interface ItemPlacing {
  /** Nothing for a table: a new one has the columns that the user names, and another one its fields. */
  readonly slots: readonly ItemSlot[];
  /** Each item becomes a component of its own. */
  readonly each?: true;
  /** Takes out of a new component what it begins with, and gives it a title. */
  begin?(document: never, title: string): void;
  /** Puts an item into the document of the component, by the same calls as everybody. */
  add?(document: never, item: PlacedItem): void;
}

const title: ItemSlot = { key: 'title', label: 'Title', required: true, type: 'text' };
const description: ItemSlot = { key: 'description', label: 'Description', type: 'text' };

type Documents<Table> = Table extends Readonly<Record<string, (document: infer Document, ...fields: never) => unknown>> ? Document : never;

/** How each content type is placed, by the ids of `types.ts`. */
export const placings: Readonly<Record<string, ItemPlacing>> = {
  notes: { slots: [{ key: 'text', label: 'Text', required: true, type: 'text' }], each: true },
  table: { slots: [] },
  kanban: {
    slots: [title, description, { key: 'due', label: 'Due date', type: 'day' }, { key: 'list', label: 'List', type: 'text' }],
    begin(board: Documents<typeof kanbanChanges>, boardTitle: string) {
      board.columns = [];
      kanbanChanges.setboardtitle(board, { boardTitle });
    },
    add(board: Documents<typeof kanbanChanges>, { title = '', description, due, list }: PlacedItem) {
      const column = board.columns.find((each) => !list || each.title === list)?.id;
      const columnId = column ?? kanbanChanges.addcolumn(board, { title: list || 'New' });
      const cardId = kanbanChanges.addcard(board, { columnId, title });
      kanbanChanges.updatecard(board, { cardId, card: { ...(description && { description }), ...(due && { dueDate: due }) } });
    },
  },
  gantt: {
    slots: [title, description, { key: 'start', label: 'Start', type: 'day' }, { key: 'end', label: 'End', type: 'day' }],
    add(chart: Documents<typeof ganttChanges>, { title = '', description, start, end }: PlacedItem) {
      const groupId = chart.columns[0]?.id ?? ganttChanges.addgroup(chart, { title: 'New' });
      const taskId = ganttChanges.addtask(chart, { groupId, title });
      if (description) ganttChanges.updatetask(chart, { taskId, task: { description } });
      const [first, last, today] = [readDay(start), readDay(end), dayNumber(new Date())];
      if (first === undefined && last === undefined) return;
      // It takes a week from its start, as a new one does from today.
      const span = { start: first ?? Math.min(today, last ?? today), end: last ?? (first ?? today) + 7 };
      ganttChanges.updatetask(chart, { taskId, task: taskDatesOf(span) });
    },
  },
  calendar: {
    slots: [title, { key: 'day', label: 'Day', required: true, type: 'day' }, description],
    add(calendar: Documents<typeof calendarChanges>, { title = '', description, day }: PlacedItem) {
      const [start, end] = [`${day}T00:00:00.000Z`, `${day}T23:59:59.999Z`];
      calendarChanges.addevent(calendar, { event: { title, description, start, end, allDay: true, timeZone: 'UTC' } });
    },
  },
};
