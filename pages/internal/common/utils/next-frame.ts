const due = new Set<() => void>();
let frame = 0;

/** Does work with the next frame, or before a key that is pressed earlier. Work that is due already is done once. */
export function inNextFrame(work: () => void): void {
  due.add(work);
  frame ||= requestAnimationFrame(doWhatIsDue);
}

/** Cancels work for the next frame that has been done at once, or is no longer needed. True if it was still due. */
export const notInNextFrame = (work: () => void): boolean => due.delete(work);

/** Does the work of the next frame at once. What is drawn may ask for more, such as the focus for a field in it. */
export function doAllThatIsDue(): void {
  for (let round = 0; round < 3 && due.size > 0; round++) doWhatIsDue();
}

function doWhatIsDue(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  // One of them may do another at once, or end what that is for.
  for (const work of [...due]) {
    try {
      if (due.delete(work)) work();
    } catch (error) {
      reportError(error);
    }
  }
}

/** Resolves when the next frame is painted, or soon after in a hidden window, which paints none. For work that nobody waits for. */
export function afterPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 500);
  });
}

/** Lets the browser answer the user in the middle of long work, which then goes on before any other. */
export async function giveWay(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}

/** The same in work that takes seconds: timers, answers of the service and frames have their turn too. */
export async function takeTurns(): Promise<void> {
  await globalThis.scheduler?.postTask?.(() => {});
}
