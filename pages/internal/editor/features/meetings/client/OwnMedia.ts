import { openDevices } from '#common/media/devices.ts';
import type { ConnectOptions, MeetingClient, MeetingOwner } from './MeetingClient.ts';
import { type StreamSlot, slots } from './Transports.ts';
import { type MicProblem, micError } from './wording.ts';

interface Source {
  readonly track: MediaStreamTrack;
  /** The others get a copy, so that a muted microphone can still be listened to here. */
  readonly sent: MediaStreamTrack;
}

const camera = { width: { ideal: 1280 }, height: { ideal: 720 } };
const screen = { video: { displaySurface: 'window', frameRate: { ideal: 15, max: 30 } }, audio: false, selfBrowserSurface: 'exclude' };

/** The user's microphone, camera and screen. They outlast an outage, and end with the meeting. */
export class OwnMedia {
  /** Microphone and camera. */
  readonly localStream = new MediaStream();
  isMuted = false;

  private readonly sources: Partial<Record<StreamSlot, Source>> = {};
  private readonly end = new AbortController();
  private hasAsked = false;
  /** Whether the user has unmuted: they may do so while there is no connection to open the microphone for. */
  private wasUnmuted = false;

  constructor(
    private readonly client: MeetingClient,
    private readonly owner: MeetingOwner,
  ) {}

  has(slot: StreamSlot): boolean {
    return slot in this.sources;
  }

  /** Sends the user's media after a join: the first time what the options say, later what is on. */
  async publish({ audio = true, video = false }: ConnectOptions): Promise<void> {
    for (const slot of slots) if (this.has(slot)) await this.produce(slot);
    const isFirst = !this.hasAsked;
    this.hasAsked = true;
    if (!this.has('audio') && (this.wasUnmuted || (isFirst && audio)))
      await this.openMicrophone().catch((error) => this.end.signal.aborted || this.owner.onMicBlocked(micError(error), error));
    if (isFirst && video) await this.enableCamera();
  }

  /** Null when the others can hear it. */
  async enableMic(): Promise<MicProblem | null> {
    if (!this.canSend) return 'failed';
    return this.has('audio') ? null : this.openMicrophone().then(() => null, micError);
  }

  mute(isMuted: boolean): void {
    this.isMuted = isMuted;
    this.wasUnmuted = !isMuted;
    if (this.sources.audio) this.sources.audio.sent.enabled = !isMuted;
  }

  async enableCamera(): Promise<boolean> {
    if (!this.canSend || this.has('video')) return this.has('video');
    try {
      return await this.start('video', await openDevices({ video: camera }, this.end.signal));
    } catch (error) {
      const isRefused = (error as Error).name === 'NotAllowedError';
      if (!this.end.signal.aborted) this.owner.onStatus(isRefused ? 'Camera access was blocked' : 'No camera available');
      return false;
    }
  }

  /** A picker that is dismissed is no failure. */
  async startShare(): Promise<void> {
    if (!this.canSend || this.has('share')) return;
    try {
      const stream = await navigator.mediaDevices.getDisplayMedia(screen);
      if (await this.start('share', stream)) this.owner.onShareStream(stream, this.client.clientid, true);
      else if (!this.end.signal.aborted) throw new Error('The service has refused it.');
    } catch (error) {
      if (!['NotAllowedError', 'AbortError'].includes((error as Error).name)) this.owner.onStatus('Could not start the screen share');
    }
  }

  /** Turns it off and releases its device. */
  stop(slot: StreamSlot): void {
    const source = this.sources[slot];
    if (!source) return;
    delete this.sources[slot];
    this.client.transports?.closeProducer(slot);
    source.track.stop();
    source.sent.stop();
    this.localStream.removeTrack(source.track);
    if (slot === 'share') this.owner.onShareStopped(this.client.clientid, true);
    else this.owner.onLocalStream(this.localStream);
  }

  close(): void {
    for (const slot of slots) this.stop(slot);
    this.end.abort();
  }

  private get canSend(): boolean {
    return this.client.transports?.canSend === true;
  }

  private async openMicrophone(): Promise<void> {
    if (!(await this.start('audio', await openDevices({ audio: true }, this.end.signal)))) throw new Error('produce failed');
  }

  private async start(slot: StreamSlot, stream: MediaStream): Promise<boolean> {
    const [track] = stream.getTracks();
    if (!track || this.end.signal.aborted || this.has(slot)) {
      track?.stop();
      return this.has(slot);
    }
    const sent = Object.assign(track.clone(), {
      enabled: slot !== 'audio' || !this.isMuted,
      contentHint: slot === 'share' ? 'detail' : '',
    });
    this.sources[slot] = { track, sent };
    track.onended = () => {
      this.stop(slot);
      if (slot === 'audio') this.owner.onMicBlocked('missing', new DOMException('It was unplugged.', 'NotFoundError'));
    };
    await this.produce(slot);
    if (this.has(slot) && slot !== 'share') {
      this.localStream.addTrack(track);
      this.owner.onLocalStream(this.localStream);
    }
    return this.has(slot);
  }

  /** What the service refuses is turned off; what an outage has kept back goes out with the next join. */
  private async produce(slot: StreamSlot): Promise<void> {
    const { transports } = this.client;
    const source = this.sources[slot];
    if (source && transports?.canSend) await transports.produce(slot, source.sent).catch(() => transports.isClosed || this.stop(slot));
  }
}
