import { display_ActionIndicator } from '#common/utils/notices.ts';

let isLeft = false;

/** Tells the user why an undo leaves something. The steps before it wait for the next press. */
export function leaveInUse(reason: string): void {
  isLeft = true;
  display_ActionIndicator(reason);
}

/** Whether that has happened since this was last asked. */
export function hasLeftInUse(): boolean {
  const wasLeft = isLeft;
  isLeft = false;
  return wasLeft;
}
