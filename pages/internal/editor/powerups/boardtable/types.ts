import type { IconName } from '#common/icons.ts';
import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';

/** The types of fields with the icon of each, the first for whoever says nothing. */
export const typeIcons: Readonly<Record<TableFieldType, IconName>> = {
  text: 'letter-t',
  number: 'number-123',
  select: 'circle-dot',
  multi: 'list-check',
  date: 'calendar',
  checkbox: 'square-check',
  person: 'user',
  url: 'link',
  votes: 'thumb-up',
  stickies: 'note',
  media: 'photo',
  icon: 'mood-smile',
};

/** The colours of choices, which they take one after the other: the ground, then the words on it. */
export const choiceTones: readonly (readonly [ground: string, ink: string])[] = [
  ['#dbe8fb', '#17407e'],
  ['#d9f0df', '#14532b'],
  ['#fdebc8', '#6b4300'],
  ['#fbdcdc', '#7d1f24'],
  ['#e9defa', '#4a2a86'],
  ['#d3eef0', '#0c4a52'],
  ['#fbdcec', '#7a1d53'],
  ['#e6ebe0', '#3d4a2c'],
  ['#ffe0cc', '#7a3410'],
  ['#e4e8ec', '#37424f'],
];

export const toneOf = (index: number): readonly [ground: string, ink: string] =>
  choiceTones[((index % choiceTones.length) + choiceTones.length) % choiceTones.length] ?? ['#e4e8ec', '#37424f'];
