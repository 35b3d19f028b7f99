import { type ThingName, thingOf, things } from '../ai/things.ts';
import type { ContentType, Look } from './catalogue.ts';
import { placings } from './placing.ts';

/** A type with how it comes about. */
export interface MadeType extends ContentType {
  /** What the AI is asked for. */
  readonly thing: ThingName;
  /** What it is told besides the instructions of the user. */
  readonly brief?: string;
  /** The same, where there is something to read. */
  readonly reading?: string;
}

/** Within a sentence the label begins small, unless it is a name. */
const made = (thing: ThingName, icon: string, look: Look = 'frame', more: Partial<MadeType> = {}): MadeType => {
  const { label } = things[thing];
  const noun = more.label ?? label;
  return { id: thing, label, noun: thing === 'kanban' ? noun : noun.toLowerCase(), icon, look, agent: true, thing, ...more };
};

/** A board of notes in an order of its own. */
const notes = (id: string, label: string, icon: string, look: Look, brief: string): MadeType =>
  made('notes', icon, look, { id, label, noun: /^[A-Z]{2}/.test(label) ? label : label.toLowerCase(), brief });

/** All that an automation can make, as the menus list it. A new one is a line, and a line of `placing.ts` where items can go into it. */
export const contentTypes: readonly MadeType[] = [
  made('notes', 'note', 'themes', { label: 'Sticky notes', noun: 'board of sticky notes' }),
  notes('decisions', 'Decisions and actions', 'square-check', 'decisions', 'Columns: Decisions, Actions, Questions.'),
  notes('retro', 'Retrospective', 'history', 'retro', "Columns: Went well, Didn't go well, Ideas."),
  notes('empathy', 'Empathy map', 'mood-smile', 'empathy', 'Columns: Says, Thinks, Does, Feels.'),
  notes('themes', 'Themes', 'layout-grid', 'themes', 'A column for each theme, with the most important first.'),
  notes('swot', 'SWOT analysis', 'layout-grid', 'empathy', 'Columns: Strengths, Weaknesses, Opportunities, Threats.'),
  made('document', 'file-text', 'frame', { label: 'Summary', reading: 'A short summary: the main points first, then what is open.' }),
  made('kanban', 'layout-kanban', 'kanban'),
  made('checklist', 'square-check'),
  made('table', 'table'),
  made('mindmap', 'hierarchy', 'mind'),
  made('tree', 'sitemap', 'mind'),
  made('graph', 'share', 'mind'),
  made('timeline', 'history', 'timeline'),
  made('storyboard', 'presentation'),
  made('gantt', 'align-left', 'gantt', { noun: 'Gantt chart' }),
  made('calendar', 'calendar'),
  made('swimlane', 'layout-rows'),
  made('journey', 'route'),
  made('flowchart', 'sitemap', 'flow'),
  made('sequence', 'arrows-exchange', 'flow'),
  made('database', 'database', 'flow'),
  made('architecture', 'cloud', 'flow'),
  made('barchart', 'chart-bar'),
  made('piechart', 'chart-pie'),
  made('spreadsheet', 'table'),
  made('poll', 'chart-bar'),
  made('ideas', 'bulb', 'frame', { noun: 'list of ideas to vote on' }),
  made('map', 'map-pin'),
  made('floorplan', 'ruler-2'),
  made('simulation', 'trending-up'),
  made('screen', 'layout', 'wireframe'),
  made('poster', 'palette', 'design'),
  made('video', 'movie', 'design'),
  made('moodboard', 'photo', 'kit'),
].map((type) => ({ ...type, ...(placings[type.id] && { each: placings[type.id]?.each }) }));

/** The types that can take an app's items as they are. */
export const placeable: Readonly<Record<string, boolean>> = Object.fromEntries(Object.keys(placings).map((id) => [id, true]));

export const madeTypeOf = (id: string): MadeType | undefined => contentTypes.find((type) => type.id === id);

/** The class of the component that it is on a board; nothing for what is drawn of several. */
export const componentOf = ({ thing }: MadeType): string | undefined => thingOf(thing).onBoard ?? thingOf(thing).comp;
