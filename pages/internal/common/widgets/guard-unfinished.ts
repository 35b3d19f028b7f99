import { guardClose } from '../shell.ts';
import { isAnythingOnItsWay, isAnythingUnfinished, lossesNow, sendUnfinished, storeUnfinished } from '../unfinished.ts';
import { confirm } from './questions.ts';

/** Guards a window without a project: it closes only when the user knows what is lost. */
export const guardUnfinished = (lifetime: AbortSignal): void =>
  guardClose(mayClose, lifetime, () => isAnythingUnfinished() || isAnythingOnItsWay());

async function mayClose(): Promise<boolean> {
  await storeUnfinished();
  await sendUnfinished();
  const losses = lossesNow().join(' ');
  return !losses || confirm(`${losses} Do you want to close window?`, { action: 'Close', danger: true });
}
