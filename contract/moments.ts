import { latinDigits } from './numbers.ts';

/** A day, a time of day or both, as people write them. A time alone may be a length of time, such as 42:30. */
export interface Moment {
  /** Like 2027-03-14. */
  readonly day?: string;
  readonly seconds?: number;
}

const time = String.raw`([+\-−]?)(\d{1,5}):([0-5]\d)(?::([0-5]\d(?:[.,]\d+)?))?(?:\s*([ap])\.?\s?m\.?)?`;
const zone = String.raw`\s*(?:Z|UTC|GMT)?(?:\s*[+-]\d\d:?\d\d)?(?:\s*\([^()]*\))?`;
/** In China, Japan and Korea: 2027年3月4日. */
const marked = /^(\d{4})[年년]\s?(\d{1,2})[月월]\s?(\d{1,2})[日일](?:\s?\(\p{L}+\))?/u;
const timeAlone = new RegExp(`^${time}$`, 'i');
const timeBehind = new RegExp(String.raw`(?:,?\s+|(?<=\d)T)${time}(${zone})$`, 'i');

/**
 * Reads a text that is a day or a time as a whole; nothing for any other. Of 3/4/2027 the month comes first, unless the caller knows better;
 * 31/12/2027 leaves no choice.
 */
export function parseMoment(given: string, isDayFirst = false): Moment | undefined {
  const plain = given.length > 80 ? '' : latinDigits(given.trim());
  const text = plain.replace(marked, '$1-$2-$3');
  // Most texts are neither, and a sheet asks for each of its cells.
  if (!/\d/.test(text) || /^[+\-−]?\d*[.,]?\d*$/.test(text)) return undefined;
  const alone = timeAlone.exec(text);
  if (alone) return withTime({}, alone);
  const clock = timeBehind.exec(text);
  const day = readDay(clock ? text.slice(0, clock.index) : text, isDayFirst);
  if (!day || !clock) return day ? { day } : undefined;
  return clock[6]?.trim() ? localMoment(day, clock) : withTime({ day }, clock);
}

/** The day that a text names, alone or before a time: 31.12.2027 is 2027-12-31. */
export const parseDay = (text: string, isDayFirst = false): string | undefined => parseMoment(text, isDayFirst)?.day;

function withTime(moment: Moment, [, sign, hours, minutes, seconds = '0', half]: RegExpExecArray): Moment | undefined {
  const isHalf = half !== undefined;
  const hour = isHalf ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  if ((isHalf && (Number(hours) > 12 || sign)) || (moment.day && (hour > 24 || sign))) return undefined;
  const length = hour * 3600 + Number(minutes) * 60 + Number(seconds.replace(',', '.'));
  return { ...moment, seconds: sign && sign !== '+' ? -length : length };
}

/** A moment of another time zone is told in our own. */
function localMoment(day: string, clock: RegExpExecArray): Moment | undefined {
  const { seconds = 0 } = withTime({}, clock) ?? {};
  const [, ahead = '+', hours = '0', minutes = '0'] = /([+-])(\d\d):?(\d\d)/.exec(clock[6] ?? '') ?? [];
  const offset = (Number(hours) * 60 + Number(minutes)) * (ahead === '-' ? -60 : 60);
  const date = new Date(Date.parse(day) + (seconds - offset) * 1000);
  if (Number.isNaN(date.getTime())) return undefined;
  return { day: isoDay(date), seconds: date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds() };
}

const inFigures = /^(\d{1,2})([./-])\s?(\d{1,2})\2\s?(\d{4}|\d\d)$/;

/** The day of three figures that may name the month first or the day. */
export function readFigures(text: string): { readonly first: number; readonly second: number; readonly year: number } | undefined {
  const [, first = '', mark, second = '', year = ''] = inFigures.exec(text) ?? [];
  // 1.2.26 may be a version.
  if (!year || (mark === '.' && year.length === 2 && first.length + second.length < 4)) return undefined;
  return { first: Number(first), second: Number(second), year: fullYear(year) };
}

const fullYear = (year: string) => (year.length > 2 ? Number(year) : Number(year) + (Number(year) < 50 ? 2000 : 1900));

const named =
  /^(?:(\p{L}+)\.?,?\s+)?(?:(\d{1,2})(?:\.|º|er|st|nd|rd|th)?[\s-]+(?:de\s+)?(\p{L}+)\.?|(\p{L}+)\.?\s+(\d{1,2})(?:st|nd|rd|th)?)(?:,?\s+(?:de\s+)?|-)(\d{4}|\d\d)$/iu;

function readDay(given: string, isDayFirst: boolean): string | undefined {
  const [, weekday = '', rest = ''] = /^(?:(\p{L}+)\.?,?\s+)?(\d.*)$/u.exec(given) ?? [];
  if (rest && (!weekday || names().days.has(weekday.toLowerCase()))) {
    const [, year, , month, day] = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$/.exec(rest) ?? [];
    if (year) return dayOf(Number(year), Number(month), Number(day));
    const figures = readFigures(rest);
    if (figures) {
      const { first, second, year } = figures;
      const isDay = first > 12 || (second <= 12 && (isDayFirst || /^\d+\./.test(rest)));
      return isDay ? dayOf(year, second, first) : dayOf(year, first, second);
    }
  }
  const [, before, day, month, monthFirst, dayBehind, year = ''] = named.exec(given) ?? [];
  if (!year) return undefined;
  const number = names().months.get((month ?? monthFirst ?? '').toLowerCase());
  if (!number || (before && !names().days.has(before.toLowerCase()))) return undefined;
  return dayOf(fullYear(year), number, Number(day ?? dayBehind));
}

/** Nothing for a day that there is not, such as 30 February. */
function dayOf(year: number, month: number, day: number): string | undefined {
  const date = new Date(Date.UTC(2000, month - 1, day));
  date.setUTCFullYear(year, month - 1, day);
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day) return undefined;
  return date.toISOString().slice(0, 10);
}

/** The days from 30 December 1899, as workbooks count them. A time is a share of a day. */
export const serialOf = ({ day, seconds = 0 }: Moment): number => (day ? Date.parse(day) / 86_400_000 + 25_569 : 0) + seconds / 86_400;

/** The local day of a date. */
export const isoDay = (date: Date): string =>
  [String(date.getFullYear()).padStart(4, '0'), ...[date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'))].join(
    '-',
  );

interface Names {
  readonly months: ReadonlyMap<string, number>;
  readonly days: ReadonlySet<string>;
}

let found: Names | undefined;

/** The months and the days of the week, in full and short, in languages whose names don't contradict each other. */
function names(): Names {
  found ??= findNames(['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'pl', 'sv', 'da', 'ar-EG']);
  return found;
}

function findNames(languages: readonly string[]): Names {
  const months = new Map([['sept', 9]]);
  const days = new Set(['tues', 'thur', 'thurs']);
  const plain = (text: string) => text.toLowerCase().replace(/\.$/, '');
  for (const language of languages) {
    for (const length of ['long', 'short'] as const) {
      // Some languages name a month otherwise where a day stands beside it.
      const month = new Intl.DateTimeFormat(language, { day: 'numeric', month: length, timeZone: 'UTC' });
      const weekday = new Intl.DateTimeFormat(language, { weekday: length, timeZone: 'UTC' });
      for (let index = 0; index < 12; index++) {
        const name = plain(month.formatToParts(Date.UTC(2024, index, 9)).find(({ type }) => type === 'month')?.value ?? '');
        if (!months.has(name)) months.set(name, index + 1);
        days.add(plain(weekday.format(Date.UTC(2024, 0, 1 + (index % 7)))));
      }
    }
  }
  return { months, days };
}
