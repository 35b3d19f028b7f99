/** The text of the field that an event is on. */
export const typed = ({ currentTarget }: Event): string => (currentTarget as HTMLInputElement).value;

const focused = new WeakSet<Element>();

/** Focuses a field when it appears, as a callback of `ref`, and only once: `ref` calls again while two fields share it. */
export function takeFocus(field?: Element): void {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  if (focused.has(field)) return;
  focused.add(field);
  queueMicrotask(() => {
    field.focus();
    field.setSelectionRange(field instanceof HTMLInputElement ? 0 : field.value.length, field.value.length);
  });
}

/** Escape ends the step, not the dialog around it. */
export function onEscape(event: KeyboardEvent, end: () => void): void {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  end();
}

/** Follows the pointer from a press until its release. */
export function followDrag(press: PointerEvent, move: (event: PointerEvent) => void, end?: () => void): void {
  if (press.button !== 0) return;
  const element = press.currentTarget as HTMLElement;
  const drag = new AbortController();
  element.setPointerCapture(press.pointerId);
  element.addEventListener('pointermove', move, drag);
  const finish = () => {
    drag.abort();
    end?.();
  };
  for (const name of ['pointerup', 'pointercancel']) element.addEventListener(name, finish, drag);
}
