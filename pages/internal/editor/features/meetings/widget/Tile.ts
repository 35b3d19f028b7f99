/*
 * Keeps a muted video element for a participant's picture and an audio element for the sound, and
 * wraps a track it is handed in a new stream for the matching element. The changed callback runs
 * when the picture is swapped and when the video resizes, which is when hasVideo can turn true.
 * Passing null to show() or play() clears that side, and close() clears both.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';

/** The picture and sound of a person in a meeting. They play in elements of their own: a picture that stalls silences nobody. */
export class Tile {
  readonly video = Object.assign(document.createElement('video'), { className: 'qzMeetingTileVideo', muted: true, autoplay: true });
  readonly audio = new Audio();

  constructor(
    private readonly changed: () => void,
    private readonly lifetime: AbortSignal,
  ) {
    this.video.onresize = changed;
  }

  /** A picture is decoded. */
  get hasVideo(): boolean {
    return this.video.srcObject !== null && this.video.videoWidth > 0;
  }

  show(track: MediaStreamTrack | null): void {
    // The track already shown is left alone, so repeated calls neither restart the picture nor run
    // changed.
    if (track === ((this.video.srcObject as MediaStream | null)?.getTracks()[0] ?? null)) return;
    this.video.srcObject = track && new MediaStream([track]);
    if (track) this.video.play().catch(() => {});
    this.changed();
  }

  play(track: MediaStreamTrack | null): void {
    this.audio.srcObject = track && new MediaStream([track]);
    if (track) this.playRemoteAudio();
  }

  close(): void {
    this.play(null);
    this.video.srcObject = null;
  }

  private playRemoteAudio(): void {
    this.audio.play().catch(({ name }) => {
      if (name !== 'NotAllowedError') return;
      display_ActionIndicator('Click anywhere to turn on meeting audio', 6000);
      const touched = new AbortController();
      const again = () => {
        touched.abort();
        if (this.audio.srcObject) this.playRemoteAudio();
      };
      // The first press or key removes both listeners, and so does the end of the lifetime.
      const signal = AbortSignal.any([touched.signal, this.lifetime]);
      for (const type of ['pointerdown', 'keydown']) addEventListener(type, again, { signal, capture: true });
    });
  }
}
