import { plannedNames, type ThingName, thingOf } from '../ai/things.ts';
import type { ContentType, ContentTypeLook } from './catalogue.ts';
import { placings } from './placing.ts';

/** A type with how it comes about. */
export interface MadeType extends ContentType {
  /** What the AI is asked for. */
  readonly thing: ThingName;
  /** What it is told besides the instructions of the user. */
  readonly brief?: string;
  /** What it is told instead, where there is something to read. */
  readonly reading?: string;
}

/** The label as it stands within a sentence: it begins small, unless it is a name. */
const nounOf = (label: string) => (/^([A-Z]{2}|Gantt|Kanban)/.test(label) ? label : label.toLowerCase());

const made = (thing: ThingName, more: Partial<MadeType> = {}): MadeType => {
  const { label, icon } = thingOf(thing);
  return { id: thing, label, noun: nounOf(more.label ?? label), icon, look: looks[thing] ?? 'frame', agent: true, thing, ...more };
};

const notes = (id: string, label: string, icon: string, look: ContentTypeLook, brief: string, noun = nounOf(label)): MadeType =>
  made('notes', { id, label, icon, look, brief, noun });

/** The small drawings that say more than an icon. */
const looks: { readonly [Name in ThingName]?: ContentTypeLook } = {
  notes: 'themes',
  kanban: 'kanban',
  mindmap: 'mind',
  tree: 'mind',
  graph: 'mind',
  timeline: 'timeline',
  gantt: 'gantt',
  flowchart: 'flow',
  sequence: 'flow',
  database: 'flow',
  architecture: 'flow',
  screen: 'wireframe',
  poster: 'design',
  video: 'design',
  moodboard: 'kit',
};

/** What an automation says of some things that the AI makes besides their record. */
const worded: { readonly [Name in ThingName]?: Partial<MadeType> } = {
  notes: { label: 'Sticky notes', noun: 'board of sticky notes' },
  document: { label: 'Summary', reading: 'A short summary: the main points first, then what is open.' },
  ideas: { noun: 'list of ideas to vote on' },
};

/** Boards of notes in orders of their own. */
const noteBoards = [
  notes(
    'decisions',
    'Decisions and actions',
    'square-check',
    'decisions',
    'Columns: Decisions, Actions, Questions.',
    'board of decisions and actions',
  ),
  notes('retro', 'Retrospective', 'history', 'retro', "Columns: Went well, Didn't go well, Ideas."),
  notes('empathy', 'Empathy map', 'mood-smile', 'empathy', 'Columns: Says, Thinks, Does, Feels.'),
  notes('themes', 'Themes', 'layout-grid', 'themes', 'A column for each theme, with the most important first.', 'board of themes'),
  notes('swot', 'SWOT analysis', 'layout-grid', 'empathy', 'Columns: Strengths, Weaknesses, Opportunities, Threats.'),
];

/** All that an automation can make, as the menus list it. What items of an app can go into has a line in `placing.ts`. */
export const contentTypes: readonly MadeType[] = plannedNames
  // The screens of a prototype are stored with the project, and none is open while an automation runs.
  .filter((name) => name !== 'prototype')
  .flatMap((name) => [made(name, worded[name]), ...(name === 'notes' ? noteBoards : [])])
  .map((type) => ({ ...type, ...(placings[type.id] && { each: placings[type.id]?.each }) }));

/** The types that can take an app's items as they are. */
export const placeable: Readonly<Record<string, boolean>> = Object.fromEntries(Object.keys(placings).map((id) => [id, true]));

export const madeTypeOf = (id: string): MadeType | undefined => contentTypes.find((type) => type.id === id);

/** The class of the component that it is on a board; nothing for what is drawn of several. */
export const componentOf = ({ thing }: MadeType): string | undefined => thingOf(thing).onBoard ?? thingOf(thing).comp;
