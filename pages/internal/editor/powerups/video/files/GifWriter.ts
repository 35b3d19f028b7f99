import { Workers } from '#common/utils/Workers.ts';
import { changedPart } from './changed-part.ts';
import type { GifFrame } from './gif-worker.ts';

/** Writes a GIF frame by frame, a few of them at once. Each holds what has changed, in colours of its own. */
export class GifWriter {
  private readonly workers: Workers<GifFrame, Blob> = new Workers(
    () => new Worker(new URL('./gif-worker.ts', import.meta.url), { type: 'module' }),
  );
  private readonly frames: Promise<Blob>[] = [];
  private last: Uint32Array | undefined;

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {}

  /** Resolves when there is room for the next one. The frame shows for so many milliseconds. */
  async add({ data }: ImageData, delay: number): Promise<void> {
    await this.workers.whenFree();
    const pixels = new Uint32Array(data.buffer);
    const frame: GifFrame = { ...changedPart(pixels, this.last, this.width), delay };
    this.last = pixels;
    this.frames.push(this.workers.run(frame, [frame.data.buffer]));
  }

  /** The finished file, which plays on and on. */
  async finish(): Promise<Blob> {
    const size = [this.width, this.height].flatMap((length) => [length & 255, length >> 8]);
    const head = new Uint8Array([...bytes('GIF89a'), ...size, 0x70, 0, 0, 0x21, 0xff, 11, ...bytes('NETSCAPE2.0'), 3, 1, 0, 0, 0]);
    return new Blob([head, ...(await Promise.all(this.frames)), new Uint8Array([0x3b])], { type: 'image/gif' });
  }

  end(): void {
    this.workers.end();
  }
}

const bytes = (text: string) => new TextEncoder().encode(text);
