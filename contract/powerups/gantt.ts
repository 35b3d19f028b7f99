import type { FrameNames, Member } from './frame.ts';
import { readLists } from './lists.ts';
import type { PlannedItem } from './planning.ts';

export const ganttNames: FrameNames = { suffix: 'gantt', id: 'qz_gantt', initCommand: 'initgantt' };

/** Each of its days is the ISO text, in UTC, of the midnight that began it for its writer. `dueDate` follows `endDate`. */
export interface Task extends PlannedItem {
  startDate?: string | null;
  endDate?: string | null;
  progress?: number;
  createdAt?: string;
}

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

export const defaultGroupColor = '#1c7ce2';

export interface TaskPlace {
  taskId: string;
  groupId: string;
}

export interface GanttProtocol {
  init: object;
  down: {
    setgroupcolor: { groupId: string; color: string };
    /** Only the fields that the user has changed. */
    updatetask: TaskPlace & { task: Partial<Task> };
    deletetask: TaskPlace;
    adjacenttask: TaskPlace & { dir: number };
    setcollaborators: { collaborators: readonly Member[] };
  };
  up: {
    opentaskmodal: TaskPlace & {
      groupName: string;
      task: Task;
      collaborators: readonly Member[];
      fullname: string;
      readonly: boolean;
      hasPrev: boolean;
      hasNext: boolean;
    };
    opengroupcolorpicker: { groupId: string; currentColor: string };
    /** Empty for none. */
    groupselected: { groupId: string };
  };
}

export const readChart = readLists<Chart>;
