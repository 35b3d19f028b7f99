import { format } from 'date-fns';

/** The letters of patterns such as "DD.MM.YYYY hh:mm", in the languages that write them otherwise too, by what they stand for. */
const letters: Readonly<Record<string, string>> = { y: 'y', j: 'y', d: 'd', t: 'd', h: 'H', s: 's' };
const names: Readonly<Record<string, string>> = { ddd: 'EEE', dddd: 'EEEE', mmm: 'MMM', mmmm: 'MMMM' };

export const isMomentPattern = (pattern: string): boolean => /[ymdhsjt]/i.test(pattern.replaceAll(/"[^"]*"/g, ''));

/** Writes a day or a time, as days since 30 December 1899, the way that `TEXT` is told to. */
export function writeMoment(days: number, pattern: string): string {
  const seconds = Math.round(days * 86_400);
  const date = new Date(1899, 11, 30, 0, 0, seconds);
  let last = '';
  return pattern.replaceAll(/"([^"]*)"|\\(.)|\[h+\]|AM\/PM|([ymdhsjt])\3*/gi, (part, quoted?: string, single?: string, letter?: string) => {
    if (quoted !== undefined || single !== undefined) return quoted ?? single ?? '';
    if (part.startsWith('[')) last = 'H';
    if (part.startsWith('[')) return String(Math.floor(seconds / 3600));
    if (!letter) return format(date, 'a');
    const isMinute = letter.toLowerCase() === 'm' && (last === 'H' || /^m+:s/i.test(pattern.slice(pattern.indexOf(part))));
    const sign = letter.toLowerCase() === 'm' ? (isMinute ? 'm' : 'M') : (letters[letter.toLowerCase()] ?? letter);
    last = sign;
    const token = isMinute ? part.toLowerCase() : (names[sign.toLowerCase().repeat(part.length)] ?? sign.repeat(part.length));
    return format(date, /AM\/PM/i.test(pattern) ? token.replaceAll('H', 'h') : token);
  });
}
