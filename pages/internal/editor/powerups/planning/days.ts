import { format, isValid, parseISO } from 'date-fns';
import { ageText } from '#common/records/dates.ts';
import { midnightOf } from '#contract/powerups/days.ts';

/** A stored day or time in a pattern of date-fns; empty when it is none. A day such as 2026-03-05 is that day in every time zone. */
export function formatDay(stored: unknown, pattern: string): string {
  const day = typeof stored === 'number' ? new Date(stored) : parseISO(String(stored));
  return isValid(day) ? format(day, pattern) : '';
}

/** Writes a day in a pattern of date-fns; empty for none. */
export const showDay = (day: number | undefined, pattern = 'yyyy-MM-dd'): string =>
  day === undefined ? '' : format(midnightOf(day), pattern);

/** How long ago something was written; from a week on its date, in a pattern of date-fns. */
export function formatTimeAgo(stored: string | undefined, pattern: string): string {
  const date = new Date(stored ?? Number.NaN);
  const age = Date.now() - date.getTime();
  if (age < 60_000) return 'Just now';
  return age < 7 * 86_400_000 ? ageText(date) : formatDay(stored, pattern);
}
