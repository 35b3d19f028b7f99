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

/** How a country writes what could be read in two ways. */
export interface Customs {
  /** 1.200 is more than a thousand, and 1,200 is little more than one. */
  readonly hasDecimalComma: boolean;
  /** 3/4/2027 lies in April. */
  readonly isDayFirst: boolean;
}

const known = new Map<string, Customs>();

export function customsOf(locale: string = userLocale()): Customs {
  const customs = known.get(locale) ?? readCustoms(locale);
  known.set(locale, customs);
  return customs;
}

function readCustoms(locale: string): Customs {
  const types = new Intl.DateTimeFormat(locale).formatToParts().map(({ type }) => type);
  const decimal = new Intl.NumberFormat(locale).formatToParts(1.5).find(({ type }) => type === 'decimal');
  return { hasDecimalComma: decimal?.value === ',', isDayFirst: types.indexOf('day') < types.indexOf('month') };
}
