import { formatMediaTime } from '#common/utils/amounts.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';

const recordMaxSeconds = 600;
const recordWarnSeconds = 30;
/** In bytes: what a file on the board may have. */
const largestClip = 50 * 2 ** 20;
/** Left for what the recorder still holds when it is stopped. */
const reserve = 3 * 2 ** 20;

/** A recording of a shared screen. It stops before it is too long or too large, and whatever ends it, what was recorded is kept. */
export class ClipRecorder {
  private readonly recorder: MediaRecorder;
  private readonly startedOn = Date.now();
  private readonly timer: number;

  constructor(stream: MediaStream, tick: () => void, done: (clip: File | undefined) => void) {
    const chunks: Blob[] = [];
    const videoBitsPerSecond = Math.floor(((largestClip - reserve) * 8) / recordMaxSeconds);
    this.recorder = new MediaRecorder(stream, { mimeType: 'video/webm', videoBitsPerSecond });
    this.recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) chunks.push(data);
      if (chunks.reduce((sum, { size }) => sum + size, 0) > largestClip - reserve) this.stop('The clip reached the 50 MB limit');
    };
    this.recorder.onstop = () => {
      clearInterval(this.timer);
      done(chunks.length > 0 ? new File(chunks, 'share-clip.webm', { type: 'video/webm' }) : undefined);
    };
    this.recorder.start(1000);
    this.timer = window.setInterval(() => {
      if (this.remaining <= 0) this.stop(`The clip reached the ${recordMaxSeconds / 60} minute limit`);
      tick();
    }, 500);
  }

  get isEnding(): boolean {
    return this.remaining <= recordWarnSeconds;
  }

  /** What has passed, and near the end what is left. */
  get time(): string {
    const seconds = this.isEnding ? Math.max(0, this.remaining) : recordMaxSeconds - this.remaining;
    return `${this.isEnding ? '-' : ''}${formatMediaTime(seconds)}`;
  }

  stop(reason?: string): void {
    if (this.recorder.state === 'inactive') return;
    if (reason) display_ActionIndicator(reason);
    this.recorder.stop();
  }

  private get remaining(): number {
    return recordMaxSeconds - Math.round((Date.now() - this.startedOn) / 1000);
  }
}
