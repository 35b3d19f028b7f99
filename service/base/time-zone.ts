import { AsyncLocalStorage } from 'node:async_hooks';
import { clockOffset, zoneOffset } from '#contract/time-zones.ts';

const zones = new AsyncLocalStorage<string>();

/** Whatever `work` reads and writes as a time or a day is meant there. A zone that nobody knows is that of this machine. */
export const inTimeZone = <Result>(timeZone: unknown, work: () => Result): Result =>
  typeof timeZone === 'string' && zoneOffset(timeZone, 0) !== undefined ? zones.run(timeZone, work) : work();

/** The one of whoever is answered. */
export const timeZone = (): string => zones.getStore() ?? Intl.DateTimeFormat().resolvedOptions().timeZone;

/** The day that it is there, like 2027-03-14. */
export const dayOf = (moment: Date): string => moment.toLocaleDateString('sv', { timeZone: timeZone() }).padStart(10, '0');

/** What the clocks show there, like 09:30. */
export const clockTimeOf = (moment: Date): string =>
  moment.toLocaleTimeString('sv', { timeZone: timeZone(), hour: '2-digit', minute: '2-digit' });

/** The moment at which the clocks of the time zone show this day and time. */
export function momentAt(day: string, time: string): Date {
  const clock = Date.parse(`${day}T${time}Z`);
  return new Date(clock - (clockOffset(timeZone(), clock) ?? 0));
}
