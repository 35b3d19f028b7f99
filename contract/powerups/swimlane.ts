import { isRecord } from '../plain-data.ts';
import type { FrameNames, NoFields } from './frame.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export const swimlaneNames: FrameNames = { suffix: 'swimlane', id: 'qz_swimlane', initCommand: 'initswimlane' };

export interface Lane {
  id: string;
  title?: string;
  color?: string;
  /** In pixels. Lanes share the frame in this proportion, whatever size it has been given since. */
  height?: number;
  flex?: number;
}

export interface Lanes {
  rows: Lane[];
  settings: { borderColor?: string; fontColor?: string };
}

export const newLane = { title: 'Swim lane', color: '#ffffff', height: 120 } as const;
export const laneSettings = { borderColor: '#b4bcb9', fontColor: '#19211e' } as const;
export const lowestSwimlane = 100;

type Color = { color: string };

export interface SwimlaneProtocol {
  /** The component's own: in focus mode the frame has another. */
  init: { height: number };
  /** Without `rowId` a command is for the selected lane. */
  down: {
    setheight: { height: number };
    addrow: NoFields;
    deleterow: { rowId?: string };
    setrowcolor: Color;
    setselectedrowcolor: Color & { rowId?: string };
    setbordercolor: Color;
    setfontcolor: Color;
  };
  up: {
    rowselected: { rowId: string; rowColor?: string };
    rowdeselected: NoFields;
  };
}

/** Throws when the value holds no lanes. What this version does not know stays in it. */
export function readLanes(value: unknown): Lanes {
  if (!isRecord(value)) throw new TypeError('These are no lanes');
  const rows = recordsOf(value.rows);
  giveIds(rows, 'row_');
  for (const row of rows) {
    tidyTexts(row, 'title');
    row.flex ||= 1;
  }
  return { ...value, rows, settings: isRecord(value.settings) ? value.settings : { ...laneSettings } } as unknown as Lanes;
}

/** A lane without a height is as high as the others are on average. */
export function laneHeights(rows: readonly Lane[]): number[] {
  const known = rows.map(({ height }) => Math.max(0, Number(height) || 0));
  const average = sum(known) / known.filter(Boolean).length || newLane.height;
  return known.map((height) => height || average);
}

export const totalHeight = (rows: readonly Lane[]): number => sum(laneHeights(rows));

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0);
