/*
 * Turns calendar events into CSV text, with one function per column that picks its value from an
 * event. Dates go through `spanOf` and then `textOf`, so an event without a valid date still gets
 * its row.
 */
import { format, isValid } from 'date-fns';
import { writeCSV } from '#common/utils/csv.ts';
import type { CalendarEvent } from '#contract/powerups/calendar.ts';
import { eventColor } from './event-fields.ts';
import { spanOf } from './events.ts';

/**
 * An all-day event has empty times, and its end date is its last day: 3 to 4 May ends on the 4th
 * here, while the iCalendar export writes the 5th.
 */
export function generateCSV(events: readonly CalendarEvent[]): string {
  return writeCSV<CalendarEvent>(
    {
      Title: ({ title }) => title,
      'Start Date': (event) => textOf(spanOf(event).start, 'yyyy-MM-dd'),
      'Start Time': (event) => (event.allDay ? '' : textOf(spanOf(event).start, 'HH:mm')),
      'End Date': (event) => textOf(spanOf(event).end, 'yyyy-MM-dd'),
      'End Time': (event) => (event.allDay ? '' : textOf(spanOf(event).end, 'HH:mm')),
      'All Day': ({ allDay }) => (allDay ? 'Yes' : 'No'),
      Location: ({ location }) => location,
      Description: ({ description }) => description,
      Color: eventColor,
      // An attendee with both a name and an email reads `name <email>`; with just one of them,
      // that one stands alone. The semicolon separates several attendees within one cell.
      Attendees: ({ attendees }) => attendees?.map(({ name, email }) => (name && email ? `${name} <${email}>` : email || name)).join('; '),
    },
    events,
  );
}

/**
 * `format` throws a RangeError on an invalid date, which would cost the whole export for one bad
 * event, so such a date becomes an empty cell.
 */
const textOf = (date: Date, pattern: string) => (isValid(date) ? format(date, pattern) : '');
