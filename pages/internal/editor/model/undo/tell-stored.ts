/*
 * Collects the texts that a step has put into properties, going down through steps made of others,
 * and reports them with what they replaced.
 */
import { isAnythingKept, wasStored } from '#common/kept/typing.ts';
import { QZ_MetaUndo } from './QZ_MetaUndo.ts';
import { QZ_PositionUndo } from './QZ_PositionUndo.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Tells the keeper of typed words which of them a step has stored in the project. */
export function tellStored(step: QZ_UndoDAO): void {
  if (isAnythingKept()) wasStored(textsOf(step));
}

function textsOf(step: QZ_UndoDAO): { now: string; before?: string }[] {
  if (step instanceof QZ_MetaUndo) return step.metaObj.flatMap(textsOf);
  if (step instanceof QZ_PropUndo) {
    // The entry holds only the old value. The new one is read from the component, so a later edit
    // must not come first.
    const now = step.obj.e2xml.settings.properties[step.name];
    return typeof now === 'string' ? [{ now, before: String(step.val) }] : [];
  }
  // An index of -1 means that undoing takes the component off its page: the step brought it, so
  // its texts have no `before`.
  const isNew = step instanceof QZ_PositionUndo && step.index === -1;
  return isNew ? Object.values(step.obj.e2xml.settings.properties).flatMap((now) => (typeof now === 'string' && now ? { now } : [])) : [];
}
