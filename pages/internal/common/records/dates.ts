import { trashDays } from '#contract/records/ProjectRecord.ts';
import { getMonthByName } from '../utils/text.ts';
import { Field } from './record.ts';

/** A field that holds a date and is also cast from the text of one. */
export const date = new Field<Date | null, Date | string | null>(null, (given) => (typeof given === 'string' ? dateOf(given) : given));

/** The first value of a date that stays as the source gives it. */
export const givenDate = null as Date | string | null;

/** A missing date stays what it is, and a broken one is none. */
export function dateOf(value: Date | string | null): Date | null {
  if (!value) return value as null;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** "5 Mar 2024" */
export function dayText(value: Date | string | null): string | null {
  const date = dateOf(value);
  return date && `${date.getDate()} ${getMonthByName(date.getMonth())} ${date.getFullYear()}`;
}

/** "5 Mar 2024 - 14:05". Also leaves a date in the field, where a text may have been assigned. */
export function dateTimeText<Name extends string>(record: Record<Name, Date | null>, name: Name): string | null {
  const date = dateOf(record[name]);
  record[name] = date;
  return date && `${dayText(date)} - ${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`;
}

/** "2 hours ago", in the largest unit that has passed; a date to come has just been. */
export function ageText(date: Date | null): string {
  const seconds = (Date.now() - Number(date ?? Number.NaN)) / 1000;
  for (const [unit, length] of Object.entries(secondsOf)) {
    const count = Math.floor(seconds / length);
    if (count >= 1) return `${count} ${unit}${count > 1 ? 's' : ''} ago`;
  }
  return 'few seconds ago';
}

/** "12m ago", as lists say it; what is older than a week has its day. */
export function formatAgo(date: Date | null): string {
  const minutes = Math.floor((Date.now() - Number(date ?? Number.NaN)) / 60_000);
  if (minutes >= 7 * 1440) return dayText(date) as string;
  if (minutes >= 1440) return `${Math.floor(minutes / 1440)}d ago`;
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h ago`;
  return minutes >= 1 ? `${minutes}m ago` : 'Just now';
}

/** The days for which the trash still keeps something, by when it was deleted: "29 days". */
export function daysLeftText(deletedon: Date | string | null): string {
  const days = Math.round((Number(dateOf(deletedon) ?? Date.now()) - Date.now()) / 86_400_000 + trashDays);
  return days < 2 ? '1 day' : `${days} days`;
}

const secondsOf = { year: 31536000, month: 2592000, day: 86400, hour: 3600, minute: 60 };
