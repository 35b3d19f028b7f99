/*
 * Encodes a film from pictures that the caller draws and from sound that is mixed here.
 * `makeSound` comes first and returns a track or a note on why there is none; `makeFilm` then adds
 * picture and sound to one output in step with each other. The bytes go to a draft file where one
 * can be opened, and otherwise to memory. An error or a cancel ends the output and removes the
 * draft before it is passed on.
 */
import {
  AudioBufferSource,
  BufferTarget,
  CanvasSource,
  canEncodeAudio,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  WebMOutputFormat,
} from 'mediabunny';
import { otherWork } from '#common/utils/other-work.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { total } from '../motion/scenes.ts';
import { DraftFile } from './DraftFile.ts';
import { type FilmKind, type OutSize, pickConfig } from './encoding.ts';
import { RATE, SoundTrack } from './SoundTrack.ts';

/** Draws a time of the video. */
export type Draw = (canvas: OffscreenCanvas, t: number) => Promise<void>;

interface Given {
  readonly document: DesignDocument;
  readonly kind: FilmKind;
  readonly size: OutSize;
  readonly fps: number;
  readonly draw: Draw;
  readonly sound?: SoundTrack | undefined;
  readonly signal: AbortSignal;
  readonly drawn: (frames: number, of: number) => void;
}

/** In seconds, how much sound is mixed at once. */
const piece = 10;
const soundOf = { mp4: 'aac', webm: 'opus' } as const;
const soundBits = 160_000;
/** The samples in a packet of AAC. */
const packet = 1024;

/** How many frames so much of a video has. */
export const framesOf = (document: DesignDocument, fps: number): number => Math.max(1, Math.round(total(document) * fps));

/** The sound of a film, and what there is to say about it. */
export async function makeSound(document: DesignDocument, kind: FilmKind): Promise<{ sound?: SoundTrack; note: string }> {
  // A failure in here becomes a note and not a rejection, so the film is still made without sound.
  try {
    const options = { numberOfChannels: 2, sampleRate: RATE };
    // Registering adds an AAC encoder for browsers that lack one. The check below must come after
    // it, because it then counts that encoder too.
    if (kind === 'mp4' && !(await canEncodeAudio('aac', options))) (await import('@mediabunny/aac-encoder')).registerAacEncoder();
    if (!(await canEncodeAudio(soundOf[kind], options)))
      return { note: `This browser can't add sound to ${kind.toUpperCase()} files, so it is silent.` };
    const sound = await SoundTrack.open(document);
    const note = sound.missing > 0 ? "Some sounds couldn't be read and were left out." : '';
    // Silent sound is left out altogether, so that `makeFilm` adds no audio track.
    return { ...(!sound.isSilent && { sound }), note };
  } catch (error) {
    console.warn(error);
    return { note: "The sound couldn't be mixed, so the file is silent." };
  }
}

/** Encodes a video frame by frame, into a file that grows outside of the memory. */
export async function makeFilm({ document, kind, size, fps, draw, sound, signal, drawn }: Given): Promise<Blob> {
  // Comes before the draft is opened, so a missing encoder leaves nothing to tidy up.
  const config = await pickConfig(kind, size.w, size.h, fps);
  if (!config) throw new Error(`No encoder for ${kind}`);
  const draft = await DraftFile.open();
  const memory = new BufferTarget();
  const [length, frames] = [total(document), framesOf(document, fps)];
  const output = new Output({
    format: kind === 'mp4' ? new Mp4OutputFormat({ fastStart: 'reserve' }) : new WebMOutputFormat(),
    target: draft ? new StreamTarget(draft.stream, { chunked: true, chunkSize: 2 ** 22 }) : memory,
  });
  const canvas = new OffscreenCanvas(size.w, size.h);
  const { codec, bitrate = 0 } = config;
  const name = codec.startsWith('avc1') ? 'avc' : codec.startsWith('vp09') ? 'vp9' : 'vp8';
  const picture = new CanvasSource(canvas, { codec: name, fullCodecString: codec, bitrate });
  output.addVideoTrack(picture, { frameRate: fps, maximumPacketCount: frames });
  const track = sound && new AudioBufferSource({ codec: soundOf[kind], bitrate: soundBits });
  // With `reserve`, an MP4 keeps room for its index at the front, so each track must state its
  // largest number of packets. At 48,000 samples a second, 10 s would be 469 packets, and 16 more
  // are spare.
  if (track) output.addAudioTrack(track, { maximumPacketCount: Math.ceil((length * RATE) / packet) + 16 });
  try {
    await output.start();
    let heard = 0;
    for (let index = 0; index < frames; index++) {
      const time = index / fps;
      // Sound is added just before the pictures that need it, so that it isn't all held at once. A
      // film of 25 s gets 0 to 10 at its start, 10 to 20 at 10 s and 20 to 25 at 20 s.
      if (track && time >= heard && heard < length) {
        const end = Math.min(length, heard + piece);
        await track.add(await sound.mix(heard, end));
        heard = end;
      }
      await draw(canvas, time);
      signal.throwIfAborted();
      // Takes what is on the canvas at this moment, so the drawing must be complete. Waiting here
      // also keeps frames from piling up before a slow encoder.
      await picture.add(time, 1 / fps);
      drawn(index + 1, frames);
      await otherWork();
      signal.throwIfAborted();
    }
    await output.finalize();
    return (await draft?.file(`video/${kind}`)) ?? new Blob([memory.buffer as ArrayBuffer], { type: `video/${kind}` });
  } catch (error) {
    // An error while cancelling is dropped, so that the caller gets the one that began it.
    await output.cancel().catch(() => {});
    await draft?.remove();
    throw error;
  }
}
