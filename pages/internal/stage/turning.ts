import { directionTo, middleOf } from './boxes.ts';
import type { Gesture, ScreenPoint } from './run-gesture.ts';
import type { Stage } from './Stage.ts';

/** How near to an eighth of a turn it is caught there, in degrees. */
const catching = 3;

/** Turns the selected thing about its middle; with Shift in steps. */
export function startTurning<Document>(stage: Stage<Document>, from: ScreenPoint): Gesture {
  const { view, selection } = stage;
  const [thing] = selection.parts;
  if (!thing) return { cursor: 'default', move: () => {}, end: () => {}, cancel: () => {} };
  const { x, y, width, height, angle } = thing;
  const box = { x, y, width, height, angle };
  const middle = middleOf(box);
  // The handle may stand at any side; above the thing the pointer says its angle.
  const side = Math.round((directionTo(view.toDrawing(from), middle) - angle) / 90) * 90;
  const held = stage.hold([thing.id]);
  return {
    cursor: 'grabbing',
    move(event) {
      const turned = directionTo(view.toDrawing(event), middle) - side;
      const eighth = Math.round(turned / 45) * 45;
      const free = Math.abs(turned - eighth) < catching ? eighth : turned;
      const next = event.shiftKey ? Math.round(turned / 15) * 15 : free;
      const to = { ...box, angle: (Math.round(next * 10) / 10 + 720) % 360 };
      held.carry(box, to);
      stage.say(`${Math.round(to.angle) % 360}°`, event);
      stage.redraw();
    },
    end: () => stage.letGo(true),
    cancel: () => stage.letGo(false),
  };
}
