import { html, nothing } from 'lit';
import { isLibraryID, thumbnailAddress } from '#common/media/picture-address.ts';
import { withProperties } from '../../components/base/kind.ts';
import { font } from '../../components/base/properties.ts';
import type { PlayedFile } from './FilePlayer.ts';
import { playing, TimedPlayer } from './TimedPlayer.ts';

export { QZ_VideoPlayer_IDQuickSettings, QZ_VideoPlayer_IDSettings } from './panels.ts';

/** How long after its data the first frame shows at the latest, in milliseconds. */
const latestFrame = 1000;

const video = {
  fileID: '',
  videotype: 'upload',
  videoData: '',
  text: '',
  playerTheme: 'minimal' as 'minimal' | 'circle',
  showControls: true,
  ...playing,
  ...font(),
  esize: { width: 480, height: 270 },
};

/** A video on the board. At rest it shows its poster, or its first frame. */
export class QZ_VideoPlayer_ID extends withProperties(TimedPlayer, video) {
  override readonly kindTitle = 'Video';
  protected override readonly medium = 'video';
  readonly generating = { noun: 'video', onlyCreates: true };
  readonly supportedModels = ['videomodeltype'] as const;
  override readonly kindIcon = 'video';
  override readonly file: PlayedFile = {
    kind: 'video',
    noun: 'video',
    source: 'videotype',
    ending: /\.(mp4|webm)(\?.*)?$/i,
    question: "The URL doesn't end with .mp4 or .webm. Are you sure this is a valid video file?",
    generated: { field: 'generatedvideoid', ending: '.mp4' },
  };
  /** The file that turned out to have no poster. */
  private bare = '';

  /** Leaving it ends the film; a sound goes on. */
  override stopInteract(): void {
    this.pause();
  }

  protected override screen(): unknown {
    this.playByItself();
    // Left in the middle, it stands there without its controls.
    const isControlled = this.isUsed && (this.presence.isOpen || !this.playback.element.paused);
    return html`<div class="player-screen theme-${this.playerTheme}">${isControlled ? this.controlled() : this.still()}${this.problemLine()}</div>`;
  }

  private still(): unknown {
    const poster =
      !this.isUsed && this.fileID !== this.bare && isLibraryID(this.fileID) && thumbnailAddress(this.fileID.replace(/\.[^.]*$/, ''));
    const drop = () => {
      this.bare = this.fileID;
      this.redraw();
    };
    const picture = poster ? html`<img src=${poster} alt="" draggable="false" @error=${drop} />` : this.firstFrame();
    return html`${picture}${this.playButton()}`;
  }

  private firstFrame(): HTMLVideoElement {
    const element = this.load().element as HTMLVideoElement;
    const isComing = element.readyState < HTMLMediaElement.HAVE_CURRENT_DATA && !element.error;
    if (this.isPicture && isComing && !element.dataset.isAwaited) {
      element.dataset.isAwaited = '';
      const end = (resolve: () => void) => {
        // The frame is there some time before it shows. A hidden window may not tell of that.
        element.requestVideoFrameCallback(resolve);
        element.addEventListener('loadeddata', () => setTimeout(resolve, latestFrame));
        // It cannot be played, or the component has let go of it.
        for (const type of ['error', 'emptied']) element.addEventListener(type, resolve);
      };
      this.wait(new Promise<void>(end));
    }
    return element;
  }

  private controlled(): unknown {
    const isRound = this.playerTheme === 'circle';
    const rest = html`<media-time-display showduration notoggle></media-time-display>
      <media-mute-button notooltip></media-mute-button><media-volume-range></media-volume-range>
      <media-playback-rate-button notooltip></media-playback-rate-button><media-fullscreen-button notooltip></media-fullscreen-button>`;
    return html`<media-controller autohide="3" nohotkeys novolumepref nomutedpref nosubtitleslangpref>
      ${this.load().element}
      <media-loading-indicator slot="centered-chrome" noautohide></media-loading-indicator>
      ${
        this.showControls
          ? html`<media-control-bar class="is-control"><media-play-button notooltip></media-play-button
              ><media-time-range></media-time-range>${isRound ? nothing : rest}</media-control-bar>`
          : nothing
      }
    </media-controller>`;
  }
}
