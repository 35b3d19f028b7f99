/*
 * Tests the next moments of schedules in two ways. Random schedules are stepped through next to
 * cron-parser, and a table holds fixed answers. Both calendars of the first test read the pattern
 * of `patternOf`, so a wrong pattern would go unnoticed there; the table is what checks the
 * pattern itself.
 */
import { CronExpressionParser } from 'cron-parser';
import { expect, test } from 'vitest';
import type { Schedule } from '#contract/automations/record.ts';
import { nextTime, patternOf } from './next-time.ts';

const random = (below: number) => Math.floor(Math.random() * below);
const two = (number: number) => String(number).padStart(2, '0');

function randomSchedule(): Schedule {
  const every = (['hour', 'day', 'weekday', 'days', 'week', 'month'] as const)[random(6)] as Schedule['every'];
  // The set drops a day drawn twice, so there are one or two days.
  const days = [...new Set([random(7), random(7)])];
  const monthday = random(8) === 0 ? 'last' : 1 + random(28);
  return { kind: 'schedule', every, time: `${two(random(24))}:${two(random(60))}`, weekday: random(7), days, monthday };
}

test.each(['Europe/Berlin', 'America/New_York', 'Pacific/Auckland', 'America/Santiago', 'Asia/Kolkata'])(
  'the next hundred times in %s are those of another calendar',
  (timezone) => {
    // Writes a moment as hours and minutes in the zone, in the same form as `schedule.time`, so
    // that the two can be compared as text.
    const clock = new Intl.DateTimeFormat('en-GB', { timeZone: timezone, hour: '2-digit', minute: '2-digit' });
    // Half past two is skipped in spring, and comes twice in autumn.
    const night = { kind: 'schedule', every: 'day', time: '02:30' } as const;
    for (const schedule of [night, ...Array.from({ length: 5 }, randomSchedule)]) {
      // Days stop at 28, so that each month has them.
      const start = Date.UTC(2027, random(12), 1 + random(28), random(24), random(60));
      const pattern = patternOf(schedule);
      const judge = CronExpressionParser.parse(pattern, { currentDate: new Date(start), tz: timezone });
      // Each result is the start of the next step, so both calendars must stay in line for all
      // hundred.
      let time = start;
      for (let count = 0; count < 100; count++) {
        time = nextTime(schedule, timezone, time) ?? 0;
        const wanted = judge.next().toDate().getTime();
        // If the clock leaves the time out, we take the first moment after the gap, and the judge the same minute of the next hour.
        const isLeftOut = schedule.every !== 'hour' && clock.format(time) !== schedule.time;
        // When Berlin's clock jumps from 02:00 to 03:00, 02:30 gives 03:00 here and 03:30 from the
        // judge: 1,800,000 ms, which is 30 times 60,000.
        const late = isLeftOut ? (wanted - time) % 3_600_000 : wanted - time;
        expect(
          isLeftOut ? late === Number(schedule.time?.slice(3)) * 60_000 : late === 0,
          `${pattern} at ${new Date(time).toISOString()}`,
        ).toBe(true);
      }
    }
  },
);

// Berlin is an hour ahead of UTC in January, so 09:00 is 08:00Z. Weekdays count from Monday as 0,
// so 6 is Sunday, 3 January. For 'hour' only the minute counts: 10:05 has passed at 10:30Z, so
// 11:05Z is next.
test.each<[Partial<Schedule> & Pick<Schedule, 'every'>, string]>([
  [{ every: 'week', time: '09:00' }, '2027-01-04T08:00:00.000Z'],
  [{ every: 'week', weekday: 6, time: '09:00' }, '2027-01-03T08:00:00.000Z'],
  [{ every: 'days', days: [4, 6], time: '09:00' }, '2027-01-03T08:00:00.000Z'],
  [{ every: 'weekday', time: '23:30' }, '2027-01-04T22:30:00.000Z'],
  [{ every: 'month', monthday: 'last' }, '2027-01-31T08:00:00.000Z'],
  [{ every: 'hour', time: '10:05' }, '2027-01-02T11:05:00.000Z'],
])('%j comes next at %s', (schedule, wanted) => {
  // A Saturday
  const time = nextTime({ kind: 'schedule', ...schedule }, 'Europe/Berlin', Date.parse('2027-01-02T10:30:00Z'));
  expect(new Date(time ?? 0).toISOString()).toBe(wanted);
});
