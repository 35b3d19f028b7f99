let told = '';

/** The main process tells its pages what the user's system says; the browser knows only its own language. */
export function tellLocale(locale: string): void {
  told = locale;
}

/**
 * The language and country by whose habits this user writes and reads numbers, days, hours and weeks, as `de-CH`. Whatever shows one gives it to
 * `Intl`, whose own choice is the browser's.
 */
export const userLocale = (): string => told || (globalThis.navigator?.language ?? 'en-US');

/** The first day of the week there; 0 is Sunday. */
export function firstWeekday(): 0 | 1 | 6 {
  const locale = new Intl.Locale(userLocale()) as Intl.Locale & { getWeekInfo?(): { firstDay: 1 | 6 | 7 } };
  const firstDay = locale.getWeekInfo?.().firstDay ?? 1;
  return firstDay === 7 ? 0 : firstDay;
}
