import { Waveform } from './Waveform.ts';

export interface Track {
  title: string;
  file: string;
  /** The sound, made when the track is first played. */
  howl?: HTMLAudioElement | null;
}

/** The loudness of every player of the page, from 0 to 1. */
let loudness = 1;

/** Plays a list of tracks and shows them in the page's audio bar, whose parts have ids that begin with `qzAudio`. */
export class Player {
  index = 0;
  private readonly waveform = new Waveform(part('waveform'));

  constructor(readonly playlist: Track[]) {
    show('qzAudiotrack', playlist[0]?.title ?? '');
  }

  async play(): Promise<void> {
    const track = this.playlist[this.index];
    if (!track) return;
    track.howl ??= this.soundOf(track);
    track.howl.volume = loudness;
    show('qzAudiotrack', track.title);
    this.showPlaying(true);
    await track.howl.play().catch(() => undefined);
    // The file may be broken, and the user may have gone on to another track.
    const { sound } = this;
    this.showPlaying(Boolean(sound && !sound.paused && !sound.error));
    this.step();
  }

  pause(): void {
    this.sound?.pause();
    this.showPlaying(false);
  }

  /** Goes to a place in the track, from 0 to 1. */
  seek(fraction: number): void {
    const { sound } = this;
    if (!sound || !Number.isFinite(sound.duration)) return;
    sound.currentTime = sound.duration * fraction;
    this.step();
  }

  /** Goes to the previous track by "prev", else to the next; the first and the last one follow each other. */
  skip(direction: string): void {
    const { length } = this.playlist;
    this.skipTo((this.index + (direction === 'prev' ? length - 1 : 1)) % length);
  }

  skipTo(index: number): void {
    if (this.sound) stop(this.sound);
    this.index = index;
    void this.play();
  }

  /** Sets the volume of all sounds of the page, from 0 to 1. */
  volume(value: number): void {
    loudness = value;
    for (const { howl } of this.playlist) if (howl) howl.volume = value;
    part('qzAudioBarFull')?.style.setProperty('width', `${value * 90}%`);
    part('qzAudioSliderBtn')?.style.setProperty('left', `${value * 90 + 3.25}%`);
  }

  toggleVolume(): void {
    part('qzAudioVolume')?.toggleAttribute('hidden');
  }

  /** Shows how far the track is, with every frame while it plays. */
  step(): void {
    const { sound } = this;
    if (!sound) return;
    show('qzAudioTimer', this.formatTime(Math.round(sound.currentTime)));
    setProgress(sound.currentTime / sound.duration);
    if (!sound.paused) requestAnimationFrame(() => this.step());
  }

  /** Stops the first track and empties the bar. */
  reset(): void {
    const sound = this.playlist[0]?.howl;
    if (sound) stop(sound);
    for (const id of ['qzAudioTimer', 'qzAudioDuration']) show(id, this.formatTime(0));
    show('qzAudiotrack', '');
    setProgress(0);
    this.showPlaying(false);
    part('qzAudioVolume')?.setAttribute('hidden', '');
  }

  /** "3.05" for three minutes and five seconds. */
  formatTime(seconds: number): string {
    return `${Math.floor(seconds / 60)}.${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
  }

  private get sound(): HTMLAudioElement | null | undefined {
    return this.playlist[this.index]?.howl;
  }

  private soundOf({ file }: Track): HTMLAudioElement {
    const sound = new Audio(file);
    sound.addEventListener('loadedmetadata', () => show('qzAudioDuration', this.formatTime(Math.round(sound.duration))));
    sound.addEventListener('ended', () => {
      const isLast = this.index === this.playlist.length - 1;
      if (isLast) this.pause();
      else this.skip('next');
    });
    return sound;
  }

  private showPlaying(isPlaying: boolean): void {
    part('qzAudioPlayBtn')?.toggleAttribute('hidden', isPlaying);
    part('qzAudioPauseBtn')?.toggleAttribute('hidden', !isPlaying);
    if (isPlaying) this.waveform.start();
    else this.waveform.stop();
  }
}

function stop(sound: HTMLAudioElement): void {
  sound.pause();
  sound.currentTime = 0;
}

const part = (id: string) => document.getElementById(id);

function show(id: string, text: string): void {
  const element = part(id);
  if (element) element.textContent = text;
}

/** A duration that is not known yet gives no progress. */
const setProgress = (fraction: number) => part('qzAudioProgress')?.style.setProperty('width', `${(fraction || 0) * 100}%`);
