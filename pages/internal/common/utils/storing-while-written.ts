/** How often others see what is being written, in milliseconds. */
const storeTime = 1000;

/** What to call on each input: it stores at once, so that the project counts as changed, and then once in a while until `end`. */
export function storingWhileWritten(store: () => void, end: AbortSignal): () => void {
  let timer = 0;
  end.addEventListener('abort', () => clearTimeout(timer));
  return () => {
    if (timer) return;
    store();
    timer = window.setTimeout(() => {
      timer = 0;
      store();
    }, storeTime);
  };
}
