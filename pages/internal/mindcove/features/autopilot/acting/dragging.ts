import type { Point } from '#common/utils/geometry.ts';
import { closest } from '../perception/telling.ts';
import type { SecondCursor } from '../SecondCursor.ts';
import { hitAt, mouse } from './events.ts';
import { sleep } from './sleep.ts';

const steps = 14;

/** Drags something from one place of the window to another, as the page expects it of a pointer or of its drag and drop. */
export async function drag(cursor: SecondCursor, from: Point, to: Point, signal?: AbortSignal): Promise<void> {
  await cursor.moveTo(from);
  const taken = closest(hitAt(from.x, from.y).el, '[draggable="true"]');
  if (taken) return dropOn(cursor, taken, from, to);
  const way = Array.from({ length: steps }, (_, index) => {
    const t = (index + 1) / steps;
    const share = t < 0.5 ? 2 * t ** 2 : 1 - (2 - 2 * t) ** 2 / 2;
    return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
  });
  await pull(cursor, from, way, 18, 40, signal);
}

async function dropOn(cursor: SecondCursor, taken: Element, from: Point, to: Point): Promise<void> {
  const dataTransfer = new DataTransfer();
  const send = (type: string, target: Element, { x, y }: Point) =>
    target.dispatchEvent(
      new DragEvent(type, { bubbles: true, cancelable: true, composed: true, clientX: x, clientY: y, view: window, dataTransfer }),
    );
  send('dragstart', taken, from);
  await cursor.moveTo(to);
  const { el } = hitAt(to.x, to.y);
  for (const type of ['dragenter', 'dragover', 'drop']) send(type, el, to);
  send('dragend', taken, to);
}

/** Draws a line through these places of the window. */
export async function drawStroke(cursor: SecondCursor, [first, ...others]: readonly Point[], signal?: AbortSignal): Promise<void> {
  if (!first || others.length === 0) throw new Error('draw needs at least two points');
  await cursor.moveTo(first);
  let last = first;
  const way = others.flatMap((next) => {
    const from = last;
    last = next;
    return [1, 2, 3, 4].map((part) => ({ x: from.x + ((next.x - from.x) * part) / 4, y: from.y + ((next.y - from.y) * part) / 4 }));
  });
  await pull(cursor, first, way, 8, 0, signal);
}

/**
 * Holds the button along a way. An element that captures the pointer gets the moves, wherever they are, and a run that is stopped meanwhile
 * lets go as a pointer does that is lost: what was held is back where it was.
 */
async function pull(cursor: SecondCursor, from: Point, way: readonly Point[], pause: number, rest: number, signal?: AbortSignal) {
  const capture = followCapture();
  let last = from;
  const send = (type: string, at: Point, buttons: number) => {
    const el = capture.element;
    const options = { buttons, mx: at.x - last.x, my: at.y - last.y, ...(el && { el }) };
    for (const device of ['pointer', 'mouse']) mouse(`${device}${type}`, at.x, at.y, options);
  };
  try {
    send('move', from, 0);
    send('down', from, 1);
    for (const at of way) {
      send('move', at, 1);
      last = at;
      cursor.put(at);
      await sleep(pause, signal);
    }
    await sleep(rest, signal);
    send('up', last, 0);
  } catch (error) {
    const options = capture.element && { el: capture.element };
    for (const type of ['pointercancel', 'mouseup']) mouse(type, last.x, last.y, options);
    throw error;
  } finally {
    capture.end();
  }
  cursor.broadcast();
}

/** No browser lets a page capture a pointer that does not exist: this keeps the element that asked for it. */
function followCapture() {
  const { prototype } = Element;
  const { setPointerCapture, releasePointerCapture, hasPointerCapture } = prototype;
  const isOurs = () => window.event?.isTrusted === false;
  const held: { element: Element | undefined; end(): void } = {
    element: undefined,
    end: () => Object.assign(prototype, { setPointerCapture, releasePointerCapture, hasPointerCapture }),
  };
  Object.assign(prototype, {
    setPointerCapture(this: Element, id: number) {
      if (isOurs()) held.element = this;
      else setPointerCapture.call(this, id);
    },
    releasePointerCapture(this: Element, id: number) {
      if (isOurs()) held.element = undefined;
      else releasePointerCapture.call(this, id);
    },
    hasPointerCapture(this: Element, id: number) {
      return isOurs() ? held.element === this : hasPointerCapture.call(this, id);
    },
  });
  return held;
}
