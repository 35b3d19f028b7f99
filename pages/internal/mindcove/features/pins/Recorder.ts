/*
 * Takes one voice or camera note through its steps, and redraws the stage and buttons for each.
 * Entering `idle`, `starting` or `taken` goes through `enter`, which aborts the signal of the step
 * before; devices, timers and object addresses hang on that signal, so they go with the step. The
 * other steps are set directly, because the stream or the player has to outlive the change. What
 * the MediaRecorder collects becomes a file in its stop event, then a take with length and poster,
 * which `post` receives. The abort of `lifetime` ends whatever is held at that moment.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { leaveWords } from '#common/kept/typing.ts';
import { deviceProblem, followLevel, openDevices } from '#common/media/devices.ts';
import { problemText } from '#common/problems.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { alert } from '#common/widgets/questions.ts';
import { MediaPlayer } from './MediaPlayer.ts';

export interface Take {
  /**
   * Made once per take, so a second try after a failed post carries the same id.
   */
  readonly id: string;
  readonly file: Blob;
  /** A first picture, which only a video has. */
  readonly poster: Blob | null;
  /** In seconds. */
  readonly duration: number;
}

/** The longest recording, in milliseconds. */
export const maxRecordingTime = 120_000;

/**
 * The sizes are ideals, which a camera may miss without being refused, while the `max` of the
 * frame rate binds. `start` asks for twice the width and height, 560 by 420.
 */
const camera = { width: { ideal: 280 }, height: { ideal: 210 }, frameRate: { ideal: 15, max: 30 } };

/** Records a voice or camera note, and plays it until it is posted or taken again. */
export class Recorder {
  readonly element = Object.assign(document.createElement('div'), { className: 'pin-recorder' });
  step: 'idle' | 'starting' | 'recording' | 'taken' | 'posting' | 'posted' = 'idle';
  /**
   * Muted, since a stream that is being recorded has sound too and would be heard back. `posterOf`
   * also takes its picture from this element.
   */
  private readonly preview = Object.assign(document.createElement('video'), { muted: true, autoplay: true });
  /** Holds the devices, timers and addresses of the present step. */
  private held = new AbortController();
  private recorder: MediaRecorder | undefined;
  private startTime = 0;
  private file: Blob | undefined;
  private taken: { take: Take; player: MediaPlayer } | undefined;
  private problem = '';

  /** `post` rejects when the take could not be kept; `done` follows it after a moment. */
  constructor(
    private readonly medium: 'audio' | 'video',
    private readonly lifetime: AbortSignal,
    private readonly post: (take: Take) => Promise<void>,
    private readonly done: () => void,
  ) {
    // Reads `held` at the time of the abort, since `enter` puts a new controller there at each
    // step.
    lifetime.addEventListener('abort', () => this.held.abort());
    joinUnfinished({ loss: () => (this.holdsTake ? 'Your recording is not posted.' : ''), aside: () => this.putAside() }, lifetime);
    this.reset();
  }

  /** Something is recorded that only this window has. */
  get holdsTake(): boolean {
    // A failed post sets the step back to `taken`, so the take counts as unsaved again.
    return this.step === 'recording' || this.step === 'taken';
  }

  private async putAside(): Promise<void> {
    // `record` added its own stop listener earlier, so `file` is filled by the time this promise
    // resolves.
    const stopped = new Promise((resolve) => this.recorder?.addEventListener('stop', resolve, { once: true }));
    // A recorder that has already stopped sends no second stop event, so waiting in the step
    // `taken` would not end.
    if (this.step === 'recording') {
      this.stop();
      await stopped;
    }
    await leaveWords(`Recording.webm`, '', { file: this.file });
  }

  /** Discards the take. Without a camera the placeholder stays. */
  reset(problem = ''): void {
    const signal = this.enter('idle');
    this.problem = problem;
    this.taken = undefined;
    this.draw();
    // Sound has nothing to preview, so the microphone is not asked for until `start`.
    if (this.medium === 'audio') return;
    if (!navigator.mediaDevices) void alert("Video preview not available - browser doesn't support getUserMedia");
    else openDevices({ video: camera }, signal).then((stream) => this.showLive(stream), ignore);
  }

  async start(): Promise<void> {
    const isVideo = this.medium === 'video';
    const signal = this.enter('starting');
    this.problem = '';
    this.draw();
    try {
      this.record(
        await openDevices({ audio: true, video: isVideo && { ...camera, width: { ideal: 560 }, height: { ideal: 420 } } }, signal),
        signal,
      );
    } catch (error) {
      // An aborted signal means that a newer step or the closing has taken over; a reset would
      // overwrite it and tell of a problem that is none.
      if (!signal.aborted) this.reset(deviceProblem(error, isVideo ? 'camera or microphone' : 'microphone'));
    }
  }

  stop(): void {
    // The reset aborts the signal of the start, and with it the listeners of a recorder that is
    // already running, so no take comes of it.
    if (this.step === 'starting') this.reset();
    else this.recorder?.stop();
  }

  /** Taken in one piece, the file says how long it is and can be sought in. */
  private record(stream: MediaStream, signal: AbortSignal): void {
    const recorder = new MediaRecorder(stream, { mimeType: `${this.medium}/webm`, videoBitsPerSecond: 800_000 });
    const pieces: Blob[] = [];
    // `start` is given no time slice, so the data comes at the end, just before the stop event,
    // and `pieces` is complete in `end`.
    recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
    const end = () => {
      this.file = new Blob(pieces, { type: `${this.medium}/webm` });
      void this.showTake(this.file);
    };
    recorder.addEventListener('stop', end, { signal });
    // What is stopped before then has nothing in it. On a busy machine that takes seconds.
    const begin = () => {
      // Set without `enter`, which would abort the signal that holds the stream being recorded.
      this.step = 'recording';
      this.startTime = Date.now();
      // The limit is checked at each tick: one at 119,900 ms still redraws the clock, the next at
      // about 120,100 ms stops.
      const timer = setInterval(() => (Date.now() - this.startTime >= maxRecordingTime ? this.stop() : this.draw()), 200);
      signal.addEventListener('abort', () => clearInterval(timer));
      this.draw();
    };
    recorder.addEventListener('start', begin, { signal });
    recorder.start();
    this.recorder = recorder;
    this.showLive(stream);
    if (this.medium === 'video') return;
    // The level is decoration. Uncaught, an error here would reach `start`, which would reset a
    // recording that works.
    try {
      followLevel(stream, signal, (level) => this.element.style.setProperty('--level', String(level)));
    } catch (error) {
      console.error('Error setting up audio visualization:', error);
    }
  }

  private async showTake(file: Blob): Promise<void> {
    // Rounded to whole seconds, but at least one: 12,600 ms gives 13, and 300 ms gives 1 instead
    // of 0.
    const duration = Math.max(1, Math.round((Date.now() - this.startTime) / 1000));
    // Must come before `enter`, which empties the preview. The frame is drawn during this call;
    // just the encoding is awaited later.
    const picture = this.medium === 'video' ? posterOf(this.preview) : null;
    if (file.size === 0) return this.reset(`No ${this.medium} data recorded. Please try again.`);
    const signal = this.enter('taken');
    const take = { id: guidGenerator(), file, duration, poster: await picture };
    // The user may have left while the poster was encoded. Nothing has been created yet that would
    // need releasing.
    if (signal.aborted) return;
    const player = new MediaPlayer(this.medium, duration, take.id, signal);
    const address = URL.createObjectURL(file);
    signal.addEventListener('abort', () => URL.revokeObjectURL(address));
    player.load(address);
    this.taken = { take, player };
    this.draw();
  }

  private async postTake(): Promise<void> {
    // The Post button stays enabled while posting, so this check keeps a second click from posting
    // twice.
    if (!this.taken || this.step !== 'taken') return;
    this.taken.player.media.pause();
    // Set without `enter`, which would revoke the address that the player still needs if the post
    // fails.
    this.step = 'posting';
    this.problem = '';
    this.draw();
    try {
      await this.post(this.taken.take);
      this.step = 'posted';
      // `Posted` stays in view for 700 ms; if the dialog has closed by then, `done` is not called.
      setTimeout(() => this.lifetime.aborted || this.done(), 700);
    } catch (error) {
      this.step = 'taken';
      this.problem = `Not posted. ${error instanceof TypeError ? 'There is no connection.' : problemText(error)}`;
    }
    this.draw();
  }

  private enter(step: Recorder['step']): AbortSignal {
    this.held.abort();
    this.held = new AbortController();
    this.step = step;
    this.preview.srcObject = null;
    return this.held.signal;
  }

  private showLive(stream: MediaStream): void {
    if (this.medium === 'video') this.preview.srcObject = stream;
    this.draw();
  }

  private draw(): void {
    const { step, medium, taken, problem, element } = this;
    const hadFocus = element.contains(document.activeElement);
    const stage = html`<div class="pin-stage is-${medium} ${step === 'recording' ? 'is-recording' : ''}">
      ${this.preview.srcObject ? this.preview : html`<span>${icon(medium === 'video' ? 'video' : 'microphone', 'large')}</span>`}
    </div>`;
    render(
      [taken?.player.element ?? stage, problem ? html`<p class="pin-problem" role="alert">${problem}</p>` : nothing, this.buttons()],
      element,
    );
    // The focused button may have gone in the render, as when the player gives way to the stage.
    // Keyboard users then continue from the main button.
    if (hadFocus && !element.contains(document.activeElement)) element.querySelector<HTMLElement>('.is-main')?.focus();
  }

  private buttons(): unknown {
    const { step } = this;
    const line = (left: unknown, label: unknown, run: () => unknown) =>
      html`<div class="qz-line">${left}<span class="qz-grow"></span><button class="qz-btn is-main" @click=${run}>${label}</button></div>`;
    if (this.taken) {
      const again = html`<button class="qz-btn is-plain" ?disabled=${step !== 'taken'} @click=${() => this.reset()}>${icon('refresh')}Record again</button>`;
      return line(again, step === 'posted' ? [icon('check'), 'Posted'] : step === 'posting' ? 'Posting…' : 'Post', () => this.postTake());
    }
    const clock = (time: number) => formatMediaTime(time / 1000).padStart(5, '0');
    const time = html`<span class="qz-count" role="timer">${clock(step === 'recording' ? Date.now() - this.startTime : 0)} / ${clock(maxRecordingTime)}</span>`;
    // `starting` shows Stop as well, with the clock at zero, so a slow start can be called off.
    return step === 'idle'
      ? line(time, [icon('player-record'), 'Record'], () => this.start())
      : line(time, [icon('player-stop'), 'Stop'], () => this.stop());
  }
}

/**
 * A preview that fails costs nothing: `start` opens the devices anew and tells of their problem.
 */
const ignore = () => {};

/** What the camera shows at this moment. */
async function posterOf(video: HTMLVideoElement): Promise<Blob | null> {
  // The width is zero until the video has its first data, and there is no picture to take.
  if (!video.videoWidth) return null;
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
  canvas.getContext('2d')?.drawImage(video, 0, 0);
  // A failed encoding costs the poster, not the take.
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 }).catch(() => null);
}
