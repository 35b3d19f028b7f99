import { boxBetween } from '#common/utils/geometry.ts';
import { checkSelection, uprightBox } from './boxes.ts';
import type { Gesture, ScreenPoint } from './run-gesture.ts';
import type { Stage } from './Stage.ts';

/** Selects what lies wholly within the band. With a modifier key it adds to what is selected. */
export function startMarking<Document>(stage: Stage<Document>, from: ScreenPoint, isAdding: boolean): Gesture {
  const { view, selection } = stage;
  const start = view.toDrawing(from);
  const [before, group] = [selection.ids, selection.openGroup];
  const kept = isAdding ? before : [];
  const candidates = selection.reachable.filter(({ isLocked }) => !isLocked).map((thing) => ({ id: thing.id, box: uprightBox(thing) }));
  const finish = (ids: readonly string[]) => {
    stage.band = undefined;
    selection.openGroup = group;
    selection.select(ids);
  };
  return {
    cursor: 'crosshair',
    move(event) {
      const band = boxBetween(start, view.toDrawing(event));
      stage.band = band;
      selection.openGroup = group;
      selection.select([...kept, ...candidates.flatMap(({ id, box }) => (checkSelection(box, band) ? id : []))]);
    },
    end: () => finish(selection.ids),
    cancel: () => finish(before),
  };
}
