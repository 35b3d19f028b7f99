import type { DesignDocument } from '../../../../../../contract/powerups/design.ts';
import type { Frame } from './motion/frame.ts';
import { type Clip, clipTime } from './motion/recordings.ts';

/** In seconds, how far a recording may be off while it plays, and while it stands still. */
const [drift, accuracy] = [0.25, 0.02];

/** Has the recordings of a frame show what they show then. */
export function followVideos(svg: SVGSVGElement, { pages }: DesignDocument, frame: Frame, isPlaying: boolean): void {
  for (const video of svg.querySelectorAll('video')) {
    const shown = frame.scenes.flatMap(({ i, moment }) => {
      const clip = pages[i]?.els.find(({ id }) => id === video.dataset.clip);
      return clip ? { time: clipTime(clip as Clip, moment.lt), isMoving: moment.lt < moment.dur } : [];
    })[0];
    const isRunning = isPlaying && shown?.isMoving === true;
    // It is silent, and its sound is one of those of the video.
    if (video.paused === isRunning) void (isRunning ? video.play().catch(() => {}) : video.pause());
    if (shown && Math.abs(video.currentTime - shown.time) > (isRunning ? drift : accuracy)) video.currentTime = shown.time;
  }
}
