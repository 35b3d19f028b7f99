import { Cron } from 'croner';
import type { Schedule } from '#contract/automations/record.ts';
import { firstTime } from '#contract/automations/schedule.ts';

/** The next moment of a schedule after another one, both in milliseconds. Undefined for a schedule that never comes. */
export function nextTime(schedule: Schedule, timezone: string, after: number): number | undefined {
  return new Cron(patternOf(schedule), { timezone, paused: true }).nextRun(new Date(after))?.getTime();
}

/** Minute, hour, day of the month, month and day of the week, which begins with Sunday. */
export function patternOf({ every, time, weekday = 0, monthday = 1, days = [] }: Schedule): string {
  const [hour, minute] = (time || firstTime).split(':').map(Number);
  const named = (day: number) => (day + 1) % 7;
  if (every === 'hour') return `${minute} * * * *`;
  const at = `${minute} ${hour}`;
  if (every === 'month') return `${at} ${monthday === 'last' ? 'L' : monthday} * *`;
  const chosen = { day: '*', weekday: '1-5', days: days.map(named).join(), week: String(named(weekday)) }[every];
  return `${at} * * ${chosen}`;
}
