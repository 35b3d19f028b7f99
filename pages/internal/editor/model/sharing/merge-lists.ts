import { differences, pairsBetween } from '../../../common/utils/differences.ts';

type List = readonly unknown[];

/** What has become of each item of a list, and what is new before it; the last entry has what is new at the end. */
interface Fate {
  readonly fresh: List;
  /** Nothing when the item is gone. */
  readonly now?: { readonly item: unknown };
}

interface Open extends Fate {
  readonly fresh: unknown[];
  now?: Fate['now'];
}

/** `theirs` with what was changed from `base` to `mine`, for lists whose items have no ids. `merge` does the same for one item. */
export function mergeLists(
  base: List,
  mine: List,
  theirs: List,
  merge: (base: unknown, mine: unknown, theirs: unknown) => unknown,
): unknown[] {
  const [own, other] = [fatesOf(base, mine), fatesOf(base, theirs)];
  return own.flatMap(({ fresh, now }, index) => {
    const { fresh: otherFresh = [], now: otherNow } = other[index] ?? {};
    return [...fresh, ...otherFresh, ...(now && otherNow ? [merge(base[index], now.item, otherNow.item)] : [])];
  });
}

function fatesOf(base: List, changed: List): Fate[] {
  const fates = base.map((item): Open => ({ fresh: [], now: { item } }));
  fates.push({ fresh: [] });
  const [old, now] = [base, changed].map((list) => list.map((item) => JSON.stringify(item) ?? '')) as [string[], string[]];
  for (const { start, end, from, to } of differences(old, now)) {
    for (let index = start; index < end; index++) (fates[index] as Open).now = undefined;
    let next = from;
    for (const [one, other] of pairsBetween(base.slice(start, end), changed.slice(from, to))) {
      const fate = fates[start + one] as Open;
      fate.now = { item: changed[from + other] };
      fate.fresh.push(...changed.slice(next, from + other));
      next = from + other + 1;
    }
    fates[end]?.fresh.push(...changed.slice(next, to));
  }
  return fates;
}
