/*
 * Translates between the service's parameter objects and the session descriptions of WebRTC, as
 * plain text work without any state. One direction writes the service's side, as an offer or an
 * answer alike; the other reads the browser's own description for its credentials and the streams
 * it offers. `MediaSection` is the shape both directions share, so what `readOffer` returns can go
 * straight back into `describeService`.
 */
import type { RtpParameters, TrackKind, TransportParameters } from '#contract/rooms/signalling.ts';

/** A stream of a connection. The service speaks in parameters, the browser in session descriptions. */
export interface MediaSection {
  readonly mid: string;
  readonly kind: TrackKind;
  /**
   * Seen from the service: 'recvonly' is a stream that this window sends.
   */
  readonly direction: 'sendonly' | 'recvonly' | 'inactive';
  readonly rtpParameters: RtpParameters;
}

/** The first bitrate, in kilobits a second. */
const startBitrate = 800;
const audioLevel = 'urn:ietf:params:rtp-hdrext:ssrc-audio-level';

/** The service's side of a connection. */
export function describeService(
  { iceParameters, iceCandidates, dtlsParameters }: TransportParameters,
  sections: readonly MediaSection[],
): string {
  // Repeated in every section, though all are bundled on one transport. The `setup` line has to
  // agree with the role that `Transports` reports for this window: a service that is 'client' is
  // 'active'.
  const connection = [
    'c=IN IP4 127.0.0.1',
    `a=ice-ufrag:${iceParameters.usernameFragment}`,
    `a=ice-pwd:${iceParameters.password}`,
    ...iceCandidates.map(
      ({ foundation, protocol, priority, ip, port }) => `a=candidate:${foundation} 1 ${protocol} ${priority} ${ip} ${port} typ host`,
    ),
    ...dtlsParameters.fingerprints.map(({ algorithm, value }) => `a=fingerprint:${algorithm} ${value}`),
    `a=setup:${dtlsParameters.role === 'client' ? 'active' : 'passive'}`,
    'a=rtcp-mux',
    'a=rtcp-rsize',
  ];
  const head = [
    'v=0',
    'o=- 1 1 IN IP4 0.0.0.0',
    's=-',
    't=0 0',
    'a=ice-lite',
    `a=group:BUNDLE ${sections.map(({ mid }) => mid).join(' ')}`,
  ];
  return `${[...head, ...sections.flatMap((section) => linesOf(section, connection))].join('\r\n')}\r\n`;
}

/** Reads what the service must know of this window's side from a session description. */
export function readConnection(sdp: string) {
  const [algorithm = '', value = ''] = attribute(sdp, 'fingerprint').split(' ');
  return {
    iceParameters: { usernameFragment: attribute(sdp, 'ice-ufrag'), password: attribute(sdp, 'ice-pwd') },
    fingerprints: [{ algorithm, value }],
  };
}

/** The streams that the browser offers to send, each in the format that the service forwards. */
export function readOffer(sdp: string, codecs: readonly RtpParameters['codecs'][0][]): MediaSection[] {
  // The first piece is the session's head and is dropped. Each block then starts with its kind, as
  // in `audio 9 UDP/TLS/RTP/SAVPF`.
  const [, ...blocks] = sdp.split('\r\nm=');
  return blocks.map((block) => {
    const kind = block.startsWith('audio') ? 'audio' : 'video';
    // The first codec of the kind wins, so the order of the service's list decides.
    const codec = codecs.find(({ mimeType }) => mimeType.startsWith(kind));
    // The number is the browser's own choice: `a=rtpmap:111 opus/48000/2` gives 111, which
    // replaces the service's number below. Case is ignored, as codec names may be spelled either
    // way.
    const payloadType = codec && new RegExp(`^a=rtpmap:(\\d+) ${nameOf(codec)}/`, 'im').exec(block)?.[1];
    if (!codec || !payloadType) throw new Error(`The meeting has no ${kind} format that this browser knows.`);
    // `1234 cname:abc` gives the source 1234 and the name `abc`.
    const [ssrc, cname = ''] = attribute(block, 'ssrc').split(' cname:');
    const levelId = new RegExp(`^a=extmap:(\\d+) ${audioLevel}`, 'm').exec(block)?.[1];
    const rtpParameters: RtpParameters = {
      codecs: [{ ...codec, payloadType: Number(payloadType) }],
      headerExtensions: levelId ? [{ uri: audioLevel, id: Number(levelId) }] : [],
      encodings: [{ ssrc: Number(ssrc) }],
      rtcp: { cname },
    };
    return { mid: attribute(block, 'mid'), kind, direction: 'recvonly', rtpParameters };
  });
}

function linesOf({ mid, kind, direction, rtpParameters }: MediaSection, connection: string[]): string[] {
  const { codecs, headerExtensions, encodings, rtcp } = rtpParameters;
  // One codec and one encoding are described for each section; further entries would be ignored.
  const [{ payloadType: type, clockRate, channels }] = codecs;
  const video = [`a=rtcp-fb:${type} nack`, `a=rtcp-fb:${type} nack pli`, `a=fmtp:${type} x-google-start-bitrate=${startBitrate}`];
  // What has the same stream name is played in step.
  const source = [`a=msid:${rtcp.cname} ${encodings[0].ssrc}`, `a=ssrc:${encodings[0].ssrc} cname:${rtcp.cname}`];
  return [
    `m=${kind} 9 UDP/TLS/RTP/SAVPF ${type}`,
    ...connection,
    `a=mid:${mid}`,
    `a=${direction}`,
    `a=rtpmap:${type} ${nameOf(codecs[0])}/${clockRate}${channels ? `/${channels}` : ''}`,
    ...(kind === 'video' ? video : [`a=fmtp:${type} minptime=10;useinbandfec=1`]),
    ...headerExtensions.map(({ id, uri }) => `a=extmap:${id} ${uri}`),
    ...(direction === 'sendonly' ? source : []),
  ];
}

const nameOf = ({ mimeType }: { mimeType: string }) => mimeType.split('/')[1];

/**
 * The first match in the text, or an empty string. The dot stops before a carriage return, so the
 * value carries no line ending.
 */
const attribute = (sdp: string, name: string) => new RegExp(`^a=${name}:(.*)`, 'm').exec(sdp)?.[1] ?? '';
