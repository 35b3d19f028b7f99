import { isoDay } from '#contract/moments.ts';
import { CellError, leadingNumber, type Serial, serialIn, type Value } from './values.ts';

const [secondsOfDay, daysTo1970] = [86_400, 25_569];

const pad = (number: number) => String(number).padStart(2, '0');

/** Writes a day, a time or both, as every cell reads it again. */
export function momentText({ days, hasDay, hasTime }: Serial): Value {
  const seconds = Math.round(days * secondsOfDay);
  const day = hasTime ? Math.floor(seconds / secondsOfDay) : Math.floor(days);
  const time = hasTime ? clockText(hasDay ? seconds - day * secondsOfDay : seconds) : '';
  if (!hasDay) return time;
  const date = new Date((day - daysTo1970) * secondsOfDay * 1000);
  const year = date.getUTCFullYear();
  if (!(year > 0 && year < 10_000)) return new CellError('#VALUE!', 'There is no such date.');
  return `${date.toISOString().slice(0, 10)}${time && ` ${time}`}`;
}

function clockText(seconds: number): string {
  const [length, rest] = [Math.abs(seconds), Math.abs(seconds) % 60];
  const text = `${Math.floor(length / 3600)}:${pad(Math.floor(length / 60) % 60)}${rest ? `:${pad(rest)}` : ''}`;
  return seconds < 0 ? `-${text}` : text;
}

export const today = (): string => isoDay(new Date());
export const now = (): string => `${today()} ${pad(new Date().getHours())}:${pad(new Date().getMinutes())}`;

/**
 * A day and a number of days are another day, and between two days lie days. Times are lengths of time as well. Nothing where this adds up
 * numbers alone.
 */
export function addMoments(one: Value, operator: string, other: Value): Value | undefined {
  if (operator !== '+' && operator !== '-') return undefined;
  const [first, second] = [serialIn(one), serialIn(other)];
  if (!first && !second) return undefined;
  const [before, after] = [first?.days ?? leadingNumber(one) ?? 0, second?.days ?? leadingNumber(other) ?? 0];
  const days = operator === '-' ? before - after : before + after;
  const [isDay, isOtherDay, hasTime] = [first?.hasDay === true, second?.hasDay === true, Boolean(first?.hasTime || second?.hasTime)];
  const hasDay = operator === '-' ? isDay && !isOtherDay : isDay !== isOtherDay;
  // Two days together are no day.
  const isLength = hasTime && !hasDay && (operator === '-' || !isDay);
  return hasDay || isLength ? momentText({ days, hasDay, hasTime }) : days;
}
