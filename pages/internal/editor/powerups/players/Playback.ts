import { fetchFile } from '#common/media/picture-address.ts';

/** How a file plays: each is a property of the browser's own element. */
export interface PlaybackSettings {
  readonly loop: boolean;
  readonly muted: boolean;
  readonly volume: number;
  readonly playbackRate: number;
}

/** Plays one file after the other, and says why it cannot. */
export class Playback<Element extends HTMLMediaElement = HTMLMediaElement> {
  /** What the user is told; empty while all is well. */
  problem = '';
  private address = '';
  private applied: Partial<PlaybackSettings> = {};

  constructor(
    readonly element: Element,
    private readonly changed: () => void,
  ) {
    element.slot = 'media';
    element.preload = 'metadata';
    element.addEventListener('error', () => void this.explain());
    element.addEventListener('loadedmetadata', () => {
      if (!(element instanceof HTMLVideoElement) || element.videoWidth > 0) return;
      this.problem = 'Only the sound of this file can be played here';
      changed();
    });
    for (const type of ['play', 'pause']) element.addEventListener(type, changed);
  }

  load(address: string): void {
    if (address === this.address) return;
    this.address = address;
    this.problem = '';
    this.element.src = address;
  }

  /** What the user of this window has set differently meanwhile stays until the component says something else. */
  apply(settings: PlaybackSettings): void {
    for (const [name, value] of Object.entries(settings))
      if (Reflect.get(this.applied, name) !== value) Reflect.set(this.element, name, value);
    this.applied = settings;
  }

  play(): void {
    if (this.problem) {
      this.problem = '';
      this.element.load();
    }
    // The browser may want a press first, and whatever else goes wrong comes as an error of the element.
    this.element.play().catch(this.changed);
  }

  pause(): void {
    this.element.pause();
  }

  /** Lets go of the file. */
  end(): void {
    this.address = '';
    this.element.pause();
    this.element.removeAttribute('src');
    this.element.load();
  }

  adjustVolume(delta: number): void {
    const { element } = this;
    element.volume = Math.min(1, Math.max(0, element.volume + delta));
    if (element.volume > 0) element.muted = false;
  }

  private async explain(): Promise<void> {
    const { address, element } = this;
    const { code } = element.error ?? {};
    if (!address || code === undefined || code === MediaError.MEDIA_ERR_ABORTED) return;
    const problem = await this.sentenceFor(code);
    if (address !== this.address) return;
    this.problem = problem;
    this.changed();
  }

  private async sentenceFor(code: number): Promise<string> {
    if (code === MediaError.MEDIA_ERR_NETWORK) return 'Network error';
    if (code === MediaError.MEDIA_ERR_DECODE) return `${this.element instanceof HTMLVideoElement ? 'Video' : 'Audio'} format error`;
    if (code !== MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED) return 'Playback error';
    return (await isThere(this.address)) ? 'Format not supported' : 'File not found';
  }
}

/** The browser gives the same error for a file that is not there and for one that it cannot play. */
async function isThere(address: string): Promise<boolean> {
  const end = new AbortController();
  try {
    return (await fetchFile(address, { signal: end.signal })).ok;
  } catch {
    return false;
  } finally {
    end.abort();
  }
}
