import { comesFrom, focusedElement, isTextField } from '#common/utils/focus.ts';
import { keyName } from '#common/utils/key-name.ts';
import { ctrl } from '#common/utils/platform.ts';
import { asksForKeyList } from '#common/widgets/canvas-focus.ts';
import { endNotice, notice, shownNotice } from '#common/widgets/notice.ts';
import type { EditorController } from '../EditorController.ts';

/** A control that the user has gone to by keyboard keeps its keys, but for those with Ctrl and the one that lists them all. */
export const isForControl = (event: KeyboardEvent, target: Element | null): boolean =>
  !event.ctrlKey && !event.metaKey && isControl(target) && !asksForKeyList(event);

/**
 * Whether a key zooms the whole window, as the browser does by itself: in fields, panels and dialogs, but not on the canvas or inside a
 * power-up. There Ctrl+0 tells whoever has enlarged the window how to get back, and does so when it is pressed once more.
 */
export function isForWindow(editor: EditorController, event: KeyboardEvent, target: Element | null): boolean {
  const name = keyName(event);
  if (!/^Ctrl\+[-+=0]$/.test(name)) return false;
  if (document.querySelector(':modal') || (isControl(target) && !comesFrom(event, '.powerup'))) return true;
  // What a frame reports can no longer go to the browser.
  const isReported = focusedElement()?.matches('iframe') === true;
  const isIdle = name === 'Ctrl+0' && !event.repeat && editor.SCALE === 1;
  if (!isIdle || isReported || !isWindowZoomed()) return false;
  const way = `The whole window is zoomed, too. Press ${ctrl('0')} once more to set it back.`;
  const isKnown = shownNotice() === way;
  if (isKnown) endNotice(way);
  else notice(way, { time: 8000 });
  return isKnown;
}

/** Whether the user has gone to a control by keyboard, or writes there. */
export function isControl(target: Element | null): boolean {
  if (!target || target.matches('#qzclipboard, .powerup, .editor-link-stops > button')) return false;
  // A field that was left with Enter has lost the focus by now.
  return target.matches(':focus-visible') || isTextField(target);
}

/** The frame of a window takes a few pixels, and the smallest step of the browser a tenth. */
const isWindowZoomed = () => Math.abs(outerWidth / innerWidth - 1) > 0.05;
