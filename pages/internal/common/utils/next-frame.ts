import { focusedElement } from './focus.ts';

const due = new Set<() => void>();
let frame = 0;

/** Does this with the next frame, or before a key that is pressed earlier. What is due already is done once. */
export function inNextFrame(work: () => void): void {
  due.add(work);
  frame ||= requestAnimationFrame(doWhatIsDue);
}

/** For what has been done at once, or need not be done any more. */
export const notInNextFrame = (work: () => void): boolean => due.delete(work);

function doWhatIsDue(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  const works = [...due];
  due.clear();
  for (const work of works) {
    try {
      work();
    } catch (error) {
      reportError(error);
    }
  }
}

/**
 * A key belongs to what the click or the key before it has opened, also when no frame has shown that yet. On a busy machine both
 * arrive before it, and the first letter would go to the page behind a new field.
 */
export function startKeys(lifetime: AbortSignal): void {
  const options = { capture: true, signal: lifetime };
  let before: Element | null = null;
  const catchUp = ({ isTrusted, isComposing }: KeyboardEvent) => {
    if (!isTrusted) return;
    before = focusedElement();
    // What is drawn may ask for more, such as the focus for a field in it.
    for (let round = 0; round < 3 && due.size > 0 && !isComposing; round++) doWhatIsDue();
  };
  const handOver = (event: KeyboardEvent) => {
    const focused = focusedElement();
    if (!event.isTrusted || focused === before || !focused) return;
    // The letter itself goes to what has the focus now; listeners hear of the key there.
    event.stopImmediatePropagation();
    if (!focused.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
  };
  // Two listeners: between them, new fields take the focus that they ask for in a microtask.
  window.addEventListener('keydown', catchUp, options);
  window.addEventListener('keydown', handOver, options);
}
