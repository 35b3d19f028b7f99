/*
 * Shows a sound on the board as a bar, with its waveform above when the look asks for it. On each
 * drawing, `screen` settles autoplay, drops a wave that no longer fits the look or the address,
 * and makes a new one if it is wanted. The wave and the media controls share the one audio element
 * that `load` returns, so playing through the controls also moves the progress in the wave.
 * Leaving the layer has to end both the wave and the playback.
 */
import { html, nothing } from 'lit';
import { crossOriginOf } from '#common/media/picture-address.ts';
import { withProperties } from '../../components/base/kind.ts';
import { font } from '../../components/base/properties.ts';
import type { PlayedFile } from './FilePlayer.ts';
import { playing, TimedPlayer } from './TimedPlayer.ts';

export { QZ_AudioPlayer_IDQuickSettings, QZ_AudioPlayer_IDSettings } from './panels.ts';

/** How long a picture of the page waits for the wave, in milliseconds. */
const patience = 10_000;

const audio = {
  fileID: '',
  audiotype: 'upload',
  playerTheme: 'minimal' as 'minimal' | 'waveform',
  text: '',
  audioData: '',
  ...playing,
  ...font(),
  esize: { width: 360, height: 72 },
};

/** A bar, with the wave of the sound over it if the user wants that. It goes on playing while one works elsewhere on the board. */
export class QZ_AudioPlayer_ID extends withProperties(TimedPlayer, audio) {
  override readonly kindTitle = 'Sound';
  protected override readonly medium = 'audio';
  readonly generating = { noun: 'sound', onlyCreates: true };
  readonly supportedModels = ['audiomodeltype'] as const;
  override readonly kindIcon = 'music';
  override readonly file: PlayedFile = {
    kind: 'audio',
    noun: 'sound',
    source: 'audiotype',
    ending: /\.mp3(\?.*)?$/i,
    question: "The URL doesn't end with .mp3. Are you sure this is a valid audio file?",
    generated: { field: 'generatedaudioid', ending: '.mp3' },
  };
  /**
   * Keeps the address it was drawn from, so that `screen` can tell when the file has changed. It
   * is undefined as long as the look is 'minimal'.
   */
  private wave: { readonly element: HTMLElement; readonly address: string; end(): void } | undefined;

  protected override screen(address: string): unknown {
    this.playByItself();
    // This has to come before the next line: `??=` keeps what is there, so the wave of the former
    // file would stay if it were not cleared first.
    if (this.playerTheme !== 'waveform' || this.wave?.address !== address) this.endWave();
    if (this.playerTheme === 'waveform') this.wave ??= this.drawWave(address);
    return html`<div class="player-sound theme-minimal color-dark">
      ${this.wave?.element ?? nothing}${this.isUsed ? this.controlled() : this.bar()}${this.problemLine()}
    </div>`;
  }

  /**
   * The wave goes first, while the audio element that it is tied to still exists. The parent then
   * ends the playback and lets go of that element.
   */
  override leaveLayer(): void {
    this.endWave();
    super.leaveLayer();
  }

  private bar(): unknown {
    return html`<div class="player-bar">${this.playButton()}<i class="player-track"></i><span class="qz-count">0:00</span></div>`;
  }

  /**
   * `load` runs again with each drawing, which is how a changed loop, volume or speed reaches an
   * element that is already in use.
   */
  private controlled(): unknown {
    return html`<media-controller audio nohotkeys novolumepref nomutedpref>
      ${this.load().element}
      <media-control-bar class="is-control"><media-play-button notooltip></media-play-button><media-time-range></media-time-range
        ><media-time-display showduration notoggle></media-time-display><media-mute-button notooltip></media-mute-button
        ><media-volume-range></media-volume-range></media-control-bar>
    </media-controller>`;
  }

  /**
   * Returns at once with an empty element, which the library fills when it has arrived. So
   * `screen` can place it without waiting.
   */
  private drawWave(address: string) {
    const element = Object.assign(document.createElement('div'), { className: 'player-wave' });
    const end = new AbortController();
    const drawn = import('wavesurfer.js').then(({ default: WaveSurfer }) => {
      // The wave may have been ended while the library was loading. Its abort event is then over,
      // so a wave made now would never be destroyed.
      if (end.signal.aborted) return;
      const wave = WaveSurfer.create({
        container: element,
        media: this.load().element,
        height: 'auto',
        hideScrollbar: true,
        normalize: true,
        // What was played is painted over the rest, and would be as faint.
        waveColor: '#797f7c',
        progressColor: '#ffffff',
        cursorWidth: 0,
        barWidth: 2,
        barGap: 2,
        barRadius: 2,
        fetchParams: { credentials: crossOriginOf(address) ? 'include' : 'same-origin' },
      });
      end.signal.addEventListener('abort', () => wave.destroy());
      // Another host may keep its file from being read, which can be played all the same.
      return new Promise<void>((resolve) => {
        wave.once('redrawcomplete', () => resolve());
        wave.once('error', () => resolve());
      });
    });
    // A picture of the page waits for the wave, for its error or for ten seconds, whichever comes
    // first.
    this.wait(Promise.race([drawn, new Promise((resolve) => setTimeout(resolve, patience))]));
    return { element, address, end: () => end.abort() };
  }

  private endWave(): void {
    this.wave?.end();
    this.wave = undefined;
  }
}
