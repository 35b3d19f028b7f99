import { joinUnfinished } from '#common/unfinished.ts';

/** What the user does next comes after an edit that is due, also where a screen reader does it. */
const deeds = ['keydown', 'beforeinput', 'pointerdown', 'click', 'paste', 'copy', 'cut', 'pagehide'];

const due = new Set<() => void>();

/**
 * Makes an edit in a task of its own, so that the window answers before it. Whatever the user does next comes after it, and so does what saves
 * the page or leaves it.
 */
export function makeSoon(edit: () => void): void {
  const made = new AbortController();
  const make = () => {
    if (!due.delete(make)) return;
    made.abort();
    edit();
  };
  due.add(make);
  for (const deed of deeds) addEventListener(deed, make, { capture: true, signal: made.signal });
  joinUnfinished({ store: make }, made.signal);
  setTimeout(make);
}

/** Call it before something that the user has not just done in this window takes components away, or goes by the undo steps. */
export function makeDueEdits(): void {
  for (const make of due) make();
}
