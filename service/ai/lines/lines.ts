import type { LineChange } from '#contract/ai/changes.ts';
import type { ContentLine, ContentLines } from '../writer.ts';

/** Why an answer cannot be taken. The model reads it, and answers once more. */
export class WrongForm extends Error {}

/** The text of numbered lines, as a model reads it. */
export const numbered = ({ title, lines, isText }: ContentLines): string =>
  [...(title || !isText ? [`Title: ${title}`] : []), ...lines.map(({ text }, index) => `${index + 1} ${text}`)].join('\n');

/** A line that says something of all others, as "Shades: Greens". */
export function lineOfAll(mark: string) {
  const isIt = ({ of, text }: ContentLine) => (of === undefined ? text.startsWith(mark) : of === mark);
  return {
    /** Nothing where it would say nothing. */
    tell: (said: string): ContentLine[] => (said ? [{ text: mark + said, of: mark }] : []),
    read: (lines: readonly ContentLine[]) => ({
      said: lines.findLast(isIt)?.text.replace(mark, '').trim(),
      others: lines.filter((line) => !isIt(line)),
    }),
  };
}

export const isHeading = ({ text }: Pick<ContentLine, 'text'>) => text.startsWith('# ');

/** "> > Tickets" stands two levels below the root of a tree. */
export const marksIn = (text: string): number => /^[>\s]*/.exec(text)?.[0].replaceAll(/\s/g, '').length ?? 0;

/**
 * The lines after a model's changes, which all speak of the old numbers. What stands beneath a heading or below a line of a tree goes
 * with it, unless a change names it by itself.
 */
export function changeLines(
  { title, lines, isText = false }: ContentLines,
  changes: readonly LineChange[],
  newTitle?: string | null,
): ContentLines {
  // What is nested begins with a line that says its level.
  const isNested = lines[0]?.level === 0;
  const levelOf = (line: ContentLine) => line.level ?? (isNested ? marksIn(line.text) : isHeading(line) && !isText ? 0 : 1);
  const rows = lines.map((line) => ({ line, own: [line], added: [] as ContentLine[] }));
  const rowOf = (number: number) => {
    const row = rows[number - 1];
    if (!row) throw new WrongForm(`There is no line ${number}.`);
    return row;
  };
  const named = new Set(changes.flatMap((change) => ('line' in change ? rowOf(change.line) : [])));
  for (const change of changes) if (change.do === 'write') rowOf(change.line).own = [{ ...rowOf(change.line).line, text: change.text }];
  const take = (row: (typeof rows)[number]) => {
    const taken = [row];
    let left = Number.POSITIVE_INFINITY;
    for (const each of isText ? [] : rows.slice(rows.indexOf(row) + 1)) {
      const level = levelOf(each.line);
      if (level <= levelOf(row.line)) break;
      if (level <= left) left = named.has(each) ? level : Number.POSITIVE_INFINITY;
      if (left === Number.POSITIVE_INFINITY) taken.push(each);
    }
    return taken.flatMap(({ own }) => own.splice(0));
  };
  const first: ContentLine[] = [];
  /** A heading stands behind what is beneath the one before it, or it would take that over. What is added with it follows. */
  const ends = new Map<number, (typeof rows)[number]>();
  const endOf = (number: number) => {
    const next = rows.findIndex(({ line }, index) => index >= number && levelOf(line) === 0);
    return rows.at(next < 0 ? -1 : next - 1) ?? rowOf(number);
  };
  const placeFor = (after: number, line: ContentLine, isNew: boolean) => {
    const [top] = rows;
    // At the top, beneath the first heading or the root: an item before it would belong to none.
    if (after === 0) return top && levelOf(top.line) === 0 && levelOf(line) > 0 ? top.added : first;
    const isGroup = !isText && isHeading(line);
    const row = isGroup ? endOf(after) : (isNew && ends.get(after)) || rowOf(after);
    if (isGroup && isNew) ends.set(after, row);
    return row.added;
  };
  /** The list that each new line was put into, by its number, and the lines that stand behind a new one. */
  const [homes, followers]: [ContentLine[][], Set<ContentLine | undefined>] = [[], new Set()];
  const put = (after: number | string, line: ContentLine, all: readonly ContentLine[]) => {
    const behind = typeof after === 'string' ? Number(after) : 0;
    const home = behind === 0 ? placeFor(Number(after), line, line.added !== undefined) : homes[behind - 1];
    if (!home) throw new WrongForm(`The line ${after} has to be added before something stands behind it.`);
    if (line.added) homes.push(home);
    let at = behind === 0 ? home.length : home.findIndex(({ added }) => added === behind) + 1;
    while (behind > 0 && followers.has(home[at])) at++;
    home.splice(at, 0, ...all);
    if (behind > 0) for (const each of all) followers.add(each);
  };
  for (const change of changes) {
    if (change.do === 'add') {
      const line = { text: change.text, added: homes.length + 1 };
      put(change.after, line, [line]);
    }
    if (change.do === 'remove') take(rowOf(change.line));
    if (change.do !== 'move' || change.after === change.line) continue;
    const row = rowOf(change.line);
    const moved = take(row).map((line, index) => (index === 0 ? { ...line, hasMoved: true } : line));
    put(change.after, row.line, moved);
  }
  return { title: newTitle ?? title, lines: [...first, ...rows.flatMap(({ own, added }) => [...own, ...added])] };
}
