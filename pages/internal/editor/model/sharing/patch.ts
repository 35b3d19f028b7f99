import { mergePlainWords, mergeWords } from '#common/utils/merge-words.ts';
import { isQuantity, parseNumber } from '#contract/numbers.ts';
import { isRecord } from '#contract/plain-data.ts';
import { isSame } from '../values.ts';
import { mergeLists } from './merge-lists.ts';
import { placeItems } from './place-items.ts';
import { type Back, goBack, isKeyOfWords, sameAround, wayBack } from './way-back.ts';

/** What an item of a list is known by: its `id`, or for a list within the list, such as a row of cells, any id in it. */
export type Names = readonly string[];

/** A new item, with its `value`, or one that has moved. `index` counts when the item before it is gone. */
export type Placed = { readonly names: Names; readonly after: Names; readonly index: number; readonly value?: unknown };

interface ListPatch {
  readonly removed: readonly Names[];
  readonly changed: readonly (readonly [Names, Patch])[];
  readonly placed: readonly Placed[];
  /** The list did not exist yet; somebody else may begin it at the same time. */
  readonly isNew?: boolean;
}

/**
 * A new value. With the way back to the old one, words and lists in which others have written meanwhile are merged. An undo `yields`: it
 * brings back no words in whose place others have written. With what it `was`, a value takes the place of nothing else.
 */
type NewValue = {
  readonly set: unknown;
  readonly back?: Back;
  readonly key?: string;
  readonly yields?: boolean;
  /** Null where nothing stood there. */
  readonly was?: string | number | null;
};

/** An undo takes away what stood under `key`, as far as others have not written in it since. */
type TakenBack = { readonly gone: unknown; readonly key: string; readonly sets: readonly string[] };

/** A change to a JSON value by one person. It can also be applied to a value in which others have changed something else meanwhile. */
export type Patch = NewValue | TakenBack | { readonly keys: readonly (readonly [string, Patch | null])[] } | ListPatch;

/** What a patch has as the key of the text of a cell, which holds one value. */
const ofCell = 'cell';

/** What two values hold where they differ. */
export type Difference = readonly [before: object, after: object];

/** With the patches of an undo apart. */
const written = new WeakMap<Difference, Map<boolean, string | undefined>>();

/** The last text that was made of a patch of a difference, with what its kind tells beside it. */
const toldWith = new WeakMap<Difference, string>();

export function noteTold(difference: Difference, text: string): string {
  toldWith.set(difference, text);
  return text;
}

/** Whether this text was made of the difference: an undo need not compare a long one by what it says. */
export const wasTold = (difference: Difference, text: string): boolean => toldWith.get(difference) === text;

/** The patch of a difference as it is sent; nothing where both are the same. Several ask for a long one in the same moment. */
export function writePatch(difference: Difference, sets?: readonly string[], isUndo = false): string | undefined {
  const known = written.get(difference) ?? new Map<boolean, string | undefined>();
  if (!known.has(isUndo)) known.set(isUndo, JSON.stringify(patchBetween(...difference, sets, '', isUndo)));
  written.set(difference, known);
  return known.get(isUndo);
}

/**
 * Objects are compared by key and lists by the ids of their items; any other list, such as one of cells, item by item. Under one of
 * the keys `sets` an item without an id is known by all that it holds, and a list may be missing at first. Nothing when the two are
 * the same.
 */
export function patchBetween(before: unknown, after: unknown, sets: readonly string[] = [], key = '', isUndo = false): Patch | undefined {
  if (before === after) return undefined;
  if (isRecord(before) && isRecord(after)) return patchOfRecords(before, after, sets, isUndo);
  const isNamed = (list: unknown): list is unknown[] => Array.isArray(list) && hasNames(list, sets.includes(key));
  if (isNamed(before) && isNamed(after)) return patchOfLists(before, after, sets, isUndo);
  const first = before === undefined && sets.includes(key) && isNamed(after) && patchOfLists([], after, sets);
  if (first) return { ...first, isNew: true };
  if (isSame(before, after)) return undefined;
  // Two may begin a text at the same time.
  const back = wayBack(before === undefined && typeof after === 'string' ? '' : before, after, key);
  if (back) return { set: after, back, key, ...(isUndo && { yields: true }) };
  const isOne = isPlain(before) || (before === undefined && isPlain(after));
  // Whoever empties a cell does not mean what others have written in it meanwhile.
  const leavesOthers = isUndo || after === '' || isSameFigure(before, after);
  return isOne && leavesOthers ? { set: after, was: before ?? null } : { set: after };
}

/** A new value, which shares all that the patch leaves alone. A change within something that is gone is lost with it. */
export function applyPatch(value: unknown, patch: Patch): unknown {
  if ('set' in patch) return afterNew(value, patch);
  if ('gone' in patch) return isReplaced(value, patch) ? value : writtenSince(value, patch);
  if (!('keys' in patch)) {
    const list = value ?? (patch.isNew ? [] : value);
    return Array.isArray(list) ? applyToList(list, patch) : list;
  }
  if (!isRecord(value)) return value;
  const entries = new Map(Object.entries(value));
  for (const [key, inner] of patch.keys) {
    const next = inner ? applyPatch(entries.get(key), inner) : undefined;
    if (next === undefined) entries.delete(key);
    else entries.set(key, next);
  }
  return Object.fromEntries(entries);
}

/** A cell that gets another format holds the number that stood there as text: nobody has written another one. */
const isSameFigure = (before: unknown, after: unknown) =>
  typeof before !== typeof after && isPlain(before) && isPlain(after) && parseNumber(String(before)) === parseNumber(String(after));

const isPlain = (value: unknown): value is string | number => typeof value === 'string' || typeof value === 'number';

function afterNew(value: unknown, { set, back, key = '', yields, was }: NewValue): unknown {
  if (was !== undefined && isPlain(value) && value !== was) return value;
  // Under these keys stand code and other sources, and the texts of cells.
  const merge = key === 'content' || key === ofCell ? mergePlainWords : mergeWords;
  if (back && typeof set === 'string' && typeof value === 'string') {
    const base = goBack(set, back);
    const isOneOnly =
      value !== base && (areNumbers(set, value) || (key === ofCell && (isOneNew(base, set, value) || [set, value].every(isQuantity))));
    if (isOneOnly) return yields ? value : set;
    return merge(base, set, value, yields);
  }
  if (!back || !Array.isArray(set) || !Array.isArray(value)) return set;
  const mergeItem = (base: unknown, mine: unknown, theirs: unknown) => {
    const patch = patchBetween(base, mine, [], key, yields);
    return patch ? applyPatch(theirs, patch) : theirs;
  };
  return mergeLists(goBack(set, back), set, value, mergeItem);
}

/** Two numbers side by side would be none. */
const areNumbers = (...texts: readonly string[]) => texts.every((text) => parseNumber(text) !== undefined);

/** Whether one of two has given a cell a value of its own, such as a name or a day, and has not gone on in what stood there. */
function isOneNew(base: string, ...texts: readonly string[]): boolean {
  const old = new Set(base.split(/\s+/).filter(Boolean));
  return texts.every((text) => text.trim() !== '') && texts.some((text) => !text.split(/\s+/).some((word) => old.has(word)));
}

/** Somebody else has put another value in its place, such as a number in a cell. */
const isReplaced = (value: unknown, { gone, key }: TakenBack) => isPlain(value) && isPlain(gone) && value !== gone && !isKeyOfWords(key);

/** A record in which others have written stays whole, since it may need its other fields. */
function writtenSince(value: unknown, { gone, key, sets }: TakenBack): unknown {
  if (isSame(value, gone)) return undefined;
  if (isRecord(value)) {
    const before = new Map(Object.entries(isRecord(gone) ? gone : {}));
    const written = Object.entries(value).flatMap(([key, inner]) => {
      const left = writtenSince(inner, { gone: before.get(key), key, sets });
      return left === undefined ? [] : [[key, left]];
    });
    return written.length > 0 ? { ...value, ...Object.fromEntries(written) } : undefined;
  }
  const nothing = typeof value === 'string' ? '' : [];
  const isNamed = Array.isArray(value) && hasNames(value, sets.includes(key));
  const areWords = (typeof value === 'string' || Array.isArray(value)) && isKeyOfWords(key);
  if (!isNamed && !areWords) return undefined;
  const patch = patchBetween(gone ?? nothing, nothing, sets, key);
  const left = patch ? applyPatch(value, patch) : value;
  return isSame(left, nothing) ? undefined : left;
}

function patchOfRecords(before: object, after: object, sets: readonly string[], isUndo: boolean): Patch | undefined {
  const [old, now] = [before, after] as readonly [Record<string, unknown>, Record<string, unknown>];
  const keys: [string, Patch | null][] = [];
  for (const key of Object.keys(old)) {
    if (Object.hasOwn(now, key)) continue;
    const { [key]: gone } = old;
    // An item goes as a whole, as it does from a list.
    keys.push([key, isUndo && idOf(gone).length === 0 ? { gone, key, sets } : null]);
  }
  const names = Object.keys(now);
  // In a record of its own, a text stands for all that a cell holds.
  const isCell = names.length === 1 && names[0] === 'content';
  for (const key of names) {
    const patch = patchBetween(Object.hasOwn(old, key) ? old[key] : undefined, now[key], sets, isCell ? ofCell : key, isUndo);
    if (patch) keys.push([key, patch]);
  }
  return keys.length > 0 ? { keys } : undefined;
}

function patchOfLists(before: readonly unknown[], after: readonly unknown[], sets: readonly string[], isUndo = false): Patch | undefined {
  // Of thousands of items, nearly all before and behind a change are the same.
  const [start, end] = sameAround(before, after);
  const middle = after.slice(start, after.length - end);
  const find = finderIn(before);
  const origins = middle.map((item) => find(namesOf(item)));
  const found = origins.filter((origin) => origin >= 0);
  const kept = new Set(found);
  const isOutside = (origin: number) => origin < start || origin >= before.length - end;
  const isSplit = kept.size < found.length || found.some(isOutside);
  if (isSplit) return { set: after };
  const unmoved = longestRising([...kept]);
  const changed: [Names, Patch][] = [];
  const placed: Placed[] = [];
  for (const [place, origin] of origins.entries()) {
    const index = start + place;
    const value = after[index];
    const isChanged = origin >= 0 && !isSame(before[origin], value);
    const patch = isChanged && patchBetween(before[origin], value, sets, '', isUndo);
    if (patch) changed.push([namesOf(before[origin]), patch]);
    if (!unmoved.has(origin)) placed.push({ names: namesOf(value), after: namesOf(after[index - 1]), index, ...(origin < 0 && { value }) });
  }
  const removed = before.slice(start, before.length - end).filter((_, place) => !kept.has(start + place));
  const names = removed.map(namesOf);
  return names.length + changed.length + placed.length > 0 ? { removed: names, changed, placed } : undefined;
}

function applyToList(list: readonly unknown[], { removed, changed, placed }: ListPatch): unknown[] {
  const find = finderIn(list);
  const gone = new Set(removed.map(find));
  const patches = new Map(changed.map(([names, patch]) => [find(names), patch]));
  const next = list.flatMap((item, index) => {
    const patch = patches.get(index);
    return gone.has(index) ? [] : [patch ? applyPatch(item, patch) : item];
  });
  return placeItems(next, placed, namesOf);
}

function namesOf(item: unknown): Names {
  if (typeof item === 'string') return [item];
  if (Array.isArray(item)) return item.flatMap(idOf);
  return isRecord(item) && !('id' in item) ? [JSON.stringify(item)] : idOf(item);
}

function idOf(item: unknown): string[] {
  const id = isRecord(item) && 'id' in item ? item.id : undefined;
  return typeof id === 'string' || typeof id === 'number' ? [String(id)] : [];
}

/** Whether every item can be told from the others. */
function hasNames(list: readonly unknown[], isSet: boolean): boolean {
  const firsts = new Set<string | undefined>();
  for (const item of list) firsts.add((isSet && !Array.isArray(item) ? namesOf(item) : idOf(Array.isArray(item) ? item[0] : item))[0]);
  return firsts.size === list.length && !firsts.has(undefined);
}

/** Finds the position of an item by its names; -1 when it is not there. */
function finderIn(list: readonly unknown[]): (names: Names) => number {
  let positions: Map<string, number> | undefined;
  return (names) => {
    // Mostly the first name of a row is enough, which spares reading all its cells.
    positions ??= new Map(list.map((item, index) => [namesOf(Array.isArray(item) ? item.slice(0, 1) : item)[0] ?? '', index]));
    const known = names.map((name) => positions?.get(name)).find((index) => index !== undefined);
    return known ?? list.findIndex((item) => Array.isArray(item) && namesOf(item).some((name) => names.includes(name)));
  };
}

/** The most numbers that stand in rising order: these items have stayed, and the others were moved. */
function longestRising(numbers: readonly number[]): Set<number> {
  type Run = { readonly last: number; readonly before: Run | undefined };
  const runs: Run[] = [];
  for (const last of numbers) {
    const length = runs.findLastIndex((run) => run.last < last) + 1;
    runs[length] = { last, before: runs[length - 1] };
  }
  const rising = new Set<number>();
  for (let run = runs.at(-1); run; run = run.before) rising.add(run.last);
  return rising;
}
