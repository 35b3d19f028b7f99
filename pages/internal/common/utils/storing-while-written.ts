import { joinUnfinished } from '../unfinished.ts';

/** How often others see what is being written, in milliseconds. */
const storeTime = 1000;

/**
 * What to call on each input: it stores at once, so that the project counts as changed, and then once in a while until `end`. Whoever
 * leaves or saves meanwhile has the last letters stored too, by `storeLast`.
 */
export function storingWhileWritten(store: () => void, end: AbortSignal, storeLast = store): () => void {
  let timer = 0;
  let hasJoined = false;
  end.addEventListener('abort', () => clearTimeout(timer));
  return () => {
    if (!hasJoined) joinUnfinished({ store: storeLast }, end);
    hasJoined = true;
    if (timer) return;
    store();
    timer = window.setTimeout(() => {
      timer = 0;
      store();
    }, storeTime);
  };
}
