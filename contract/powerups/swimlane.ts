import { clamp } from '../clamp.ts';
import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { type ListDrop, moveWithin, takeOut } from './lists.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export interface Lane {
  id: string;
  title?: string;
  color?: string;
  /** In pixels. Lanes share the component in this proportion, whatever size it has been given since. */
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
const lowestLane = 40;

type Color = { color: string };
type OfRow = { rowId: string };

/** What can be done to lanes. One that is gone by then is left alone, and one always remains. */
export const swimlaneChanges = {
  /** Answers the id of the new lane, which takes its share of the height. It lies below the one that is named, or else below all. */
  addrow({ rows }: Lanes, { below = '' }: { below?: string } = {}): string {
    const id = `row_${crypto.randomUUID()}`;
    const share = rows.length > 0 ? Math.round(totalHeight(rows) / rows.length) : newLane.height;
    const above = rows.findIndex((row) => row.id === below);
    rows.splice(above < 0 ? rows.length : above + 1, 0, { id, ...newLane, height: share, flex: 1 });
    return id;
  },
  deleterow({ rows }: Lanes, { rowId }: OfRow): void {
    if (rows.length > 1) takeOut(rows, rowId);
  },
  moverow: ({ rows }: Lanes, drop: Omit<ListDrop, 'listId'>): void => moveWithin(rows, drop),
  /** What a lane gains, the one below it gives. */
  resizerow({ rows }: Lanes, { rowId, by }: OfRow & { by: number }): void {
    const heights = laneHeights(rows);
    const index = rows.findIndex(({ id }) => id === rowId);
    const [upper, lower] = [heights[index], heights[index + 1]];
    if (upper === undefined || lower === undefined) return;
    const gain = Math.round(clamp(by, Math.min(0, lowestLane - upper), Math.max(0, lower - lowestLane)));
    setHeights(rows, heights.toSpliced(index, 2, upper + gain, lower - gain));
  },
  setrowtitle: ({ rows }: Lanes, { rowId, title }: OfRow & { title: string }): void => set(rows, rowId, { title }),
  setselectedrowcolor: ({ rows }: Lanes, { rowId, color }: OfRow & Color): void => set(rows, rowId, { color }),
  setrowcolor({ rows }: Lanes, { color }: Color): void {
    for (const row of rows) row.color = color;
  },
  setbordercolor({ settings }: Lanes, { color }: Color): void {
    settings.borderColor = color;
  },
  setfontcolor({ settings }: Lanes, { color }: Color): void {
    settings.fontColor = color;
  },
} satisfies DocumentChanges<Lanes>;

function set(rows: readonly Lane[], rowId: string, fields: Partial<Lane>): void {
  Object.assign(rows.find(({ id }) => id === rowId) ?? {}, fields);
}

export function setHeights(rows: readonly Lane[], heights: readonly number[]): void {
  for (const [index, row] of rows.entries()) row.height = heights[index];
}

/** The heights of lanes that are this high together, in whole pixels. */
export function heightsIn(rows: readonly Lane[], height: number): number[] {
  const scale = height / totalHeight(rows);
  let bottom = 0;
  return laneHeights(rows).map((height) => {
    const top = Math.round(bottom);
    bottom += height * scale;
    return Math.round(bottom) - top;
  });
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
function laneHeights(rows: readonly Lane[]): number[] {
  const known = rows.map(({ height }) => Math.max(0, Number(height) || 0));
  const average = sum(known) / known.filter(Boolean).length || newLane.height;
  return known.map((height) => height || average);
}

export const totalHeight = (rows: readonly Lane[]): number => sum(laneHeights(rows));

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0);
