import { compress } from '#common/utils/compressed.ts';
import type { Change, PackedChange } from '#contract/rooms/changes.ts';
import type { Edit } from '#contract/rooms/edits.ts';

const packedTexts = new WeakMap<Change, string>();

/** Packs what many components come with, while the user is answered: the browser takes long to hand over megabytes at once. */
export async function pack(change: Change<'undoChange'>): Promise<void> {
  packedTexts.set(change, await compress(change.components));
}

/** The edit as it is sent to a service that unpacks it; nothing for one that was not packed. */
export function packedForm(edit: Edit): (Pick<Edit, 'cmd'> & { changeobj: PackedChange }) | undefined {
  const packed = edit.cmd === 'changesync' ? packedTexts.get(edit.changeobj) : undefined;
  if (packed === undefined || edit.cmd !== 'changesync' || edit.changeobj.type !== 'undoChange') return undefined;
  const { type, currentGroupEdit } = edit.changeobj;
  return { ...edit, changeobj: { type, packed, currentGroupEdit } };
}
