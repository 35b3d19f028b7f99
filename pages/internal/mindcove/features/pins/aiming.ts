import type { Point } from '#common/utils/geometry.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { endNotice } from '#common/widgets/notice.ts';
import { outerBox } from '#editor/model/box-around.ts';
import { isPresent } from '#editor/model/PropertyStore.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

const request = 'Click where the pin should go, or press Enter';

/**
 * The next click on the board drops a pin; Enter drops it on what was selected last, or else in the middle. This begins at once, while the code of the pins may still load:
 * a quick user has clicked by then.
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
  editor.compMode = type;
  holder.classList.add('is-drawing');
  // The click may come before the next frame, and a dialog that has just closed would take it.
  editor.view?.renderNow();
  display_ActionIndicator(request);
  addEventListener('pointerdown', press, options);
  addEventListener(
    'keydown',
    (event) => ['Enter', 'Escape'].includes(event.key) && end(event, event.key === 'Enter' ? placeForKeys(editor) : undefined),
    options,
  );
}

function placeForKeys({ selectedBefore, viewCenter }: BoardController): Point {
  const [item, other] = selectedBefore;
  if (!item || other || !isPresent(item)) return viewCenter;
  const { x, y, width } = outerBox(item);
  return { x: x + width - Math.min(16, width / 2), y: y + 16 };
}
