import type { SketchOrder } from './sketch-worker.ts';

/** The pencil drawing of a picture, made beside the window. Rejects when it fails or the signal ends. */
export function drawPencilSketch(order: SketchOrder, signal: AbortSignal, progress: (text: string) => void): Promise<ImageBitmap> {
  const worker = new Worker(new URL('./sketch-worker.ts', import.meta.url), { type: 'module' });
  return new Promise<ImageBitmap>((resolve, reject) => {
    signal.throwIfAborted();
    signal.addEventListener('abort', reject);
    worker.onerror = reject;
    worker.onmessage = ({ data }) => (typeof data === 'string' ? progress(data) : resolve(data));
    worker.postMessage(order, [order.picture]);
  }).finally(() => worker.terminate());
}
