import { type ThingName, thingNames } from '../../../../../contract/ai/things.ts';

/** What is made for the same ends. */
const families: readonly (readonly ThingName[])[] = [
  ['screen', 'poster', 'moodboard', 'storyboard', 'flowchart'],
  ['notes', 'checklist', 'ideas', 'poll', 'tree', 'document'],
  ['architecture', 'database', 'sequence', 'flowchart', 'code'],
  ['kanban', 'gantt', 'timeline', 'calendar', 'swimlane', 'journey'],
  ['table', 'spreadsheet', 'barchart', 'piechart', 'map'],
];

/** What something could be instead. */
export const relatedTo = (kind: ThingName): readonly ThingName[] =>
  (families.find((family) => family.includes(kind)) ?? thingNames).filter((other) => other !== kind);
