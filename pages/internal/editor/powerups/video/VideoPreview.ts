import { display_ActionIndicator } from '#common/utils/notices.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { MovingPicture } from './MovingPicture.ts';
import { locate, scenes, total } from './motion/scenes.ts';
import { followVideos } from './recordings/follow-videos.ts';
import { Sounds } from './Sounds.ts';

/** The owner of a preview, which hears what that does. */
export interface PreviewOwner {
  /** The preview has begun or ended to play, stands at another time, or gives way to what is edited. */
  changed(): void;
  /** Called with each frame while the video plays, for playheads. */
  moved?(t: number): void;
  /** The preview has stopped in another scene. */
  turnTo(scene: string): void;
}

/** In seconds: a window that was busy does not jump. */
const longestStep = 0.1;

/** The playhead of a video in one window, with its picture and its sound. None of this is stored. */
export class VideoPreview {
  /** Seconds from the start of the video. */
  t = 0;
  playing = false;
  /** The frame at the playhead shows, in place of the scene that is edited. */
  isOn = false;
  private document: DesignDocument | undefined;
  private readonly picture = new MovingPicture(() => this.isOn && this.draw(), { hasVideos: true });
  private readonly sounds = new Sounds(() => this.tellOfSilence());
  private stopAt: number | undefined;
  private frame = 0;
  private isSilent = false;
  /** A window that is out of sight draws no frames, and would only be heard. */
  private readonly pauseUnseen = () => document.hidden && this.pause();

  constructor(private readonly owner: PreviewOwner) {}

  /** The picture, in units of the page. */
  get svg(): SVGSVGElement {
    return this.picture.svg;
  }

  get total(): number {
    return total(this.document);
  }

  /** The scene under the playhead, by its place. */
  get scene(): number {
    return locate(this.document, this.t)?.i ?? 0;
  }

  /** The video as it is now; it may change while it plays. The playhead stays in its scene, whatever others do before that. */
  show(document: DesignDocument): void {
    if (document === this.document) return;
    const [before, at] = [this.t, locate(this.document, this.t)];
    const id = at && this.document?.pages[at.i]?.id;
    const scene = scenes(document)[document.pages.findIndex((page) => page.id === id)];
    this.document = document;
    this.t = scene && at ? scene.t0 + Math.min(at.lt, scene.dur) : Math.min(before, this.total);
    if (this.stopAt !== undefined && scene) this.stopAt = scene.t0 + scene.dur;
    if (this.isOn) this.draw();
  }

  /** Plays from the playhead to the end, or until that of its scene, where the scene that is edited shows again. */
  play(until?: number): void {
    if (this.playing || !this.document?.pages.length) return;
    if (this.t >= this.total - 0.02) this.t = 0;
    this.stopAt = until;
    this.playing = true;
    this.isOn = true;
    this.draw();
    this.owner.changed();
    let last = performance.now();
    const step = (now: number) => {
      const passed = clamp((now - last) / 1000, 0, longestStep);
      last = now;
      this.frame = requestAnimationFrame(step);
      this.advance(passed);
    };
    this.frame = requestAnimationFrame(step);
    document.addEventListener('visibilitychange', this.pauseUnseen);
  }

  /** One scene, once. One beyond the end of the video never plays. */
  playScene(index: number): void {
    const scene = scenes(this.document)[index];
    if (!scene?.dur) return;
    this.halt();
    this.t = scene.t0;
    this.play(scene.t0 + scene.dur);
  }

  /** The frame stays until somebody works on the stage. */
  pause(): void {
    if (!this.playing) return;
    this.halt();
    this.settle();
  }

  seek(t: number): void {
    if (!this.document?.pages.length) return;
    this.halt();
    this.t = clamp(t, 0, this.total);
    this.isOn = true;
    this.settle();
  }

  /** Gives way to the scene that is edited. */
  leave(): void {
    if (!this.isOn) return;
    const wasPlaying = this.playing;
    this.halt();
    this.isOn = false;
    if (wasPlaying) this.turn();
    this.owner.changed();
  }

  /** Goes back to the start for somebody who has not seen the video yet: the first scene shows as a still. */
  goToStart(): void {
    this.leave();
    this.t = 0;
  }

  /** Puts the playhead on a scene that is edited from now on, unless it is within it. */
  goTo(index: number): void {
    const scene = scenes(this.document)[index];
    if (!scene || this.scene === index) return;
    this.t = scene.t0;
  }

  /** Nobody looks any more. */
  end(): void {
    this.halt();
    this.isOn = false;
    this.sounds.end();
  }

  private advance(passed: number): void {
    const { document, stopAt } = this;
    if (!document) return;
    this.t += passed;
    const end = Math.min(stopAt ?? Number.POSITIVE_INFINITY, this.total);
    if (this.t < end) {
      this.draw();
      this.sounds.play(document, this.t);
      this.owner.moved?.(this.t);
      return;
    }
    // At that time the next scene has already begun, so the preview stops just before it.
    this.t = stopAt === undefined ? end : Math.max(0, end - 0.001);
    if (stopAt === undefined) this.pause();
    else this.leave();
  }

  private halt(): void {
    cancelAnimationFrame(this.frame);
    document.removeEventListener('visibilitychange', this.pauseUnseen);
    this.playing = false;
    this.stopAt = undefined;
    this.sounds.pause();
    for (const video of this.svg.querySelectorAll('video')) video.pause();
  }

  private settle(): void {
    this.turn();
    this.draw();
    this.owner.changed();
  }

  private turn(): void {
    const scene = this.document?.pages[this.scene];
    if (scene) this.owner.turnTo(scene.id);
  }

  private draw(): void {
    if (this.document) followVideos(this.svg, this.document, this.picture.show(this.document, this.t), this.playing);
  }

  /** Once for each window that does not let it play. */
  private tellOfSilence(): void {
    if (this.isSilent) return;
    this.isSilent = true;
    display_ActionIndicator("The browser didn't let the sound play. Click the video once, then press Play again.");
  }
}
