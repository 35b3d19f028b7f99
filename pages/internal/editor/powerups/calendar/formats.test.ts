/*
 * Checks the ways events come into and leave the calendar: feeds read by `parseICal` and merged by
 * `syncical`, stored days read by `spanOf`, and the iCalendar and CSV texts written out. It also
 * checks how `withStart` moves an end. Expected times without a zone go through `local`, so that
 * they hold in whatever zone the tests run.
 */
import { addDays, format } from 'date-fns';
import { expect, test } from 'vitest';
import { type Calendar, calendarChanges } from '#contract/powerups/calendar.ts';
import { withStart } from './event-fields.ts';
import { spanOf } from './events.ts';
import { parseICal } from './parse-ical.ts';
import { generateCSV } from './write-csv.ts';
import { generateICS } from './write-ics.ts';

const local = (text: string) => new Date(text).toISOString();
/**
 * Each argument is one event, whose lines are parted by spaces; a value with a space in it would
 * be cut in two.
 */
const feedOf = (...events: string[]) =>
  ['BEGIN:VCALENDAR', ...events.flatMap((lines) => ['BEGIN:VEVENT', ...lines.split(' '), 'END:VEVENT']), 'END:VCALENDAR'].join('\r\n');

// Each row has the lines, the start and the end. Start and end may be in different zones: 10:00 in
// Kolkata is 04:30 UTC, and 10:00 in New York is 15:00 UTC in early March. A day given as DTEND is
// the one after the last, so 8 March is read as 7 March. Without an end the event ends as it
// starts. The last row has days that aren't declared as such.
test.each([
  ['DTSTART:20260305T100000Z DURATION:PT90M', '2026-03-05T10:00:00.000Z', '2026-03-05T11:30:00.000Z'],
  ['DTSTART:20260305T100000', local('2026-03-05T10:00'), local('2026-03-05T10:00')],
  [
    'DTSTART;TZID=Asia/Kolkata:20260305T100000 DTEND;TZID=America/New_York:20260305T100000',
    '2026-03-05T04:30:00.000Z',
    '2026-03-05T15:00:00.000Z',
  ],
  ['DTSTART;VALUE=DATE:20260305 DTEND;VALUE=DATE:20260308', local('2026-03-05T00:00'), local('2026-03-07T00:00')],
  ['DTSTART;VALUE=DATE:20260305', local('2026-03-05T00:00'), local('2026-03-05T00:00')],
  ['DTSTART:20260305 DTEND:20260306', local('2026-03-05T00:00'), local('2026-03-05T00:00')],
])('a feed’s %s', (lines, start, end) => {
  expect(parseICal(feedOf(`UID:a ${lines}`))).toMatchObject([{ uid: 'a', title: 'Untitled Event', start, end }]);
});

test('a repeating event keeps its hour when the clocks change, and its exceptions', () => {
  // Ends in the year, so that what follows in the lines below starts with month and day.
  const zone = ';TZID=Europe/Berlin:2026';
  const feed = feedOf(
    `UID:a SUMMARY:Weekly DTSTART${zone}0316T090000 RRULE:FREQ=WEEKLY;COUNT=5 EXDATE${zone}0323T090000`,
    `UID:a SUMMARY:Moved RECURRENCE-ID${zone}0406T090000 DTSTART${zone}0407T120000`,
    `UID:a STATUS:CANCELLED RECURRENCE-ID${zone}0413T090000 DTSTART${zone}0413T090000`,
  );
  // Five Mondays at 09:00 in Berlin: 23 March is excepted, 6 April is moved to the 7th at 12:00,
  // and 13 April is cancelled. The clocks change on 29 March, so 09:00 is 08:00 UTC before it and
  // 07:00 UTC after.
  const events = parseICal(feed, new Date('2026-03-01'));
  expect(events.map(({ title, start }) => `${title} ${start?.slice(5, 16)}`)).toEqual([
    'Weekly 03-16T08:00',
    'Weekly 03-30T07:00',
    'Moved 04-07T10:00',
  ]);
  // The three share a UID, so their ids must differ by occurrence.
  expect(new Set(events.map(({ id }) => id)).size).toBe(3);
  // The window runs from March 2025 to March 2027 and holds 24 fifths of a month. The decades
  // before it are passed over and don't use up the limit on occurrences.
  expect(parseICal(feedOf('UID:b DTSTART:19900105T090000Z RRULE:FREQ=MONTHLY'), new Date('2026-03-01'))).toHaveLength(24);
});

test('of a series that moves or loses a time its old times go, with what people added to them, and all else stays', () => {
  const now = new Date();
  const dayAt = (days: number, time: string) => `${format(addDays(now, days), 'yyyyMMdd')}T${time}`;
  const calendar: Calendar = { events: [{ id: 'own', title: 'Own', start: now.toISOString() }], settings: {} };
  // Syncs one feed into the same calendar as the calls before, so each call builds on what the
  // last one left. The sorted lines make the order of events irrelevant.
  const sync = (...events: string[]) => {
    calendarChanges.syncical(calendar, { url: '', events: parseICal(feedOf(...events), now) });
    return calendar.events.map(({ title, start = '', color = '' }) => `${title} ${format(start, 'yyyyMMdd HH')} ${color}`.trim()).sort();
  };
  const shown = (title: string, days: number, hour: string, color = '') =>
    `${title} ${dayAt(days, '').slice(0, 8)} ${hour} ${color}`.trim();
  const own = shown('Own', 0, format(now, 'HH'));
  // An exception without its series: it has a RECURRENCE-ID, but no main event shares its UID.
  const lone = `UID:lone SUMMARY:Lone RECURRENCE-ID:${dayAt(1, '120000')} DTSTART:${dayAt(1, '120000')}`;
  const series = (days: number, time: string, more = '') =>
    `UID:a SUMMARY:Talk DTSTART:${dayAt(days, time)} RRULE:FREQ=WEEKLY;COUNT=3${more}`;
  sync(series(2, '090000'), lone, `UID:gone SUMMARY:Gone DTSTART:${dayAt(3, '090000')}`);
  // The talks are on days 2, 9 and 16. The middle one gets a colour, which must follow it to day
  // 10 when the series moves.
  for (const event of calendar.events) if (event.start?.startsWith(addDays(now, 9).toISOString().slice(0, 10))) event.color = 'red';
  // These must outlast each later sync although the later feeds no longer name them.
  const others = [shown('Gone', 3, '09'), shown('Lone', 1, '12'), own];
  expect(sync(series(3, '100000'))).toEqual(
    [...others, shown('Talk', 3, '10'), shown('Talk', 10, '10', 'red'), shown('Talk', 17, '10')].sort(),
  );
  expect(sync(series(3, '100000', ` EXDATE:${dayAt(17, '100000')}`))).toEqual(
    [...others, shown('Talk', 3, '10'), shown('Talk', 10, '10', 'red')].sort(),
  );
  // The series has become a single event: one talk is left, and the coloured one is gone with the
  // other times.
  expect(sync(`UID:a SUMMARY:Talk DTSTART:${dayAt(3, '110000')}`)).toEqual([...others, shown('Talk', 3, '11')].sort());
});

// Midnight on 5 March in Auckland is still 4 March in UTC, and 23:30 on 5 March in Los Angeles is
// already the 6th. The event's own zone decides the day.
test.each([
  ['Pacific/Auckland', '2026-03-04T11:00:00.000Z'],
  ['America/Los_Angeles', '2026-03-06T07:30:00.000Z'],
])('an all-day event from %s is on the same day here', (timeZone, start) => {
  expect(format(spanOf({ start, allDay: true, timeZone }).start, 'MMM d')).toBe('Mar 5');
});

/**
 * The line break in the second email would begin a property of its own if it were written as it
 * is; the text expected below has a space in its place.
 */
const attendees = [{ name: 'Ada' }, { name: 'Grace', email: 'g@example.com\r\nX-EVIL:1' }];
/**
 * It has no title, which iCalendar fills in and CSV leaves empty. Its times of day must not show
 * while it is all-day.
 */
const trip = {
  id: 't',
  start: local('2026-03-05T09:00'),
  end: local('2026-03-07T10:00'),
  allDay: true,
  location: 'Oslo, Norway',
  attendees,
};

// The last day is 7 March, so DTEND names the 8th, and the undated event is left out.
test('iCalendar text has its lines in order, and nothing adds one', () => {
  const lines = generateICS([trip, { id: 'undated' }], 'example.com').split('\r\n');
  expect(lines.filter((line) => !line.startsWith('DTSTAMP:'))).toEqual([
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Quazel//Calendar Component//EN',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    'BEGIN:VEVENT',
    'UID:t@example.com',
    'DTSTART;VALUE=DATE:20260305',
    'DTEND;VALUE=DATE:20260308',
    'SUMMARY:Untitled Event',
    'LOCATION:Oslo\\, Norway',
    'ATTENDEE;CN=Ada:mailto:',
    'ATTENDEE;CN=Grace:mailto:g@example.com X-EVIL:1',
    'END:VEVENT',
    'END:VCALENDAR',
  ]);
});

test('CSV has a line for each event', () => {
  const events = [
    { ...trip, attendees: [{ name: 'Ada' }, { name: 'Grace', email: 'g@example.com' }] },
    { ...trip, allDay: false, attendees: [] },
  ];
  expect(generateCSV(events).split('\r\n')).toEqual([
    'Title,Start Date,Start Time,End Date,End Time,All Day,Location,Description,Color,Attendees',
    ',2026-03-05,,2026-03-07,,Yes,"Oslo, Norway",,#4285f4,"Ada; Grace <g@example.com>"',
    ',2026-03-05,09:00,2026-03-07,10:00,No,"Oslo, Norway",,#4285f4,',
  ]);
});

// The trip ends on 7 March at 10:00, before the new start on the 9th at 09:00. The end then comes
// an hour after the start, or a day after it for an all-day event.
test.each([
  [false, '2026-03-09T10:00'],
  [true, '2026-03-10T09:00'],
])('a start beyond the end pushes it on (all day: %s)', (allDay, end) => {
  expect(withStart({ ...spanOf(trip), allDay }, new Date('2026-03-09T09:00')).end).toEqual(new Date(end));
});
