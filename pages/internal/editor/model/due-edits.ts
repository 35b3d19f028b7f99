import { joinUnfinished } from '#common/unfinished.ts';
import { takeTurns } from '#common/utils/next-frame.ts';
import type { InSteps } from './sharing/in-steps.ts';

/** What the user does next comes after an edit that is due, also where a screen reader does it. */
const deeds = ['keydown', 'beforeinput', 'pointerdown', 'click', 'paste', 'copy', 'cut', 'pagehide'];

const due = new Set<() => void>();

/** For how many milliseconds an edit is worked out before others have a turn: with each turn the browser may draw a frame. */
const atOnce = 30;

/** Makes an edit in a task of its own, so that the window answers before it. What the user does next, saves or leaves comes after it. */
export function makeSoon(edit: () => void): void {
  setTimeout(makeLater(edit));
}

/**
 * Works out an edit that takes long while the window answers, and makes it then. Whatever the user does next comes after it, and so does what
 * saves the page or leaves it: then the edit makes do with what its steps have found.
 */
export async function makeInTurns(steps: InSteps<void>, edit: () => void): Promise<void> {
  const make = makeLater(edit);
  let isWorkedOut = false;
  while (due.has(make)) {
    await takeTurns();
    if (isWorkedOut) make();
    const end = performance.now() + atOnce;
    while (!isWorkedOut && due.has(make) && performance.now() < end) isWorkedOut = steps.next().done === true;
  }
}

/** Answers what makes the edit, unless something has made it before. */
function makeLater(edit: () => void): () => void {
  const made = new AbortController();
  const make = () => {
    if (!due.delete(make)) return;
    made.abort();
    edit();
  };
  due.add(make);
  for (const deed of deeds) addEventListener(deed, make, { capture: true, signal: made.signal });
  joinUnfinished({ store: make }, made.signal);
  return make;
}

/**
 * What others have done to a long text is worked out after the edits that are due: made in the middle of that, they would have it done again at
 * once.
 */
export async function afterDueEdits(work: () => Promise<void>): Promise<void> {
  do {
    while (due.size > 0) await takeTurns();
    await work();
  } while (due.size > 0);
}

/** Call it before something that the user has not just done in this window takes components away, or goes by the undo steps. */
export function makeDueEdits(): void {
  // One of them may leave the rest of its work for later.
  for (const make of [...due]) make();
}
