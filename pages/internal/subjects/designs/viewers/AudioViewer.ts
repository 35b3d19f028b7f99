/*
 * Draws the bar of a sound and binds its buttons to a `Player`, which lives only as long as the
 * bar is in the page. `hold` makes and ends that player, so the handlers allow for there being
 * none.
 */
import { html } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { Player } from '#common/media/Player.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { typed } from '../fields.ts';
import type { Viewer } from './Viewer.ts';

/** The bar that a `Player` fills. */
export class AudioViewer implements Viewer {
  private player?: Player;
  /**
   * Kept outside the player, so that the next one starts with the same loudness.
   */
  private volume = 1;

  constructor(private readonly file: DesignFilesController) {}

  draw(): unknown {
    const setVolume = (event: Event) => {
      this.volume = Number(typed(event));
      this.player?.volume(this.volume);
    };
    // `hold` is a field because `ref` calls a changed function anew; one made in each drawing
    // would end the sound at every redraw.
    return html`<div class="design-audio" ${ref(this.hold)}>
      <h3 class="qz-heading qz-clip" id="qzAudiotrack"></h3>
      <div class="design-wave" @click=${this.seek}><div id="waveform"></div><div id="qzAudioProgress"></div></div>
      <div class="qz-line">
        <button class="qz-btn is-main" id="qzAudioPlayBtn" @click=${() => this.player?.play()}>${icon('player-play')}Play</button>
        <button class="qz-btn is-main" id="qzAudioPauseBtn" hidden @click=${() => this.player?.pause()}>${icon('player-pause')}Pause</button>
        <span class="qz-count qz-grow"><span id="qzAudioTimer">0.00</span> / <span id="qzAudioDuration">0.00</span></span>
        <input type="range" id="qzAudioVolume" hidden aria-label="Loudness" step="0.05" max="1" value=${this.volume} @input=${setVolume} />
        ${toolButton('Volume', 'volume', () => this.player?.toggleVolume())}
      </div>
    </div>`;
  }

  /** The sound ends when its bar leaves the page. */
  private readonly hold = (element?: Element): void => {
    this.player?.reset();
    this.player = undefined;
    if (!element) return;
    const { project, selectedDesignFileVersion } = this.file;
    // Lit calls `hold` while it is still rendering, when the bar may not be in the document yet.
    // The microtask runs after that, when elements can be found by their ids.
    queueMicrotask(() => {
      this.player = new Player([{ title: project.title, file: selectedDesignFileVersion.previewURL }]);
      this.player.volume(this.volume);
    });
  };

  /** A sound that has not been played yet does not know its length. */
  private readonly seek = async ({ clientX, currentTarget }: MouseEvent): Promise<void> => {
    const { player } = this;
    // Read before the `await`, because the event loses its `currentTarget` once its handling is
    // over.
    const { x, width } = (currentTarget as Element).getBoundingClientRect();
    if (!player?.playlist[0]?.howl) await player?.play();
    // A click 150 pixels into a wave of 600 gives 0.25.
    player?.seek((clientX - x) / width);
  };
}
