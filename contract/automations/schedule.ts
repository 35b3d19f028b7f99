/*
 * Puts a schedule into words, such as "Every Monday at 9am". Gaps get defaults: nine o'clock,
 * Monday and the 1st. The helpers turn the time, the list of days and the day of the month into
 * text.
 */
import type { Schedule } from './record.ts';
import { withAnd } from './words.ts';

/** The names of the days, in the order in which schedules count them from 0. */
export const dayNames = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'] as const;

export const firstTime = '09:00';

export function scheduleText({ every, weekday = 0, monthday, days = [], ...schedule }: Schedule): string {
  // An empty time takes the default too, which `??` would not do.
  const time = schedule.time || firstTime;
  const at = ` at ${clockText(time)}`;
  if (every === 'hour') return `Every hour at :${time.slice(-2)}`;
  if (every === 'day') return `Every day${at}`;
  if (every === 'weekday') return `Every weekday${at}`;
  if (every === 'days') return `Every ${daysText(days)}${at}`;
  if (every !== 'month') return `Every ${dayNames[weekday]}${at}`;
  return `On the ${monthday === 'last' ? 'last day' : ordinal(monthday || 1)} of every month${at}`;
}

/** "9am" or "2:30pm" */
function clockText(time: string): string {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  // Midnight and noon both leave 0, which must read as 12.
  return `${hours % 12 || 12}${minutes ? `:${time.slice(-2)}` : ''}${hours < 12 ? 'am' : 'pm'}`;
}

function daysText(days: readonly number[]): string {
  // Filtering the names, not the given numbers, sorts the days and drops repeats: 4, 0, 2, 0 gives
  // Monday, Wednesday, Friday.
  const names = dayNames.filter((_, day) => days.includes(day));
  if (names.length === dayNames.length) return 'day';
  return names.length > 0 ? withAnd(names) : 'day you pick';
}

function ordinal(day: number): string {
  const isTeen = day > 10 && day < 14;
  // 21 gives "st", 12 is a teen, and 24 finds no entry, so both end in "th".
  return `${day}${(!isTeen && ['th', 'st', 'nd', 'rd'][day % 10]) || 'th'}`;
}
