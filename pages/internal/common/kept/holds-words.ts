/**
 * Whether a text has all these words in their order, whatever has become of what lies between them: texts are stored escaped, as markup
 * or within a larger one.
 */
export const holdsWords = (text: string, words: string): boolean => timesHeld(text, runsOf(words), 1) === 1;

/** How far behind one of many words the next one mostly stands. */
const nearby = 2000;

/** So many words are looked for one by one before all are looked for at once. */
const few = 20;

/**
 * Those of many words that a long text holds, such as the cells of a column. They mostly stand there in their order, so each is looked for near
 * the one before first.
 */
export function heldIn(text: string, all: readonly string[]): ReadonlySet<string> {
  const runsOfAll = new Map(all.map((words) => [words, runsOf(words)]));
  let [last, tries] = [0, 0];
  let firsts: ReadonlyMap<string, number> | undefined;
  const holds = ([, runs]: readonly [string, Runs]) => {
    const near = last + runs.reduce(endsIn(text.slice(last, last + nearby)), 0);
    if (near === Number.POSITIVE_INFINITY && ++tries > few) firsts ??= firstPlaces(text, new Set([...runsOfAll.values()].flat(2)));
    const end = near < Number.POSITIVE_INFINITY ? near : runs.reduce(endsIn(text, firsts), 0);
    if (end === Number.POSITIVE_INFINITY) return false;
    last = end;
    return true;
  };
  return new Set([...runsOfAll].filter(holds).map(([words]) => words));
}

/** The words that begin with the same letters. */
class Branch {
  whole: string | undefined;
  readonly next = new Map<number, Branch>();
}

/** Where each of many words first stands in a text, which is gone through once for all of them; infinity for those that do not. */
function firstPlaces(text: string, all: Iterable<string>): ReadonlyMap<string, number> {
  const places = new Map<string, number>();
  const root = new Branch();
  for (const word of all) {
    places.set(word, Number.POSITIVE_INFINITY);
    let branch = root;
    for (let index = 0; index < word.length; index++) {
      const known = branch.next.get(word.charCodeAt(index)) ?? new Branch();
      branch.next.set(word.charCodeAt(index), known);
      branch = known;
    }
    branch.whole = word;
  }
  for (let start = 0; start < text.length; start++) {
    let branch = root.next.get(text.charCodeAt(start));
    for (let at = start + 1; branch; at++) {
      const { whole } = branch;
      if (whole !== undefined && places.get(whole) === Number.POSITIVE_INFINITY) places.set(whole, start);
      branch = branch.next.get(text.charCodeAt(at));
    }
  }
  return places;
}

/**
 * Whether a text has these words once more than before. They may stand there already, as "Yes" in the cells of a table, or be a part of an
 * id.
 */
export function hasGained(now: string, before: string, words: string): boolean {
  const runs = runsOf(words);
  const isMore = (now: string, before: string) => {
    const times = timesHeld(before, runs);
    return timesHeld(now, runs, times + 1) > times;
  };
  if (isMore(now, before)) return true;
  // The last word, of which only a half was stored before, may stand somewhere behind.
  const shorter = Math.min(now.length, before.length);
  let same = 0;
  while (same < shorter && now.charCodeAt(now.length - 1 - same) === before.charCodeAt(before.length - 1 - same)) same++;
  return isMore(now.slice(0, now.length - same), before.slice(0, before.length - same));
}

type Runs = readonly (readonly string[])[];

/** The words one by one, each in the forms that it may be stored in: letters with signs, and those of most languages, are escaped themselves. */
function runsOf(words: string): Runs {
  if (words.trim() === '') return [];
  const runs = words.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [words.trim()];
  return runs.map((run) => (/^[a-z\d]+$/i.test(run) ? [run] : [run, encodeURIComponent(run.toWellFormed())]));
}

/** How often it has them, one after the other. Looks for no more than `most`. */
function timesHeld(text: string, runs: Runs, most = Number.POSITIVE_INFINITY): number {
  if (runs.length === 0) return 1;
  const next = endsIn(text);
  let at = 0;
  for (let times = 0; times < most; times++) {
    at = runs.reduce(next, at);
    if (at === Number.POSITIVE_INFINITY) return times;
  }
  return most;
}

/**
 * Answers where a word ends that stands behind a place of the text; infinity where there is none. The places may only go on. `firsts` are
 * those where words first stand, as far as they are known.
 */
function endsIn(text: string, firsts?: ReadonlyMap<string, number>): (at: number, run: readonly string[]) => number {
  // A letter may stand in a long text ten thousand times, and its other form only at the end.
  const places = new Map<string, number>();
  const endOf = (form: string, at: number): number => {
    let start = places.get(form) ?? firsts?.get(form) ?? -1;
    if (start < at) {
      const next = text.indexOf(form, at);
      start = next < 0 ? Number.POSITIVE_INFINITY : next;
      places.set(form, start);
    }
    return start + form.length;
  };
  return (at, run) =>
    at === Number.POSITIVE_INFINITY ? at : run.reduce((first, form) => Math.min(first, endOf(form, at)), Number.POSITIVE_INFINITY);
}
