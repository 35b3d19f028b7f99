import { userLocale } from '#contract/locale.ts';
import type { EventFields, TimelineSettings } from '#contract/powerups/timeline.ts';

/** A year, a month or a day: what it does not name is 0. */
export interface EventDate {
  readonly year: number;
  readonly month: number;
  readonly day: number;
}

export const monthNames = 'January February March April May June July August September October November December'.split(' ');

/** Reads a stored date; nothing for a text of another form. Early years may be stored without their zeros. */
export function readEventDate(text: string | null | undefined): EventDate | undefined {
  const [, year, month = 0, day = 0] = /^(-?\d{1,6})(?:$|-(0[1-9]|1[0-2])(?:$|-(\d\d)))/.exec(text?.trim() ?? '') ?? [];
  return year === undefined ? undefined : { year: Number(year), month: Number(month), day: Number(day) };
}

/** Writes a date as it is stored. A day that the month does not have becomes its last. */
export function writeEventDate({ year, month, day }: EventDate): string {
  const digits = (number: number, count: number) => String(Math.abs(number)).padStart(count, '0');
  const parts = [(year < 0 ? '-' : '') + digits(year, 4), digits(month, 2), digits(Math.min(day, daysIn(year, month)), 2)];
  return parts.slice(0, month ? (day ? 3 : 2) : 1).join('-');
}

/**
 * The number of days in a month; none without a month. The calendar repeats every 400 years, and dates take a year below 100 for another.
 */
export const daysIn = (year: number, month: number): number => (month ? new Date(2000 + (year % 400), month, 0).getDate() : 0);

/** Writes a stored date as "March 5, 2024", "March 2024" or "2024"; any other text stays as it is. */
export function formatDate(text: string | null | undefined): string {
  const date = readEventDate(text);
  if (!date) return text ?? '';
  return [monthNames[date.month - 1], date.day && `${date.day},`, String(date.year)].filter(Boolean).join(' ');
}

export const formatLabel = ({ date, labelValue }: EventFields, { labelType }: TimelineSettings): string =>
  labelType === 'label' ? (labelValue ?? '') : formatDate(date);

/** A year comes before its months, and a month before its days. Events without a date are last; equal ones keep their order. */
export function sortByDate<Event extends EventFields>(events: readonly Event[]): Event[] {
  const rank = (event: Event) => {
    const date = readEventDate(event.date);
    return date ? date.year * 10_000 + date.month * 100 + date.day : Number.MAX_SAFE_INTEGER;
  };
  return events.toSorted((one, other) => rank(one) - rank(other));
}

/** The second line under a cover in the viewer: the day as the user's region writes it, and the label. */
export function coverCaption({ date, labelValue }: EventFields): string {
  const text = date?.trim() ?? '';
  const day = new Date(`${/^\d{4}-\d\d-\d\d/.exec(text)?.[0]}T00:00`);
  const when = Number.isNaN(day.getTime())
    ? text
    : day.toLocaleDateString(userLocale(), { year: 'numeric', month: 'short', day: 'numeric' });
  return [when, labelValue?.trim()].filter(Boolean).join(' · ');
}
