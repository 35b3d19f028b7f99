import type { Change } from './changes.ts';

/** A long text in which little has changed is neither kept nor sent for each letter. Nothing where the patch alone is not enough. */
export function withoutWhole(change: Change): Change | undefined {
  if (change.type !== 'propSingle' || !change.patchSuffices || change.patch === undefined) return undefined;
  const { propValue: _whole, ...short } = change;
  return short;
}
