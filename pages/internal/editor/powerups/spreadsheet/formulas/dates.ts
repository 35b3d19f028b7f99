import { CellError, dayIn, leadingNumber, type Value } from './values.ts';

const pad = (number: number) => String(number).padStart(2, '0');

export const dateText = (date: Date): string => `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
export const timeText = (date: Date): string => `${dateText(date)} ${pad(date.getHours())}:${pad(date.getMinutes())}`;

/** The date so many days after the first of January 1970. */
export function dayOfSerial(count: number): Value {
  const date = new Date(1970, 0, 1 + Math.floor(count));
  return date.getFullYear() > 0 && date.getFullYear() < 10_000 ? dateText(date) : new CellError('#VALUE!', 'There is no such date.');
}

/** A date and a number of days are another date, and between two dates lie days; nothing where this adds up numbers alone. */
export function addToDate(one: Value, operator: string, other: Value): Value | undefined {
  if (operator !== '+' && operator !== '-') return undefined;
  const [first, second] = [dayIn(one), dayIn(other)];
  if (first !== undefined && second !== undefined) return operator === '-' ? first - second : undefined;
  if (first !== undefined) return dayOfSerial(operator === '-' ? first - (leadingNumber(other) ?? 0) : first + (leadingNumber(other) ?? 0));
  return second !== undefined && operator === '+' ? dayOfSerial(second + (leadingNumber(one) ?? 0)) : undefined;
}
