import { fetchFile } from '#common/media/picture-address.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { mediaAddress } from '../media-address.ts';
import { audioPlan, gainAt, type SoundItem } from '../motion/sound.ts';

/** The sample rate: samples in a second. */
export const RATE = 48_000;

/** All that a video sounds like, mixed piece by piece: a long one would fill the memory. */
export class SoundTrack {
  /** How many sounds could not be read. */
  missing = 0;
  private readonly buffers = new Map<string, AudioBuffer>();

  private constructor(private readonly items: readonly SoundItem[]) {}

  /** Nothing for a video without sounds, or none that can be read. */
  static async open(document: DesignDocument): Promise<SoundTrack> {
    const { items } = audioPlan(document);
    const track = new SoundTrack(items);
    await Promise.all([...new Set(items.map(({ src }) => src))].map((src) => track.load(src)));
    return track;
  }

  get isSilent(): boolean {
    return this.buffers.size === 0;
  }

  /** Mixes the sound from one second of the video to another. */
  mix(from: number, to: number): Promise<AudioBuffer> {
    const context = new OfflineAudioContext(2, Math.max(1, Math.round(to * RATE) - Math.round(from * RATE)), RATE);
    for (const { src, at, dur, off, env } of this.items) {
      const buffer = this.buffers.get(src);
      const [start, end] = [Math.max(at, from), Math.min(at + dur, to)];
      if (!buffer || start >= end) continue;
      const gain = new GainNode(context, { gain: gainAt(env, start) });
      gain.gain.setValueAtTime(gainAt(env, start), start - from);
      for (const [time, level] of env) if (time > start && time < end) gain.gain.linearRampToValueAtTime(level, time - from);
      gain.gain.linearRampToValueAtTime(gainAt(env, end), end - from);
      const source = new AudioBufferSourceNode(context, { buffer });
      source.connect(gain).connect(context.destination);
      source.start(start - from, off + start - at, end - start);
    }
    return context.startRendering();
  }

  private async load(src: string): Promise<void> {
    try {
      const answer = await fetchFile(mediaAddress(src));
      if (!answer.ok) throw new Error(`Could not fetch ${src}`);
      const file = await answer.blob();
      const buffer = await new OfflineAudioContext(2, 1, RATE).decodeAudioData(await file.arrayBuffer()).catch(async (error) => {
        if (await hasSound(file)) throw error;
      });
      if (buffer) this.buffers.set(src, buffer);
    } catch (error) {
      console.warn(error);
      this.missing++;
    }
  }
}

/** Some recordings have none, which is no fault. */
async function hasSound(file: Blob): Promise<boolean> {
  const { ALL_FORMATS, BlobSource, Input } = await import('mediabunny');
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    return (await input.getPrimaryAudioTrack()) !== null || (await input.getPrimaryVideoTrack()) === null;
  } finally {
    input.dispose();
  }
}
