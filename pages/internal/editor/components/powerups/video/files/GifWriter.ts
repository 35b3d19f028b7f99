/*
 * Has a worker encode the frames one after another and joins the parts into one GIF. Call add for
 * each frame, then finish for the file, and end to stop the worker.
 */
import type { GifFrame } from './gif-worker.ts';

/** Writes a GIF frame by frame, in a worker. */
export class GifWriter {
  private readonly worker = new Worker(new URL('./gif-worker.ts', import.meta.url), { type: 'module' });
  private readonly frames: Blob[] = [];

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {}

  /** In milliseconds. */
  async add({ data }: ImageData, delay: number): Promise<void> {
    const { worker, width, height } = this;
    const frame: GifFrame = { width, height, delay, data: data as Uint8ClampedArray<ArrayBuffer> };
    // The handlers are set anew for each frame, so wait for one add before the next; otherwise the
    // answer goes to the wrong promise.
    this.frames.push(
      await new Promise<Blob>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<Blob>) => resolve(data);
        worker.onerror = ({ message }) => reject(new Error(message));
        // The pixels are handed over, not copied, so the ImageData of the caller is empty
        // afterwards.
        worker.postMessage(frame, [frame.data.buffer]);
      }),
    );
  }

  /** It plays on and on. */
  finish(): Blob {
    // Low byte first: a width of 480 becomes 224 and 1, as 224 + 1 × 256 = 480.
    const size = [this.width, this.height].flatMap((length) => [length & 255, length >> 8]);
    const head = new Uint8Array([...bytes('GIF89a'), ...size, 0x70, 0, 0, 0x21, 0xff, 11, ...bytes('NETSCAPE2.0'), 3, 1, 0, 0, 0]);
    return new Blob([head, ...this.frames, new Uint8Array([0x3b])], { type: 'image/gif' });
  }

  end(): void {
    this.worker.terminate();
  }
}

const bytes = (text: string) => new TextEncoder().encode(text);
