import type { IconName } from '#common/icons.ts';
import { type MadeName, things } from '#contract/ai/things.ts';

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

/** A board that begins with something that the AI can make too. */
function type(name: MadeName, boardIcon: string, tip: string, own: Partial<BoardType> = {}): BoardType {
  const { comp = '', onBoard, label, icon }: Drawn = things[name];
  return { comp: onBoard ?? comp, label, icon, boardIcon, tip, ...own };
}

type Drawn = { readonly comp?: string; readonly onBoard?: string; readonly label: string; readonly icon: IconName };

/** The types of boards that a new one can begin with. Those whose kind the catalogue has are offered. */
export const TYPES: readonly BoardType[] = [
  type('notes', 'notes', 'Collect ideas on sticky notes', { comp: 'QZ_Note2', label: 'Brainstorm' }),
  type('kanban', 'kanban', 'Move cards from to do to done'),
  type('gantt', 'gantt', 'Plan tasks over time'),
  type('calendar', 'calendar', 'See events by day, week and month'),
  type('timeline', 'timeline', 'Put milestones in order'),
  type('swimlane', 'swimlane', 'Show who does what, step by step'),
  type('mindmap', 'mind-map', 'Branch out from one idea'),
  type('journey', 'journey', 'Follow a customer through each stage'),
  type('screen', 'wireframe', 'Sketch a screen on the board', { label: 'Screen' }),
  type('document', 'document', 'Write beside your ideas', { comp: 'QZ_Document_ID' }),
  type('table', 'table', 'Compare things in rows and columns', { comp: 'QZ_AdvancedDataGrid' }),
  type('barchart', 'chart', 'Turn numbers into a picture', { label: 'Chart' }),
];
