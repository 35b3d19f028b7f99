import { isUnderDomain, isVideoHost, videoHosts } from '../../link-preview.ts';
import { userLocale } from '../../locale.ts';
import { parseDay } from '../../moments.ts';
import { digitsOf, typedNumber } from '../../numbers.ts';
import {
  type DateFormat,
  findOption,
  isEmpty,
  type MediaItem,
  mostOptions,
  type NumberFormat,
  newId,
  type Sticky,
  type TableField,
  type TableValue,
  toneCount,
} from './document.ts';

/** Somebody who works on the project: cells know people by their user names. */
export interface TablePerson {
  readonly id: string;
  readonly name: string;
}

const nameOf = (people: readonly TablePerson[], userId: unknown) => people.find(({ id }) => id === userId)?.name ?? String(userId);

const isWebAddress = (text: string) => /^https?:\/\//i.test(text);
export const isOneAddress = (text: string): boolean => isWebAddress(text) && !/\s/.test(text);

/** A cell as plain text, which can be read again. */
export function cellTextOf(value: TableValue | undefined, field: TableField, people: readonly TablePerson[] = []): string {
  if (value === undefined || isEmpty(value)) return '';
  const labels = (ids: readonly unknown[]) => ids.flatMap((id) => findOption(field, id)?.l ?? []);
  const list = Array.isArray(value) ? (value as readonly unknown[]) : [value];
  switch (field.type) {
    case 'select':
      return labels([value])[0] ?? '';
    case 'multi':
      return labels(list).join(', ');
    case 'person':
      return nameOf(people, value);
    case 'checkbox':
      return 'Yes';
    case 'votes':
      return String(list.length);
    case 'stickies':
      return (list as readonly Sticky[]).map(({ t }) => t ?? '').join('; ');
    case 'media':
      return (list as readonly MediaItem[]).map(({ u }) => u ?? '').join(' ');
    case 'icon':
      return lastPart(String(value)).replace(/\.svg$/i, '');
    default:
      return String(value);
  }
}

/** A cell for people who only read it. */
export function displayText(value: TableValue | undefined, field: TableField, people: readonly TablePerson[] = []): string {
  if (field.type === 'votes' && Array.isArray(value)) return `${value.length} votes`;
  if (value === undefined || isEmpty(value)) return '';
  if (field.type === 'date') return formatDate(String(value));
  if (field.type === 'media') return (value as readonly MediaItem[]).map(({ n, u }) => n || u).join(', ');
  return cellTextOf(value, field, people);
}

/** Yes and no as people of many countries write them, and as spreadsheets write true and false there. */
const ticks = {
  yes: 'yes|y|x|✓|✔|☑|✅|ja|oui|sí|sì|si|sim|tak|ano|igen|evet|kyllä|ya|ναι|да|так|כן|نعم|हाँ|हां|是|はい|예|네',
  true: 'true|wahr|vrai|verdadero|vero|verdadeiro|waar|prawda|doğru|истина|真',
  no: 'no|n|0|-|✗|✘|☐|❌|nein|non|não|nee|nej|nie|ne|nem|hayır|ei|tidak|όχι|нет|ні|לא|لا|नहीं|否|いいえ|아니요|아니오',
  false: 'false|falsch|faux|falso|onwaar|fałsz|yanlış|falskt|ложь|假|偽',
};
const [yes, no] = [new Set(`${ticks.yes}|${ticks.true}`.split('|')), new Set(`${ticks.no}|${ticks.false}`.split('|'))];

/** A sign may ask to be drawn as a picture. */
const wordOf = (text: string) =>
  text
    .trim()
    .normalize('NFC')
    .replace(/\ufe0f$/, '')
    .toLowerCase();

/** Whether a text says that a box has no tick. */
export const isNo = (text: string): boolean => no.has(wordOf(text));

/** Whether a text says that it has one. Other words say nothing of boxes. */
export const isYes = (text: string): boolean => yes.has(wordOf(text));

/** Names a new option or note, by its text where that tells which one it is. */
export type GiveId = (prefix: 'o' | 'n', text: string) => string;

/** Makes the value of a cell of a text; nothing where it does not fit. New choices become options of the field. */
export function valueFrom(
  given: string,
  field: TableField,
  people: readonly TablePerson[] = [],
  giveId: GiveId = newId,
): TableValue | undefined {
  const text = given.trim();
  if (!text) return undefined;
  switch (field.type) {
    case 'number':
      return typedNumber(text);
    case 'select':
      return optionId(field, text, giveId);
    case 'multi':
      return unlessEmpty(optionIds(field, text, giveId));
    case 'person':
      return findPerson(text, people)?.id;
    case 'date':
      return parseDate(text);
    case 'checkbox':
      return isNo(text) ? undefined : true;
    case 'votes':
      return undefined;
    case 'stickies':
      return unlessEmpty(splitAt(text, /(?<!\s)\s*;\s*/).map((t, index) => ({ id: giveId('n', `${index} ${t}`), t, c: 0 })));
    case 'media':
      return unlessEmpty(splitAt(text, /\s+/).filter(isWebAddress).map(mediaItem));
    case 'icon':
      return isOneAddress(text) ? text : undefined;
    default:
      return text;
  }
}

export const splitAt = (text: string, mark: RegExp): string[] => text.split(mark).filter((part) => part.trim() !== '');

export const unlessEmpty = <Item>(list: Item[]): Item[] | undefined => (list.length > 0 ? list : undefined);

/** The person of that name; the last one, where several have it. */
function findPerson(text: string, people: readonly TablePerson[]): TablePerson | undefined {
  const wanted = text.toLowerCase();
  return people.findLast(({ id, name }) => [id, name, name.split(' ')[0]].some((each) => each?.toLowerCase() === wanted));
}

/** The option of that name, made where there is none. Nothing for a blank name, or where the field has as many as it can hold. */
export function optionId(field: TableField, label: string, giveId: GiveId = newId): string | undefined {
  const [l, options] = [label.trim(), field.options ?? []];
  if (!l) return undefined;
  const known = options.find((option) => option.l.toLowerCase() === l.toLowerCase());
  if (known || options.length >= mostOptions * 4) return known?.id;
  const option = { id: giveId('o', l), l, t: options.length % toneCount };
  field.options = [...options, option];
  return option.id;
}

/** A name may have a comma itself: so the longest one that the field has already comes first. */
function optionIds(field: TableField, text: string, giveId: GiveId): string[] {
  const pieces = text.split(/(?<!\s)\s*[,;]\s*/);
  const marks = text.match(/(?<!\s)\s*[,;]\s*/g) ?? [];
  const ids: string[] = [];
  for (let from = 0; from < pieces.length; ) {
    let to = pieces.length;
    const joined = () => pieces.slice(from, to).reduce((all, piece, index) => all + (marks[from + index - 1] ?? '') + piece);
    while (to > from + 1 && !isOption(field, joined())) to--;
    const id = optionId(field, joined(), giveId);
    if (id && !ids.includes(id)) ids.push(id);
    from = to;
  }
  return ids;
}

const isOption = ({ options = [] }: TableField, label: string) => options.some(({ l }) => l.toLowerCase() === label.trim().toLowerCase());

/** A day like 2027-03-14, of a text that is a day as a whole. What is written so is kept, even where there is no such day. */
export const parseDate = (text: string): string | undefined => (/^\d{4}-\d\d-\d\d$/.test(text) ? text : parseDay(text));

const dateFormats: Readonly<Record<Exclude<DateFormat, 'iso'>, Intl.DateTimeFormatOptions>> = {
  short: { day: 'numeric', month: 'short' },
  weekday: { weekday: 'short', day: 'numeric', month: 'short' },
  long: { day: 'numeric', month: 'long', year: 'numeric' },
};

type Writer<Value> = { format(value: Value): string };
const writers = new Map<string, Writer<never>>();

/** Making one takes far longer than writing with it. */
function writerFor<Value>(key: string, make: () => Writer<Value>): Writer<Value> {
  const known = (writers.get(key) as Writer<Value> | undefined) ?? make();
  if (writers.size < 100) writers.set(key, known as Writer<never>);
  return known;
}

/** A date in the language of the user, with the year where it is not the current one. */
export function formatDate(day: string, form: DateFormat | undefined = 'short'): string {
  if (!day || form === 'iso') return day;
  const date = new Date(`${day}T00:00:00`);
  if (Number.isNaN(date.getTime())) return day;
  const known = Object.hasOwn(dateFormats, form) ? form : 'short';
  const isOfThisYear = date.getFullYear() === new Date().getFullYear();
  const make = () => {
    const options = dateFormats[known];
    return new Intl.DateTimeFormat(userLocale(), options.year || isOfThisYear ? options : { ...options, year: 'numeric' });
  };
  return writerFor(`${known} ${isOfThisYear}`, make).format(date);
}

export function formatNumber(number: unknown, { format = {} }: Pick<TableField, 'format'> = {}): string {
  if (typeof number !== 'number' || Number.isNaN(number)) return '';
  const { style, suffix } = format;
  const text = writerFor(JSON.stringify(format), () => numberWriter(format)).format(digitsOf(number));
  return `${text}${style === 'percent' ? '%' : ''}${suffix ? ` ${suffix}` : ''}`;
}

function numberWriter({ style, decimals, sep, suffix, currency }: NumberFormat): Intl.NumberFormat {
  const isPlain = !style && decimals === undefined && !suffix && sep === undefined;
  // A year is no amount.
  if (isPlain) return new Intl.NumberFormat(userLocale(), { useGrouping: 'min2', maximumFractionDigits: 3 });
  const fixed = Math.min(20, Math.max(0, Math.round(Number(decimals)) || 0));
  const digits =
    decimals === undefined
      ? { maximumFractionDigits: style === 'currency' ? 2 : 3 }
      : { minimumFractionDigits: fixed, maximumFractionDigits: fixed };
  const options = { useGrouping: sep !== false, ...digits };
  try {
    return new Intl.NumberFormat(userLocale(), { ...options, ...(style === 'currency' && { style, currency: currency || 'USD' }) });
  } catch {
    return new Intl.NumberFormat(userLocale(), options);
  }
}

const lastPart = (address: string) => address.split('?')[0]?.split('/').at(-1) ?? '';

/** The id of a video on YouTube that an address leads to. */
export function youtubeId(address: string): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !isVideoHost(url.hostname)) return undefined;
  const [, first = '', second = ''] = url.pathname.split('/');
  const id = isUnderDomain(url.hostname, videoHosts.short) ? first : /^(?:shorts|embed)$/i.test(first) ? second : url.searchParams.get('v');
  return /^[\w-]{6,}/.exec(id ?? '')?.[0];
}

const isPicture = (name: string) => /\.(?:png|jpe?g|gif|webp|svg|avif)$/i.test(name);

export function mediaItem(address: string): MediaItem {
  const yt = youtubeId(address);
  if (yt) return { k: 'youtube', u: address, yt, n: 'YouTube video' };
  const n = lastPart(address) || address;
  return { k: isPicture(n) ? 'image' : 'file', u: address, n };
}

export const isPictureAddress = (address: string): boolean => isPicture(lastPart(address));

/** The colour of words on a filled ground. */
export function contrastOn(color: string): '#1f2733' | '#ffffff' {
  const [, hex = ''] = /^#?([\da-f]{6}|[\da-f]{3})$/i.exec(color) ?? [];
  const digits = hex.length === 3 ? hex.replace(/./g, '$&$&') : hex;
  if (!digits) return '#1f2733';
  const [red, green, blue] = [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16)) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 150 ? '#1f2733' : '#ffffff';
}
