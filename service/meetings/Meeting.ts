import { randomUUID } from 'node:crypto';
import type { MeetingNotices, Roster } from '#contract/rooms/signalling.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { Participant } from './Participant.ts';

/** How long a meeting waits for its first window, or for its last to come back. In milliseconds. */
const emptyTime = 20_000;
const speakerTime = 400;
/** The level from which on a sound counts as speech, in decibels; what is quieter is a room's noise. */
const speechLevel = -50;

/** The meeting of one project. */
export class Meeting {
  readonly id = randomUUID();
  readonly participants = new Set<Participant>();
  /** The names of all who have been there. */
  readonly guests = new Set<string>();
  readonly start = Date.now();
  presenter: Participant | undefined;
  currentPageId: string | null = null;
  isOver = false;

  private speaker: Participant | undefined;
  private readonly speakerTimer = setInterval(() => this.findSpeaker(), speakerTime);
  private emptyTimer = setTimeout(() => this.end(), emptyTime);

  /** The starter is unknown where the account is gone. `isAnnouncedAsPresentation` holds until the starter has come and taken the role. `changed` hears what those outside may know. */
  constructor(
    readonly projectId: string,
    readonly starter: UserRow | undefined,
    private isAnnouncedAsPresentation: boolean,
    private readonly changed: (meeting: Meeting) => void,
  ) {}

  get presentmode(): boolean {
    return this.isAnnouncedAsPresentation || this.presenter !== undefined;
  }

  /** User names. */
  get members(): string[] {
    return [...new Set([...this.participants].map(({ peer }) => peer.userid))];
  }

  get shareOwner(): Participant | undefined {
    return [...this.participants].find(({ producers }) => [...producers].some(({ isShare }) => isShare));
  }

  get roster(): Roster {
    return {
      peers: [...this.participants].map(({ peer }) => peer),
      presenter: this.presenter?.peer.clientid ?? null,
      currentPageId: this.currentPageId,
      shareOwner: this.shareOwner?.peer.clientid ?? null,
    };
  }

  /** A window that comes back may not have been missed yet. */
  add(participant: Participant): void {
    const former = [...this.participants].find(({ peer }) => peer.clientid === participant.peer.clientid);
    if (former) this.drop(former);
    clearTimeout(this.emptyTimer);
    this.participants.add(participant);
    this.guests.add(participant.peer.displayName);
    participant.socket.data.participant = participant;
    this.tellRoster(participant);
    participant.socket.emit('meeting:activeSpeaker', { clientid: this.speaker?.peer.clientid ?? null });
    this.changed(this);
  }

  /** When the last one has only lost the connection, the meeting waits a little. */
  remove(participant: Participant, mayReturn = false): void {
    this.drop(participant);
    if (this.participants.size === 0 && !mayReturn) {
      this.end();
      return;
    }
    if (this.participants.size === 0) this.emptyTimer = setTimeout(() => this.end(), emptyTime);
    this.tellRoster();
    this.changed(this);
  }

  setPresenter(presenter: Participant | undefined, pageId: string | null): void {
    this.presenter = presenter;
    this.currentPageId = presenter ? pageId : null;
    this.isAnnouncedAsPresentation = false;
    this.tellRoster();
    this.changed(this);
  }

  tellRoster(except?: Participant): void {
    this.tell(except, 'meeting:roster', this.roster);
  }

  tell<Name extends keyof MeetingNotices>(except: Participant | undefined, name: Name, ...values: Parameters<MeetingNotices[Name]>): void {
    for (const participant of this.participants) {
      if (participant !== except) participant.socket.emit(name, ...(values as never));
    }
  }

  end(): void {
    this.isOver = true;
    clearInterval(this.speakerTimer);
    clearTimeout(this.emptyTimer);
    for (const participant of this.participants) this.drop(participant);
    this.changed(this);
  }

  private drop(participant: Participant): void {
    this.participants.delete(participant);
    participant.close();
    this.isAnnouncedAsPresentation = false;
    if (this.presenter === participant) {
      this.presenter = undefined;
      this.currentPageId = null;
    }
  }

  private findSpeaker(): void {
    let [loudest, level]: [Participant | undefined, number] = [undefined, speechLevel];
    for (const participant of this.participants) {
      const loudness = Math.max(...[...participant.producers].map((producer) => producer.takeLoudness()));
      if (loudness > level && !participant.peer.audioMuted) [loudest, level] = [participant, loudness];
    }
    if (loudest !== this.speaker) this.tell(undefined, 'meeting:activeSpeaker', { clientid: loudest?.peer.clientid ?? null });
    this.speaker = loudest;
  }
}
