import type { DesignDocument } from '#contract/powerups/design.ts';
import { videoSize } from '../motion/frame.ts';
import { hasClip } from '../motion/recordings.ts';
import { total } from '../motion/scenes.ts';

export type FilmKind = 'mp4' | 'webm';
export type VideoFileFormat = FilmKind | 'gif' | 'png' | 'svg';

/** The length of the longest GIF, in seconds. Recordings make large ones. */
export const GIF_SECONDS = 30;
const recordedSeconds = 15;
/** In pixels. */
const gifWidth = 640;
/** The greatest bitrate, in bits per second. */
const mostBits = 20_000_000;

/** What H.264 allows at each level: its byte, and the most blocks of 16 pixels in a frame and in a second. */
const levels = [
  [0x1f, 3600, 108_000],
  [0x28, 8192, 245_760],
  [0x2a, 8704, 522_240],
  [0x32, 22_080, 589_824],
  [0x33, 36_864, 983_040],
  [0x34, 36_864, 2_073_600],
] as const;

/** The codecs for an MP4, the best first. */
export function avcCodecs(w: number, h: number, fps: number): string[] {
  const blocks = Math.ceil(w / 16) * Math.ceil(h / 16);
  const [level] = levels.find(([, inFrame, inSecond]) => blocks <= inFrame && blocks * fps <= inSecond) ?? [0x34];
  return ['6400', '4D00', '42E0'].map((profile) => `avc1.${profile}${level.toString(16).toUpperCase()}`);
}

/** The first way in which this browser can encode such a film; nothing where it has none. */
export async function pickConfig(kind: FilmKind, width: number, height: number, fps: number): Promise<VideoEncoderConfig | undefined> {
  if (!('VideoEncoder' in globalThis)) return undefined;
  const bitrate = Math.min(mostBits, Math.round(width * height * fps * 0.12));
  const codecs = kind === 'mp4' ? avcCodecs(width, height, fps) : ['vp09.00.40.08', 'vp8'];
  for (const codec of codecs) {
    const config: VideoEncoderConfig = { width, height, bitrate, framerate: fps, codec, ...(kind === 'mp4' && { avc: { format: 'avc' } }) };
    const answer = await VideoEncoder.isConfigSupported(config).catch(() => undefined);
    if (answer?.supported) return config;
  }
  return undefined;
}

export interface OutSize {
  readonly w: number;
  readonly h: number;
}

/** The size of an exported file. `quality` is the shorter side of a film, in pixels. */
export function outSize(document: Pick<DesignDocument, 'pages'>, format: VideoFileFormat, quality: number): OutSize {
  const { w, h } = videoSize(document);
  if (format === 'png' || format === 'svg') return { w, h };
  if (format === 'gif') {
    const width = Math.min(gifWidth, w);
    return { w: width, h: Math.max(1, Math.round((h * width) / w)) };
  }
  const scale = quality / Math.min(w, h);
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return { w: even(w), h: even(h) };
}

/** Why a video cannot become such a file; empty when it can. */
export function limitError(document: DesignDocument | undefined, format: VideoFileFormat): string {
  if (!document?.pages.length) return 'Add a scene first.';
  const isRecorded = hasClip(document);
  const most = isRecorded ? recordedSeconds : GIF_SECONDS;
  if (format !== 'gif' || total(document) <= most) return '';
  return `A GIF holds up to ${most} seconds${isRecorded ? ' when it has a screen recording' : ''}. Export MP4 instead, or shorten the video.`;
}

/**
 * How long a frame of a GIF shows, in milliseconds. The format counts in hundredths of a second, and all delays together are as long as the
 * video.
 */
export const gifDelay = (index: number, fps: number): number =>
  (Math.round(((index + 1) * 100) / fps) - Math.round((index * 100) / fps)) * 10;
