/*
 * Merges two edits of a stored rich text: the ops by `mergeOps`, all else as a patch between the
 * `rest` parts, joined again by `withOps`.
 */
import { mergeOps } from '#common/utils/merge-ops.ts';
import { opsOf, withOps } from '#contract/powerups/rich-text.ts';
import { applyPatch, patchBetween } from './patch.ts';

/** `theirs` with what was changed from `base` to `mine`, for stored documents. Of a text that is none, `mine` stays. */
export function mergeDocuments(base: string, mine: string, theirs: string, yields = false): string {
  if (mine === theirs || theirs === base) return mine;
  if (mine === base) return theirs;
  try {
    const [old, own, other] = [base, mine, theirs].map((text) => {
      const document = text ? JSON.parse(text) : {};
      return { ops: opsOf(document), rest: withOps(document, []) };
    }) as [Read, Read, Read];
    // The changes of the side that wins are laid on the other. With a field 1 in `base`, 2 in
    // `mine` and 3 in `theirs`, 2 stays, or 3 if it `yields`.
    const patch = yields ? patchBetween(old.rest, other.rest) : patchBetween(old.rest, own.rest);
    const present = yields ? own.rest : other.rest;
    const rest = (patch ? applyPatch(present, patch) : present) as Read['rest'];
    return JSON.stringify(withOps(rest, mergeOps(old.ops, own.ops, other.ops, yields)));
  } catch {
    return mine;
  }
}

interface Read {
  readonly ops: ReturnType<typeof opsOf>;
  readonly rest: Parameters<typeof withOps>[0];
}
