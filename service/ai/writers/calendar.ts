import type { z } from 'zod';
import { calendar, weekdays } from '#contract/ai/planning.ts';
import { dayOf } from '../lines.ts';
import { planningWriter } from '../planning-writer.ts';

const hour = 3_600_000;
/** So many days an event comes again, at most. */
const longest = 366;

/** The model writes the time of this machine; stored are moments. */
function moments(date: string, start: string | null | undefined, end: string | null | undefined) {
  if (!start)
    return {
      start: moment(date, '00:00'),
      end: moment(date, '23:59'),
      allDay: true,
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    };
  const begins = moment(date, start);
  const ends = end && end > start ? moment(date, end) : new Date(Date.parse(begins) + hour).toISOString();
  return { start: begins, end: ends, allDay: false };
}

/** One that comes every week comes at least once. */
function daysOf(date: string, weekly: Weekly | null): string[] {
  const from = new Date(`${date}T12:00`);
  if (!weekly || Number.isNaN(from.getTime())) return [date];
  const days = Array.from({ length: longest }, (_, index) => new Date(new Date(from).setDate(from.getDate() + index)));
  const on = new Set<number>(weekly.on.map((day) => weekdays.indexOf(day)));
  const matching = days.filter((day) => on.has(day.getDay())).map(dayOf);
  return matching.filter((day, index) => index === 0 || day <= weekly.until);
}

type Weekly = NonNullable<z.output<typeof calendar>['events'][number]['weekly']>;

const moment = (date: string, time: string) => new Date(`${date}T${time}`).toISOString();
const timeOf = (date: Date) => date.toLocaleTimeString('sv', { hour: '2-digit', minute: '2-digit' });

export default planningWriter({
  asked: 'QZ_Calendar_ID',
  answers: calendar,
  list: 'events',
  write: ({ events }) => ({
    events: events.flatMap(({ title, date, start, end, weekly }) =>
      daysOf(date, weekly).map((day) => ({ title, ...moments(day, start, end) })),
    ),
  }),
  timeOf: lineTime,
  undated: () => moments(dayOf(new Date()), null, null),
  readTime(time, item) {
    const [, date, start, end] = /^(\d{4}-\d{2}-\d{2})(?: (\d{2}:\d{2})(?: to (\d{2}:\d{2}))?)?/.exec(time) ?? [];
    if (!date) return {};
    const before = lineTime(item);
    // On another day it is as long as before, also where it goes on for days.
    if (before && before.slice(10) === time.slice(10)) return moved(item, Date.parse(date) - Date.parse(before.slice(0, 10)));
    return moments(date, start, end);
  },
});

function lineTime({ start, end, allDay }: Times): string {
  const [from, to] = [new Date(String(start)), new Date(String(end))];
  if (Number.isNaN(from.getTime())) return '';
  return allDay ? dayOf(from) : `${dayOf(from)} ${timeOf(from)}${Number.isNaN(to.getTime()) ? '' : ` to ${timeOf(to)}`}`;
}

function moved({ start, end }: Times, by: number): Times {
  const later = (moment: unknown) => {
    const date = new Date(String(moment));
    date.setDate(date.getDate() + Math.round(by / (24 * hour)));
    return date.toISOString();
  };
  return { start: later(start), ...(end ? { end: later(end) } : {}) };
}

type Times = { readonly start?: unknown; readonly end?: unknown; readonly allDay?: unknown };
