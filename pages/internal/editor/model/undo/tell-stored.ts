import { isAnythingKept, wasStored } from '#common/kept/typing.ts';
import { QZ_MetaUndo } from './QZ_MetaUndo.ts';
import { QZ_PositionUndo } from './QZ_PositionUndo.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** What somebody has typed is in the project once a step has it. */
export function tellStored(step: QZ_UndoDAO): void {
  if (!isAnythingKept()) return;
  if (step instanceof QZ_MetaUndo) for (const each of step.metaObj) tellStored(each);
  if (step instanceof QZ_PropUndo) tellText(step.obj.e2xml.settings.properties[step.name], step.val);
  if (step instanceof QZ_PositionUndo && step.index === -1)
    for (const value of Object.values(step.obj.e2xml.settings.properties)) tellText(value);
}

const tellText = (now: unknown, before: unknown = '') => typeof now === 'string' && wasStored(now, String(before));
