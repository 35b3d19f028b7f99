import type { Point } from '#common/utils/geometry.ts';
import { holdsPoint } from './boxes.ts';
import { startMarking } from './marking.ts';
import { startMoving } from './moving.ts';
import { startResizing } from './resizing.ts';
import { type Gesture, runGesture } from './run-gesture.ts';
import type { Press, Thing } from './Scene.ts';
import type { Stage } from './Stage.ts';
import type { Side } from './sides.ts';
import { startTurning } from './turning.ts';

/** How near to a thing a press may miss it, in screen pixels. */
const slack = 3;

export function followStagePointer<Document>(stage: Stage<Document>): void {
  const { element, lifetime: signal } = stage;
  let isHolding = false;
  const hold = (event: PointerEvent) => {
    isHolding = press(stage, event);
  };
  element.addEventListener('pointerdown', hold, { signal });
  // A finger moves what it lies on, and beside that it scrolls the board.
  element.addEventListener('touchmove', (event) => isHolding && event.preventDefault(), { signal, passive: false });
  element.addEventListener('dblclick', (event) => open(stage, event), { signal });
  const follow = (event: PointerEvent) => {
    stage.pointer = event.type === 'pointerleave' ? undefined : event;
    if (!stage.pointer) stage.hover(undefined);
  };
  for (const type of ['pointerenter', 'pointermove', 'pointerleave'] as const) element.addEventListener(type, follow, { signal });
}

/** Answers whether it holds something. */
function press<Document>(stage: Stage<Document>, event: PointerEvent): boolean {
  // The middle button moves the view, the right one opens a menu, and a second finger zooms.
  const isSecondFinger = event.pointerType === 'touch' && !event.isPrimary;
  if (event.button !== 0 || isSecondFinger || stage.writing.has(event.target)) return false;
  event.stopPropagation();
  const written = stage.writing.id;
  stage.writing.end();
  stage.focus();
  const { start, click, isMarking = false } = actionOf(stage, event, written);
  runGesture(event, stage.lifetime, start, click);
  return !isMarking;
}

/** The thing that a press selects. Beside the open group it closes that. */
export function targetAt<Document>({ selection, scene, view }: Stage<Document>, at: Point): Thing | undefined {
  const group = selection.openGroup === undefined ? undefined : scene.find(selection.openGroup);
  if (group && !holdsPoint(group, at, view.px(slack))) selection.openGroup = undefined;
  return selection.targetOf(scene.pick(at, view.px(slack), selection.openGroup));
}

/** What was pressed stays under the pointer, so it begins at the press and not where the pointer was first seen to move. */
interface Action extends Press {
  /** The press holds nothing, and draws a marquee. */
  readonly isMarking?: boolean;
}

/** A press selects; what follows depends on what it holds. */
function actionOf<Document>(stage: Stage<Document>, event: PointerEvent, written?: string): Action {
  const { selection, scene, view, writing } = stage;
  const { side, turns } = (event.target as HTMLElement).dataset;
  const at = view.toDrawing(event);
  if (side) return { start: () => pullOf(stage, event, side as Side, at) };
  if (turns !== undefined) return { start: () => startTurning(stage, event) };
  const own = stage.mode?.press(event, at) ?? scene.press?.(event, at, stage, written);
  if (own) return own;

  const target = targetAt(stage, at);
  const isAdding = event.shiftKey || event.ctrlKey || event.metaKey;
  const isHeld = !isAdding && selection.isHeldAt(at, target);
  const isTaken = target !== undefined && !target.isLocked && !isAdding && !isHeld;
  const wasAlone = selection.ids.length === 1 && selection.ids[0] === target?.id;
  if (isTaken) selection.select([target.id]);
  const isMarking = !(isHeld || isTaken) || selection.movable.length === 0;
  return {
    isMarking,
    start() {
      if (isMarking) return startMarking(stage, event, isAdding);
      const holder = isTaken && scene.holderOf?.(target.id);
      if (holder && !scene.find(holder)?.isLocked) selection.select([holder]);
      return scene.drag?.(event, stage) ?? startMoving(stage, event);
    },
    click() {
      if (target && isAdding) selection.toggle(target.id);
      else if (target && wasAlone && selection.openGroup === undefined && !target.isLocked && !scene.needsDoubleClick)
        writing.start(target.id, at);
      else if (!isAdding) selection.select(target ? [target.id] : []);
    },
  };
}

const pullOf = <Document>(stage: Stage<Document>, event: PointerEvent, side: Side, at: Point): Gesture =>
  stage.mode?.pull?.(side, at) ?? stage.scene.pull?.(event, side, stage) ?? startResizing(stage, event, side);

/** Goes into a group, to the member under the pointer, and then into that. */
function open<Document>(stage: Stage<Document>, event: MouseEvent): void {
  const { selection, scene, view, writing, mode } = stage;
  event.stopPropagation();
  if (mode || writing.has(event.target)) return;
  const at = view.toDrawing(event);
  const path = scene.pick(at, view.px(slack), selection.openGroup);
  const target = selection.targetOf(path);
  if (!target) return;
  const member = target.isGroup ? path[path.indexOf(target) + 1] : target;
  if (member && member !== target && scene.entersGroups) {
    selection.open(target.id);
    selection.select([member.id]);
  } else if (member) stage.open(member.id, at);
}
