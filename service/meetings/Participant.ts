import { createHash } from 'node:crypto';
import type { Socket } from 'socket.io';
import type { MeetingNotices, Peer } from '#contract/rooms/signalling.ts';
import type { Caller } from '../base/Caller.ts';
import type { Meeting } from './Meeting.ts';
import type { Consumer, Producer, Transport } from './media/index.ts';

export type MeetingSocket = Socket<Record<string, never>, MeetingNotices, object, { caller: Caller; participant?: Participant }>;

/** One window in a meeting, with all that it sends and gets. */
export class Participant {
  readonly peer: Peer;
  readonly transports: { send?: Transport; recv?: Transport } = {};
  readonly producers = new Set<Producer>();
  summonedAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly socket: MeetingSocket,
    readonly meeting: Meeting,
    readonly listenOnly: boolean,
    windowId: string,
  ) {
    const { username, firstName, lastName, company } = socket.data.caller.user;
    // The name is part of it, so that nobody can take another's place.
    const window = createHash('sha256').update(`${username}/${windowId}`).digest('hex').slice(0, 12);
    this.peer = {
      clientid: `${company}_${window}`,
      userid: username,
      displayName: `${firstName} ${lastName}`.trim(),
      profileImage: '',
      audioMuted: listenOnly,
      handRaised: false,
    };
  }

  get isPresent(): boolean {
    return this.socket.data.participant === this;
  }

  get consumers(): Consumer[] {
    return [...(this.transports.recv?.streams.values() ?? [])] as Consumer[];
  }

  closeProducer(producer: Producer): void {
    this.producers.delete(producer);
    producer.close();
    this.meeting.tell(this, 'meeting:producerClosed', { producerId: producer.id });
  }

  close(): void {
    this.socket.data.participant = undefined;
    for (const producer of this.producers) this.closeProducer(producer);
    for (const consumer of this.consumers) consumer.close();
    for (const transport of Object.values(this.transports)) transport.close();
  }
}
