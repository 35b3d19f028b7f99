import { parseDay } from '#contract/moments.ts';

/** One thing of a list, with those that are set in below it. */
export interface ListItem {
  readonly text: string;
  readonly items: readonly ListItem[];
}

/** A line of a list, and how far it is set in. */
export interface ListLine {
  readonly indent: number;
  readonly text: string;
}

const bullet = /^(?:[-*+•·◦▪–]|\d{1,3}[.)])\s+/;

/** Whatever lies deeper stands beside the others there. */
const deepest = 50;

/** A longer text is no list that somebody has made. */
export const mostItems = 2000;

export function withoutBullet(line: string): string {
  const text = line.trim();
  // "3. May" begins with a day, and not with the number of an item.
  const [begin] = /^\d{1,2}\.\s+\p{L}+/u.exec(text) ?? [];
  return begin && parseDay(`${begin} 2000`) ? text : text.replace(bullet, '');
}

export const indentOf = (line: string): number => (/^\s*/.exec(line)?.[0] ?? '').replaceAll('\t', '    ').length;

/** All lines in which something stands, without their bullets and numbers. */
export const listLines = (text: string): ListLine[] =>
  text
    .split(/\r\n?|\n/)
    .filter((line) => line.trim())
    .map((line) => ({ indent: indentOf(line), text: withoutBullet(line) }));

export const pastedItems = (text: string): string[] => listLines(text).map((line) => line.text);

/** Puts each line below the last one that is set in less. */
export function listFrom(lines: readonly ListLine[]): readonly ListItem[] {
  const list: ListItem[] = [];
  const open = [{ indent: -1, items: list }];
  for (const { indent, text } of lines) {
    while (open.length > deepest || (open.at(-1)?.indent ?? -1) >= indent) open.pop();
    const items: ListItem[] = [];
    open.at(-1)?.items.push({ text, items });
    open.push({ indent, items });
  }
  return list;
}

/** All of them, one after the other. */
export const allItems = <Item extends { readonly items: readonly Item[] }>(items: readonly Item[]): Item[] =>
  items.flatMap((item) => [item, ...allItems(item.items)]);

/** The `paste` of a field in which one item is written. A list becomes as many, unless it comes into words that stay. */
export function takeList(event: ClipboardEvent, add: (items: readonly ListItem[]) => void): void {
  const { value, selectionStart, selectionEnd } = event.currentTarget as HTMLInputElement | HTMLTextAreaElement;
  const text = event.clipboardData?.getData('text/plain') ?? '';
  const lines = listLines(text);
  const rest = value.slice(0, selectionStart ?? 0) + value.slice(selectionEnd ?? 0);
  if (lines.length < 2 || lines.length > mostItems || rest.trim()) return;
  event.preventDefault();
  add(listFrom(lines));
}
