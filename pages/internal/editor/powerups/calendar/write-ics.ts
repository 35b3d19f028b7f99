import { addDays, format } from 'date-fns';
import ICAL from 'ical.js';
import { type CalendarEvent, untitledEvent } from '#contract/powerups/calendar.ts';
import { spanOf } from './events.ts';

// The blank that continues a line counts among its 75 bytes.
ICAL.foldLength = 74;

/** The events that have a date, as iCalendar text. `domain` ends their UIDs. */
export function generateICS(events: readonly CalendarEvent[], domain: string): string {
  const head = { version: '2.0', prodid: '-//Quazel//Calendar Component//EN', calscale: 'GREGORIAN', method: 'PUBLISH' };
  const properties = Object.entries(head).map(([name, value]) => text(name, value));
  const dated = events.filter((event) => !Number.isNaN(+spanOf(event).start));
  return new ICAL.Component(['vcalendar', properties, dated.map((event) => ['vevent', eventProperties(event, domain), []])]).toString();
}

function eventProperties(event: CalendarEvent, domain: string): unknown[] {
  const { id, title, description, location, attendees = [] } = event;
  const { start, end, allDay } = spanOf(event);
  return [
    text('uid', `${id}@${domain}`),
    moment('dtstamp', new Date()),
    // Here the end is the first day that no longer belongs to the event.
    ...(allDay ? [day('dtstart', start), day('dtend', addDays(end, 1))] : [moment('dtstart', start), moment('dtend', end)]),
    text('summary', title || untitledEvent),
    ...(description ? [text('description', description)] : []),
    ...(location ? [text('location', location)] : []),
    ...attendees.map(({ name, email }) => ['attendee', name ? { cn: oneLine(name) } : {}, 'cal-address', `mailto:${oneLine(email ?? '')}`]),
  ];
}

const text = (name: string, value: string) => [name, {}, 'text', value.replace(/\r\n?/g, '\n')];
const day = (name: string, date: Date) => [name, {}, 'date', format(date, 'yyyy-MM-dd')];
const moment = (name: string, date: Date) => [name, {}, 'date-time', `${date.toISOString().slice(0, 19)}Z`];
const oneLine = (value: string) => value.replace(/\p{Cc}+/gu, ' ');
