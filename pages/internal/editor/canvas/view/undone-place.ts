import { areOverlapping, type Point } from '#common/utils/geometry.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { entriesIn } from '../../model/undo/QZ_MetaUndo.ts';
import { QZ_PositionUndo } from '../../model/undo/QZ_PositionUndo.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { EditorController } from '../EditorController.ts';

/** The middle of the view before it was led to what a step has brought. */
const origins = new WeakMap<QZ_UndoDAO, Point>();

/** Remembers where the user is, who is about to be led to these. Where the last step has brought them, its undo leads back. */
export function noteOrigin(editor: EditorController, items: readonly Owner[]): void {
  const last = editor.page?.undo.at(-1);
  const led = new Set(items.flatMap(componentsOf));
  if (last && !origins.has(last) && entriesIn(last).some((step) => isArrival(step) && led.has(step.obj)))
    origins.set(last, editor.viewCenter);
}

/** After an undo or a redo: `inverse` are the steps that would take it back. What it has done is not left out of sight. */
export function showUndone(editor: EditorController, replayed: QZ_UndoDAO, inverse: readonly QZ_UndoDAO[]): void {
  const changed = [...new Set(inverse.flatMap(entriesIn).flatMap(({ obj }) => (obj ? componentsOf(obj) : [])))];
  const present = changed.filter(({ onPage }) => onPage === editor.page);
  const origin = present.length === 0 && origins.get(replayed);
  if (origin) {
    editor.centerOn(origin);
    return;
  }
  const boxes = (present.length > 0 ? present : changed).map(outerBox);
  const seen = editor.areaAround(0);
  if (boxes.length > 0 && !editor.focusMode && !boxes.some((box) => areOverlapping(box, seen))) editor.showBox(boxAround(boxes));
}

const isArrival = (step: QZ_UndoDAO): step is QZ_PositionUndo => step instanceof QZ_PositionUndo && step.index === -1;

const componentsOf = (item: Owner): readonly QZ_Component[] => (isGroup(item) ? item.components : [item]);
