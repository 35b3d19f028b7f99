/**
 * The `keydown` of a row or grid of buttons, of which only one is a stop for the Tab key: gives the focus to the one that an
 * arrow key, Home or End leads to, and returns it.
 */
export function focusByArrow(event: KeyboardEvent, columns = 0): HTMLElement | undefined {
  const group = event.currentTarget as Element;
  const buttons = [...group.querySelectorAll<HTMLElement>(':scope > button')];
  const { length } = buttons;
  const at = buttons.indexOf(event.target as HTMLElement);
  const targets: Record<string, number> = { ArrowRight: (at + 1) % length, ArrowLeft: at - 1, Home: 0, End: -1 };
  if (columns) Object.assign(targets, { ArrowDown: Math.min(at + columns, length - 1), ArrowUp: Math.max(at - columns, 0) });
  const next = at < 0 ? undefined : buttons.at(targets[event.key] ?? Number.NaN);
  if (targets[event.key] === undefined || !next) return undefined;
  event.preventDefault();
  event.stopPropagation();
  next.focus();
  return next;
}
