import { html } from 'lit';
import { icon } from '#common/icons.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { FilePlayer, problemLine } from './FilePlayer.ts';
import { Playback, type PlaybackSettings } from './Playback.ts';

/** How each player of a video or a sound is stored to play. */
export const playing = { autoplay: false, loop: false, muted: false, volume: 1, playbackRate: 1 };

/** Seconds for an arrow key. */
const step = 5;

/** Plays a video or a sound. Its controls load with the first play: before that it only shows what there is to play. */
export abstract class TimedPlayer extends FilePlayer {
  abstract autoplay: boolean;
  abstract loop: boolean;
  abstract muted: boolean;
  abstract volume: number;
  abstract playbackRate: number;
  protected abstract readonly medium: 'video' | 'audio';
  private present: Playback | undefined;
  /** The file has been played, so its controls show. */
  protected isUsed = false;
  private hasPlayedByItself = false;

  /** Made when it is first needed: a board may have many. */
  get playback(): Playback {
    this.present ??= new Playback(document.createElement(this.medium), () => this.redraw());
    return this.present;
  }

  play(): void {
    this.isUsed = true;
    this.redraw();
    this.redrawNow();
    void import('./controls.ts');
    this.load().play();
  }

  pause(): void {
    this.present?.pause();
  }

  /** The element with the file and the settings as they are now. */
  protected load(): Playback {
    const { playback, address, loop, muted, volume, playbackRate } = this;
    playback.apply({ loop, muted, volume, playbackRate } satisfies PlaybackSettings);
    playback.load(address);
    return playback;
  }

  /** Pauses when the user comes in, who may want to look at it in silence. A press on a control does what it says, and no more. */
  override openEditor(editor?: EditorController, event?: ScreenPoint): void {
    if (!this.presence.isInUse) this.pause();
    super.openEditor(editor, event);
  }

  override leaveLayer(): void {
    super.leaveLayer();
    this.present?.end();
    this.present = undefined;
    this.isUsed = false;
    this.hasPlayedByItself = false;
  }

  override pressKey(event: KeyboardEvent): void {
    const { present } = this;
    const [control] = event.composedPath();
    const isOfControl = control instanceof HTMLInputElement || (control instanceof HTMLElement && /BUTTON/.test(control.tagName));
    // The player's own controls act when the key is released. The press would go on to the board, which scrolls.
    if (event.key === ' ' && control instanceof HTMLElement && control.localName.startsWith('media-')) event.preventDefault();
    if (event.ctrlKey || event.metaKey || event.altKey || isOfControl) return;
    const seek = (by: number) => present && Object.assign(present.element, { currentTime: present.element.currentTime + by });
    const keys: Record<string, () => unknown> = {
      ' ': () => (present?.element.paused === false ? this.pause() : this.play()),
      m: () => present && Object.assign(present.element, { muted: !present.element.muted }),
      ArrowLeft: () => seek(-step),
      ArrowRight: () => seek(step),
      ArrowUp: () => present?.adjustVolume(0.1),
      ArrowDown: () => present?.adjustVolume(-0.1),
    };
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  }

  /** Once for each time that it comes into sight with its page. */
  protected playByItself(): void {
    if (!this.autoplay || this.hasPlayedByItself || this.isPicture) return;
    this.hasPlayedByItself = true;
    queueMicrotask(() => this.isOnCanvas && this.play());
  }

  protected playButton(): unknown {
    return html`<button class="player-play" aria-label="Play" @click=${() => this.play()}>${icon('player-play-filled')}</button>`;
  }

  protected problemLine(): unknown {
    return problemLine(this.present?.problem);
  }
}
