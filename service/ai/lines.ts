import type { LineChanges } from '#contract/ai/changes.ts';
import type { Line, Lines } from './writer.ts';

/** As the model reads them, or only those that are `shown`. */
export function numbered({ title, lines }: Lines, shown?: ReadonlySet<Line>): string {
  const ids = idsOf(lines);
  const told = lines.flatMap((line, index) => (!shown || shown.has(line) ? `${ids[index]} ${line.text}` : []));
  return [`Title: ${title}`, ...told].join('\n');
}

/** Headings are counted apart, so that the first card has the number 1. */
function idsOf(lines: readonly Line[]): number[] {
  const items = lines.filter((line) => !isHeading(line)).length;
  const [next, headings] = [{ id: 1 }, { id: [101, 501].find((first) => items < first - 1) ?? 5001 }];
  return lines.map((line) => (isHeading(line) ? headings : next).id++);
}

/** By the numbers that a model reads. */
export function linesById(lines: readonly Line[]): ReadonlyMap<number, Line> {
  const ids = idsOf(lines);
  return new Map(lines.map((line, index) => [ids[index] ?? 0, line]));
}

export const isHeading = ({ text }: Pick<Line, 'text'>) => text.startsWith('# ');

/** "> > Tickets" stands two levels below the root of a tree. */
export const marksIn = (text: string): number => /^[>\s]*/.exec(text)?.[0].replaceAll(/\s/g, '').length ?? 0;

const levelOf = (line: Line) => line.level ?? (isHeading(line) ? 0 : 1);

/**
 * The lines after a model's changes, which all speak of the old numbers. One that names no line does nothing. What stands beneath a
 * heading or below a line of a tree goes with it, unless the model says something else of it.
 */
export function changeLines({ title, lines }: Lines, { title: newTitle, changes: given }: LineChanges): Lines {
  const first: Line[] = [];
  const ids = idsOf(lines);
  const changes = given.map((change) => colourMeant(lines, ids, change));
  const named = new Set(changes.map((change) => change.do !== 'add' && change.do !== 'shift' && change.id));
  const rows = shiftLines(lines, ids, changes).map((line, index) => ({ line, id: ids[index], own: [line], added: [] as Line[] }));
  const take = (row: (typeof rows)[number]) => {
    const taken = [row];
    let left = Number.POSITIVE_INFINITY;
    for (const each of rows.slice(rows.indexOf(row) + 1)) {
      const level = levelOf(each.line);
      if (level <= levelOf(row.line)) break;
      if (level <= left) left = named.has(each.id ?? 0) ? level : Number.POSITIVE_INFINITY;
      if (left === Number.POSITIVE_INFINITY) taken.push(each);
    }
    return taken.flatMap(({ own }) => own.splice(0));
  };
  const [top] = rows;
  let begun: { readonly after: number; readonly level: number; readonly place: Line[] } | undefined;
  /** A heading stands behind what is beneath the one before it, or it would take that over; what is added with it follows. */
  const ends = new Map<number, (typeof rows)[number] | undefined>();
  const endOf = (row: (typeof rows)[number]) => {
    const next = rows.findIndex((each, index) => index > rows.indexOf(row) && isHeading(each.line));
    return rows.at(next < 0 ? -1 : next - 1);
  };
  for (const change of changes) {
    const row = 'id' in change && rows.find(({ id }) => id === change.id);
    // Behind the last line where there is none of that number.
    const target = 'after' in change && change.after > 0 && (rows.find(({ id }) => id === change.after) ?? rows.at(-1));
    const isNewHeading = change.do === 'add' && isHeading(change);
    if (target && isNewHeading) ends.set(change.after, endOf(target));
    const hasHeading = isNewHeading || (change.do === 'move' && row && isHeading(row.line));
    const before = target && (hasHeading ? endOf(target) : change.do === 'add' ? (ends.get(change.after) ?? target) : target);
    // At the top, beneath the first heading or the root: an item before it would belong to none.
    const placeOf = (line: Line) => (before ? before.added : top && levelOf(top.line) === 0 && levelOf(line) > 0 ? top.added : first);
    if (change.do === 'add') {
      // What stands below a new line of a tree follows it: a small model counts the new one too.
      const level = marksIn(change.text);
      const counted = (begun?.after ?? 0) + (begun?.place.length ?? 0);
      const goesOn = begun && level > begun.level && change.after > begun.after && change.after <= counted;
      begun = goesOn && begun ? begun : { after: change.after, level, place: placeOf(change) };
      begun.place.push({ text: change.text });
    }
    if (!row || change.do === 'shift') continue;
    if (change.do === 'write') row.own.splice(0, 1, ...row.own.map((line) => ({ ...line, text: change.text })));
    else if (change.do === 'remove') take(row);
    else if (before !== row) placeOf(row.line).push(...take(row).map((line, index) => (index === 0 ? { ...line, hasMoved: true } : line)));
  }
  return { title: newTitle ?? title, lines: [...first, ...rows.flatMap(({ own, added }) => [...own, ...added])] };
}

const colourMark = /^(\w+ colour: (?=#)|Colours: )/i;

/** "Accent colour: #1f2933" is about what has that colour, whichever line it is given for. */
export const isColour = (text: string): boolean => colourMark.test(text);

/** A colour stands behind its name: a small model says that right, and the number of the line wrong. */
function colourMeant(lines: readonly Line[], ids: readonly number[], change: LineChanges['changes'][number]): typeof change {
  const [name] = change.do === 'write' || change.do === 'add' ? (colourMark.exec(change.text) ?? []) : [];
  const id = ids[lines.findIndex(({ text }) => name && text.startsWith(name))];
  return id && 'text' in change ? { do: 'write', id, text: change.text } : change;
}

/** What is said of a line itself comes before what is said of its heading, and that before what is said of all. */
function shiftLines(lines: readonly Line[], ids: readonly number[], changes: LineChanges['changes']): Line[] {
  const shifts = new Map(changes.flatMap((change) => (change.do === 'shift' ? [[change.id, change.days]] : [])));
  let heading = 0;
  return lines.map((line, index) => {
    const id = ids[index] ?? 0;
    if (isHeading(line)) heading = id;
    const days = shifts.get(id) ?? shifts.get(heading) ?? shifts.get(0);
    return days ? { ...line, text: shiftTime(line.text, days) } : line;
  });
}

function shiftTime(line: string, days: number): string {
  const { text, time } = splitTime(line);
  const shifted = (date: string) => {
    const moment = Date.parse(date);
    return Number.isNaN(moment) ? date : new Date(moment + days * 86_400_000).toISOString().slice(0, 10);
  };
  return withTime(text, time.replaceAll(/\d{4}-\d{2}-\d{2}/g, shifted));
}

/** A line whose time stands behind it, as in "Order desks (2027-04-15)". */
export const withTime = (text: string, time: string | undefined): string => (time ? `${text} (${time})` : text);

/** The text and the time of such a line; brackets with anything else belong to the text. */
export function splitTime(line: string): { text: string; time: string } {
  const [, text = line, time = ''] = /^(.*\S)\s*\((?:due |until )?(\d{4}[\d\s:–to-]*)\)$/.exec(line) ?? [];
  return { text: text.trim(), time };
}

/** The day on this machine, like 2027-03-14. */
export const dayOf = (date: Date): string => date.toLocaleDateString('sv').padStart(10, '0');
