import { differences } from '../../../common/utils/differences.ts';

type List = readonly unknown[];

/** What has become of each item of a list, and what is new before it; the last entry has what is new at the end. */
interface Fate {
  readonly fresh: List;
  /** Nothing when the item is gone. */
  readonly now?: { readonly item: unknown };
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
  const fates = base.map((item): { fresh: unknown[]; now?: Fate['now'] } => ({ fresh: [], now: { item } }));
  fates.push({ fresh: [] });
  const [old, now] = [base, changed].map((list) => list.map((item) => JSON.stringify(item) ?? '')) as [string[], string[]];
  for (const { start, end, from, to } of differences(old, now)) {
    const [count, size] = [end - start, to - from];
    // As many as before are the same items with other values.
    for (let offset = 0; offset < count; offset++) {
      const fate = fates[start + offset] as (typeof fates)[number];
      fate.now = offset < size ? { item: changed[from + offset] } : undefined;
    }
    fates[start + count]?.fresh.push(...changed.slice(from + Math.min(count, size), from + size));
  }
  return fates;
}
