import type { DesignDocument, DesignElement } from '#contract/powerups/design.ts';
import type { ClipElement } from '#contract/powerups/video.ts';
import type { VideoMoment } from '../motion/frame.ts';
import { clipTime } from '../motion/recordings.ts';

/** In seconds, how far a recording may be off while it plays, and while it stands still. */
const [drift, accuracy] = [0.25, 0.02];

/** Has the recordings of a scene that is edited show their place at this second of it, or the end that is being moved. */
export function showStill(svg: SVGSVGElement, elements: readonly DesignElement[], lt: number, stored: readonly DesignElement[] = []): void {
  for (const element of elements) {
    const video = element.type === 'clip' && svg.querySelector<HTMLVideoElement>(`video[data-clip="${CSS.escape(element.id)}"]`);
    if (!video) continue;
    const before = stored.find(({ id }) => id === element.id) as ClipElement | undefined;
    const [start, end] = element.trim ?? [0, element.vdur ?? 0];
    const isEndMoved = before !== undefined && end !== (before.trim?.[1] ?? before.vdur ?? 0) && start === (before.trim?.[0] ?? 0);
    const time = isEndMoved ? Math.max(start, end - accuracy) : clipTime(element, lt);
    if (Math.abs(video.currentTime - time) > accuracy) video.currentTime = time;
  }
}

/** Has the recordings of a frame show what they show then. */
export function followVideos(svg: SVGSVGElement, { pages }: DesignDocument, frame: VideoMoment, isPlaying: boolean): void {
  for (const video of svg.querySelectorAll('video')) {
    const shown = frame.scenes.flatMap(({ i, moment }) => {
      const clip = pages[i]?.els.find(({ id }) => id === video.dataset.clip);
      return clip ? { time: clipTime(clip as ClipElement, moment.lt), isMoving: moment.lt < moment.dur } : [];
    })[0];
    const isRunning = isPlaying && shown?.isMoving === true;
    // The element itself is silent: its sound is one of those of the video.
    if (video.paused === isRunning) void (isRunning ? video.play().catch(() => {}) : video.pause());
    if (shown && Math.abs(video.currentTime - shown.time) > (isRunning ? drift : accuracy)) video.currentTime = shown.time;
  }
}
