import { findAgain } from '#common/utils/differences.ts';
import { isSame } from '../values.ts';

type List = readonly unknown[];

/** Something that stands in a changed list and did not stand there before. */
interface Fresh {
  readonly item: unknown;
  /** The old index of an item that was moved. */
  readonly from?: number;
}

/** What has become of each item of a list, and what is new before it; the last entry has what is new at the end. */
interface Fate {
  readonly fresh: Fresh[];
  /** Nothing when the item is gone. */
  readonly now?: { readonly item: unknown; readonly isMoved: boolean; readonly isChanged: boolean };
}

/**
 * `theirs` with what was changed from `base` to `mine`, for lists whose items have no ids. `merge` does the same for one item. What one
 * moves and the other changes is both, and a row in which somebody else has written is not deleted.
 */
export function mergeLists(
  base: List,
  mine: List,
  theirs: List,
  merge: (base: unknown, mine: unknown, theirs: unknown) => unknown,
): unknown[] {
  const [own, others] = [fatesOf(base, mine), fatesOf(base, theirs)];
  const merged = (index: number): unknown[] => {
    const [one, other] = [own[index]?.now, others[index]?.now];
    if (one && other) return [merge(base[index], one.item, other.item)];
    return !one && other?.isChanged && Array.isArray(other.item) ? [other.item] : [];
  };
  return own.flatMap(({ fresh, now }, index) => {
    const { fresh: otherFresh = [], now: otherNow } = others[index] ?? {};
    return [
      ...fresh.flatMap(({ item, from }) => (from === undefined ? [item] : merged(from))),
      ...otherFresh.flatMap(({ item, from }) => (from === undefined ? [item] : own[from]?.now?.isMoved ? [] : merged(from))),
      ...(now?.isMoved || otherNow?.isMoved ? [] : merged(index)),
    ];
  });
}

function fatesOf(base: List, changed: List): Fate[] {
  const found = findAgain(base, changed);
  const origins = new Map(found.flatMap((each, index) => (each ? [[each.place, index] as const] : [])));
  const fates = found.map((each, index): Fate => {
    if (!each) return { fresh: [] };
    const item = changed[each.place];
    return { fresh: [], now: { item, isMoved: each.isMoved, isChanged: !isSame(item, base[index]) } };
  });
  fates.push({ fresh: [] });
  let fresh: Fresh[] = [];
  for (const [place, item] of changed.entries()) {
    const origin = origins.get(place);
    if (origin === undefined) fresh.push({ item });
    else if (found[origin]?.isMoved) fresh.push({ item, from: origin });
    else {
      fates[origin]?.fresh.push(...fresh);
      fresh = [];
    }
  }
  fates.at(-1)?.fresh.push(...fresh);
  return fates;
}
