/*
 * Plays the selected version in a video element and draws a control bar over its state. The
 * element itself holds time, volume, speed and pause; the bar, the keys and `seek` write to it,
 * and its events ask for the redraw that shows the result. Until `hold` has received the element
 * and it has data for the selected version, there is no bar and the loading note stands below, or
 * the unreadable note if the element reports an error.
 */
import { html, nothing } from 'lit';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { dropDown, toolButton } from '#common/widgets/fields/choices.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { typed } from '../fields.ts';
import { checkLivePreview, timelineMarkers } from '../review/video-comments.ts';
import { loading, unreadable, type Viewer } from './Viewer.ts';

/**
 * The keys have one decimal because the bar looks the speed up with `toFixed(1)`: a rate of 1
 * becomes 1.0.
 */
const rates = { '0.5': '0.5x', '1.0': '1x', '1.5': '1.5x', '2.0': '2x' };

/** A video with its own bar, whose timeline carries the comments. */
export class VideoViewer implements Viewer {
  video?: HTMLVideoElement;

  constructor(private readonly file: DesignFilesController) {}

  get takesComments(): boolean {
    // The version id on the element tells whether it already belongs to the selected version. A
    // `readyState` of 0 means that nothing is known of the video yet.
    return this.video?.dataset.version === this.file.selectedDesignFileVersion.id && Boolean(this.video?.readyState);
  }

  /** A recording may not know its length. */
  get duration(): number {
    const { duration = 0, seekable } = this.video ?? {};
    // The length is NaN before the metadata arrives and Infinity for a stream without a known end.
    // Then the end of the first seekable range counts, up to 86,400 seconds, or 0 if there is
    // none.
    return Number.isFinite(duration) ? duration : seekable?.length ? Math.min(seekable.end(0), 86_400) : 0;
  }

  /** Goes to a time of the video, which begins there if its length is not known yet. */
  seek(time: number): void {
    // With a length of 0 the limit becomes the wanted time itself; a limit of 0 would send each
    // seek to the start.
    if (this.video) this.video.currentTime = clamp(time, 0, this.duration || time);
  }

  draw(): unknown {
    const { id, previewURL } = this.file.selectedDesignFileVersion;
    // `redraw` is handed over as a bare function here, so it must work without being called on its
    // controller.
    const { redraw, designfileCommentsController: comments } = this.file;
    const isBroken = this.video?.dataset.version === id && this.video.error;
    const follow = () => {
      checkLivePreview(comments, this.video?.currentTime ?? 0);
      redraw();
    };
    // Single frames are copied into a canvas, which the browser allows only for a file that was asked for in this way.
    return html`<div class="design-player" data-theme="dark" tabindex="0" role="group" aria-label="Video" @keydown=${this.useKey}>
        <video crossorigin="use-credentials" src=${previewURL} data-version=${id} ${ref(this.hold)} @click=${this.toggle} @dblclick=${this.toggleFullScreen}
          @loadeddata=${redraw} @error=${redraw} @play=${redraw} @pause=${redraw} @volumechange=${redraw} @timeupdate=${follow}></video>
        ${this.takesComments && this.video ? this.bar(this.video) : nothing}
      </div>
      ${isBroken ? unreadable() : this.takesComments ? nothing : loading()}`;
  }

  private bar(video: HTMLVideoElement): unknown {
    const { paused, currentTime, playbackRate, muted, volume } = video;
    const { designfileCommentsController: comments } = this.file;
    const rate = { value: playbackRate.toFixed(1), write: (value: string) => Object.assign(video, { playbackRate: Number(value) }) };
    // In the timeline `max` comes before the value, since a range input cuts its value down to the
    // maximum it has at that moment. `live` compares with what the input really shows, which the
    // user may have moved since the last draw.
    return html`<div class="design-player-bar">
      ${toolButton(paused ? 'Play' : 'Pause', paused ? 'player-play' : 'player-pause', this.toggle)}
      <div class="design-timeline">
        ${comments.COMMENT_MODE ? timelineMarkers(comments, this) : nothing}
        <input type="range" aria-label="Time" step="any" max=${this.duration} .value=${live(String(currentTime))}
          @input=${(event: Event) => this.seek(Number(typed(event)))} />
      </div>
      <span class="qz-count">${formatMediaTime(currentTime)} / ${formatMediaTime(this.duration)}</span>
      <input type="range" aria-label="Volume" data-tooltip step="0.05" max="1" .value=${live(String(muted ? 0 : volume))}
        @input=${(event: Event) => this.setVolume(Number(typed(event)))} />
      ${dropDown<string>('Speed', rate, rates)}${toolButton('Full screen', 'arrows-maximize', this.toggleFullScreen)}
    </div>`;
  }

  private setVolume(volume: number): void {
    // Setting a volume also ends the muting. The clamp is needed because a media element throws
    // for a volume outside 0 to 1, as 0.95 + 0.1 from the arrow key would be.
    Object.assign(this.video ?? {}, { muted: false, volume: clamp(volume, 0, 1) });
  }

  private readonly hold = (element?: Element): void => {
    this.video = element as HTMLVideoElement | undefined;
  };

  private readonly toggle = (): void => {
    // `play` returns a promise that rejects when the browser refuses to start; the redraw then
    // shows the button as it stands.
    if (this.video?.paused) this.video.play().catch(this.file.redraw);
    else this.video?.pause();
  };

  /**
   * The parent of the video goes full screen, not the video, so that the bar comes along.
   */
  private readonly toggleFullScreen = (): void =>
    void (document.fullscreenElement ? document.exitFullscreen() : this.video?.parentElement?.requestFullscreen());

  /** Handles the keys. While the player has the focus the arrows are its own. A digit goes to that tenth of the video. */
  private readonly useKey = (event: KeyboardEvent): void => {
    const { video } = this;
    const { key, ctrlKey, metaKey, altKey, target } = event;
    // Space on a focused button already presses that button, so it is left to the browser, as are
    // combinations with Ctrl, Meta or Alt.
    if (!video || ctrlKey || metaKey || altKey || (key === ' ' && target instanceof HTMLButtonElement)) return;
    const keys: Record<string, () => unknown> = {
      ' ': this.toggle,
      f: this.toggleFullScreen,
      m: () => Object.assign(video, { muted: !video.muted }),
      ArrowLeft: () => this.seek(video.currentTime - 5),
      ArrowRight: () => this.seek(video.currentTime + 5),
      ArrowUp: () => this.setVolume(video.volume + 0.1),
      ArrowDown: () => this.setVolume(video.volume - 0.1),
    };
    // In a video of 200 seconds the key 3 goes to 60, and 0 goes to the start.
    const act = /^\d$/.test(key) ? () => this.seek((this.duration * Number(key)) / 10) : keys[key];
    if (!act) return;
    // Only keys with an action lose their usual effect, so Tab still moves the focus.
    event.preventDefault();
    act();
  };
}
