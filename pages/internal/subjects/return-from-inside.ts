import { isShutOut } from '#common/remote.ts';
import { putUnfinishedAside } from '#common/unfinished.ts';

let isReturning = false;

/**
 * Loads the page of a visitor again when its link was closed, or got a key, while they are inside. Several things notice that at once, and each
 * reload would end the one before. What was written is kept, so the browser need not ask whether to leave.
 */
export function returnFromInside(problem: unknown): void {
  if (!qz_main.PUBLIC || isReturning || !isShutOut(problem as Error)) return;
  isReturning = true;
  void putUnfinishedAside().then(() => {
    qz_main.letGo?.();
    location.reload();
  });
}
