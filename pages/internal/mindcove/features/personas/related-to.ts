import type { ThingName } from '#contract/ai/things.ts';

/** What is made for the same ends. */
const families: readonly (readonly ThingName[])[] = [
  ['screen', 'prototype', 'poster', 'moodboard', 'storyboard', 'flowchart', 'image'],
  ['notes', 'checklist', 'ideas', 'poll', 'wheel', 'tree', 'mindmap', 'document'],
  ['architecture', 'database', 'sequence', 'flowchart', 'graph', 'code'],
  ['kanban', 'gantt', 'timeline', 'calendar', 'swimlane', 'journey'],
  ['table', 'spreadsheet', 'barchart', 'linechart', 'piechart', 'scatterchart', 'simulation', 'map'],
  ['map', 'regionmap', 'strategymap', 'floorplan'],
];

/** The other kinds of things that are related to this one. */
export const relatedTo = (kind: ThingName): readonly ThingName[] =>
  (families.find((family) => family.includes(kind)) ?? []).filter((other) => other !== kind);
