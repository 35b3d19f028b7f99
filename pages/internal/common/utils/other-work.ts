const channel = new MessageChannel();
channel.port1.start();
/** In milliseconds, how long the window may go without being drawn. */
const patience = 40;
let lastDrawn = 0;

/** Lets the window answer its user in between, also while nobody sees it. */
export async function otherWork(): Promise<void> {
  const isDue = !document.hidden && performance.now() - lastDrawn > patience;
  await new Promise<void>((resolve) => {
    // A film and an agent's pictures may be drawn at the same time.
    channel.port1.addEventListener('message', () => resolve(), { once: true });
    if (!isDue) channel.port2.postMessage(undefined);
    else {
      requestAnimationFrame(() => channel.port2.postMessage(undefined));
      // One that is hidden meanwhile draws no frames.
      setTimeout(resolve, 2 * patience);
    }
  });
  if (isDue) lastDrawn = performance.now();
}
