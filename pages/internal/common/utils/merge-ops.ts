import { isRecord } from '#contract/plain-data.ts';
import { type Formats, joinOps, type Op } from '#contract/powerups/rich-text.ts';
import { type Difference, differences } from './differences.ts';
import { mergeTraced } from './merge-words.ts';
import { caretSigns } from './word-hunks.ts';

/**
 * `theirs` with what was changed from `base` to `mine`: words as in any text, and of each word, line and object what both have done to it.
 * A line that one has deleted and the other changed stays.
 */
export function mergeOps(base: readonly Op[], mine: readonly Op[], theirs: readonly Op[], yields = false): Op[] {
  const [old, own, other] = [base, mine, theirs].map(linesOf) as [string[], string[], string[]];
  const read = (lines: readonly string[]) => lines.flatMap((line): Op[] => JSON.parse(line));
  const merged = placesOf(old, own, other).flatMap(({ before, mine, theirs }) => {
    if (mine.join() === before.join()) return read(theirs);
    if (theirs.join() === before.join()) return read(mine);
    const isGone = mine.length === 0 || theirs.length === 0;
    if (isGone && !yields) return read([...mine, ...theirs].filter((line) => !before.includes(line.replace(carets, ''))));
    return byWords(before, mine, theirs).flatMap(({ before, mine, theirs }): Op[] => {
      if (mine.join() === before.join()) return read(theirs);
      if (theirs.join() === before.join()) return read(mine);
      return mergeLines(read(before), read(mine), read(theirs), yields);
    });
  });
  return joinOps(merged);
}

interface Place {
  readonly before: readonly string[];
  readonly mine: readonly string[];
  readonly theirs: readonly string[];
}

/** The longest stretch in which lines are looked for that have only grown. */
const mostLines = 100;

/** The fewest changes may keep a blank line, and have a long one beside it go and come that has only grown: then it is the blank one that has moved. */
function changedLines(base: readonly string[], changed: readonly string[]): Difference[] {
  const found: Difference[] = [];
  for (const next of differences(base, changed)) {
    const last = found.at(-1);
    const isNear = last && next.end - last.start + next.to - last.from < mostLines;
    const isBesideBlank = isNear && wordsIn(...base.slice(last.end, next.start)).length === 0;
    const grown = isBesideBlank ? grownLines(base, changed, { ...next, start: last.start, from: last.from }) : [];
    if (grown.some(({ start, from }) => start >= next.start !== from >= next.from)) found.splice(-1, 1, ...grown);
    else found.push(next);
  }
  return found;
}

/** A stretch in parts: each line with most of its words in a later one has become that. */
function grownLines(base: readonly string[], changed: readonly string[], { start, end, from, to }: Difference): Difference[] {
  const parts: Difference[] = [];
  const come = changed.slice(from, to).map((line) => new Set(wordsIn(line)));
  let [old, now] = [start, from];
  for (const [index, line] of base.slice(start, end).entries()) {
    const words = wordsIn(line);
    const place = come.findIndex((each, place) => from + place >= now && 2 * words.filter((word) => each.has(word)).length > words.length);
    if (place < 0) continue;
    parts.push({ start: old, end: start + index, from: now, to: from + place });
    [old, now] = [start + index + 1, from + place + 1];
    parts.push({ start: old - 1, end: old, from: now - 1, to: now });
  }
  return [...parts, { start: old, end, from: now, to }].filter((part) => part.end > part.start || part.to > part.from);
}

const wordsIn = (...lines: readonly string[]): string[] =>
  lines.flatMap((line) =>
    JSON.parse(line).flatMap(({ insert }: Op) =>
      typeof insert === 'string' ? (insert.replace(carets, '').match(/\S+/g) ?? []) : JSON.stringify(insert),
    ),
  );

/** The lines that stayed, and between them those that one or both have changed. */
function placesOf(base: readonly string[], mine: readonly string[], theirs: readonly string[]): Place[] {
  const [own, other] = [changedLines(base, mine), changedLines(base, theirs)];
  const places: Place[] = [];
  let [start, ownStart, otherStart] = [0, 0, 0];
  const take = (end: number, ownEnd: number, otherEnd: number) => {
    const place = { before: base.slice(start, end), mine: mine.slice(ownStart, ownEnd), theirs: theirs.slice(otherStart, otherEnd) };
    places.push(place);
    [start, ownStart, otherStart] = [end, ownEnd, otherEnd];
  };
  while (own.length > 0 || other.length > 0) {
    const first = Math.min(own[0]?.start ?? base.length, other[0]?.start ?? base.length);
    take(first, ownStart + first - start, otherStart + first - start);
    // Lines that one has added stand alone, also beside lines that the other has changed.
    const isAdded = own[0]?.end === first || other[0]?.end === first;
    let [end, ownShift, otherShift] = [isAdded ? first : first + 1, ownStart - first, otherStart - first];
    const next = (hunks: Difference[]) => (hunks[0] && (hunks[0].start < end || hunks[0].end === first) ? hunks.shift() : undefined);
    for (let [mine, theirs] = [next(own), next(other)]; mine || theirs; [mine, theirs] = [next(own), next(other)]) {
      end = Math.max(end, mine?.end ?? 0, theirs?.end ?? 0);
      if (mine) ownShift = mine.to - mine.end;
      if (theirs) otherShift = theirs.to - theirs.end;
    }
    take(end, end + ownShift, end + otherShift);
  }
  take(base.length, mine.length, theirs.length);
  return places;
}

/**
 * The places of a stretch in which every line has changed, as when one makes a long text bold: lines that still have the same words in all
 * three stand alone.
 */
function byWords(base: readonly string[], mine: readonly string[], theirs: readonly string[]): Place[] {
  const wordsOf = (line: string) => JSON.stringify(joinOps(JSON.parse(line).map(({ insert }: Op) => ({ insert }))));
  const [old, own, other] = [base, mine, theirs].map((lines) => lines.map(wordsOf)) as [string[], string[], string[]];
  const [left, ownLeft, otherLeft] = [[...base], [...mine], [...theirs]];
  return placesOf(old, own, other).flatMap((place) => {
    const [before, mine, theirs] = [
      left.splice(0, place.before.length),
      ownLeft.splice(0, place.mine.length),
      otherLeft.splice(0, place.theirs.length),
    ];
    const words = place.before.join();
    if (words !== place.mine.join() || words !== place.theirs.join()) return { before, mine, theirs };
    return before.map((line, index) => ({ before: [line], mine: mine.slice(index, index + 1), theirs: theirs.slice(index, index + 1) }));
  });
}

const carets = new RegExp(`[${caretSigns}]`, 'g');

/** Each as the JSON text of its operations, with the line feed. */
export function linesOf(ops: readonly Op[]): string[] {
  const lines: Op[][] = [[]];
  for (const { insert, attributes } of joinOps(ops)) {
    for (const part of typeof insert === 'string' ? (insert.match(/\n|[^\n]+/g) ?? []) : [insert]) {
      lines.at(-1)?.push({ insert: part, ...(attributes && { attributes }) });
      if (part === '\n') lines.push([]);
    }
  }
  return lines.filter((line) => line.length > 0).map((line) => JSON.stringify(line));
}

function mergeLines(base: readonly Op[], mine: readonly Op[], theirs: readonly Op[], yields: boolean): Op[] {
  const signs = new Map<string, string>();
  const [old, own, other] = [base, mine, theirs].map((ops) => lettersOf(ops, signs)) as [Letters, Letters, Letters];
  const { text, origins } = mergeTraced(old.text, own.text, other.text, yields);
  const merged: Op[] = [];
  /** Mostly the next letter has the same three. */
  let known: readonly [Letter | undefined, Letter, Letter, Letter] | undefined;
  const merge = (before: Letter | undefined, first: Letter, second: Letter) => {
    if (known?.[0] !== before || known?.[1] !== first || known[2] !== second)
      known = [before, first, second, mergeValue(before ?? {}, first, second, yields) as Letter];
    return known[3];
  };
  for (let place = 0; place < text.length; place++) {
    const before = old.all[origins.base[place] ?? -1];
    const first = own.all[origins.mine[place] ?? -1];
    const second = other.all[origins.theirs[place] ?? -1];
    const letter = first && second ? merge(before, first, second) : (first ?? second ?? before);
    // A space that parts the words of two.
    const last = merged.at(-1);
    const plain = last?.insert === '\n' || typeof last?.insert !== 'string' ? undefined : last;
    const { insert = text[place] as string, attributes } = letter ?? { attributes: plain?.attributes };
    if (last && typeof insert === 'string' && last.attributes === attributes && typeof last.insert === 'string') last.insert += insert;
    else merged.push({ insert, ...(attributes && { attributes }) });
  }
  return joinOps(merged);
}

/** A letter without an object of its own is the one that stands in the text. */
interface Letter {
  readonly insert?: Formats;
  readonly attributes?: Formats;
}

interface Letters {
  readonly text: string;
  readonly all: readonly Letter[];
}

/** Each object is one letter of the text: the same object the same letter. */
function lettersOf(ops: readonly Op[], signs: Map<string, string>): Letters {
  let text = '';
  const all: Letter[] = [];
  for (const { insert, attributes } of ops) {
    if (typeof insert === 'string') {
      const letter = { ...(attributes && { attributes }) };
      for (let index = 0; index < insert.length; index++) all.push(letter);
      text += insert;
    } else {
      all.push({ insert, ...(attributes && { attributes }) });
      text += signOf(insert, signs);
    }
  }
  return { text, all };
}

/** Letters that no language uses; the first ones stand for the caret. */
const firstSign = 0xe100;

function signOf(insert: Formats, signs: Map<string, string>): string {
  const [name = '', value] = Object.entries(insert)[0] ?? [];
  const { id, url } = Object(value);
  const known = `${name} ${id ?? url ?? (isRecord(value) ? '' : value)}`;
  const sign = signs.get(known) ?? String.fromCharCode(firstSign + (signs.size % 6000));
  signs.set(known, sign);
  return sign;
}

/** Records by their keys, lists by the ids of their items, texts of their own as texts. Of anything else that both have changed `mine` stays. */
function mergeValue(base: unknown, mine: unknown, theirs: unknown, yields: boolean, key = ''): unknown {
  const isSame = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other);
  if (isSame(mine, theirs) || isSame(theirs, base)) return mine;
  if (isSame(mine, base)) return theirs;
  if (key === 'ops' && Array.isArray(mine) && Array.isArray(theirs)) return mergeOps(Array.isArray(base) ? base : [], mine, theirs, yields);
  if (isRecord(mine) && isRecord(theirs)) {
    const old = isRecord(base) ? base : {};
    const names = new Set([...Object.keys(theirs), ...Object.keys(mine)]);
    const entries = [...names].map((name) => [name, mergeValue(old[name], mine[name], theirs[name], yields, name)] as const);
    return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
  }
  if (hasIds(mine) && hasIds(theirs)) return mergeItems(hasIds(base) ? base : [], mine, theirs, yields);
  return yields ? theirs : mine;
}

interface Item {
  readonly id: string;
}

const hasIds = (list: unknown): list is readonly Item[] => Array.isArray(list) && list.every((item) => typeof Object(item).id === 'string');

/** What one has added stands behind the item that it was put behind. */
function mergeItems(base: readonly Item[], mine: readonly Item[], theirs: readonly Item[], yields: boolean): Item[] {
  const find = (list: readonly Item[], id: string | undefined) => list.find((item) => item.id === id);
  const merged = theirs.flatMap((item) => {
    const [old, own] = [find(base, item.id), find(mine, item.id)];
    if (own) return [mergeValue(old, own, item, yields) as Item];
    return old ? [] : [item];
  });
  for (const [index, item] of mine.entries()) {
    if (find(base, item.id) || find(merged, item.id)) continue;
    const before = merged.findIndex(({ id }) => id === mine[index - 1]?.id);
    merged.splice(before + 1, 0, item);
  }
  return merged;
}
