import type { Point } from '#common/utils/geometry.ts';
import { keyName } from '#common/utils/key-name.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { endNotice } from '#common/widgets/notice.ts';
import { Mark } from '#editor/canvas/selection/Mark.ts';
import { itemAfter } from '#editor/canvas/selection/selection.ts';
import { toldItems } from '#editor/components/base/told.ts';
import { outerBox } from '#editor/model/box-around.ts';
import { isPresent, type Owner } from '#editor/model/PropertyStore.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

const request = 'Click where the pin should go, or press Enter';

/**
 * The next click on the board drops a pin. Enter drops it on what was selected last, or else in the middle; Alt and an arrow key go from thing
 * to thing first, also for those who can select nothing. This begins at once, while the code of the pins may still load: a quick user has
 * clicked by then.
 */
export function aimPin(editor: BoardController, type: string, drop: (place: Point) => Promise<unknown>): void {
  const { holder } = editor.canvas;
  const { pinController: pins } = qz_main;
  if (pins?.dialog?.recorder?.holdsTake) return void pins.leaveDialog().then((isFree) => isFree && aimPin(editor, type, drop));
  pins?.closeCommentDialog();
  const mode = new AbortController();
  const options = { signal: AbortSignal.any([mode.signal, editor.lifetime]), capture: true };
  const end = (event: Event, place?: Point) => {
    const isAimed = editor.compMode === type;
    mode.abort();
    // The notice would lie over the dialog of a pin near the foot.
    endNotice(request);
    if (isAimed) editor.closeCompMode();
    if (!place || !isAimed) return;
    event.preventDefault();
    event.stopPropagation();
    void keysWaitFor(drop(place));
  };
  const press = (event: PointerEvent) =>
    end(event, event.button === 0 && holder.contains(event.target as Node) ? editor.canvas.toPage(event, editor.SCALE) : undefined);
  editor.openCompMode(type);
  // The click may come before the next frame, and a dialog that has just closed would take it.
  editor.view?.renderNow();
  display_ActionIndicator(request);
  addEventListener('pointerdown', press, options);
  announce('Alt with the right or left arrow goes to the next element');
  const [before, other] = editor.selectedBefore;
  let item = other ? undefined : before;
  let mark: Mark | undefined;
  mode.signal.addEventListener('abort', () => mark?.remove());
  const useKey = (event: KeyboardEvent) => {
    const next = itemAfterKey(editor, item, event);
    if (next) {
      item = next;
      mark ??= new Mark(editor, 'is-choosing', () => item);
      mark.renderNow();
      event.preventDefault();
      event.stopPropagation();
    } else if (event.key === 'Enter' || event.key === 'Escape') end(event, event.key === 'Enter' ? placeOn(editor, item) : undefined);
  };
  addEventListener('keydown', useKey, options);
}

/** Goes to the next thing, or to the one before, and says its name. */
function itemAfterKey(editor: BoardController, item: Owner | undefined, event: KeyboardEvent): Owner | undefined {
  const step = { 'Alt+ArrowRight': 1, 'Alt+ArrowLeft': -1 }[keyName(event)];
  const next = step && itemAfter(editor.shownItems, item, step);
  if (!next) return undefined;
  editor.scrollToComponent(next);
  announce(toldItems([next]));
  return next;
}

function placeOn({ viewCenter }: BoardController, item: Owner | undefined): Point {
  if (!item || !isPresent(item)) return viewCenter;
  const { x, y, width } = outerBox(item);
  return { x: x + width - Math.min(16, width / 2), y: y + 16 };
}
