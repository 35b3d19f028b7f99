import { endOfDay, format, isValid, parseISO, startOfDay } from 'date-fns';
import { ownTimeZone } from '#common/utils/time-zone.ts';
import type { CalendarEvent } from '#contract/powerups/calendar.ts';
import { zoneOffset } from '#contract/time-zones.ts';

/** When an event is, by the user's clock. */
export interface Span {
  readonly start: Date;
  readonly end: Date;
  readonly allDay: boolean;
}

export interface Dated extends Span {
  readonly event: CalendarEvent;
}

/** The dates are invalid where the event has none. Without an end, or with one before its start, it ends as it starts. */
export function spanOf(event: Partial<CalendarEvent>): Span {
  const allDay = Boolean(event.allDay);
  const read = (text: unknown) => {
    const moment = readMoment(text);
    const offset = allDay && event.timeZone ? zoneOffset(event.timeZone, +moment) : undefined;
    return offset === undefined ? moment : parseISO(new Date(+moment + offset).toISOString().slice(0, -1));
  };
  const [start, end] = [read(event.start), read(event.end)];
  return { start, end: isValid(end) && end > start ? end : start, allDay };
}

function readMoment(text: unknown): Date {
  const moment = parseISO(String(text));
  return isValid(moment) ? moment : new Date(typeof text === 'string' || typeof text === 'number' ? text : Number.NaN);
}

/** The fields of an event that has this span. */
export function storedSpan({ start, end, allDay }: Span): Partial<CalendarEvent> {
  return { start: start.toISOString(), end: end.toISOString(), allDay, ...(allDay && { timeZone: ownTimeZone() }) };
}

/** The events that have a date, by their start; equal ones stay in the order of the document. */
export function datedEvents(events: readonly CalendarEvent[]): Dated[] {
  const dated = events.map((event) => ({ event, ...spanOf(event) })).filter(({ start }) => isValid(start));
  return dated.sort((one, other) => +one.start - +other.start);
}

export function getEventsInRange(events: readonly Dated[], from: Date, to: Date): Dated[] {
  const [first, last] = [+from, +to];
  return events.filter(({ start, end }) => start.getTime() <= last && end.getTime() >= first);
}

/** The events of a day, all-day ones first. One that ends at midnight belongs to the day after, too. */
export function getEventsForDate(events: readonly Dated[], day: Date): Dated[] {
  return getEventsInRange(events, startOfDay(day), endOfDay(day)).sort((one, other) => Number(other.allDay) - Number(one.allDay));
}

export const formatTime = (date: Date, timeFormat?: string): string => format(date, timeFormat === '12h' ? 'h:mm a' : 'HH:mm');

export const formatDateDisplay = (date: Date): string => (isValid(date) ? format(date, 'MMM dd, yy') : '');

export const formatDateTimeDisplay = (date: Date): string => (isValid(date) ? `${formatDateDisplay(date)} ${formatTime(date, '12h')}` : '');
