import { display_ActionIndicator } from '#common/utils/notices.ts';

let isLeft = false;

/** Tells the user why an undo leaves something. The steps before it wait for the next press. */
export function leaveInUse(reason: string): void {
  isLeft = true;
  display_ActionIndicator(reason);
}

/** Whether an undo has left something that is in use since this was last asked. */
export function hasLeftInUse(): boolean {
  const wasLeft = isLeft;
  isLeft = false;
  return wasLeft;
}
