/** One thing that a line says of what it stands for. */
export interface Part<Item> {
  /** Stands before it, as in "note: Back in May". Without one it is known by its place, or by its form. */
  readonly name?: string;
  /** The form by which it is known wherever it stands, as "12 km". */
  readonly form?: RegExp;
  /** Nothing where the item does not say it. */
  say(item: Item): unknown;
  hear(item: Item, text: string): void;
}

const between = ' | ';

/** Writes a text of several lines as "One / Two". */
export const inOneLine = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .replaceAll(/\s*\n\s*/g, ' / ')
    .replaceAll(/[|\s]+/g, ' ');

/** The way back, for a text that had several lines before. */
export const inLines = (text: string, before: unknown): string =>
  String(before ?? '').includes('\n') ? text.replaceAll(' / ', '\n') : text;

const sayPart = <Item>({ name, say }: Part<Item>, item: Item): string => {
  const text = inOneLine(say(item));
  return name && text ? `${name}: ${text}` : text;
};

/** "Ada Byron | Director | note: Back in May". */
export function tellParts<Item>(item: Item, parts: readonly Part<Item>[]): string {
  const [first = '', ...more] = parts.map((part) => sayPart(part, item));
  return [first, ...more.filter(Boolean)].join(between);
}

/**
 * Writes into an item what its line says otherwise than before. What a line leaves out stays, as a model forgets it, unless leaving it out
 * is all that has changed.
 */
export function hearParts<Item>(item: Item, line: string, parts: readonly Part<Item>[]): void {
  const told = new Map(parts.map((part) => [part, sayPart(part, item)]));
  const heard = readParts(line, parts, told);
  const others = parts.filter((part) => heard.has(part) && heard.get(part) !== told.get(part));
  // Beside something else that changes, a model has only forgotten the marks of a text, as in "the **harbour**".
  const isForgotten = (part: Part<Item>) => told.get(part)?.replaceAll(/[*_`]+/g, '') === heard.get(part);
  const meant = others.filter((part) => !isForgotten(part));
  const changed = meant.length > 0 ? meant : others;
  for (const part of changed) part.hear(item, inLines(withoutName(part, heard.get(part) ?? ''), part.say(item)));
  if (changed.length > 0 || line.trim() === tellParts(item, parts).trim()) return;
  for (const part of parts.slice(1)) if (told.get(part) && !heard.has(part)) part.hear(item, '');
}

/** In another language the name is another one too. */
const withoutName = ({ name }: Part<never>, text: string) => (name ? text.replace(/^[^:]*:\s*/, '') : text);

function readParts<Item>(
  line: string,
  parts: readonly Part<Item>[],
  told: ReadonlyMap<Part<Item>, string>,
): ReadonlyMap<Part<Item>, string> {
  const heard = new Map<Part<Item>, string>();
  const free = () => parts.filter((part) => !heard.has(part));
  const [first = '', ...texts] = line.split('|').map((text) => text.trim());
  const [head] = parts;
  if (head && first) heard.set(head, first);
  const isNamed = ({ name }: Part<Item>, text: string) => Boolean(name && text.toLowerCase().startsWith(`${name.toLowerCase()}:`));
  const said = parts.slice(1).filter((part) => told.get(part));
  const isWhole = said.length === texts.length;
  for (const [index, text] of texts.entries()) {
    if (!text) continue;
    const place = isWhole && said[index]?.name && text.includes(':') && !heard.has(said[index]) ? said[index] : undefined;
    const part =
      free().find((each) => told.get(each) === text) ??
      free().find((each) => isNamed(each, text) || each.form?.test(text)) ??
      place ??
      free().find((each) => !each.name && !each.form);
    if (part) heard.set(part, text);
  }
  return heard;
}
