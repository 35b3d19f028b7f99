import type { IconName } from '#common/icons.ts';

/** One thing that can be asked for. */
export interface AIType {
  readonly name: string;
  readonly short?: string;
  /** Begins the prompt, and leaves the rest to the user. */
  readonly prompt: string;
  /** The list of its finished examples. */
  readonly ex: string;
  readonly icon?: IconName;
  /** Only the service can make it. */
  readonly localHide?: boolean;
}

export interface AICategory {
  readonly id: string;
  readonly name: string;
  readonly short?: string;
  readonly icon: IconName;
  readonly children: readonly AIType[];
}

const type = (name: string, ex: string, prompt = `${name} of `, more: Partial<AIType> = {}): AIType => ({ name, ex, prompt, ...more });
const architecture = (name: string, ex: string, short?: string) => type(`${name} architecture`, ex, `${name} architecture for `, { short });
const floorPlan = (name: string, ex: string) => type(name, ex, `Floor plan of a ${name.toLowerCase()} with `);

/** All that users can ask Veka to make, by category. */
export const QZ_AITypes: readonly AICategory[] = [
  {
    id: 'ui',
    name: 'Screens and prototypes',
    short: 'Screens',
    icon: 'device-mobile',
    children: [
      type('Wireframe', 'wireframe'),
      type('Clickable prototype', 'prototype', 'Prototype of ', { short: 'Prototype', icon: 'player-play' }),
      type('Design', 'design', 'Design for ', { icon: 'palette' }),
      type('Simulation', 'simulation', undefined, { icon: 'adjustments-horizontal' }),
      type('Site map', 'sitemap', 'Site map for ', { icon: 'sitemap' }),
    ],
  },
  {
    id: 'workshop',
    name: 'Boards and workshops',
    short: 'Workshops',
    icon: 'note',
    children: [
      type('Whiteboard', 'whiteboard', 'Whiteboard for '),
      type('Brainstorm', 'brainstorm', 'Brainstorm ideas for ', { icon: 'bulb' }),
      type('Mood board', 'moodboard', 'Mood board for ', { icon: 'library-photo' }),
      type('Customer journey map', 'cjm', 'Customer journey map of ', { short: 'Journey map', icon: 'route' }),
      type('Storyboard', 'storyboard', 'Storyboard for ', { icon: 'presentation' }),
      type('Poll', 'poll', 'Poll about ', { icon: 'chart-bar' }),
      type('Upvote ideas', 'upvoteideas', 'List of ideas to be voted on for ', { icon: 'thumb-up' }),
    ],
  },
  {
    id: 'diagrams',
    name: 'Diagrams',
    icon: 'hierarchy',
    children: [
      type('Flowchart', 'flowchart'),
      type('Mind map', 'mindmap', 'Mind map about ', { icon: 'bulb' }),
      type('Organisation chart', 'orgchart', 'Organisation chart of ', { short: 'Org chart', icon: 'users' }),
      type('Swimlane diagram', 'swimlane', undefined, { short: 'Swimlane', icon: 'layout-rows' }),
      type('Sequence diagram', 'sequence', undefined, { short: 'Sequence', icon: 'arrows-exchange' }),
      type('UML diagram', 'uml', undefined, { short: 'UML', icon: 'box' }),
      type('ER diagram', 'erdiagram', undefined, { icon: 'table' }),
      type('Knowledge graph', 'knowledgegraph', 'Knowledge graph about ', { icon: 'share' }),
      type('Network diagram', 'network', undefined, { short: 'Network', icon: 'world' }),
      type('Circuit', 'circuit', undefined, { icon: 'bolt' }),
      type('Piping and instrumentation diagram', 'pandid', 'P&ID of ', { short: 'P&ID', icon: 'settings' }),
      type('Biology diagram', 'bio', 'Diagram of ', { short: 'Biology', icon: 'activity' }),
      type('Any diagram', 'diagram', 'Diagram of '),
    ],
  },
  {
    id: 'cloud',
    name: 'Cloud architecture',
    short: 'Cloud',
    icon: 'stack-2',
    children: [
      architecture('Cloud', 'cloudarchitecture', 'Any cloud'),
      type('Isometric cloud diagram', 'cloudisometric', undefined, { short: 'Isometric', icon: 'cube' }),
      architecture('AWS', 'aws', 'AWS'),
      architecture('Azure', 'azure', 'Azure'),
      architecture('Google Cloud', 'gcloud', 'Google Cloud'),
      architecture('Oracle Cloud', 'oracle', 'Oracle'),
      architecture('SAP', 'sap', 'SAP'),
      type('Kubernetes diagram', 'kubernetes', undefined, { short: 'Kubernetes' }),
    ],
  },
  {
    id: 'planning',
    name: 'Planning',
    icon: 'calendar',
    children: [
      type('Kanban board', 'kanban', 'Kanban board for ', { short: 'Kanban', icon: 'layout-kanban' }),
      type('Gantt chart', 'gantt', 'Gantt chart for ', { short: 'Gantt', icon: 'timeline-event' }),
      type('Timeline', 'timeline', undefined, { icon: 'history' }),
      type('Calendar', 'calendar', 'Calendar for '),
      type('Checklist', 'checklist', 'Checklist for ', { icon: 'list-check' }),
      type('Project plan', 'planproject', 'Project plan for ', { icon: 'flag' }),
      type('Campaign plan', 'plancampaign', 'Campaign plan for ', { icon: 'send' }),
      type('Event plan', 'planevent', 'Event plan for ', { icon: 'calendar-event' }),
      type('Launch plan', 'planlaunch', 'Launch plan for ', { icon: 'arrow-up-right' }),
      type('Personal plan', 'planpersonal', 'Personal plan for ', { icon: 'user' }),
      type('Strategy', 'planstrategy', 'Strategy for ', { icon: 'crown' }),
    ],
  },
  {
    id: 'content',
    name: 'Texts and data',
    short: 'Texts, data',
    icon: 'file-text',
    children: [
      type('Document', 'document', 'Document about '),
      type('Text', 'text', 'Write ', { icon: 'letter-t' }),
      type('Chart', 'charts', undefined, { icon: 'chart-bar' }),
      type('Table', 'datatable', undefined, { icon: 'table' }),
      type('Spreadsheet', 'spreadsheet', 'Spreadsheet for ', { icon: 'table-row' }),
    ],
  },
  {
    id: 'maps',
    name: 'Maps',
    icon: 'map-pin',
    children: [
      type('Map of places', 'location', 'Map of ', { short: 'Places' }),
      type('Map of regions', 'regionmap', 'Map of ', { short: 'Regions', icon: 'world' }),
      type('Strategy map', 'strategymap', undefined, { icon: 'flag' }),
    ],
  },
  {
    id: 'floorplans',
    name: 'Floor plans',
    icon: 'home',
    children: [
      floorPlan('Home', 'floorplanhome'),
      floorPlan('Office', 'floorplanoffice'),
      floorPlan('Shop', 'floorplanretail'),
      floorPlan('Practice', 'floorplancare'),
      type('Event', 'floorplanevent', 'Floor plan for '),
      type('Blueprint', 'floorplanblueprint'),
      type('Sketched floor plan', 'floorplansketch', undefined, { short: 'Sketch', icon: 'pencil' }),
    ],
  },
  {
    id: 'media',
    name: 'Pictures and media',
    short: 'Media',
    icon: 'photo',
    children: [
      type('Image', 'image', 'Create image of ', { localHide: true }),
      type('Video', 'video', 'Video about ', { icon: 'video', localHide: true }),
      type('3D model', '3dshapes', 'Create a 3D model of ', { icon: 'cube', localHide: true }),
      type('Isometric drawing', 'isometric3d', undefined, { short: 'Isometric', icon: 'box' }),
    ],
  },
];
