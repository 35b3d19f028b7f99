import { colourIn } from '../pictures/colour-in.ts';
import { WrongForm } from './lines.ts';

/** One thing that a line says of what it stands for. */
export interface LinePart<Item> {
  /** Stands before it, as in "note: Back in May". Without one it is known by its place, or by its form. */
  readonly name?: string;
  /** The form by which it is known wherever it stands, as "12 km". */
  readonly form?: RegExp;
  /** Nothing where the item does not say it. */
  say(item: Item): unknown;
  hear(item: Item, text: string): void;
}

/** What an item keeps as it is said. `as` is its name, or the form by which it is known. */
export const textPart = <Item extends object>(key: keyof Item & string, as?: string | RegExp): LinePart<Item> => ({
  ...(typeof as === 'string' ? { name: as } : as && { form: as }),
  say: (item) => item[key],
  hear: (item, text) => void Object.assign(item, { [key]: text }),
});

/** The colour that a text has to name. */
export function colourOf(text: string): string {
  const colour = colourIn(text);
  if (!colour) throw new WrongForm(`“${text}” is no colour.`);
  return colour;
}

/** What is left out has the colour `none`, or keeps its own where that is null. */
export const colourPart = <Item extends object>(key: keyof Item & string, name = 'colour', none: string | null = ''): LinePart<Item> => ({
  name,
  say: (item) => item[key],
  hear(item, text) {
    const colour = colourIn(text);
    if (text && !colour) throw new WrongForm(`“${name}: ${text}” has to be a colour like #e5484d.`);
    Object.assign(item, { [key]: colour ?? none ?? item[key] });
  },
});

const between = ' | ';

/** A text within a line, of which nothing is lost: a line break is told as "\n", and a "|" as "\|". */
export const marked = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .replaceAll(/\r\n?/g, '\n')
    .replaceAll(/\\(?=[\\n|\n])/g, '\\\\')
    .replaceAll('\n', '\\n')
    .replaceAll('|', '\\|');

export const unmarked = (told: string): string => told.replaceAll(/\\([\\n|])/g, (_, mark) => (mark === 'n' ? '\n' : mark));

/** What stands between the marks of a line, which are still in it. */
export const cellsIn = (line: string): string[] => line.split(/(?<!\\)\|/).map((cell) => cell.trim());

/** A name by which something is found. A text of several lines is "One / Two". */
export const inOneLine = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .replaceAll(/(?<!\s)\s*\n\s*/g, ' / ')
    .replaceAll(/[|\s]+/g, ' ');

const sayPart = <Item>({ name, say }: LinePart<Item>, item: Item): string => {
  const text = marked(say(item));
  return name && text ? `${name}: ${text}` : text;
};

/** "Ada Byron | Director | note: Back in May". */
export function tellParts<Item>(item: Item, parts: readonly LinePart<Item>[]): string {
  const [first = '', ...more] = parts.map((part) => sayPart(part, item));
  return [first, ...more.filter(Boolean)].join(between);
}

/** Writes into an item what its line says otherwise than before. What the line leaves out is gone. */
export function hearParts<Item>(item: Item, line: string, parts: readonly LinePart<Item>[]): void {
  const told = new Map(parts.map((part) => [part, sayPart(part, item)]));
  const heard = readParts(line, parts, told);
  for (const part of parts) {
    const text = heard.get(part) ?? '';
    const words = part.name && text ? text.slice(part.name.length + 1).trim() : text;
    if (text !== told.get(part)) part.hear(item, unmarked(words));
  }
}

/** How a kind says an item in its line, and what becomes of one by that line. */
export interface LineWording<Item> {
  say(item: Item): string;
  hear(text: string, before: Item): Item;
}

export const wordingOf = <Item extends object>(parts: readonly LinePart<Item>[]): LineWording<Item> => ({
  say: (item) => tellParts(item, parts),
  hear(text, before) {
    const item = { ...before };
    hearParts(item, text, parts);
    return item;
  },
});

function readParts<Item>(
  line: string,
  parts: readonly LinePart<Item>[],
  told: ReadonlyMap<LinePart<Item>, string>,
): ReadonlyMap<LinePart<Item>, string> {
  const [first = '', ...texts] = cellsIn(line);
  const heard = new Map(parts.slice(0, 1).map((part) => [part, first]));
  const isNamed = ({ name }: LinePart<Item>, text: string) => Boolean(name && text.toLowerCase().startsWith(`${name.toLowerCase()}:`));
  for (const text of texts.filter(Boolean)) {
    const free = parts.filter((part) => !heard.has(part));
    const part =
      free.find((each) => told.get(each) === text) ??
      free.find((each) => isNamed(each, text) || each.form?.test(text)) ??
      free.find((each) => !each.name && !each.form);
    if (!part) throw new WrongForm(`“${text}” is nothing that the line “${line}” can say.`);
    heard.set(part, text);
  }
  return heard;
}
