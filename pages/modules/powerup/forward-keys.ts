/*
 * Turns key presses inside a power-up's frame into commands for the window around it. Escape is
 * offered to the page first; combinations with Ctrl or Cmd go to useKey, whose answer decides
 * whether the browser's own action is prevented. Save, undo and redo leave through the page's
 * tell, while zoom posts a message of its own.
 */
import type { Protocol, ZoomMessage } from '../../../contract/powerups/frame.ts';
import { signOf } from '../../internal/common/utils/key-name.ts';
import type { PowerUpPage } from './PowerUpPage.ts';

const directions: Readonly<Record<string, ZoomMessage['direction']>> = { '+': 'in', '=': 'in', '-': 'out', _: 'out', 0: 'full', 1: 'fit' };

/**
 * Undo, zoom and save keys do inside a page what they do on the canvas, unless the page has prevented them.
 * The wheel and two fingers the canvas hears by itself.
 */
export function forwardKeys(page: PowerUpPage<Protocol, unknown>, signal: AbortSignal): void {
  const press = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.altKey || !page.host) return;
    if (event.key === 'Escape' && !event.isComposing && !page.escape?.()) page.tell('leave', {});
    if ((event.ctrlKey || event.metaKey) && useKey(page, event)) event.preventDefault();
  };
  addEventListener('keydown', press, { signal });
  // In focus mode this stops the browser from zooming. The listener must not be passive, or
  // preventDefault would have no effect.
  const keepWheel = (event: WheelEvent) => page.focusMode && (event.ctrlKey || event.metaKey) && event.preventDefault();
  addEventListener('wheel', keepWheel, { signal, passive: false, capture: true });
  Object.defineProperty(window, 'QZ_OWN_PINCH', { configurable: true, get: () => page.focusMode });
}

/**
 * False leaves the key to the browser, so undo in a text field stays that field's own. Zoom keys
 * answer true even in focus mode, where they do nothing but still keep the browser from zooming.
 */
function useKey(page: PowerUpPage<Protocol, unknown>, event: KeyboardEvent): boolean {
  const key = signOf(event);
  const direction = directions[key];
  if (direction) {
    if (!page.focusMode) zoom(direction, event);
  } else if (key === 's') page.tell('saveproject', {});
  else if (page.readonly || isCursorInTextInput() || (key !== 'z' && key !== 'y')) return false;
  else page.tell(key === 'y' || event.shiftKey ? 'redo' : 'undo', {});
  return true;
}

export const isCursorInTextInput = (): boolean => document.activeElement?.matches(':read-write') === true;

function zoom(direction: ZoomMessage['direction'], { ctrlKey, metaKey }: KeyboardEvent): void {
  // Keys have no pointer position, so the zoom centres on the frame: 800 by 600 pixels gives 400,
  // 300.
  const [x, y] = [innerWidth / 2, innerHeight / 2];
  const deltaY = direction === 'out' ? -0.1 : 0.1;
  const message: ZoomMessage = { type: 'zoom', direction, deltaY, ctrlKey, metaKey, clientX: x, clientY: y, x, y, source: 'keyboard' };
  parent.postMessage(message, location.origin);
}
