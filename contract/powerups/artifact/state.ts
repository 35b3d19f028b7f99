/** What the people who use an application share, by keys. */
export type SharedState = Readonly<Record<string, unknown>>;

/**
 * Marks one write of a key, or its deletion: how many writes came before it, who wrote, and 1 for a live one, which is no undo step. All
 * windows put them in one order, so they agree on each key whatever came first.
 */
export type Version = readonly [count: number, writer: string, isLive: 0 | 1];

export type StateVersions = Readonly<Record<string, Version>>;

/** A state with the version of each key; those of deleted keys stay, so that an older window cannot bring them back. */
export interface StateSnapshot {
  readonly state: SharedState;
  /** Older versions of this application keep none. */
  readonly stateVers?: StateVersions;
}

/** What is new: values, deleted keys, and the versions of both. */
export interface Delta {
  readonly p: SharedState;
  readonly v: StateVersions;
  readonly d: readonly string[];
}

/** Compares two versions of a key: below 0 when `one` is older. A missing version is older than any. */
export function compareStateVersions(one: Version | undefined, other: Version | undefined): number {
  if (!one || !other) return Number(Boolean(one)) - Number(Boolean(other));
  const [count, writer, isLive] = one;
  if (count !== other[0]) return count - other[0];
  if (writer !== other[1]) return writer < other[1] ? -1 : 1;
  return isLive - other[2];
}

/** Whether two values of a state are alike. */
export const isAlike = (one: unknown, other: unknown): boolean => one === other || JSON.stringify(one) === JSON.stringify(other);

/** The highest count that these versions have seen. */
export const lastCount = (...all: readonly (StateVersions | undefined)[]): number =>
  Math.max(0, ...all.flatMap((versions = {}) => Object.values(versions).map(([count]) => count)));

/** Merges two snapshots by taking the newer write of each key. Of equal ones `incoming` stands. */
export function mergeSnapshots(held: StateSnapshot, incoming: StateSnapshot): StateSnapshot {
  const [{ stateVers: own = {} }, { stateVers: theirs = {} }] = [held, incoming];
  const kept = new Set([...keysOf(held)].filter((key) => compareStateVersions(theirs[key], own[key]) < 0));
  const from = (key: string) => (kept.has(key) ? held : incoming);
  const keys = [...new Set([...keysOf(held), ...keysOf(incoming)])].sort();
  const state = keys.flatMap((key) => (Object.hasOwn(from(key).state, key) ? [[key, from(key).state[key]] as const] : []));
  const versions = keys.flatMap((key) => {
    const version = kept.has(key) ? own[key] : theirs[key];
    return version ? [[key, version] as const] : [];
  });
  return { state: Object.fromEntries(state), stateVers: Object.fromEntries(versions) };
}

/**
 * Takes back what a step has made of `before`, as new writes. What somebody has changed again since then stays: of several people, each
 * undoes their own.
 */
export function takeBack(present: StateSnapshot, before: SharedState, after: SharedState, writer: string): StateSnapshot {
  const count = lastCount(present.stateVers) + 1;
  const changed = [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    (key) => !isAlike(before[key], after[key]) && isAlike(present.state[key], after[key]),
  );
  const state = { ...present.state };
  for (const key of changed) {
    if (Object.hasOwn(before, key)) state[key] = before[key];
    else delete state[key];
  }
  const versions = changed.map((key): [string, Version] => [key, [count, writer, 0]]);
  return { state, stateVers: { ...present.stateVers, ...Object.fromEntries(versions) } };
}

const keysOf = ({ state, stateVers = {} }: StateSnapshot): Set<string> => new Set([...Object.keys(state), ...Object.keys(stateVers)]);
