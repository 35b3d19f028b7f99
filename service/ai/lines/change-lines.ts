import type { LineChange } from '#contract/ai/changes.ts';
import type { ContentLine, ContentLines } from '../writer.ts';
import { isHeading, marksIn, WrongForm } from './lines.ts';

/** A line while the changes are carried out. */
interface Row {
  line: ContentLine;
  /** How deep it stands, as it is written now. */
  level: number;
  /** How deep it stood: that tells what lies below it. */
  readonly stood: number;
  /** It is removed, and still marks its place. */
  isGone?: true;
  /** The line behind which this answer has put it, and the last one beneath that, which a heading follows. */
  behind?: Row;
  end?: Row | undefined;
}

/**
 * The lines after a model's changes, one after the other. All speak of the numbers of before: a line goes behind the one that is named,
 * wherever that stands by then, and several behind the same one stand in the order in which they are told. What stands beneath a heading or
 * below a line of a tree goes with it, unless a change names it by itself.
 */
export function changeLines(
  { title, lines, isText = false }: ContentLines,
  changes: readonly LineChange[],
  newTitle?: string | null,
): ContentLines {
  // What is nested begins with a line that says its level.
  const isNested = !isText && lines[0]?.level === 0;
  const known = lines.map((line): Row => {
    const level = isText ? 1 : (line.level ?? (isNested ? marksIn(line.text) : isHeading(line) ? 0 : 1));
    return { line, level, stood: level };
  });
  const top: Row = { line: { text: '' }, level: -1, stood: -1, isGone: true };
  const rows = [top, ...known];
  const added: Row[] = [];
  const knownAt = (number: number) => {
    const row = known[number - 1];
    if (!row) throw new WrongForm(`There is no line ${number}.`);
    return row;
  };
  const rowAt = (after: number | string) => {
    if (typeof after === 'number') return after === 0 ? top : knownAt(after);
    const row = added[Number(after) - 1];
    if (!row) throw new WrongForm(`The line ${after} has to be added before something stands behind it.`);
    return row;
  };
  /** The line and all that lies below it. */
  const treeOf = (row: Row) => {
    const at = rows.indexOf(row);
    let end = at + 1;
    for (let next = end; next < rows.length; next++) {
      const { isGone, level } = rows[next] as Row;
      if (isGone) continue;
      if (level <= row.stood) break;
      end = next + 1;
    }
    return rows.slice(at, end);
  };
  const put = (after: number | string, own: readonly Row[]) => {
    const [row] = own as [Row];
    const [named, first] = [rowAt(after), rows.find(({ isGone }) => !isGone)];
    // At the top, beneath the first heading or the root: an item before it would belong to none.
    const anchor = named === top && first?.level === 0 && row.level > 0 ? first : named;
    // What is added together with a heading stands beneath that, also where the heading itself had to go further down.
    const heading = added.findLast((each) => each !== row && each.behind === anchor && each.end && !isNested && each.level < row.level);
    const start = heading && row.line.added ? heading : anchor;
    const passed = new Set([start]);
    let [end, isFurther] = [rows.indexOf(start) + 1, false];
    for (let at = end; at < rows.length; at++) {
      const next = rows[at] as Row;
      if (next.isGone) continue;
      const isBelow = next.level > row.level;
      const isTold = next.behind && passed.has(next.behind) && (!isNested || next.level >= row.level);
      const isAtEnd = next.end && passed.has(next.end) && next.level >= row.level;
      if (!isBelow && !isTold && !isAtEnd) break;
      isFurther ||= !isBelow;
      passed.add(next);
      end = at + 1;
    }
    row.behind = anchor;
    row.end = isFurther || rows[end - 1] === start ? undefined : rows[end - 1];
    rows.splice(end, 0, ...own);
  };

  for (const change of changes) {
    if (change.do !== 'write') continue;
    const row = knownAt(change.line);
    const marks = isNested ? marksIn(change.text) : 0;
    if (marks > 0) row.level = row.stood + marks - marksIn(row.line.text);
    row.line = { ...row.line, text: change.text };
  }
  const named = new Set(changes.flatMap((change) => ('line' in change ? knownAt(change.line) : [])));
  for (const change of changes) {
    if (change.do === 'add') {
      const { text, after } = change;
      // Without marks it stands beside the one that it names, and at the top it is the new root.
      const beside = isNested ? marksIn(text) || (after === 0 ? 0 : Math.max(1, rowAt(after).level)) : Number(isText || !isHeading(change));
      const row: Row = { line: { text, added: added.length + 1, ...(isNested && { level: beside }) }, level: beside, stood: beside };
      put(after, [row]);
      added.push(row);
    }
    if (change.do === 'remove') {
      const row = knownAt(change.line);
      // With what is named by itself stays all that lies below it.
      const staying = new Set(treeOf(row).flatMap((each) => (each !== row && (named.has(each) || each.line.added) ? treeOf(each) : [])));
      for (const each of treeOf(row)) if (!staying.has(each)) each.isGone = true;
    }
    if (change.do !== 'move') continue;
    const row = knownAt(change.line);
    const own = treeOf(row);
    if (own.includes(rowAt(change.after))) continue;
    rows.splice(rows.indexOf(row), own.length);
    row.line = { ...row.line, hasMoved: true };
    put(change.after, own);
  }
  return { title: newTitle ?? title, lines: rows.flatMap(({ line, isGone }) => (isGone ? [] : line)) };
}
