import type { MemberRecord, Role } from '../records/ProjectRecord.ts';
import type { SharePermRecord } from '../records/SharingRecord.ts';
import type { NumberedEdit } from './edits.ts';
import type { QueryEvents, QueryReplies } from './queries.ts';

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

/** Who is there, told to all whenever it changes. */
export interface Presence {
  members: MemberRecord[];
  /** The name of each connection. */
  sessions: string[];
}

/** What the user may do in the project, or why not even join. */
export type JoinReply = { role: Role; sharePerm?: SharePermRecord | null } | { refused: string };

/** What the service answers a message that it takes; an edit has its number, unless the service had it already. */
export type MessageReply = { seq?: number } | { refused: string } | { failed: string };

/** What a window has missed. Without `edits` it was too much: everything is fetched again. */
export interface MissedEdits {
  seq: number;
  edits?: NumberedEdit[];
}

export interface AIFeedback {
  readonly boardid: string;
  readonly cid: string;
  /** The class of the component. */
  readonly comptype: string;
  /** Where it was asked for: "veka". */
  readonly surface: string;
  readonly rating: 1 | -1;
}

/** The events that the service answers. */
export interface ClientEvents extends QueryReplies {
  adduser(joinString: string, answer?: (reply: JoinReply) => void): void;
  sendmsg(message: RoomMessage, answer?: (reply: MessageReply) => void): void;
  /** What the user thinks of something that the assistant has made. */
  'qz-ai-mindcove-feedback'(feedback: AIFeedback): void;
  /** Asks for the edits after `seq`; from now on the service knows the writer of this connection. */
  missededits(seq: number, writer: string, answer: (missed: MissedEdits | { refused: string }) => void): void;
}

export interface ServerEvents extends QueryEvents {
  updatemsg(handshakeName: string, message: RoomMessage): void;
  presence(presence: Presence): void;
}

/** Reasons to refuse a connection for good. */
export const handshakeRefusals = ['auth_invalid', 'auth_required', 'auth_error', 'rate_limited'] as const;

/** In bytes. A page with all its texts fits. */
export const largestMessage = 64 * 2 ** 20;
