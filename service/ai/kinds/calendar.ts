/*
 * Turns planned events into stored ones, and stored times into text that can be read in again.
 * Answers and edited texts take the same path: both go through `moments`, which makes UTC ISO
 * strings from local wall-clock times. `timeOf` prints those in local time again, in the form that
 * `readTime` parses, as in "2025-03-04 10:00 to 11:30".
 */
import { calendar } from '../../../contract/ai/planning.ts';
import { dayOf } from '../lines.ts';
import { planningKind } from '../planning-kind.ts';

const hour = 3_600_000;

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
  // Times compare as text, which works because both hour and minute have two digits. An end of
  // "09:00" after a start of "10:00" counts as none, and the event then lasts an hour, to 11:00.
  const ends = end && end > start ? moment(date, end) : new Date(Date.parse(begins) + hour).toISOString();
  return { start: begins, end: ends, allDay: false };
}

const moment = (date: string, time: string) => new Date(`${date}T${time}`).toISOString();
const timeOf = (date: Date) => date.toLocaleTimeString('sv', { hour: '2-digit', minute: '2-digit' });

export default planningKind({
  asked: 'QZ_Calendar_ID',
  answers: calendar,
  list: 'events',
  write: ({ events }) => ({ events: events.map(({ title, date, start, end }) => ({ title, ...moments(date, start, end) })) }),
  timeOf({ start, end, allDay }) {
    const [from, to] = [new Date(String(start)), new Date(String(end))];
    if (Number.isNaN(from.getTime())) return '';
    return allDay ? dayOf(from) : `${dayOf(from)} ${timeOf(from)}${Number.isNaN(to.getTime()) ? '' : ` to ${timeOf(to)}`}`;
  },
  readTime(time) {
    const [, date, start, end] = /^(\d{4}-\d{2}-\d{2})(?: (\d{2}:\d{2})(?: to (\d{2}:\d{2}))?)?/.exec(time) ?? [];
    return date ? moments(date, start, end) : {};
  },
});
