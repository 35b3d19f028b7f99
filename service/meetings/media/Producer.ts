import { randomInt, randomUUID } from 'node:crypto';
import {
  defaultPeerConfig,
  MediaStreamTrack,
  RTCRtpCodecParameters,
  RTCRtpReceiver,
  RTP_EXTENSION_URI,
  type RtcpPacket,
  type RtpPacket,
  useNACK,
  usePLI,
} from 'werift';
import type { RtpParameters, TrackKind } from '#contract/rooms/signalling.ts';
import type { Consumer } from './Consumer.ts';
import type { Stream, Transport } from './Transport.ts';

/** Many who join at once get one whole picture, not one each. In milliseconds. */
const keyFramePause = 500;

/** A microphone, a camera or a screen, as it arrives from its window. */
export class Producer implements Stream {
  readonly id = randomUUID();
  readonly consumers = new Set<Consumer>();

  private readonly receiver: RTCRtpReceiver;
  private readonly ssrc: number;
  private readonly levelId: number | undefined;
  private levels: number[] = [];
  private counted = { lost: 0, received: 0 };
  private keyFrame: { timer: NodeJS.Timeout; isWanted: boolean } | undefined;

  constructor(
    private readonly transport: Transport,
    readonly kind: TrackKind,
    readonly isShare: boolean,
    { codecs, encodings, headerExtensions }: RtpParameters,
  ) {
    this.ssrc = encodings[0].ssrc;
    this.levelId = headerExtensions.find(({ uri }) => uri === RTP_EXTENSION_URI.audioLevelIndication)?.id;
    const codec = new RTCRtpCodecParameters({ ...codecs[0], rtcpFeedback: kind === 'video' ? [useNACK(), usePLI()] : [] });
    const track = new MediaStreamTrack({ kind, ssrc: this.ssrc, remote: true });
    this.receiver = new RTCRtpReceiver(defaultPeerConfig, kind, randomInt(2 ** 32));
    this.receiver.setDtlsTransport(transport.dtls);
    this.receiver.prepareReceive({ codecs: [codec], encodings: [], headerExtensions: [] });
    this.receiver.addTrack(track);
    track.onReceiveRtp.subscribe((packet) => this.forward(packet));
    transport.streams.set(this.ssrc, this);
  }

  takeRtp(packet: RtpPacket): void {
    this.receiver.handleRtpBySsrc(packet, {});
  }

  takeRtcp(packet: RtcpPacket): void {
    this.receiver.handleRtcpPacket(packet);
  }

  /** How loud it was since this was last asked, in decibels below the loudest: from -127 to 0. */
  takeLoudness(): number {
    const { levels } = this;
    this.levels = [];
    // Speech has its pauses: the louder half counts.
    const louder = levels.sort((one, other) => one - other).slice(0, Math.ceil(levels.length / 2));
    return louder.length === 0 ? -127 : -louder.reduce((sum, level) => sum + level) / louder.length;
  }

  /** The share of packets that have not come since this was last asked. */
  async takeLoss(): Promise<number> {
    const stats = (await this.receiver.getStats()).find(({ type }) => type === 'inbound-rtp');
    const { packetsLost = 0, packetsReceived = 0 } = (stats ?? {}) as { packetsLost?: number; packetsReceived?: number };
    const [lost, received] = [packetsLost - this.counted.lost, packetsReceived - this.counted.received];
    this.counted = { lost: packetsLost, received: packetsReceived };
    return lost > 0 ? lost / (lost + received) : 0;
  }

  requestKeyFrame(): void {
    if (this.kind !== 'video') return;
    if (this.keyFrame) {
      this.keyFrame.isWanted = true;
      return;
    }
    if (this.transport.isProved) void this.receiver.sendRtcpPLI(this.ssrc);
    const rest = () => {
      const isWanted = this.keyFrame?.isWanted;
      this.keyFrame = undefined;
      if (isWanted) this.requestKeyFrame();
    };
    this.keyFrame = { timer: setTimeout(rest, keyFramePause), isWanted: false };
  }

  close(): void {
    clearTimeout(this.keyFrame?.timer);
    this.transport.streams.delete(this.ssrc);
    this.receiver.stop();
    for (const consumer of this.consumers) consumer.close();
  }

  private forward(packet: RtpPacket): void {
    const level = packet.header.extensions.find(({ id }) => id === this.levelId)?.payload[0];
    if (level !== undefined) this.levels.push(level & 0x7f);
    // Their numbers were agreed with the sender alone, and the padding is gone from the payload.
    Object.assign(packet.header, { extension: false, extensions: [], padding: false, paddingSize: 0 });
    for (const consumer of this.consumers) consumer.send(packet);
  }
}
