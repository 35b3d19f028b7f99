/*
 * Carries the media of one join over two peer connections, while the signalling passes only
 * parameters. For sending, the browser makes the offer and the service's answer is written here
 * from its parameters; for receiving, the offer is written here and the browser answers it. The
 * receiving side is requested on construction, and its changes queue up one behind the other.
 * Sending is possible once `open` has run without `listenOnly`, and `close` ends both sides.
 */
import type { ConsumerParameters, MeetingJoinReply, TransportParameters } from '#contract/rooms/signalling.ts';
import { describeService, type MediaSection, readConnection, readOffer } from './descriptions.ts';
import type { Signalling } from './Signalling.ts';

/** The kinds of streams that a window can send. */
export const slots = ['audio', 'video', 'share'] as const;
export type StreamSlot = (typeof slots)[number];

export interface TrackConsumer extends ConsumerParameters {
  readonly track: MediaStreamTrack;
  readonly mid: string;
}

/** A face comes in three layers of frames, so that a lost one does little harm; a screen in one, for legible text. */
const encodings: Record<StreamSlot, RTCRtpEncodingParameters & { scalabilityMode?: string }> = {
  audio: {},
  video: { maxBitrate: 900_000, scalabilityMode: 'L1T3' },
  share: { maxBitrate: 1_500_000 },
};

interface Transport {
  readonly connection: RTCPeerConnection;
  readonly parameters: TransportParameters;
  /**
   * Ordered as the media lines are: by slot when sending, by numeric `mid` when receiving.
   */
  sections: MediaSection[];
}

/** The media connections of one join: one to send on, one to receive on. They end with it. */
export class Transports {
  /** The received tracks by their producer. */
  readonly consumers = new Map<string, TrackConsumer>();
  /** The ids of the own producers. */
  readonly producers: Partial<Record<StreamSlot, string>> = {};
  sendTransport: Transport | undefined;
  recvTransport: Transport | undefined;
  isClosed = false;

  /** Connections that are being sought, and have never stood. */
  private readonly sought = new Set<RTCPeerConnection>();
  /** A connection takes one change at a time. */
  private receiving: Promise<unknown>;

  constructor(
    private readonly signalling: Signalling,
    private readonly joined: MeetingJoinReply,
  ) {
    // The queue begins with the creation itself, so a `consume` called right after construction
    // waits for the transport.
    this.receiving = this.create('recv').then((transport) => (this.recvTransport = transport));
  }

  /** All three slots are agreed at once; what is in them changes without further talk. */
  async open(listenOnly: boolean): Promise<void> {
    await this.receiving;
    if (listenOnly) return;
    const transport = await this.create('send');
    this.sendTransport = transport;
    const { connection, parameters } = transport;
    // The order of `slots` matters: `produce` and `senderOf` find section and sender by the same
    // index, so `share` is at 2 in both.
    for (const slot of slots) connection.addTransceiver(kindOf(slot), { direction: 'sendonly', sendEncodings: [encodings[slot]] });
    await connection.setLocalDescription();
    transport.sections = readOffer(connection.localDescription?.sdp ?? '', this.joined.rtpCapabilities.codecs);
    await this.connect(transport);
    // This comes last because `canSend` looks for the remote description: nothing is produced
    // before the service has this side's fingerprint and ICE credentials.
    await connection.setRemoteDescription({ type: 'answer', sdp: describeService(parameters, transport.sections) });
  }

  get canSend(): boolean {
    return !this.isClosed && Boolean(this.sendTransport?.connection.remoteDescription);
  }

  get isSeeking(): boolean {
    return this.sought.size > 0;
  }

  async produce(slot: StreamSlot, track: MediaStreamTrack): Promise<void> {
    // Callers check `canSend` first; without a send transport this rejects.
    const { parameters, sections } = this.sendTransport as Transport;
    const { kind, rtpParameters } = sections[slots.indexOf(slot)] as MediaSection;
    const appData = { share: slot === 'share' };
    const { id } = await this.signalling.request('meeting:produce', { transportId: parameters.id, kind, rtpParameters, appData });
    // Stored before the check below, since `closeProducer` does nothing without an id. A track
    // stopped during the request had no id to close yet.
    this.producers[slot] = id;
    // The user may have turned the track off meanwhile.
    if (track.readyState === 'ended') this.closeProducer(slot);
    else await this.senderOf(slot)?.replaceTrack(track);
  }

  closeProducer(slot: StreamSlot): void {
    const producerId = this.producers[slot];
    if (!producerId || this.isClosed) return;
    delete this.producers[slot];
    this.signalling.send('meeting:closeProducer', { producerId });
    this.senderOf(slot)
      ?.replaceTrack(null)
      .catch(() => {});
  }

  /** Nothing when it cannot be had: that media is then simply missing. */
  consume(producerId: string): Promise<TrackConsumer | undefined> {
    return this.inTurn(async (transport) => {
      const given = await this.signalling.request('meeting:consume', { producerId, rtpCapabilities: this.joined.rtpCapabilities });
      const { kind, rtpParameters } = given;
      // A closed consumer leaves its section inactive, and the next one of the same kind takes it
      // over; otherwise a section is added. With 0 and 1 both in use, the new `mid` is '2'.
      const free = transport.sections.find((section) => section.kind === kind && section.direction === 'inactive');
      const mid = free?.mid ?? String(transport.sections.length);
      await this.change(transport, { mid, kind, direction: 'sendonly', rtpParameters });
      const { receiver } = transport.connection.getTransceivers().find((each) => each.mid === mid) as RTCRtpTransceiver;
      const consumer = { ...given, mid, track: receiver.track };
      this.consumers.set(producerId, consumer);
      // Sent last, when the browser has accepted the section and the track is in `consumers`.
      this.signalling.send('meeting:resumeConsumer', { consumerId: given.id });
      return consumer;
    });
  }

  closeConsumer(producerId: string): Promise<TrackConsumer | undefined> {
    return this.inTurn(async (transport) => {
      const consumer = this.consumers.get(producerId);
      this.consumers.delete(producerId);
      // The section stays in the list, because each index has to go on matching its `mid`.
      if (consumer) await this.change(transport, { ...consumer, direction: 'inactive' });
      return consumer;
    });
  }

  close(): void {
    // From here on queued work resolves to undefined, and a transport whose parameters arrive late
    // gets no connection.
    this.isClosed = true;
    this.sendTransport?.connection.close();
    this.recvTransport?.connection.close();
    this.consumers.clear();
  }

  private async create(direction: 'recv' | 'send'): Promise<Transport> {
    const parameters = await this.signalling.request('meeting:createTransport', { direction });
    if (this.isClosed) throw new Error('disconnected');
    const connection = new RTCPeerConnection({ iceServers: this.joined.iceServers, bundlePolicy: 'max-bundle' });
    connection.onconnectionstatechange = () => {
      // Removed at the first success and not added again, so a later drop does not count as
      // seeking.
      if (connection.connectionState === 'connected') this.sought.delete(connection);
      if (connection.connectionState === 'failed') this.signalling.startAnew();
    };
    return { connection, parameters, sections: [] };
  }

  private async connect({ connection, parameters }: Transport): Promise<void> {
    this.sought.add(connection);
    const { iceParameters, fingerprints } = readConnection(connection.localDescription?.sdp ?? '');
    // The two ends need opposite roles: a service that is 'client' makes this window 'server', any
    // other role makes it 'client'.
    const dtlsParameters = { role: parameters.dtlsParameters.role === 'client' ? 'server' : 'client', fingerprints } as const;
    await this.signalling.request('meeting:connectTransport', { transportId: parameters.id, dtlsParameters, iceParameters });
  }

  private async change(transport: Transport, section: MediaSection): Promise<void> {
    const { connection, parameters, sections } = transport;
    const isFirst = sections.length === 0;
    sections[Number(section.mid)] = section;
    await connection.setRemoteDescription({ type: 'offer', sdp: describeService(parameters, sections) });
    await connection.setLocalDescription();
    // Only now does the local description hold the credentials to hand over. Later changes keep to
    // the same connection and need no second handshake.
    if (isFirst) await this.connect(transport);
  }

  private inTurn<Result>(work: (transport: Transport) => Promise<Result>): Promise<Result | undefined> {
    // Whether the transports are closed is checked when the turn comes, not when the work is
    // queued.
    const done = this.receiving.then(() => (this.recvTransport && !this.isClosed ? work(this.recvTransport) : undefined));
    // A failure becomes undefined here, so that one refused stream does not block those queued
    // behind it.
    const result = done.then(
      (value) => (this.isClosed ? undefined : value),
      (error) => void console.info('[meeting] not received:', error.message),
    );
    this.receiving = result;
    return result;
  }

  private senderOf(slot: StreamSlot): RTCRtpSender | undefined {
    return this.sendTransport?.connection.getSenders()[slots.indexOf(slot)];
  }
}

const kindOf = (slot: StreamSlot) => (slot === 'audio' ? 'audio' : 'video');
