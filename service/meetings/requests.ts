/*
 * Answers what a window asks of a meeting over its socket. Joining comes first and makes the
 * participant that the other handlers receive. Media then follows in steps: a transport is created
 * for a direction and connected, and producers and consumers are made on it. Handlers check the
 * state of the participant and the meeting, throw a Refusal when it does not fit, and tell the
 * roster after changes that it shows. Those that wait for something check presence afterwards,
 * since the window may have left meanwhile.
 */
import type { Codec, MeetingJoinReply, MeetingRequest, ReplyTo, RequestOf, TrackKind } from '#contract/rooms/signalling.ts';
import { iceServers } from '../base/ice-servers.ts';
import { Refusal } from '../Refusal.ts';
import { Meetings } from './Meetings.ts';
import { type MeetingSocket, Participant } from './Participant.ts';

/**
 * Adding a request to the contract fails to compile until it has a handler here. Joining is left
 * out because there is no participant yet.
 */
type Answers = {
  [Name in Exclude<MeetingRequest, 'meeting:join'>]: (
    participant: Participant,
    given: RequestOf<Name>,
  ) => ReplyTo<Name> | Promise<ReplyTo<Name>>;
};

/**
 * One codec for each kind. The same table goes out with the join and is what produce and consume
 * compare with, so a window cannot agree on another one.
 */
const codecs: Record<TrackKind, Codec> = {
  audio: { mimeType: 'audio/opus', payloadType: 111, clockRate: 48_000, channels: 2 },
  video: { mimeType: 'video/VP8', payloadType: 96, clockRate: 90_000 },
};
const mostParticipants = 50;
/** In milliseconds. */
const summonPause = 5000;
const ok = { ok: true } as const;

/**
 * Loads the media code at the first call that needs it; later calls get the same module. Callers
 * must await it, so state read before may be out of date after.
 */
const media = () => import('./media/index.ts');

/** Every member of a project may take part in its meeting. */
export function joinMeeting(
  socket: MeetingSocket,
  { roomid, listenOnly, windowId = socket.id, audioMuted, returns }: RequestOf<'meeting:join'>,
): MeetingJoinReply {
  const { service, user } = socket.data.caller;
  if (!service.projects.find(user, roomid)) throw new Refusal('forbidden');
  if (socket.data.participant) throw new Refusal('already_joined');
  const meetings = service.use(Meetings);
  // Only open is given the user: a window that returns does not become the starter of the meeting.
  const meeting = returns ? meetings.resume(roomid) : meetings.open(roomid, user);
  if (meeting.participants.size >= mostParticipants) throw new Refusal('room_full');
  const participant = new Participant(socket, meeting, listenOnly, windowId);
  // Can only switch muting on: a missing or false value leaves what the participant already has.
  participant.peer.audioMuted ||= audioMuted === true;
  // Comes before the reply is put together, so the roster there includes the newcomer.
  meeting.add(participant);
  return {
    clientid: participant.peer.clientid,
    roster: meeting.roster,
    rtpCapabilities: { codecs: Object.values(codecs) },
    iceServers: iceServers(user),
    producers: [...meeting.participants].flatMap(({ producers }) => [...producers].map(({ id }) => ({ producerId: id }))),
  };
}

/** What a window that has joined may ask. The text of a refusal is the `error` of the reply. */
export const answers: Answers = {
  async 'meeting:createTransport'(participant, { direction }) {
    if (direction === 'send' && participant.listenOnly) throw new Refusal('listen_only');
    const transport = await (await media()).Transport.open();
    // Looked at after the waiting: the window may have left, or a second request may have filled
    // this direction. The new transport belongs to nobody then and must be closed here.
    if (!participant.isPresent || participant.transports[direction]) {
      transport.close();
      throw new Refusal('no_transport');
    }
    participant.transports[direction] = transport;
    return transport.parameters;
  },

  'meeting:connectTransport'(participant, given) {
    // Searches only the participant's own transports, and each can be started once.
    const transport = Object.values(participant.transports).find(({ id }) => id === given.transportId);
    if (!transport || transport.isStarted) throw new Refusal('no_transport');
    const showPictures = () => {
      // Video can only be shown from a key frame on. Consumers made before the connection stood
      // have missed theirs, so their producers are asked for a new one.
      if (transport === participant.transports.recv) for (const { producer } of participant.consumers) producer.requestKeyFrame();
    };
    // The window only begins when it has this answer. After a failure it joins again.
    transport.connect(given).then(showPictures, () => participant.isPresent && participant.socket.disconnect(true));
    return ok;
  },

  async 'meeting:produce'(participant, { transportId, kind, rtpParameters, appData: { share } }) {
    const { Producer } = await media();
    const { meeting, transports, producers } = participant;
    if (!participant.isPresent || transports.send?.id !== transportId) throw new Refusal('no_transport');
    if (rtpParameters.codecs[0].mimeType !== codecs[kind].mimeType || (share && kind !== 'video')) throw new Refusal('bad_codec');
    // Presenting and sharing exclude each other; setPresenter makes the opposite check.
    if (share && meeting.presenter) throw new Refusal('presenting');
    if (share && meeting.shareOwner) throw new Refusal('sharing');
    // Leaves room for one microphone, one camera and one shared picture per participant.
    if ([...producers].some((each) => each.kind === kind && each.isShare === share)) throw new Refusal('already_producing');
    const producer = new Producer(transports.send, kind, share, rtpParameters);
    producers.add(producer);
    // Only a share changes what the roster says; other producers are announced by the next line
    // alone.
    if (share) meeting.tellRoster();
    meeting.tell(participant, 'meeting:newProducer', { producerId: producer.id });
    return { id: producer.id };
  },

  async 'meeting:consume'(participant, { producerId, rtpCapabilities }) {
    const { Consumer } = await media();
    const { meeting, transports } = participant;
    // Only producers of this meeting are searched, so an id from another one counts as unknown.
    const offered = [...meeting.participants].flatMap(({ peer, producers }) => [...producers].map((producer) => ({ peer, producer })));
    const found = offered.find(({ producer }) => producer.id === producerId);
    if (!participant.isPresent || !transports.recv) throw new Refusal('no_transport');
    if (!found || participant.consumers.some(({ producer }) => producer === found.producer)) throw new Refusal('no_producer');
    const { kind, isShare: share } = found.producer;
    const { clientid } = found.peer;
    if (!rtpCapabilities.codecs.some(({ mimeType }) => mimeType === codecs[kind].mimeType)) throw new Refusal('bad_codec');
    // Sound and camera of one peer get the same last argument, its clientid, while a share gets
    // one of its own.
    const { id, rtpParameters } = new Consumer(transports.recv, found.producer, codecs[kind], share ? producerId : clientid);
    return { id, producerId, kind, rtpParameters, share, clientid };
  },

  'meeting:resumeConsumer'({ consumers }, { consumerId }) {
    // An unknown id is passed over and still answered with ok.
    consumers.find(({ id }) => id === consumerId)?.resume();
    return ok;
  },

  'meeting:closeProducer'(participant, { producerId }) {
    const producer = [...participant.producers].find(({ id }) => id === producerId);
    if (producer) participant.closeProducer(producer);
    if (producer?.isShare) participant.meeting.tellRoster();
    return ok;
  },

  /** The worse of the two directions counts. */
  async 'meeting:stats'({ consumers, producers }) {
    const down = await Promise.all(consumers.map((consumer) => consumer.stats()));
    const up = await Promise.all([...producers].map((producer) => producer.takeLoss()));
    // With losses of 0.02 and 0.04 up and 0.01 down the means are 0.03 and 0.01, so 0.03 is
    // reported. The round trip time comes from the consumers alone.
    return { packetLoss: Math.max(mean(up), mean(down.map(({ packetLoss }) => packetLoss))), rtt: mean(down.map(({ rtt }) => rtt)) };
  },

  'meeting:leave'(participant) {
    participant.meeting.remove(participant);
    return ok;
  },

  'meeting:setPresenter'(participant, { on, pageId }) {
    const { meeting } = participant;
    // Only somebody else's role stands in the way: the presenter may ask again, to change the page
    // or to stop.
    if (meeting.presenter && meeting.presenter !== participant) throw new Refusal('presenting');
    if (on && meeting.shareOwner) throw new Refusal('sharing');
    meeting.setPresenter(on ? participant : undefined, pageId);
    return ok;
  },

  'meeting:changePage'(participant, { pageId }) {
    const meeting = presentedBy(participant);
    meeting.currentPageId = pageId;
    meeting.tellRoster();
    return ok;
  },

  'meeting:setMute'({ peer, meeting }, { kind, muted }) {
    // For other kinds nothing is stored and the roster just goes out again.
    if (kind === 'audio') peer.audioMuted = muted;
    meeting.tellRoster();
    return ok;
  },

  'meeting:hostMute'(participant, { clientid }) {
    // The window is only asked to mute itself; peer.audioMuted changes when it answers with
    // setMute. An unknown clientid does nothing.
    [...presentedBy(participant).participants].find(({ peer }) => peer.clientid === clientid)?.socket.emit('meeting:muteRequested');
    return ok;
  },

  'meeting:raiseHand'({ peer, meeting }, { raised }) {
    peer.handRaised = raised;
    meeting.tellRoster();
    return ok;
  },

  'meeting:recordShare'({ peer, meeting }, { on }) {
    peer.recordsShare = on;
    meeting.tellRoster();
    return ok;
  },

  'meeting:summon'(participant, view) {
    const { meeting, peer } = participant;
    if (meeting.presenter && meeting.presenter !== participant) throw new Refusal('presenting');
    // Counts for each participant alone. A second call after 4999 ms is refused and one after 5000
    // ms passes; a refused call does not prolong the pause.
    if (Date.now() - participant.summonedAt < summonPause) throw new Refusal('too_soon');
    participant.summonedAt = Date.now();
    meeting.tell(participant, 'meeting:summoned', {
      ...view,
      name: peer.displayName,
      userid: peer.userid,
      profileImage: peer.profileImage,
    });
    return { ok: true, count: meeting.participants.size - 1 };
  },

  'meeting:startRecording': noRecording,
  'meeting:stopRecording': noRecording,
};

/** This service keeps nothing of what it forwards. */
function noRecording(): never {
  // As it never returns, it fits the reply type of both requests.
  throw new Refusal('recording_unavailable');
}

function presentedBy(participant: Participant): Participant['meeting'] {
  if (participant.meeting.presenter !== participant) throw new Refusal('not_presenter');
  return participant.meeting;
}

/**
 * An empty list gives 0 / 1 = 0 and not NaN, so a window that sends or receives nothing reports no
 * loss.
 */
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / (values.length || 1);
