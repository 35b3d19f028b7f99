import type { ToApplication, VideoRequest } from '#contract/powerups/artifact/messages.ts';
import { boundedNumber, placeElement, videoRect } from './geometry.ts';

/** The origins of the video service's players. */
const VIDEO_ORIGINS = ['https://www.youtube.com', 'https://www.youtube-nocookie.com'] as const;

/** How often a player is greeted until it says that it is ready, and how often an application hears of the time, in milliseconds. */
const pause = 250;
const mostGreetings = 40;

type Report = ToApplication['video'];

/** A player of the video service that an application lays over itself. */
export class VideoLayer {
  private wrapper: HTMLElement | undefined;
  private frame: HTMLIFrameElement | undefined;
  private videoId = '';
  private isReady = false;
  private greeting = 0;
  private told = 0;
  private life = new AbortController();

  constructor(
    private readonly holder: HTMLElement,
    private readonly tell: (report: Report) => void,
  ) {}

  handle(request: VideoRequest): void {
    const { op, t, rate } = request;
    if (op === 'show') this.show(request);
    else if (op === 'close') this.close();
    else if (!this.wrapper) return;
    else if (op === 'hide') this.wrapper.style.display = 'none';
    else if (op === 'play' || op === 'pause') this.command(`${op}Video`);
    else if (op === 'mute' || op === 'unmute') this.command(op === 'mute' ? 'mute' : 'unMute');
    else if (op === 'seek' && Number.isFinite(t) && Number(t) >= 0) this.command('seekTo', t, true);
    else if (op === 'rate' && Number.isFinite(rate)) this.command('setPlaybackRate', boundedNumber(rate, 0.25, 2));
  }

  close(): void {
    this.life.abort();
    clearInterval(this.greeting);
    this.wrapper?.remove();
    this.wrapper = undefined;
    this.frame = undefined;
    this.videoId = '';
    this.isReady = false;
  }

  private show({ videoId, rect, start: given }: VideoRequest): void {
    if (typeof videoId !== 'string' || !/^[\w-]{11}$/.test(videoId)) return;
    const start = Math.floor(boundedNumber(given, 0, 1e9));
    if (!this.wrapper) {
      this.wrapper = Object.assign(document.createElement('div'), { className: 'artifact-layer' });
      this.holder.append(this.wrapper);
      this.life = new AbortController();
      addEventListener('message', (event) => this.hear(event), { signal: this.life.signal });
    }
    placeElement(this.wrapper, videoRect(rect, { w: this.holder.clientWidth, h: this.holder.clientHeight }));
    if (this.frame && this.videoId === videoId) return;
    this.videoId = videoId;
    if (this.isReady) this.command('cueVideoById', { videoId, startSeconds: start });
    else this.load(this.wrapper, start);
  }

  private load(wrapper: HTMLElement, start: number): void {
    clearInterval(this.greeting);
    this.frame?.remove();
    const address = new URL(`/embed/${this.videoId}?enablejsapi=1&playsinline=1&rel=0`, VIDEO_ORIGINS[0]);
    if (start > 0) address.searchParams.set('start', String(start));
    // The player would answer to an origin that no window has.
    if (/^https?:$/.test(location.protocol)) address.searchParams.set('origin', location.origin);
    const frame = Object.assign(document.createElement('iframe'), { title: 'YouTube video player', allowFullscreen: true });
    frame.allow = 'autoplay; encrypted-media; picture-in-picture; fullscreen';
    frame.referrerPolicy = 'strict-origin-when-cross-origin';
    frame.addEventListener('load', () => this.greet());
    frame.src = address.href;
    this.frame = frame;
    wrapper.append(frame);
  }

  private greet(): void {
    let left = mostGreetings;
    clearInterval(this.greeting);
    this.greeting = window.setInterval(() => {
      if (this.isReady || left-- === 0) clearInterval(this.greeting);
      else this.post({ event: 'listening', id: 1, channel: 'widget' });
    }, pause);
  }

  private hear({ source, origin, data }: MessageEvent): void {
    const isOurs = this.frame !== undefined && source === this.frame.contentWindow && VIDEO_ORIGINS.some((known) => known === origin);
    const { event, info } = isOurs ? readObject(data) : {};
    if (event === 'onReady' || event === 'initialDelivery') {
      if (!this.isReady) this.tell({ ev: 'ready' });
      this.isReady = true;
    }
    const { currentTime, playerState, duration } = Object(info) as Readonly<Record<string, unknown>>;
    if (typeof playerState === 'number') this.tell({ ev: 'state', state: playerState });
    if (typeof currentTime !== 'number' || performance.now() - this.told < pause) return;
    this.told = performance.now();
    this.tell({ ev: 'time', t: currentTime, ...(typeof duration === 'number' && { duration }) });
  }

  private command(func: string, ...args: readonly unknown[]): void {
    this.post({ event: 'command', func, args });
  }

  private post(message: object): void {
    this.frame?.contentWindow?.postMessage(JSON.stringify(message), VIDEO_ORIGINS[0]);
  }
}

function readObject(text: unknown): Readonly<Record<string, unknown>> {
  try {
    return Object(typeof text === 'string' ? JSON.parse(text) : text);
  } catch {
    return {};
  }
}
