/*
 * Turns a video document into one file of the wanted format. An SVG is written as text and returns
 * early; the other formats share one raster, which is prepared once, asked to draw a canvas for
 * each time, and released whether the work succeeds or fails. Sound comes before the raster, since
 * a film needs it from its first frame. Nothing stops by itself on cancelling: the checks of the
 * signal between the steps throw, and that rejection reaches the caller.
 */
import { otherWork } from '#common/utils/other-work.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { animatedSvg } from '../motion/animated.ts';
import { hasClip } from '../motion/recordings.ts';
import { scenes } from '../motion/scenes.ts';
import { audioPlan } from '../motion/sound.ts';
import { gifDelay, outSize, type VideoFileFormat } from './encoding.ts';
import { framesOf, makeFilm, makeSound } from './make-film.ts';
import { embed, QZ_VideoRaster } from './VideoRaster.ts';

export interface WantedVideoFile {
  readonly document: DesignDocument;
  readonly title: string;
  readonly format: VideoFileFormat;
  /** The shorter side of a film, in pixels. */
  readonly quality: number;
  readonly fps: number;
  /** An SVG plays on and on. */
  readonly loops: boolean;
  readonly signal: AbortSignal;
  /** What is being done, and how much of the whole is. */
  readonly tell: (status: string, share?: number) => void;
}

export interface MadeVideoFile {
  readonly file: Blob;
  /** What could not be loaded and is not in it. */
  readonly missing: number;
  /** What else it lacks, such as sound. */
  readonly note: string;
}

/** A recording could not be read, without which the video makes no sense. */
class RecordingError extends Error {
  override readonly name = 'RecordingError';
}

/** Makes a file of a video. Rejects when it is cancelled. */
export async function makeFile(wanted: WantedVideoFile): Promise<MadeVideoFile> {
  const { document, format, quality, fps, signal, tell } = wanted;
  if (format === 'svg') return makeSvg(wanted);
  const isFilm = format === 'mp4' || format === 'webm';
  const isHeard = isFilm && audioPlan(document).items.length > 0;
  if (isHeard) tell('Mixing the sound…', 0.02);
  const { sound, note } = isHeard ? await makeSound(document, format) : { note: '' };
  signal.throwIfAborted();
  const size = outSize(document, format, quality);
  const raster = new QZ_VideoRaster(document);
  const preparing = (share: number) => tell('Preparing pictures and fonts…', share * 0.15);
  // Preparing takes the first 0.15 of the progress and drawing the rest, so frame 50 of 100
  // reports 0.15 + 0.425 = 0.575.
  const drawn = (frames: number, of: number) => tell(`Drawing frame ${frames} of ${of}`, 0.15 + (0.85 * frames) / of);
  preparing(0);
  try {
    await raster.prepare((share) => !signal.aborted && preparing(share));
    signal.throwIfAborted();
    // Checked before any frame is drawn. Other things that fail to load don't stop the work; they
    // are only counted in `missing`.
    if (raster.clipErrors > 0) throw new RecordingError();
    const draw = (canvas: OffscreenCanvas, t: number) => raster.frame(canvas, t);
    const file = isFilm
      ? await makeFilm({ document, kind: format, size, fps, draw, sound, signal, drawn })
      : await (format === 'gif' ? makeGif : makePoster)({ ...wanted, size, draw, drawn });
    return { file, missing: raster.missing.length, note };
  } finally {
    raster.release();
  }
}

type Drawn = Pick<Parameters<typeof makeFilm>[0], 'size' | 'draw' | 'drawn'> & WantedVideoFile;

/**
 * Draws all frames on one canvas and hands their pixels to the writer in order, so only one frame
 * is drawn at a time.
 */
async function makeGif({ document, fps, size, draw, drawn, signal }: Drawn): Promise<Blob> {
  const { GifWriter } = await import('./GifWriter.ts');
  const writer = new GifWriter(size.w, size.h);
  const canvas = new OffscreenCanvas(size.w, size.h);
  // The pixels are read back for each frame, which is slow from a canvas that the browser keeps on
  // the graphics card.
  const pen = canvas.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  try {
    const frames = framesOf(document, fps);
    for (let index = 0; index < frames; index++) {
      await draw(canvas, index / fps);
      await writer.add(pen.getImageData(0, 0, size.w, size.h), gifDelay(index, fps));
      drawn(index + 1, frames);
      await otherWork();
      signal.throwIfAborted();
    }
    return await writer.finish();
  } finally {
    // Runs after a finished GIF as well as after an error or a cancel.
    writer.end();
  }
}

async function makePoster({ document, size, draw }: Drawn): Promise<Blob> {
  const canvas = new OffscreenCanvas(size.w, size.h);
  await draw(canvas, posterTime(document));
  return canvas.convertToBlob({ type: 'image/png' });
}

/** The first time at which all of the first scene is there. */
export function posterTime(document: Pick<DesignDocument, 'pages'>): number {
  // Elements without an entrance add nothing to the list, and the 0 below stands in when it is
  // empty.
  const ends = (document.pages[0]?.els ?? []).flatMap(({ anim }) => (anim?.in ? anim.in.at + anim.in.dur : []));
  // An entrance that ends at 1.2 s in a scene of 3 s gives 1.25. In a scene of 0.2 s the time is
  // held at 0.15, before the scene ends, and without scenes it is 0.
  return Math.max(0, Math.min(Math.max(0, ...ends) + 0.05, (scenes(document)[0]?.dur ?? 0) - 0.05));
}

/**
 * Needs neither a raster nor frames, so `quality` and `fps` have no effect here.
 */
async function makeSvg({ document, title, loops, tell, signal }: WantedVideoFile): Promise<MadeVideoFile> {
  tell('Embedding fonts and pictures…', 0.3);
  const { fontCss, previews, missing } = await embed(document);
  signal.throwIfAborted();
  const svg = animatedSvg(document, { fontCss, previews, title, loop: loops });
  const note = hasClip(document) ? 'An SVG only has still pictures of screen recordings.' : '';
  return { file: new Blob([svg], { type: 'image/svg+xml' }), missing: missing.length, note };
}
