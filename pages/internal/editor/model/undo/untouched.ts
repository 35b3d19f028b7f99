import type { Owner } from '../PropertyStore.ts';
import { isSame } from '../values.ts';
import { QZ_MetaUndo } from './QZ_MetaUndo.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Steps that were just made, so that undoing them later leaves alone what somebody has changed since. */
export function untouched(steps: readonly QZ_UndoDAO[]): QZ_UndoDAO[] {
  /** What the step before has made of a property, by its owner. */
  const made = new Map<Owner, Map<string, unknown>>();
  const guard = (step: QZ_UndoDAO): QZ_UndoDAO => {
    if (step instanceof QZ_MetaUndo) return new QZ_MetaUndo(step.metaObj.toReversed().map(guard).reverse(), step.reselectMeta);
    // A merged text has only its own difference taken back anyway.
    if (!(step instanceof QZ_PropUndo) || step.written !== undefined) return step;
    const { obj, name, val } = step;
    const values = made.get(obj) ?? new Map<string, unknown>();
    const value = values.has(name) ? values.get(name) : presentValue(obj, name);
    made.set(obj, values.set(name, val));
    return { obj, undoChange: () => isSame(presentValue(obj, name), value) && step.undoChange() };
  };
  return steps.toReversed().map(guard).reverse();
}

const presentValue = (obj: Owner, name: string) => obj.e2xml.current?.settings.properties[name];
