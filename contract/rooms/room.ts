import type { CutEdit } from '../managers/QZ_FeedbackManager.ts';
import type { MemberRecord, Role } from '../records/ProjectRecord.ts';
import type { SharePermRecord } from '../records/SharingRecord.ts';
import type { NumberedEdit } from './edits.ts';
import type { PersonaEvents } from './personas.ts';
import type { QueryEvents, QueryReplies } from './queries.ts';
import type { GenerationProgress, ReplyEvents } from './replies.ts';

/** Every message of a window, sent as `sendmsg`. Some commands name their sender, which the service checks; `userOf` the connection's name always tells. */
export interface RoomMessage {
  cmd: string;
  sessionID: string;
  sender?: string;
  senderName?: string;
}

/** The name of a connection, with which it joins: its session, the user and the project. */
export const joinString = (sessionID: string, username: string, projectId: string): string =>
  `${sessionID}#--__--#${username}/${projectId}`;

/** The user name in a connection's name. */
export function userOf(handshakeName: string): string {
  const [, rest = ''] = handshakeName.split('#--__--#');
  return rest.slice(0, rest.lastIndexOf('/'));
}

/**
 * The rule by which a window joins what several write at once. Count it up with whatever has two windows of different versions come to other
 * texts: they then give each other the text as it stands.
 */
export const mergeRule = 7;

/** The people in the room, told to all whenever that changes. */
export interface RoomPresence {
  members: MemberRecord[];
  /** The name of each connection. */
  sessions: string[];
  /** An addition: the service, and whoever is there, needs no text whose patch is enough. */
  takePatches?: boolean;
  /** An addition: all windows there have the same `mergeRule`. */
  mergesAlike?: boolean;
  /** An addition: the service takes a `PackedChange`. */
  unpacks?: boolean;
}

/** Somebody who works on the project, as a window knows them. */
export interface RoomMember {
  id: string;
  /** The user name. */
  userid: string;
  /** "Me" for the signed-in user. */
  name: string;
  uname: string;
  online: boolean;
  profileImage: string;
  memberType: Role;
}

/** What the user may do in the project. */
export interface JoinedRight {
  role: Role;
  sharePerm?: SharePermRecord | null;
  checkPermission?: boolean;
}

/** The user's right, or why they may not even join. */
export type JoinReply = JoinedRight | { refused: string };

/** What the service answers a message that it takes; an edit has its number, unless the service had it already. */
export type MessageReply = { seq?: number } | { refused: string } | { failed: string };

/** What a window has missed. Without `edits` it was too much: everything is fetched again. */
export interface MissedEdits {
  seq: number;
  edits?: NumberedEdit[];
}

/**
 * A service whose data went back to an earlier state, or has lost some, numbers on from further ahead than this: its windows hear so that
 * what they show is not what it has, however many edits others have made since.
 */
export const longestAbsence = 100_000;

export interface AIFeedback {
  readonly boardid: string;
  readonly cid: string;
  /** The class of the component. */
  readonly comptype: string;
  /** The part of the window that asked: "veka", or "conceptbuilder" for a persona. */
  readonly surface: string;
  readonly rating: 1 | -1;
}

/** Something that a persona has made. */
export interface AIGeneration extends Omit<AIFeedback, 'rating'> {
  readonly mode: string;
}

export interface IceServer {
  urls: string[];
  username?: string;
  credential?: string;
}

/** The events that the service answers. */
export interface ClientEvents extends QueryReplies {
  adduser(joinString: string, answer?: (reply: JoinReply) => void): void;
  sendmsg(message: RoomMessage, answer?: (reply: MessageReply) => void): void;
  /** What the user thinks of something that the assistant has made. */
  'qz-ai-mindcove-feedback'(feedback: AIFeedback): void;
  'qz-ai-mindcove-gen'(generation: AIGeneration): void;
  /** Answers the time of the service, in milliseconds since the epoch. */
  timesync(answer: (time: number) => void): void;
  /** Answers the servers by which windows may reach each other directly. */
  iceservers(answer: (servers: IceServer[]) => void): void;
  /** Whether the service has this edit of a window, and so all that it did to the document before. */
  hasedit(edit: CutEdit, answer: (has: boolean | { refused: string }) => void): void;
  /** Asks for the edits after `seq`; from now on the service knows the writer of this connection. */
  missededits(seq: number, writer: string, answer: (missed: MissedEdits | { refused: string }) => void): void;
}

export interface ServerEvents extends QueryEvents, PersonaEvents, ReplyEvents {
  updatemsg(handshakeName: string, message: RoomMessage): void;
  presence(presence: RoomPresence): void;
  /** Told to each new connection: another name than before says that the service has gone back to an earlier state, or has lost data. */
  dataname(name: string): void;
  /** The user may do more or less than when the window joined. */
  rights(right: JoinedRight): void;
  'comp-gen-progress'(progress: GenerationProgress): void;
  /** How much is done, from a service that fills a board by itself. */
  'ai-multiboard-progress'(
    handshakeName: string,
    progress: { readonly sessionID: string; readonly done: number; readonly total: number },
  ): void;
}

/** Reasons to refuse a connection for good. */
export const handshakeRefusals = ['auth_invalid', 'auth_required', 'auth_error', 'rate_limited'] as const;

/** The largest message in a room, in bytes. A page with all its texts fits. */
export const largestMessage = 64 * 2 ** 20;
