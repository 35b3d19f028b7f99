import type { Point } from '#common/utils/geometry.ts';
import { topmostAt } from '../perception/telling.ts';
import type { Modifiers } from './keys.ts';

export interface MouseOptions extends Modifiers {
  /** Gets the event; otherwise whatever lies there. */
  readonly el?: Element;
  readonly button?: number;
  readonly buttons?: number;
  readonly detail?: number;
  /** The way since the last event. */
  readonly mx?: number;
  readonly my?: number;
}

export interface Hit extends Point {
  readonly el: Element;
}

/** The deepest element at a place of the window, also in frames that can be reached, with the place as its own window has it. */
export function hitAt(x: number, y: number): Hit {
  let [el, left, top] = [topmostAt(x, y) ?? document.body, 0, 0];
  while (el instanceof HTMLIFrameElement || el.localName === 'iframe') {
    const frame = el as HTMLIFrameElement;
    const box = frame.getBoundingClientRect();
    const [innerLeft, innerTop] = [left + box.left + frame.clientLeft, top + box.top + frame.clientTop];
    const inner = frame.contentDocument?.elementFromPoint(x - innerLeft, y - innerTop);
    if (!inner) break;
    [el, left, top] = [inner, innerLeft, innerTop];
  }
  return { el, x: x - left, y: y - top };
}

/** Sends one event of a pointer or a mouse, and answers who got it, and whether the page keeps the browser from doing its part. */
export function mouse(type: string, x: number, y: number, options: MouseOptions = {}): { readonly el: Element; readonly isKept: boolean } {
  const hit = options.el ? { el: options.el, x, y } : hitAt(x, y);
  const { button = 0, buttons = 0, detail = /click/.test(type) ? 1 : 0, mx = 0, my = 0, ctrl, meta, shift, alt } = options;
  const view = hit.el.ownerDocument.defaultView ?? window;
  const fields = {
    bubbles: true,
    cancelable: true,
    composed: true,
    view,
    detail,
    button,
    buttons,
    clientX: hit.x,
    clientY: hit.y,
    screenX: hit.x + view.screenX,
    screenY: hit.y + view.screenY,
    movementX: mx,
    movementY: my,
    ctrlKey: ctrl,
    metaKey: meta,
    shiftKey: shift,
    altKey: alt,
  };
  const isPointer = type.startsWith('pointer');
  const pointer = { pointerId: 1, pointerType: 'mouse', isPrimary: true, width: 1, height: 1, pressure: buttons ? 0.5 : 0 };
  const isFree = hit.el.dispatchEvent(isPointer ? new PointerEvent(type, { ...fields, ...pointer }) : new MouseEvent(type, fields));
  return { el: hit.el, isKept: !isFree };
}

/** Sends one event of the keyboard. False when a handler has cancelled it. */
export function keyEvent(
  type: string,
  target: Element,
  key: string,
  code: number,
  { ctrl, meta, shift, alt }: Modifiers = {},
  extra: { readonly code?: string } = {},
): boolean {
  const event = new KeyboardEvent(type, {
    key,
    code: extra.code ?? '',
    bubbles: true,
    cancelable: true,
    composed: true,
    view: target.ownerDocument.defaultView,
    ctrlKey: ctrl,
    metaKey: meta,
    shiftKey: shift,
    altKey: alt,
  });
  // Older libraries read these.
  for (const name of ['keyCode', 'which', ...(type === 'keypress' ? ['charCode'] : [])])
    Object.defineProperty(event, name, { value: code });
  return target.dispatchEvent(event);
}
