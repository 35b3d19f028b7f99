/*
 * Writes the events of a calendar and changes them through `planningWriter`. The model gives times
 * as words of the user's clock: `moments` makes stored moments of them, and `whenOf` turns these
 * back into words, so the two have to stay in step. Repeated events are spread out into single
 * ones before they are handed over.
 */
import { calendar, type EventSpan, readSpan, spanInWords } from '#contract/ai/planning.ts';
import { calendarThemes } from '#contract/powerups/calendar.ts';
import { clockTimeOf, dayOf, inTimeZone, momentAt, timeZone } from '../../base/time-zone.ts';
import { WrongForm } from '../lines/lines.ts';
import { colourPart, textPart } from '../lines/parts.ts';
import { choicePart, type FieldPart, type Fields, peoplePart, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

/**
 * In milliseconds. It is also the length of an event without an end time: one from 14:00 ends at
 * 15:00.
 */
const hour = 3_600_000;

/** The model writes times of the user's clock; stored are moments. */
function moments({ day, time, lastDay, endTime }: EventSpan) {
  const moment = (day: string, time: string) => momentAt(day, time).toISOString();
  // Whole days keep their time zone, because `whenPart` needs it to read the same days back.
  if (!time) return { start: moment(day, '00:00'), end: moment(lastDay, '23:59'), allDay: true, timeZone: timeZone() };
  const start = moment(day, time);
  return { start, end: endTime ? moment(lastDay, endTime) : new Date(Date.parse(start) + hour).toISOString(), allDay: false };
}

/**
 * The end names its day only if that differs from the first, so a whole day alone has no "to". An
 * unreadable start gives an empty text, an unreadable end just the beginning.
 */
function whenOf({ start, end, allDay }: Fields): string {
  const [from, to] = [new Date(String(start)), new Date(String(end))];
  if (Number.isNaN(from.getTime())) return '';
  const shown = (date: Date) => (allDay ? '' : ` ${clockTimeOf(date)}`);
  const begin = dayOf(from) + shown(from);
  if (Number.isNaN(to.getTime())) return begin;
  const last = (dayOf(to) === dayOf(from) ? '' : dayOf(to)) + shown(to);
  return last ? `${begin} to ${last.trim()}` : begin;
}

const whenPart: FieldPart = {
  name: 'when',
  // Whole days are the same ones everywhere.
  say: (event) => inTimeZone(event.allDay && event.timeZone, () => whenOf(event)),
  hear(event, text) {
    const span = readSpan(text);
    if (!span) throw new WrongForm(`“when: ${text}” has to be a time like ${spanInWords}.`);
    Object.assign(event, moments(span));
  },
};

/** The same time on all days on which it comes. */
function daysOf(when: string, { days, until }: { readonly days: number; readonly until: string }): string[] {
  const told: string[] = [];
  // Bare dates count in UTC, so steps of 24 hours do not slip when the clocks change.
  const later = (day: string, by: number) => new Date(Date.parse(day) + by * 24 * hour).toISOString().slice(0, 10);
  // ISO dates compare as texts, and `until` is included: from 2025-03-03, every 7 days until
  // 2025-03-17 gives the 3rd, 10th and 17th. `days` has to be above 0 for the loop to end.
  for (let by = 0; later(when.slice(0, 10), by) <= until; by += days)
    told.push(when.replaceAll(/\d{4}-\d\d-\d\d/g, (day) => later(day, by)));
  return told;
}

export default planningWriter({
  asked: 'QZ_Calendar_ID',
  answers: calendar,
  hasTitle: false,
  given: ({ events, look }) => ({
    entries: events.flatMap(({ repeat, ...event }) =>
      (repeat ? daysOf(event.when, repeat) : [event.when]).map((when) => ({ ...event, when })),
    ),
    look,
  }),
  list: 'events',
  parts: (everybody) => [
    titlePart,
    whenPart,
    textPart('location', 'place'),
    colourPart('color'),
    peoplePart('attendees', everybody),
    textPart('description', 'description'),
  ],
  needs: ['when'],
  look: [choicePart('theme', 'theme', Object.keys(calendarThemes), 'default')],
});
