import { z } from 'zod';
import { flag, id, text } from '../shapes.ts';
import type { IceServer } from './room.ts';

const kind = z.enum(['audio', 'video']);
export type TrackKind = z.output<typeof kind>;

const iceParameters = z.object({ usernameFragment: text, password: text });
const dtlsParameters = z.object({
  role: z.enum(['client', 'server']),
  fingerprints: z.array(z.object({ algorithm: text, value: text })).max(4),
});
const codec = z.object({ mimeType: text, payloadType: z.int().min(0).max(127), clockRate: z.int(), channels: z.int().optional() });
export type Codec = z.output<typeof codec>;

const rtpParameters = z.object({
  codecs: z.tuple([codec]),
  headerExtensions: z.array(z.object({ uri: text, id: z.int() })).max(20),
  encodings: z.tuple([z.object({ ssrc: z.uint32() })]),
  rtcp: z.object({ cname: text }),
});
export type RtpParameters = z.output<typeof rtpParameters>;

const view = z.object({ pageId: id.optional(), cx: z.number(), cy: z.number(), s: z.number().positive() });
export type SummonView = z.output<typeof view>;

const nothing = z.object({}).nullish();

/** What a window may send on the socket of a meeting. */
export const meetingRequests = {
  /**
   * The name and the picture that it gives are not believed. With the same `windowId` a window comes back as who it was; one that `returns`
   * after an outage starts no meeting of its own.
   */
  'meeting:join': z.object({
    roomid: id,
    listenOnly: flag,
    windowId: id.optional(),
    audioMuted: flag.optional(),
    returns: flag.optional(),
  }),
  'meeting:createTransport': z.object({ direction: z.enum(['recv', 'send']) }),
  'meeting:connectTransport': z.object({ transportId: id, dtlsParameters, iceParameters }),
  'meeting:produce': z.object({ transportId: id, kind, rtpParameters, appData: z.object({ share: flag }) }),
  'meeting:consume': z.object({ producerId: id, rtpCapabilities: z.object({ codecs: z.array(codec).max(20) }) }),
  'meeting:resumeConsumer': z.object({ consumerId: id }),
  'meeting:closeProducer': z.object({ producerId: id }),
  'meeting:stats': nothing,
  'meeting:leave': nothing,
  'meeting:setPresenter': z.object({ on: flag, pageId: id.nullable() }),
  'meeting:changePage': z.object({ pageId: id }),
  'meeting:setMute': z.object({ kind, muted: flag }),
  'meeting:hostMute': z.object({ clientid: text }),
  'meeting:raiseHand': z.object({ raised: flag }),
  /** The window records the shared screen, or does so no longer. */
  'meeting:recordShare': z.object({ on: flag }),
  'meeting:summon': view,
  'meeting:startRecording': nothing,
  'meeting:stopRecording': nothing,
};

export type MeetingRequest = keyof typeof meetingRequests;
export type RequestOf<Name extends MeetingRequest> = z.output<(typeof meetingRequests)[Name]>;

/** Any request may be answered with an `error` instead. */
export type ReplyTo<Name extends MeetingRequest> = Name extends keyof Replies ? Replies[Name] : { ok: true };

interface Replies {
  'meeting:join': MeetingJoinReply;
  'meeting:createTransport': TransportParameters;
  'meeting:produce': { id: string };
  'meeting:consume': ConsumerParameters;
  'meeting:stats': MeetingStats;
  'meeting:summon': { ok: true; count: number };
}

export interface MeetingJoinReply {
  /** The id of this window. */
  clientid: string;
  roster: Roster;
  rtpCapabilities: { codecs: Codec[] };
  iceServers: IceServer[];
  producers: { producerId: string }[];
  recordingAvailable?: boolean;
}

export interface TransportParameters {
  id: string;
  iceParameters: z.output<typeof iceParameters>;
  iceCandidates: { foundation: string; protocol: string; priority: number; ip: string; port: number }[];
  dtlsParameters: z.output<typeof dtlsParameters>;
}

export interface ConsumerParameters {
  id: string;
  producerId: string;
  kind: TrackKind;
  rtpParameters: RtpParameters;
  share: boolean;
  /** The participant whose media it is. */
  clientid: string;
}

export interface MeetingStats {
  /** The share of packets that were lost, from 0 to 1. */
  packetLoss: number;
  /** In milliseconds. */
  rtt: number;
}

/** One window in a meeting. */
export interface Peer {
  clientid: string;
  userid: string;
  displayName: string;
  profileImage: string;
  audioMuted: boolean;
  handRaised: boolean;
  /** Takes a clip of the screen that is shared. */
  recordsShare?: boolean;
}

export interface Roster {
  peers: Peer[];
  presenter: string | null;
  /** The page that the presenter shows. */
  currentPageId: string | null;
  shareOwner: string | null;
}

/** What the service tells the windows in a meeting. */
export interface MeetingNotices {
  'meeting:roster'(roster: Roster): void;
  'meeting:newProducer'(producer: { producerId: string }): void;
  'meeting:producerClosed'(producer: { producerId: string }): void;
  'meeting:activeSpeaker'(speaker: { clientid: string | null }): void;
  'meeting:recordingState'(state: { recording: boolean; message?: string }): void;
  'meeting:summoned'(summon: SummonView & { name: string; userid: string; profileImage: string }): void;
  'meeting:muteRequested'(): void;
  /** The window was taken out, and may not come back. */
  'meeting:removed'(reason: { error: string }): void;
}
