/*
 * Wraps one audio or video element in controls that are redrawn whenever the element reports a
 * change. Position, duration and play state are read from the element at each draw, so hasFailed
 * is the only state of playback kept beside it. The owner calls load() once an address is known
 * and aborts the lifetime to release the file.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';

/** Plays a recording, with a wave for a voice and a track for a picture. */
export class MediaPlayer {
  readonly element = Object.assign(document.createElement('div'), { className: 'pin-player' });
  readonly media: HTMLVideoElement | HTMLAudioElement;
  private readonly wave: number[] | undefined;
  private hasFailed = false;

  /** `length` counts for a file that does not tell its own. The same `seed` draws the same wave. */
  constructor(
    medium: 'audio' | 'video',
    private readonly length: number,
    seed: string,
    private readonly lifetime: AbortSignal,
  ) {
    const media = document.createElement(medium);
    this.media = media;
    this.wave = medium === 'audio' ? seedMediaWave(seed, 36) : undefined;
    for (const type of ['play', 'pause', 'timeupdate', 'ended', 'durationchange']) media.addEventListener(type, () => this.draw());
    // A file that fails to load is treated like a missing address.
    media.addEventListener('error', () => this.load(undefined), { signal: lifetime });
    media.addEventListener('click', () => this.toggle());
    lifetime.addEventListener('abort', () => {
      // Without its `src`, load() makes the browser stop playing and let go of the file.
      for (const name of ['src', 'poster']) media.removeAttribute(name);
      media.load();
    });
    this.draw();
  }

  /** Loads a recording. Without an address the player says that there is nothing to play. */
  load(address: string | undefined, poster?: string): void {
    // An address may arrive after the lifetime has ended; setting it would start the loading
    // again.
    if (this.lifetime.aborted) return;
    this.hasFailed = !address;
    if (poster) this.media.setAttribute('poster', poster);
    if (address) this.media.src = address;
    this.draw();
  }

  private toggle(): void {
    // play() rejects when the browser refuses to start; drawing again then shows the true state.
    if (this.media.paused) this.media.play().catch(() => this.draw());
    else this.media.pause();
  }

  private draw(): void {
    const { media, wave } = this;
    // The duration is NaN until the metadata is there and may be Infinity for a stream; `length`
    // stands in for both.
    const duration = Number.isFinite(media.duration) ? media.duration : this.length;
    const { currentTime } = media;
    const isPlaying = !media.paused && !media.ended;
    // Held at 1 because `length` may be shorter than the file, and 0 when no duration is known.
    const share = duration > 0 ? Math.min(1, currentTime / duration) : 0;
    const [now, whole] = [media.ended ? Math.round(duration) : currentTime, Math.round(duration)].map(formatMediaTime);
    const seek = ({ target }: Event) => {
      media.currentTime = (target as HTMLInputElement).valueAsNumber;
    };
    // With 36 bars and a share of 0.25, the bars 0 to 8 are lit.
    const bar = (height: number, index: number, { length }: number[]) =>
      html`<i class=${index < Math.round(share * length) ? 'qzOn' : ''} style="height: ${height}px"></i>`;
    const controls = html`<div class="qz-line">
      <button class="qz-tool" aria-label=${isPlaying ? 'Pause' : 'Play'} @click=${() => this.toggle()}>${icon(isPlaying ? 'player-pause' : 'player-play')}</button>
      <div class=${wave ? 'pin-wave' : 'pin-track'} style="--share: ${share * 100}%">
        ${wave?.map(bar) ?? nothing}
        <input type="range" aria-label="Position" aria-valuetext=${now ?? ''} min="0" max=${duration} step="any" .value=${String(currentTime)} @input=${seek} />
      </div>
      <span class="qz-count">${wave ? (isPlaying || currentTime > 0 ? now : whole) : `${now} / ${whole}`}</span>
    </div>`;
    render(this.hasFailed ? html`<p class="qz-quiet">This recording cannot be played.</p>` : [media, controls], this.element);
  }
}

/** The heights of so many bars, in pixels, the highest in the middle. */
export function seedMediaWave(text: string, count: number): number[] {
  let seed = 7;
  // The remainder keeps the seed below 233280. The text 'a' gives 7 * 31 + 97 = 314; an empty text
  // leaves 7.
  for (let index = 0; index < text.length; index++) seed = (seed * 31 + text.charCodeAt(index)) % 233_280;
  return Array.from({ length: count }, (_, index) => {
    seed = (seed * 9301 + 49_297) % 233_280;
    const envelope = Math.sin(((index + 0.5) / count) * Math.PI);
    // Heights run from 6 to 28. For 'a' and 36 bars the next seed is 170451 and the envelope
    // 0.044, so the first bar is 18 high.
    return Math.round(28 * (0.2 + 0.8 * Math.min(1, envelope * 0.6 + (seed / 233_280) * 0.7)));
  });
}
