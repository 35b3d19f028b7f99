import { ALL_FORMATS, BlobSource, Input, type VideoSample, VideoSampleSink } from 'mediabunny';
import { fetchFile } from '#common/media/picture-address.ts';
import { mediaAddress } from '../media-address.ts';

/** In seconds: later frames than this are looked up and not read one by one. */
const ahead = 3;
const accuracy = 0.0005;

/** The size of a recording in pixels, and its length in seconds. Rejects when the file cannot be had or read. */
export async function measureRecording(file: string | Blob): Promise<{ w: number; h: number; dur: number }> {
  const input = await openFile(file);
  try {
    const track = await input.getPrimaryVideoTrack();
    return { w: track?.displayWidth ?? 0, h: track?.displayHeight ?? 0, dur: await input.computeDuration() };
  } finally {
    input.dispose();
  }
}

async function openFile(file: string | Blob): Promise<Input> {
  const answer = typeof file === 'string' ? await fetchFile(mediaAddress(file)) : new Response(file);
  if (!answer.ok) throw new Error(`clip ${answer.status}`);
  return new Input({ source: new BlobSource(await answer.blob()), formats: ALL_FORMATS });
}

/** The pictures of a recorded screen, exactly those that are asked for. */
export class Recording {
  private frames: AsyncGenerator<VideoSample, void, unknown> | undefined;
  /** The one that shows, and the one after it. */
  sample: VideoSample | undefined;
  private next: VideoSample | undefined;

  private constructor(
    private readonly input: Input,
    private readonly sink: VideoSampleSink,
  ) {}

  /** Rejects when it cannot be had or read. */
  static async open(src: string): Promise<Recording> {
    const input = await openFile(src);
    const track = await input.getPrimaryVideoTrack();
    const recording = track && (await track.canDecode()) && new Recording(input, new VideoSampleSink(track));
    if (recording) return recording;
    input.dispose();
    throw new Error('clip decode');
  }

  async seek(time: number): Promise<void> {
    const t = time + accuracy;
    const isBefore = !this.sample || t < this.sample.timestamp;
    if (!this.frames || isBefore || t > (this.next?.timestamp ?? Number.POSITIVE_INFINITY) + ahead) {
      await this.close();
      this.frames = this.sink.samples(Math.max(0, time));
      this.sample = await this.read();
      this.next = await this.read();
    }
    while (this.next && this.next.timestamp <= t) {
      this.sample?.close();
      this.sample = this.next;
      this.next = await this.read();
    }
  }

  async end(): Promise<void> {
    await this.close();
    this.input.dispose();
  }

  private async read(): Promise<VideoSample | undefined> {
    return (await this.frames?.next())?.value ?? undefined;
  }

  private async close(): Promise<void> {
    await this.frames?.return();
    this.sample?.close();
    this.next?.close();
    this.sample = undefined;
    this.next = undefined;
  }
}
