import { randomUUID } from 'node:crypto';
import { RTCRtpCodecParameters, RTCRtpSender, type RtcpPacket, RtpHeader, RtpPacket } from 'werift';
import type { Codec, MeetingStats, RtpParameters } from '#contract/rooms/signalling.ts';
import type { Producer } from './Producer.ts';
import type { Stream, Transport } from './Transport.ts';

/** What one window gets of one producer. It is silent until the window is ready for it. */
export class Consumer implements Stream {
  readonly id = randomUUID();
  readonly rtpParameters: RtpParameters;

  private readonly sender: RTCRtpSender;
  private state: 'paused' | 'resumed' | 'flowing' = 'paused';
  private packetLoss = 0;

  /** Streams with the same `cname` are played in step. */
  constructor(
    private readonly transport: Transport,
    readonly producer: Producer,
    codec: Codec,
    cname: string,
  ) {
    this.sender = new RTCRtpSender(producer.kind);
    const { ssrc } = this.sender;
    this.rtpParameters = { codecs: [codec], headerExtensions: [], encodings: [{ ssrc }], rtcp: { cname } };
    this.sender.setDtlsTransport(transport.dtls);
    this.sender.prepareSend({ codecs: [new RTCRtpCodecParameters(codec)], headerExtensions: [], rtcp: { cname, mux: true } });
    this.sender.onPictureLossIndication.subscribe(() => producer.requestKeyFrame());
    transport.streams.set(ssrc, this);
    producer.consumers.add(this);
  }

  resume(): void {
    this.state = 'resumed';
    // A screen at rest sends nothing by itself.
    if (this.transport.isProved) this.producer.requestKeyFrame();
  }

  send({ header, payload }: RtpPacket): void {
    if (this.state === 'paused' || !this.transport.isProved) return;
    if (this.state === 'resumed') this.producer.requestKeyFrame();
    this.state = 'flowing';
    this.sender.sendRtp(new RtpPacket(new RtpHeader({ ...header }), payload)).catch(() => {});
  }

  takeRtcp(packet: RtcpPacket): void {
    const report = packet.type === 201 && packet.reports.find(({ ssrc }) => ssrc === this.sender.ssrc);
    if (report) this.packetLoss = report.fractionLost / 256;
    this.sender.handleRtcpPacket(packet);
  }

  async stats(): Promise<MeetingStats> {
    const remote = (await this.sender.getStats()).find(({ type }) => type === 'remote-inbound-rtp');
    const { roundTripTime = 0 } = (remote ?? {}) as { roundTripTime?: number };
    return { packetLoss: this.packetLoss, rtt: Math.max(0, Math.round(roundTripTime * 1000)) };
  }

  close(): void {
    this.transport.streams.delete(this.sender.ssrc);
    this.producer.consumers.delete(this);
    this.sender.stop();
  }
}
