import { guardClose } from '../shell.ts';
import { isAnythingUnfinished, lossesNow, onUnfinished, storeUnfinished } from '../unfinished.ts';
import { confirm } from './questions.ts';

/** For a window without a project: it closes only when the user knows what is lost. */
export function guardUnfinished(lifetime: AbortSignal): void {
  let guard: AbortController | undefined;
  const follow = () => {
    if (isAnythingUnfinished() === (guard !== undefined)) return;
    guard?.abort();
    guard = guard ? undefined : new AbortController();
    if (guard) guardClose(mayClose, guard.signal);
  };
  onUnfinished(follow, lifetime);
}

async function mayClose(): Promise<boolean> {
  await storeUnfinished();
  const losses = lossesNow().join(' ');
  return !losses || confirm(`${losses} Do you want to close window?`, { action: 'Close', danger: true });
}
