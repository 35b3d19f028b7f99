/*
 * Repacks a video with mediabunny into a buffer in memory, after checking that the main tracks
 * will survive.
 */
import { BlobSource, BufferTarget, Conversion, Input, MP4, Output, QTFF, WebMOutputFormat } from 'mediabunny';

/** A QuickTime video as WebM. Rejects when its picture or its sound would be lost. `progress` hears the share that is done. */
export async function convertToWebM(file: File, signal: AbortSignal, progress: (share: number) => void): Promise<File> {
  const input = new Input({ source: new BlobSource(file), formats: [QTFF, MP4] });
  const target = new BufferTarget();
  try {
    const conversion = await Conversion.init({ input, output: new Output({ format: new WebMOutputFormat(), target }) });
    const main = await Promise.all([input.getPrimaryVideoTrack(), input.getPrimaryAudioTrack()]);
    // Only the primary tracks count: a discarded second sound track is accepted. A video without
    // sound gives null here, which equals no discarded track.
    const isWhole = conversion.isValid && !conversion.discardedTracks.some(({ track }) => main.some((each) => each === track));
    if (!isWhole) throw new Error('This machine cannot read the video');
    // Has to come before the listener, which would not hear an abort that is already past.
    signal.throwIfAborted();
    signal.addEventListener('abort', () => void conversion.cancel());
    conversion.onProgress = progress;
    await conversion.execute();
    // `clip.mov` becomes `clip.webm`. The buffer is complete only after `execute`.
    return new File([target.buffer as ArrayBuffer], `${file.name.replace(/\.\w+$/, '')}.webm`, { type: 'video/webm' });
  } finally {
    input.dispose();
  }
}
