import { crossOriginOf } from '#common/media/picture-address.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { mediaAddress } from './media-address.ts';
import { audioPlan, gainAt, type SoundItem } from './motion/sound.ts';

/** In seconds, how far a sound may be off. */
const drift = 0.25;

/** Plays what a video sounds like, in step with its picture. */
export class Sounds {
  private document: DesignDocument | undefined;
  private key = '';
  private players: { readonly item: SoundItem; readonly audio: HTMLAudioElement }[] = [];

  constructor(private readonly refused: () => void) {}

  /** The sounds at a time of the video, from now on. */
  play(document: DesignDocument, t: number): void {
    this.follow(document);
    for (const { item, audio } of this.players) {
      const { at, dur, off, env } = item;
      const place = off + t - at;
      // One that is shorter than was said would begin anew.
      const isOver = place >= audio.duration - (audio.ended ? drift : 0);
      if (t < at || t >= at + dur || isOver) {
        if (!audio.paused) audio.pause();
        continue;
      }
      audio.volume = clamp(gainAt(env, t), 0, 1);
      if (audio.paused && !audio.error) {
        move(audio, place);
        audio.play().catch((problem: DOMException) => problem.name === 'NotAllowedError' && this.refused());
      } else if (Math.abs(audio.currentTime - place) > drift) move(audio, place);
    }
  }

  pause(): void {
    for (const { audio } of this.players) audio.pause();
  }

  /** Lets go of the files. */
  end(): void {
    this.document = undefined;
    this.key = '';
    for (const { audio } of this.players.splice(0)) {
      audio.pause();
      audio.removeAttribute('src');
      audio.load();
    }
  }

  /** Most edits change nothing that is heard. */
  private follow(document: DesignDocument): void {
    if (document === this.document) return;
    this.document = document;
    const { items } = audioPlan(document);
    const key = JSON.stringify(items);
    if (key === this.key) return;
    this.end();
    this.document = document;
    this.key = key;
    this.players = items.map((item) => ({ item, audio: audioFor(item.src) }));
  }
}

/** Some hosts only send files from their beginning, and each try would start them anew. */
function move(audio: HTMLAudioElement, time: number): void {
  const { seekable } = audio;
  if (seekable.length > 0 && time <= seekable.end(seekable.length - 1)) audio.currentTime = time;
}

export function audioFor(stored: string, preload: 'auto' | 'metadata' = 'auto'): HTMLAudioElement {
  const src = mediaAddress(stored);
  return Object.assign(new Audio(), { crossOrigin: crossOriginOf(src), preload, src });
}
