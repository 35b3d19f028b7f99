import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { MeetingStats, Roster, SummonView, TrackKind } from '#contract/rooms/signalling.ts';
import { OwnMedia } from './OwnMedia.ts';
import { Signalling } from './Signalling.ts';
import { type TrackConsumer, Transports } from './Transports.ts';
import { blockedMessage, captureMessage, type MicProblem, type Quality, qualityOf, statusMessage } from './wording.ts';

export interface ConnectOptions {
  readonly roomid: string;
  readonly listenOnly?: boolean;
  /** Begins with the camera on. */
  readonly video?: boolean;
  /** False keeps the microphone closed until `enableMic`. */
  readonly audio?: boolean;
}

/** The object that shows the meeting. */
export interface MeetingOwner {
  onStatus(text: string): void;
  /** The meeting cannot go on, and will not come back. */
  onEnded(text: string): void;
  /** The connection is there, or is being sought again. */
  onConnection(isConnected: boolean): void;
  onRoster(roster: Roster): void;
  onLocalStream(stream: MediaStream): void;
  /** Gives a person's sound or picture; null when that has ended. */
  onRemoteTrack(clientid: string, kind: TrackKind, track: MediaStreamTrack | null): void;
  onShareStream(stream: MediaStream, clientid: string, isLocal: boolean): void;
  onShareStopped(clientid: string, isLocal: boolean): void;
  onQuality(level: Quality, stats: MeetingStats): void;
  onMicBlocked(reason: MicProblem, error: unknown): void;
  onActiveSpeaker(clientid: string | null): void;
  onRecordingState(recording: boolean, message?: string): void;
  onSummoned(summon: SummonView & { name: string; userid: string; profileImage: string }): void;
  onMuteRequested(): void;
}

/** In milliseconds. */
const qualityTime = 5000;
const seekingTime = 12_000;
const thisWindow = guidGenerator();

/** The connection of this window to a meeting. After an outage it joins again as it was. */
export class MeetingClient {
  /** Empty until it has joined. */
  clientid = '';
  connected = false;
  recordingAvailable = false;
  /** The service has named a server that carries media where the direct way is shut. */
  hasRelay = false;
  signalling: Signalling | null = null;
  transports: Transports | null = null;
  readonly own: OwnMedia;

  private qualityTimer = 0;
  private seekingTimer = 0;
  /** The page that this window presents. */
  private presented: { pageId: string | null } | null = null;
  private isHandRaised = false;

  /** `windowId` tells two windows of one user apart. */
  constructor(
    private readonly owner: MeetingOwner,
    private readonly windowId = thisWindow,
  ) {
    this.own = new OwnMedia(this, owner);
  }

  connect(options: ConnectOptions): void {
    const signalling = new Signalling();
    const { socket } = signalling;
    const { owner } = this;
    let hasComplained = false;
    this.signalling = signalling;
    socket.on('connect', () => {
      hasComplained = false;
      void this.join(signalling, options);
    });
    socket.on('connect_error', ({ message }) => {
      if (message.startsWith('auth')) return owner.onEnded('Could not sign in to the meeting service');
      if (!hasComplained) owner.onStatus('Meeting service unreachable');
      hasComplained = true;
      // The service may have come back at another address.
      if (signalling.address === QZ_Global.getAppDomain()) return;
      socket.disconnect();
      this.connect(options);
    });
    socket.on('disconnect', (reason) => {
      this.teardownTransports();
      // The socket does not come back by itself when the service has ended it.
      if (reason === 'io server disconnect') setTimeout(() => this.signalling === signalling && socket.connect(), 1000);
    });
    socket.on('meeting:roster', (roster) => owner.onRoster(roster));
    socket.on('meeting:newProducer', ({ producerId }) => this.consume(producerId));
    socket.on('meeting:producerClosed', async ({ producerId }) => this.forget(await this.transports?.closeConsumer(producerId)));
    socket.on('meeting:activeSpeaker', ({ clientid }) => owner.onActiveSpeaker(clientid));
    socket.on('meeting:recordingState', ({ recording, message }) => owner.onRecordingState(recording, message));
    socket.on('meeting:summoned', (summon) => owner.onSummoned(summon));
    socket.on('meeting:muteRequested', () => owner.onMuteRequested());
    socket.on('meeting:removed', ({ error }) => owner.onEnded(statusMessage(error)));
  }

  disconnect(): void {
    const { signalling } = this;
    this.own.close();
    this.teardownTransports();
    this.signalling = null;
    signalling?.send('meeting:leave', undefined);
    signalling?.socket.disconnect();
  }

  /** Begins or ends presenting. A window that has not joined yet asks for it when it does. */
  setPresenter(on: boolean, pageId: string | null): void {
    this.presented = on ? { pageId } : null;
    if (!this.transports) return;
    this.signalling?.request('meeting:setPresenter', { on, pageId }).catch(() => {
      if (this.transports) this.presented = null;
    });
  }

  changePage(pageId: string): void {
    if (this.presented) this.presented = { pageId };
    this.signalling?.send('meeting:changePage', { pageId });
  }

  setMute(kind: TrackKind, muted: boolean): void {
    if (kind === 'audio') this.own.mute(muted);
    this.signalling?.send('meeting:setMute', { kind, muted });
  }

  hostMute(clientid: string): void {
    this.signalling?.send('meeting:hostMute', { clientid });
  }

  raiseHand(raised: boolean): void {
    this.isHandRaised = raised;
    this.signalling?.send('meeting:raiseHand', { raised });
  }

  /** Tells whoever shares their screen that this user records it. */
  recordShare(on: boolean): void {
    this.signalling?.send('meeting:recordShare', { on });
  }

  async summon(view: SummonView): Promise<{ count: number } | { error: string }> {
    return (await this.signalling?.request('meeting:summon', view).catch(({ message }) => ({ error: message }))) ?? { error: 'failed' };
  }

  /** False when there is no recording. */
  async startRecording(): Promise<boolean> {
    return Boolean(await this.signalling?.request('meeting:startRecording', {}).catch(() => false));
  }

  stopRecording(): void {
    this.signalling?.send('meeting:stopRecording', {});
  }

  private async join(signalling: Signalling, options: ConnectOptions): Promise<void> {
    const { roomid, listenOnly = false } = options;
    const { firstName, lastName, username } = QZ_UserSession.getUser();
    const person = { displayName: `${firstName} ${lastName}`, profileImage: avatarURL(username, 64) };
    const connection = signalling.socket.id;
    const isCurrent = () => signalling.socket.id === connection;
    const state = { windowId: this.windowId, audioMuted: this.own.isMuted, returns: this.clientid !== '' };
    const reply = await signalling
      .request('meeting:join', { ...person, ...state, roomid, listenOnly })
      .catch(({ message }) => void (isCurrent() && this.owner.onEnded(statusMessage(message))));
    if (!reply || !isCurrent()) return;
    const transports = new Transports(signalling, reply);
    this.transports = transports;
    this.clientid = reply.clientid;
    this.recordingAvailable = reply.recordingAvailable === true;
    this.hasRelay = reply.iceServers.length > 0;
    this.owner.onRoster(reply.roster);
    if (this.presented) this.setPresenter(true, this.presented.pageId);
    if (this.isHandRaised) this.raiseHand(true);
    // Nobody waits to hear the others until the own microphone has answered.
    for (const { producerId } of reply.producers) void this.consume(producerId);
    try {
      await transports.open(listenOnly);
      if (!listenOnly) await this.own.publish(options);
    } catch (error) {
      if (transports.isClosed) return;
      console.error('[meeting]', error);
      this.owner.onStatus(captureMessage(error));
    }
    if (transports.isClosed) return;
    this.connected = true;
    this.owner.onConnection(true);
    this.seekingTimer = window.setTimeout(() => transports.isSeeking && this.owner.onStatus(blockedMessage(this.hasRelay)), seekingTime);
    this.qualityTimer = window.setInterval(async () => {
      const stats = await signalling.request('meeting:stats', {}).catch(() => undefined);
      // While the connection is sought nothing flows, so the counts show no losses: the quality is poor all the same.
      if (stats) this.owner.onQuality(transports.isSeeking ? 'poor' : qualityOf(stats), stats);
    }, qualityTime);
  }

  private async consume(producerId: string): Promise<void> {
    const consumer = await this.transports?.consume(producerId);
    if (consumer?.share) this.owner.onShareStream(new MediaStream([consumer.track]), consumer.clientid, false);
    else if (consumer) this.owner.onRemoteTrack(consumer.clientid, consumer.kind, consumer.track);
  }

  private forget(consumer: TrackConsumer | undefined): void {
    if (consumer?.share) this.owner.onShareStopped(consumer.clientid, false);
    else if (consumer) this.owner.onRemoteTrack(consumer.clientid, consumer.kind, null);
  }

  private teardownTransports(): void {
    clearInterval(this.qualityTimer);
    clearTimeout(this.seekingTimer);
    for (const consumer of this.transports?.consumers.values() ?? []) this.forget(consumer);
    this.transports?.close();
    this.transports = null;
    this.connected = false;
    this.owner.onConnection(false);
  }
}
