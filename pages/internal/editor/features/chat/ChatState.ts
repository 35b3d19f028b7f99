import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import type { ForVeka } from '#contract/rooms/chat.ts';
import { type Candidate, mentionMembers, veka } from '#subjects/mentions/mentions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** The state that the topics of the team chat share. */
export class ChatState {
  /** The oldest first. */
  textChatCollection: QZ_VideoTextChatItem[] = [];
  /** Why the service has not taken a message of the user's, by its id. */
  readonly failures = new Map<string | null, string>();
  messageUnreadCount = 0;
  mentionUnread = false;
  toggleSnoozeMode = false;
  screen: 'messages' | 'members' = 'messages';

  /** The newest messages: not asked for yet, on their way, or there. */
  history: 'unasked' | 'asked' | 'loaded' = 'unasked';
  historyCursor: string | null = null;
  historyHasOlder = false;
  /** When older messages were asked for that have not come. */
  olderAskedAt = Number.NEGATIVE_INFINITY;

  /** The scroll position of the list; at its end it follows new messages. */
  scroll = { isAtEnd: true, top: 0 };

  constructor(readonly editor: EditorController) {}

  /** What goes to Veka with a message, by its id: one that could not be sent asks her with the next try. */
  readonly askedVeka = new Map<string | null, ForVeka>();
  /** How a request to Veka fares, in words; empty while there is nothing to say. */
  agentStatus = '';
  agentTimer: ReturnType<typeof setTimeout> | undefined;

  /** Only a board has mentions, and Veka among those who can be mentioned. */
  get candidates(): Candidate[] {
    const members = this.members;
    return members.length > 0 ? [veka, ...members] : [];
  }

  get members(): Candidate[] {
    return qz_main.IDEAMODE ? mentionMembers(qz_main.rtc?.memberCollection.data ?? []) : [];
  }
}
