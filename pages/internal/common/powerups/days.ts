import { format, isValid, parseISO } from 'date-fns';

/** A stored day or time in a pattern of date-fns; empty when it is none. A day such as 2026-03-05 is that day in every time zone. */
export function formatDay(stored: unknown, pattern: string): string {
  const day = typeof stored === 'number' ? new Date(stored) : parseISO(String(stored));
  return isValid(day) ? format(day, pattern) : '';
}
