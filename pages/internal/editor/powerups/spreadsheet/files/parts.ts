import { momentText } from '../formulas/dates.ts';
import { sheetValueText } from '../formulas/values.ts';
import type { BookSheet } from './bring-sheet.ts';

/** Reads a part of a file by its path; an element without content for one that is missing. */
export type ReadPart = (path: string) => Element;

export interface FileSheet {
  readonly name: string;
  readonly isHidden: boolean;
  readonly cells: () => BookSheet;
}

/** The elements of this name within another, whatever prefix they have. */
export const all = (element: Element, name: string): Element[] => [...element.getElementsByTagNameNS('*', name)];

/** Programs write what is so as 1 or as true. */
export const isOn = (value: string | null | undefined): boolean => value === '1' || value === 'true';

/** No program shows a date for anything beyond: a number in such a cell is only that. */
const lastDay = 2_958_465;

/** The day, the time or both that a number of days is in a cell of this format, as it is written here; nothing where it is none. */
export function momentOf(days: number, { hasDay = false, hasTime = false }, firstDay = 0): string | undefined {
  if (days > lastDay || (hasDay && days < 0)) return undefined;
  // A time of day may be shown alone of a moment that has a day as well. No length of time has so many hours.
  const isDay = (hasDay && (days >= 1 || !hasTime)) || days > 10_000;
  return sheetValueText(momentText({ days: days + (isDay ? firstDay : 0), hasDay: isDay, hasTime }));
}
