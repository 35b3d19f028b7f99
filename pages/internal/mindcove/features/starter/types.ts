import type { IconName } from '#common/icons.ts';

export interface BoardType {
  /** The kind that it places. */
  readonly comp: string;
  /** The title of a board that the user has not named. */
  readonly label: string;
  readonly icon: IconName;
  /** The id of the icon that the board takes. */
  readonly boardIcon: string;
  readonly tip: string;
}

const type = (comp: string, label: string, icon: IconName, boardIcon: string, tip: string): BoardType => ({
  comp,
  label,
  icon,
  boardIcon,
  tip,
});

/** Those whose kind the catalogue has are offered. */
export const TYPES: readonly BoardType[] = [
  type('QZ_Note2', 'Brainstorm', 'note', 'notes', 'Collect ideas on sticky notes'),
  type('QZ_Kanban_ID', 'Kanban board', 'layout-kanban', 'kanban', 'Move cards from to do to done'),
  type('QZ_GanttChart_ID', 'Gantt chart', 'align-left', 'gantt', 'Plan tasks over time'),
  type('QZ_Calendar_ID', 'Calendar', 'calendar', 'calendar', 'See events by day, week and month'),
  type('QZ_Timeline_ID', 'Timeline', 'history', 'timeline', 'Put milestones in order'),
  type('QZ_Swimlane_ID', 'Swimlane', 'layout-rows', 'swimlane', 'Show who does what, step by step'),
  type('QZ_MindMap_ID', 'Mind map', 'hierarchy', 'mind-map', 'Branch out from one idea'),
  type('QZ_CustomerJourney_ID', 'Customer journey', 'route', 'journey', 'Follow a customer through each stage'),
  type('QZ_Wireframe_ID', 'Wireframe', 'layout', 'wireframe', 'Sketch a screen on the board'),
  type('QZ_Document_ID', 'Document', 'file-text', 'document', 'Write beside your ideas'),
  type('QZ_AdvancedDataGrid', 'Table', 'table', 'table', 'Compare things in rows and columns'),
  type('QZ_VerticalBarChart', 'Chart', 'chart-bar', 'chart', 'Turn numbers into a picture'),
];
